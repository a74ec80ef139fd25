#include "battle/battle_test.h"
#include "foundation/notify_mgr.h"
#include "platform/files/storage.h"
#include "platform/scripts/script.h"

class SkillChoicesTest : public BattleTest {
   protected:
    /// Skills 1 to 3 belong to the hero's school, 4 to another one. 5 is passive. 6 and 7 are one upgrade in two
    /// rarities.
    SkillChoicesTest() {
        const auto skill = [this](int32_t id, const BattleFixture::Cells& more) {
            battle.row<SkillConfig>({{"id", id}, {"times", 2}, {"skillpool", 1}, {"initial", 1}, {"sect", 2}}, more);
        };
        skill(1, {{"times", 1}, {"mutualskills", "[4]"}, {"unlockskills", "[3,9]"}});
        skill(2, {});
        skill(3, {{"initial", 0}});
        skill(4, {{"sect", 3}, {"times", 1}});
        skill(5, {{"passive", 1}});
        skill(6, {{"skillpool", 0}, {"name", 1}, {"detailCtr", 6}});
        skill(7, {{"skillpool", 0}, {"name", 1}});
        battle.row<HeroConfig>({{"id", 2}, {"modelId", 1}, {"schtype", 2}, {"skillradio", "[100]"},
                                {"positiveskillradio", "[100]"}, {"schpositiveskillradio", "[100]"}});
        game.mChoices.initSkills({1, 2, 3, 4, 5, 6, 7}, HeroConfig::GetInstance().GetConfigItem(2));
    }
    GameMgr& game = GameMgr::GetInstance();
};

/// A script draws and learns a skill as the choice window does. This changes the pool of skills, and the next choice
/// opens.
TEST_F(SkillChoicesTest, ChoicesOpenOneAtATime) {
    battle.hero(1000, 2);
    ScriptEngine script;
    const auto run = [&](const std::string& code) { return script.run(code, "panel.lua"); };
    std::string opened;
    Object panel;
    for (const auto& [event, letter] : {std::pair{GameEvent::HeroLvUp, 'l'}, {GameEvent::HandleRandomPassiveSkill, 'p'}})
        NotifyMgr::GetInstance().OnMsg(event, [&opened, letter](const Args&) { opened += letter; }, &panel, false);
    game.mChoices.HandleLvUp(3);
    game.mChoices.HandleRandomPassiveSkill();
    frames(10, 0.1f);
    EXPECT_EQ(opened, "l");  // waits until the first choice is made
    EXPECT_EQ(game.mChoices.SkillCount(), 3);
    EXPECT_EQ(run(R"(
        local offersSkills, ids = GameMgr.GetInstance:Random3Skills()
        return string.format("%s %d %d %d", offersSkills, ids.Length, ids[0] + ids[1], ids[2]))")[0],
              Value("true 3 3 4"));  // skills of the hero's school come first
    run("GameMgr.GetInstance:LearnSkill(1)");
    // Skill 1 and its exclusion 4 are gone, 3 is unlocked; 9 is not allowed in this run.
    EXPECT_EQ(game.mChoices.SkillCount(), 2);
    frames(10, 0.1f);
    EXPECT_EQ(opened, "ll");
    UnitMgr::GetInstance().mMajor->SetDie(true);
    game.mChoices.SetOutLearn();
    frames(10, 0.1f);
    EXPECT_EQ(opened, "ll");
    UnitMgr::GetInstance().mMajor->SetDie(false);
    frames(10, 0.1f);
    EXPECT_EQ(opened, "llp");
}

TEST_F(SkillChoicesTest, DrawsHaveNoDuplicates) {
    battle.hero(1000, 2);
    game.mChoices.mFirstStrengthPurPleSkill = true;
    // The other rarity has the same name.
    EXPECT_EQ(game.mChoices.Random3StrengthSkills().second, (SkillChoices::Offer{6, 0, 0}));
    EXPECT_FALSE(game.mChoices.mFirstStrengthPurPleSkill);
    const auto school = std::make_shared<std::vector<int32_t>>(std::vector<int32_t>{1, 2, 3, 4});
    auto offered = game.mChoices.Random3SchStengthSkills(school);
    offered.push_back(school->at(0));
    EXPECT_TRUE(std::ranges::is_permutation(offered, std::array{1, 2, 3, 4}));

    game.mChoices.HandleRandomLunPanSkill(100, 1, 2);
    const auto [sectors, stops] = game.mChoices.RandomLunPanPositiveSkills();
    EXPECT_EQ(sectors.size(), 14);
    EXPECT_EQ(std::ranges::count(sectors, 5), 1);
    EXPECT_EQ(sectors[size_t(stops[0])], 5);
    EXPECT_NE(sectors[size_t(stops[1])], 5);  // there is only one passive skill
}

/// Choices may offer every skill row, so each needs a class.
TEST_F(GameTest, EverySkillRowHasAClass) {
    const std::initializer_list<ConfigBase*> tables{&SkillConfig::GetInstance(), &PositiveSkillConfig::GetInstance(),
                                                    &PassiveSkillConfig::GetInstance()};
    for (ConfigBase* table : tables)
        table->load(readFile("content/tables/" + table->fileName() + ".txt").value());
    for (const auto skill : SkillConfig::GetInstance().rows()) {
        const auto positive = PositiveSkillConfig::GetInstance().GetConfigItem(skill->id);
        const auto passive = PassiveSkillConfig::GetInstance().GetConfigItem(skill->id);
        EXPECT_TRUE(skill->passive ? passive && PassiveDescriptor::find(passive->type)
                                   : positive && TypeRegistry<PositiveSkillData>::find(positive->type)) << skill->id;
    }
    for (ConfigBase* table : tables) table->Clear();
}

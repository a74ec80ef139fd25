#include "battle/battle_test.h"
#include "foundation/notify_mgr.h"
#include "platform/files/storage.h"
#include "platform/scripts/script.h"

class ChoicesTest : public BattleTest {
   protected:
    /// 1 to 3 are skills of the hero's school, 4 of another, 5 a passive one, 6 and 7 one strengthening in two qualities.
    ChoicesTest() {
        const auto skill = [this](const char* id, std::initializer_list<std::pair<const char*, std::string>> more) {
            auto map = std::make_shared<ValueMap>(ValueMap{{"id", id}, {"times", "2"}, {"skillpool", "1"}, {"initial", "1"}, {"sect", "2"}});
            for (const auto& [column, cell] : more) (*map)[column] = cell;
            SkillConfig::GetInstance().InitData({map});
        };
        skill("1", {{"times", "1"}, {"mutualskills", "[4]"}, {"unlockskills", "[3,9]"}});
        skill("2", {});
        skill("3", {{"initial", "0"}});
        skill("4", {{"sect", "3"}, {"times", "1"}});
        skill("5", {{"passive", "1"}});
        skill("6", {{"skillpool", "0"}, {"name", "1"}, {"detailCtr", "6"}});
        skill("7", {{"skillpool", "0"}, {"name", "1"}});
        arena.row<HeroConfig>({{"id", "2"}, {"modelId", "1"}, {"schtype", "2"}, {"skillradio", "[100]"}, {"positiveskillradio", "[100]"},
                               {"schpositiveskillradio", "[100]"}});
        game.mChoices.initSkills({1, 2, 3, 4, 5, 6, 7}, HeroConfig::GetInstance().GetConfigItem(2));
    }
    ~ChoicesTest() override { SkillConfig::GetInstance().Clear(); }
    GameMgr& game = GameMgr::GetInstance();
};

/// A panel's script draws and learns; the pools change, and the next choice opens.
TEST_F(ChoicesTest, PanelsOpenOneAfterTheOther) {
    arena.hero(1000, 2);
    ScriptEngine script;
    const auto run = [&](const std::string& code) { return script.run(code, "panel.lua"); };
    std::string opened;
    Object panel;
    for (const auto& [event, letter] : {std::pair{GameEvent::HeroLvUp, 'l'}, {GameEvent::HandleRandomPassiveSkill, 'p'}})
        NotifyMgr::GetInstance().OnMsg(event, [&opened, letter](const Args&) { opened += letter; }, &panel, false);
    game.mChoices.HandleLvUp(3);
    game.mChoices.HandleRandomPassiveSkill();
    frames(10, 0.1f);
    EXPECT_EQ(opened, "l");  // until somebody answers
    EXPECT_EQ(game.mChoices.SkillCount(), 3);
    EXPECT_EQ(run(R"(
        local offersSkills, ids = GameMgr.GetInstance:Random3Skills()
        return string.format("%s %d %d %d", offersSkills, ids.Length, ids[0] + ids[1], ids[2]))")[0],
              Value("true 3 3 4"));  // the own school before others
    run("GameMgr.GetInstance:LearnSkill(1)");
    EXPECT_EQ(game.mChoices.SkillCount(), 2);  // 1 and its rival are gone, 3 has come; 9 is not allowed here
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

TEST_F(ChoicesTest, DrawsOfferNothingTwice) {
    arena.hero(1000, 2);
    game.mChoices.mFirstStrengthPurPleSkill = true;
    EXPECT_EQ(game.mChoices.Random3StrengthSkills().second, (SkillChoices::Offer{6, 0, 0}));  // the other quality has the same name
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
    EXPECT_NE(sectors[size_t(stops[1])], 5);  // there is but one passive skill
}

/// What a choice offers, the hero can hold.
TEST_F(GameTest, EverySkillOfTheTablesHasItsClass) {
    for (ConfigBase* table : std::initializer_list<ConfigBase*>{&SkillConfig::GetInstance(), &PositiveSkillConfig::GetInstance(), &PassiveSkillConfig::GetInstance()})
        table->load(readFile("content/tables/" + table->fileName() + ".txt").value());
    for (const auto skill : SkillConfig::GetInstance().rows()) {
        const auto positive = PositiveSkillConfig::GetInstance().GetConfigItem(skill->id);
        const auto passive = PassiveSkillConfig::GetInstance().GetConfigItem(skill->id);
        EXPECT_TRUE(skill->passive ? passive && PassiveDescriptor::find(passive->type) : positive && TypeRegistry<PositiveSkillData>::find(positive->type)) << skill->id;
    }
}

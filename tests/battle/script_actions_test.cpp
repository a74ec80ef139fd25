// Callbacks that scripts register in a battle, and references that scripts keep.
#include "battle/battle_test.h"
#include "platform/scripts/script.h"

/// Each list takes a table with a function `HandleAction`. Its result replaces the value that it may change.
TEST_F(BattleTest, ScriptsCanRegisterBattleCallbacks) {
    ScriptEngine script;
    const auto run = [&](const std::string& code) {
        return joinValues(script.run("local units = UnitMgr.GetInstance local hero = units.Major " + code, "test.lua"));
    };
    run(R"(killed = {mType = 17, HandleAction = function(self, school, place, monster)
               heard = heard .. 'kill ' .. school .. ' ' .. monster.mCfg.id .. ';'
           end}
           units:AddMonsterKillAction(killed))");  // before a hero exists
    LogicHero& hero = battle.hero();
    battle.row<PositiveSkillConfig>({{"id", 7}, {"type", EHeroSkillType::FeiJianShu}, {"cd", 3}});
    battle.row<SkillConfig>({{"id", 7}});
    run(R"(
        local function says(name, answer)
            return {mType = 1, HandleAction = function(self, ...)
                heard = heard .. name
                for _, value in ipairs{...} do
                    heard = heard .. ' ' .. (math.type(value) and ('%g'):format(value) or value.id or value.mCfg.id)
                end
                heard = heard .. ';'
                return answer
            end}
        end
        units:AddMonsterHurtAction(says 'hit')
        units:AddBossEliteHurtAction(says 'elite')
        hero:AddHurtAction(says('hurt', 30))
        hero:AddSkillAction(says 'used')
        hero:AddAddSkillAction(says 'learnt')
        hero.mHeroData:AddAttrChangeAction(EAttrType.Hp, says 'hp'))");
    const auto heard = [&](const std::string& code) { return run("heard = '' " + code + " return heard"); };
    EXPECT_EQ(heard("monster = units:AddMonster(1, {x = 5, y = 0, z = 0}) monster:HandleHited(100, 9, 2, 1)"), "hit 2 1 100 9;;");
    EXPECT_EQ(heard("units:AddMonster(2, {x = 9, y = 0, z = 0}):HandleHited(100, 9, 2, 1)"), "elite 2 2 100 9;hit 2 2 100 9;;");
    EXPECT_EQ(heard("units:RemoveMonster(monster, 0, 3)"), "kill 3 1;;");
    EXPECT_EQ(heard("hero:HandleHited(100, 0, 1, 1)"), "hurt 100;hp 970;;");  // the damage that the callback returned
    EXPECT_EQ(heard("hero:AddSkill(7)"), "learnt 7;;");
    EXPECT_EQ(heard("hero:HandleUseSkillAction(2, 4)"), "used 2 4;;");
    EXPECT_EQ(heard("heard = hero:handleHurtAction(50)"), "30;");
    EXPECT_EQ(run("return units:GetMonsterKillAction(17) == killed, units:GetMonsterKillAction(5), hero:GetHurtAction(1) ~= nil"),
              "True;;True;");
    run("units:RemoveMonsterKillAction(killed)");
    EXPECT_EQ(heard("units:RemoveMonster(units:AddMonster(1, {x = 5, y = 0, z = 0}), 0, 3)"), ";");
    EXPECT_THROW(run("hero:AddHurtAction(print)"), ScriptError);
    EXPECT_THROW(run("hero:AddHurtAction{HandleActoin = print}"), ScriptError);

    // Some passive skills exist only once: a higher level passes its row to the existing callback.
    learnPassive("8", "31", "[0.5]");
    EXPECT_EQ(run("return hero:CheckHaveOnceAction(31), hero:GetOnceChangeAction(31).mCfg.id, hero:CheckHaveOnceAction(32)"),
              "True;8;False;");
    run("hero:AddOnceChangeAction(31, {initData = function(self, row) level = row.id end})");
    learnPassive("9", "31", "[0.7]", true);
    EXPECT_EQ(run("return level, hero.mPassiveSkillLst.Count"), "9;1;");
    EXPECT_FLOAT_EQ(hero.mActions.find(EPassiveSkillType::PassiveHuDunAttackUp)->value(0), 0.7f);
}

/// Using an object after its end raises an error, even if a script tried to keep it.
TEST_F(BattleTest, ReferencesInScriptsExpireWithTheBattle) {
    battle.hero();
    learnPassive("7", "10", "[5]");
    battle.monster(1, {5, 0, 0});
    ScriptEngine script;
    script.run(R"(
        local units = UnitMgr.GetInstance
        kept = {passive = units.Major.mPassiveSkillLst[0], monster = units.mMonsterLst[0], data = units.mMonsterLst[0].mData}
        kept.monster.transform:SetParent(nil))", "test.lua");
    GameMgr::GetInstance().ClearDatas();
    frames(3);
    for (const char* use : {"kept.passive.mUnit", "kept.monster.mMonsterData", "kept.monster:RecoverAllHp()", "kept.data.HP"})
        try {
            script.run(std::string("return ") + use, "test.lua");
            ADD_FAILURE() << use;
        } catch (const ScriptError& error) {
            EXPECT_THAT(error.what(), testing::HasSubstr("was destroyed")) << use;
        }
}

/// Scripts can create the data of a monster and pass it to a new or an existing one. Two monsters cannot share it.
TEST_F(BattleTest, ScriptsCanCreateMonsterData) {
    battle.hero();
    ScriptEngine script;
    const auto run = [&](const std::string& code) {
        return joinValues(script.run("local units = UnitMgr.GetInstance " + code, "test.lua"));
    };
    EXPECT_EQ(run("data = UnitMonsterData() data:initData{{x = 4, y = 0, z = 0}, 1, 77777} data.mMaxHp, data.mHp = 50, 50 "
                  "local monster = units:AddMonster(data) "
                  "return monster.Pos.x, monster.mData.HP, units:GetMonster(77777) == monster, monster.gameObject.name"),
              "4;50;True;077777;");
    EXPECT_THROW(run("units:AddMonster(data)"), ScriptError);
    EXPECT_EQ(run("other = units:AddMonster(1, {x = 9, y = 0, z = 0}) other:SetMonsterData(data) "
                  "return units:GetMonster(77777).Die, other.mData.HP"), "True;50;");
    script.run("data = nil collectgarbage()", "test.lua");
    frames(5, 0.1f);
    EXPECT_EQ(run("return other.mData.HP"), "50;");
    EXPECT_EQ(run("local own = UnitHeroData() own.mMaxQiHp = 9 own.QiHp = 3 own.HP = 5 own:CollectExp(2) return own.QiHp"), "3;");
    EXPECT_THROW(run("return UnitMgr()"), ScriptError);
}

/// A pet keeps the attributes of a script only until it returns to its pool.
TEST_F(BattleTest, ScriptsCanCreatePetData) {
    battle.unit(4, "LogicPet", "UnitRender", "Partner");
    battle.row<PetConfig>({{"id", 1}, {"modelId", 4}});
    battle.hero();
    EXPECT_EQ(joinValues(ScriptEngine().run(R"(
        local units, data = UnitMgr.GetInstance, UnitPetData()
        local pet = units:AddPet(1)
        data.mMaxHp = 7
        pet:initPetData(data)
        local own = pet.mData.mMaxHp
        pet:ReleaseLogic()
        return own, units:AddPet(1) == pet, pet.mData.mMaxHp)", "test.lua")), "7;True;1000;");
}

/// Experience and health at the limits of their types do not overflow.
TEST_F(BattleTest, LargeNumbersStayInBounds) {
    LogicHero& hero = battle.hero();
    ScriptEngine script;
    script.run("max, min, hero = 2147483647, -2147483648, UnitMgr.GetInstance.Major data = hero.mHeroData", "test.lua");
    for (const char* code : {
             "data.mExp = max hero:HandleCollectExp(max)", "data.mNextExp = min hero:HandleCollectExp(1)",
             "data.mMaxHp, data.mCurMaxHp, data.mHp = math.maxinteger, math.maxinteger, math.maxinteger hero:AddHp(max)",
             "data.mHp = math.mininteger hero:HandleHited(max, 0, 1, 1) hero:HandleHpLow(max)"})
        EXPECT_NO_THROW(script.run(code, "test.lua")) << code;
    EXPECT_FALSE(hero.Die());
}

#include "battle/battle_test.h"
#include "platform/scripts/script.h"

using TreeTest = BattleTest;

/// Scripts use trees of their own: they register one, bind it to a unit and tick it. A tree that was released twice serves only
/// one unit.
TEST_F(TreeTest, ScriptsCreateAndRunTrees) {
    battle.row<MonsterConfig>({{"id", "3"}, {"modelId", "2"}, {"hp", "1000"}, {"radius", "0.4"}, {"ai", "1200"}});
    ScriptEngine script;
    const auto run = [&](const std::string& code) {
        return joinValues(script.run("local trees, units = BTPoolMgr.GetInstance, UnitMgr.GetInstance " + code, "test.lua"));
    };
    run("trees:AddBTTreeCreateFunc(1200, RegisterClass.CreatePixiuAI) trees:PreLoad(1200)");
    EXPECT_THROW(run("trees:AddBTTreeCreateFunc(1, RegisterClass.CreatePixiuAI)"), ScriptError);  // the id of another tree
    EXPECT_EQ(run("return trees:Contains(1200), trees:Contains(1201)"), "True;False;");

    const LogicMonster& monster = battle.monster(3, {5, 0, 0});
    EXPECT_EQ(run("return trees:Contains(1200), units.mMonsterLst[0].mBTree.mPoolId"), "False;1200;");
    EXPECT_EQ(run("tree = trees:Spawn(1) tree:BindObject(units.mMonsterLst[0].gameObject, true) tree:Tick(0.3) "
                  "return tree:GetVariableValue('own') == units.mMonsterLst[0], tree:GetVariables().Count"), "True;16;");
    EXPECT_EQ(run("local own = units.mMonsterLst[0] return tree:ToString() == own.gameObject.name .. ' UID:' .. own.mUid .. "
                  "' AIID=1 root->root->born->记录出生点 result=SUCCESS'"), "True;");
    EXPECT_EQ(run("tree:Release() trees:Despawn(1, tree) tree:Tick(0.3) return trees:Spawn(1) == tree, trees:Spawn(1) == tree"),
              "True;False;");

    run("units.mMonsterLst[0].mBTree:Release()");
    EXPECT_FALSE(monster.mBTree);
    frames(5, 0.1f);
}

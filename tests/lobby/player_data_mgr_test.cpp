/*
 * Drives the player manager through Lua chunks and compares the text of their results with the
 * expected text. The cases of a table run in order on one script engine and the same managers, so
 * a case starts from the state, and from Lua globals such as `hero`, that earlier cases left.
 * Moving or removing a case therefore changes what later ones see. The test of the play time works
 * differently: it lets frames pass and reads the raised events.
 */
#include "lobby/player_data_mgr.h"

#include "lobby_test.h"

class PlayerTest : public LobbyTest {
   protected:
    PlayerTest() {
        // Items 106 and 107 share slot 6, but 107 has skillid 0. This lets the tests tell a skill
        // from equipment (55) from the hero's default (11). Hero 9 deliberately gets no row.
        rows<HeroConfig>("id defaultSkill", {"1 11", "2 12"});
        rows<ItemConfig>("id type equipSlot", {"101 1 1", "106 6 6", "107 6 6"});
        rows<EquipmentAttConfig>("id skillid", {"106 55", "107 0"});
        rows<AttrColourConfig>("id type", {"5 1", "6 2", "7 3"});
        // `player` and `role` are globals because later chunks use them. `role` wraps its
        // arguments in one message, so `role(a, b)` is a single push with two heroes.
        run(R"(
            player = PlayerDataMgr.GetInstance
            function role(...) player:UpdateRole(sRoleUpdate{Roles = {...}}) end)");
    }
};

TEST_F(PlayerTest, TheProfileFollowsTheServer) {
    // `2^40 | 0` turns Lua's float into the integer 1099511627776, which needs more than 32 bits.
    // A second initData keeps the name and the current hero, while updateData changes both and
    // leaves mFisrtLv at 5. RoleID 8 has no hero here, so mCurRoleId becomes 8 but mCurHero stays
    // 1.
    const LobbyCase cases[] = {
        {"return player.mLimitTime, player.mFortLv, player.mFisrtLv, player.mLv, player.mName", "-1 1 1 1 "},
        {"player:initData(sPlayer{NickName = '玉\\xff', Lv = 4, RoleID = 2, FreeReroll = 1, PowerTime = {5, 2^40 | 0}}) "
         "return player.mName, player.mFortLv, player.mFisrtLv, player.mTianGuanChiFu, player.mPowerTime[1]",
         "玉\xEF\xBF\xBD 4 4 True 1099511627776"},
        {"player:initHeroData(sRoleList{Roles = {{Id = 1}, {Id = 2}}}) return player.mCurHero.mId", "2"},
        {"player:initData(sPlayer{NickName = 'old', Lv = 5, RoleID = 1}) return player.mName ~= 'old', player.mCurHero.mId",
         "True 2"},
        {"player:updateData(sPlayerUpdate{NickName = 'new', Lv = 6, RoleID = 1}) "
         "return player.mName, player.mFortLv, player.mFisrtLv, player.mCurHero.mId", "new 6 5 1"},
        {"player:updateData(sPlayerUpdate{RoleID = 8, SignCard = 5, NoAds = 1}) "
         "return player.mCurRoleId, player.mCurHero.mId, player:GetCardUnlockCount()", "8 1 1"},
        {"player:updateData(sPlayerUpdate{ManaAir = 1, ManaStone = 2, Water = 3, Power = 4, Luck = 5, Relic = 6}) "
         "return player.mManaAir, player.mManaStone, player.mWater, player.mPowerNum, player.mLuck, player.mRelic",
         "1 2 3 4 5 6"},
        {"player:UpdatePowerShopInfo(sPowerShopInfo{Num = {3}}) return player.mPowerShopAdTimes, player.mPowerShopBuyTimes",
         "3 0"},
    };
    for (const auto& [code, expected] : cases) EXPECT_EQ(run(code), expected) << code;
}

TEST_F(PlayerTest, PartialHeroUpdatesKeepOtherFields) {
    // An equipment record without Num counts as 0 and takes the item off. Swapping 106 for 107 in
    // one update keeps skill 55, and taking 107 off as well brings back 11. In the second case
    // mExp becomes 9 and mOldExp keeps the previous 5, while HpMax stays 100 because the record
    // names only Attack.
    const LobbyCase cases[] = {
        {"role{Id = 1, Exp = 5, Attrs = {{Attr = 0, Value = 100}, {Attr = 17, Value = 2}}} hero = player:GetHero(1) "
         "return hero.mExp, hero.mOldExp, hero.mAcupoint, hero.mOldAttr.Count", "5 5 2 2"},
        {"role{Id = 1, Exp = 9, Attrs = {{Attr = 1, Value = 7}}} "
         "return hero.mExp, hero.mOldExp, hero.mOldAttr.Count, hero.mAttrDict[eAttr.HpMax].AttrValue, "
         "hero.mAttrDict[eAttr.Attack].AttrValue",
         "9 5 2 100 7"},
        {"return hero.mSkillId", "11"},
        {"role{Id = 1, Equips = {{Uid = 1, Id = 106, Num = 1}}} return hero.mSkillId, hero:CheckInEquipBySlot(6)", "55 True"},
        {"role{Id = 1, Equips = {{Uid = 1, Id = 106}, {Uid = 2, Id = 107, Num = 1}}} return hero.mSkillId", "55"},
        {"role{Id = 1, Equips = {{Uid = 2, Id = 107}}} return hero.mSkillId, hero:GetEquips().Count", "11 0"},
        {"role{Id = 1, SetsProperties = {6}, AcupointProperties = {5, 5}, Equips = {{Uid = 3, Id = 101, Num = 1, "
         "MainAttr = {Attr = 1, Value = 4}, Properties = {5, 6, 7, 8}}}} "
         "RelicMgr.GetInstance:Update(sRelicInfo().Relics, {9}) "
         "local t = {} for _, id in pairs(hero:GetPropertys()) do t[#t + 1] = id end "
         "return table.concat(t, ' '), hero:GetUnlockProperties().Count, hero:GetBaseVale(1), hero:CheckSets(6)",
         "6 7 6 5 5 9 4 4 True"},
        {"role{Id = 9} return player:GetHero(9).mSkillId, player:GetHeros()[1].mId", "0 9"},  // no row in HeroConfig
    };
    for (const auto& [code, expected] : cases) EXPECT_EQ(run(code), expected) << code;
}

/// The server moves an item between heroes in one push or in two, in any order.
TEST_F(PlayerTest, ItemsMoveBetweenHeroes) {
    run("role({Id = 1}, {Id = 2}) "
        "function equip(hero, count) return {Id = hero, Equips = {{Uid = 5, Id = 101, Num = count}}} end");
    // Every round first gives item 5 back to hero 1, since the round before left it with hero 2.
    // When `on` comes before `off`, the late removal from hero 1 must not clear the new wearer, so
    // HeroId has to be 2 in every order.
    for (const std::string order : {"role(off, on)", "role(on, off)", "role(off) role(on)", "role(on) role(off)"})
        EXPECT_EQ(run("role(equip(1, 1), equip(2, 0)) local off, on = equip(1, 0), equip(2, 1) " + order +
                      " local worn = GoodDataMgr.GetInstance:GetBeEquip(5) "
                      "return player:GetHero(1):GetEquips().Count, player:GetHero(2):GetEquipDataBySlot(1) == worn, "
                      "worn.mId, worn.mNum, worn.HeroId"),
                  "0 True 5 1 2") << order;
}

TEST_F(PlayerTest, DungeonsShowTheirRewards) {
    // Only the dungeon at index 0 has rewards, so a check is true where that index lies on the
    // side asked about: left of 99 and right of -1. Index 2147483647 is the largest 32-bit int,
    // where adding one would overflow.
    const LobbyCase cases[] = {
        {"player:InitDungeonData(sDungeonList{Dungeons = {"
         "{Id = 1, Status = 2, Rewards = {0, 2, 1}}, {Id = 2, Status = 1}, {Id = 3}}}) "
         "return player:GetDungeonMapIndex(), player.mDungeonLst[0]:ToString()", "1 DungeonData   id=1 status=2 reward=[0,2,1]"},
        {"return player:CheckLeftGungeonRed(0), player:CheckLeftGungeonRed(99), "
         "player:CheckRightGungeonRed(0), player:CheckRightGungeonRed(-1)",
         "False True False True"},
        {"return player:CheckRightGungeonRed(2147483647), player:CheckDungeonUnlock(1), player:CheckDungeonUnlock(2)",
         "False True False"},
    };
    for (const auto& [code, expected] : cases) EXPECT_EQ(run(code), expected) << code;
}

TEST_F(PlayerTest, PlayTimeLimitIsReportedOnce) {
    SceneObject::create().add<PlayerDataScript>();
    PlayerDataMgr::GetInstance().mLimitTime = 0.5f;
    frames(20);
    EXPECT_EQ(events(), "");
    // events() empties its record, so the next check covers just these frames. A second report
    // among them would read "PlayTimeLimit PlayTimeLimit".
    frames(20);
    EXPECT_EQ(events(), "PlayTimeLimit");
}

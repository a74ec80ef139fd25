/*
 * Runs Lua code against the managers of the lobby and compares the text of its results. A test
 * first fills the config tables it needs, sets the clock where times matter, and sends messages
 * written as Lua tables. Return values are joined by spaces, with true as `True` and nil as
 * nothing, so a double or trailing space in an expected text counts. Script globals and the
 * managers' data last for the whole test: many cases build on earlier ones, so their order
 * matters. events() gives the events raised since its last call.
 */
#include "lobby_test.h"

TEST_F(LobbyTest, PillsExpire) {
    // One unit of buff 1 lasts 600 seconds. Buff 2 has time 0, so whatever is left of it counts as
    // a single unit instead of being divided by zero.
    rows<DrugBuffConfig>("id effect time", {"1 15 600", "2 20 0"});
    rows<DrugHoleEffectConfig>("id expBuff", {"1 5"});
    rows<DrugHoleCountConfig>("id number", {"1 1", "2 2"});
    // The last column, useMax, is 2. In the last case a DrugCount of 2 for id 201 reaches it, so
    // CheckPropertyDrugs turns false again.
    rows<DrugConfig>("id costState type useMax", {"201 1 1 2"});
    rows<ItemConfig>("id type", {"201 55"});
    setClock(1000);
    // Each push replaces the contents of record 1: buff 2 is gone after a push that leaves it out.
    // Buff 1 stays the same object and is updated in place, so scripts may keep a reference to it.
    run(R"(
        drugs, player = DrugRoleMgr.GetInstance, PlayerDataMgr.GetInstance
        function push(r)
            r.Id = 1
            drugs:UpdateData(sDrugHoleUpdate{Roles = {r}}.Roles)
            return drugs:GetDrugRoleById(1)
        end)");
    // With the clock at 1000, an end time of 2500 leaves 1500 seconds: three units of 600, rounded
    // up, and 1500 - 2 * 600 = 300 left of the current one. At 1600 exactly one full unit is left,
    // so the results are 1 and 600, not 0. GetBuff without an id adds the effects, (15 + 20) /
    // 1000 = 0.035. The two cards of the player raise the total from 8 to 18. CheckPropertyDrugs
    // needs hero level 37; 36 is still too low.
    const LobbyCase cases[] = {
        {"role = push{DrugTime = 970, DrugBuffs = {{Id = 1, Time = 2500}, {Id = 2, Time = 1100}}} buff = role:GetBuff(1) "
         "return buff.Time, buff:GetBuffNum(), buff:GetOneBuffTime(), role.DrugTime", "1500 3 300 -30"},
        {"return role:GetBuff(2):GetBuffNum(), role:GetBuff(2):GetOneBuffTime()", "1 100"},  // without `time` in its row
        {"return ('%.3f'):format(role:GetBuff()), role:CheckAutoPutDrug(), role.HoleCountLv, role:CheckAutoPutDrug()",
         "0.035 True 1 True"},
        {"return role:GetTotalBuff(), role.HoleEffectLv, role:GetTotalBuff()", "8 1 8"},
        {"player:initData(sPlayer{SignCard = 1, BigMonthCard = 1}) return role:GetTotalBuff()", "18"},
        {"push{DrugBuffs = {{Id = 1, Time = 1600}}, DrugHoles = {7}} "
         "return role:GetBuffs().Count, role:GetBuff(1) == buff, buff:GetBuffNum(), buff:GetOneBuffTime(), "
         "role:CurCultDrug(), role.UseDrugHoleCount",
         "1 True 1 600 7 1"},
        {"return drugs:CheckPropertyDrugs()", "False"},  // the hero's data has not arrived yet
        {"player:initHeroData(sRoleList{Roles = {{Id = 1, Lv = 36}}}) "
         "GoodDataMgr.GetInstance:initData(sBagList{Items = {{Uid = 1, Id = 201, Num = 1}}}) "
         "return drugs:CheckPropertyDrugs()", "False"},
        {"player:GetHero(1).mLv = 37 return drugs:CheckPropertyDrugs()", "True"},
        {"push{DrugCount = {[201] = 2}} return drugs:CheckPropertyDrugs(), role.mDrugCount[201], role.HoleMaxCountLv",
         "False 2 2"},
    };
    for (const auto& [code, expected] : cases) EXPECT_EQ(run(code), expected) << code;
}

TEST_F(LobbyTest, TasksReadyToClaimComeFirst) {
    // Sorting by `sort` alone would give 4 3 2 1, so the expected lists show that the state goes
    // first.
    rows<TaskConfig>("id type sort", {"1 1 5", "2 1 3", "3 2 1", "4 1 0"});
    rows<NewPlayerTaskConfig>("id type", {"1 1", "2 9", "3 1", "4 1"});
    run(R"(
        function ids(tasks)
            local t = {}
            for _, task in pairs(tasks) do t[#t + 1] = task.mId end
            return table.concat(t, ' ')
        end)");
    // State 1 comes first, then 0, then 2. Within a state the smaller `sort` wins, so task 2 (3)
    // precedes task 1 (5), and task 4 is last in spite of its 0. GetDaliyRewards keeps only state
    // 1, in the order received. Day 9 is read as 7. The last case calls CheckReward before and
    // after reading Day, and the answer changes from True to False, so this read has a side
    // effect.
    const LobbyCase cases[] = {
        {"list = {{Id = 1, State = 1}, {Id = 2, State = 1}, {Id = 3}, {Id = 4, State = 2}} "
         "tasks = TaskMgr.GetInstance tasks:InitData(sTaskInfo{DailyTasks = list, OneTimeTasks = list}) "
         "return ids(tasks:GetDailyTasks()), ids(tasks:GetTaskByType(1)), ids(tasks:GetDaliyRewards()), "
         "ids(tasks:GetUnlockTaskByType(2))",
         "2 1 3 4 2 1 4 1 2 "},
        {"seven = SevenMgr.GetInstance seven:InitData(sSevenInfo{Day = 9, Tasks = list, MainState = {0, 1}}) "
         "return ids(seven:GetDailyTasks()), ids(seven:GetTaskByDay(1)), ids(seven:GetRewardTasksByDay(1)), "
         "seven:CheckDayReward()",
         "1 2 3 4 1 3 4 1 True"},
        {"seven.mDailyTaskDict[1].mState = 2 return seven:CheckReward(), seven.Day, seven.mDay, seven:CheckReward()",
         "True 7 7 False"},
    };
    for (const auto& [code, expected] : cases) EXPECT_EQ(run(code), expected) << code;
}

TEST_F(LobbyTest, MailsAreShownForSevenDays) {
    rows<ItemConfig>("id quality", {"1 4"});
    // Seven days are 604800 seconds, so the limit is 1000000 - 604800 = 395200. Mail 1 is exactly
    // that old and hidden; mail 2 is one second younger and shown.
    setClock(1000000);
    run("mails = MailMgr.GetInstance function push(...) mails:Update(sMailUpdate{Mails = {...}}.Mails) end "
        "function ids(all) local t = {} for _, m in pairs(all) do t[#t + 1] = m.mId end return table.concat(t, ' ') end");
    // Mail 4 is the newest, but IsGet = 2 hides it. Mail 3 precedes the older mail 2 and has IsGet
    // = 1, so only mail 2 counts as unread.
    EXPECT_EQ(run("push({Id = 1, Time = 395200}, {Id = 2, Time = 395201}, {Id = 3, Time = 500000, IsGet = 1}, "
                  "{Id = 4, Time = 600000, IsGet = 2}) "
                  "return ids(mails:GetMails()), ids(mails:GetNotReadMail())"), "3 2 2");
    EXPECT_EQ(events(), "");
    // The invalid byte in the title is replaced by U+FFFD, the bytes EF BF BD. The expected
    // literal is split before the last letter because C++ would otherwise read `b` as another hex
    // digit of the escape. The new time also moves mail 2 to the front.
    EXPECT_EQ(run("push({Id = 2, Time = 900000, IsGet = 1, Title = 'a\\xffb'}) "
                  "return ids(mails:GetMails()), mails.mMails[2].mTitle"),
              "2 3 a\xEF\xBF\xBD" "b");
    EXPECT_EQ(events(), "RefreshMails");
    // Item 1 brings no quality and gets 4 from its table row. That ties with item 7, and the first
    // one wins. Mail 6 has no items, so its best item is nil, and its time of 0 is far beyond the
    // seven days.
    EXPECT_EQ(run("push({Id = 5, Items = {{Id = 9, Quality = 2}, {Id = 1}, {Id = 7, Quality = 4}}}, {Id = 6}) "
                  "return mails.mMails[5]:GetTopQuality().Id, mails.mMails[6]:GetTopQuality(), mails.mMails[6]:CheckTime()"),
              "1  False");
}

TEST_F(LobbyTest, TimesUseTheServerClock) {
    rows<SeedConfig>("id plantState", {"301 1", "302 2"});
    setClock(100);
    // In Lua 0 counts as true, so `r.Uid or 5` replaces only a missing uid, and the case with Uid
    // = 0 really sends 0.
    run("farm = FarmPlantMgr.GetInstance farm:InitData(sFarmInfo()) "
        "function plant(r) r.Index = 1 farm:Update(sFarmUpdate{Farms = {r}}) return farm.mFramDic[1] end "
        "function mission(r) r.Uid = r.Uid or 5 local m = MissionData() m:Init(pMission(r)) "
        "return m:IsWait(), m:IsIng(), m:isFinish() end");
    // A time equal to the clock has already passed: at 100 the plant is ripe, the mission finished
    // and the gift gone, while 101 is still running. A mission waits only with time 0 and without
    // roles; with roles, or with uid 0, none of the three states applies. A plot without a seed id
    // has no plant but keeps the config row of the last one, here plantState 2.
    const LobbyCase cases[] = {
        {"return farm.mFramDic.Count, farm.mFramDic[24].mIndex", "24 0"},
        {"local p = plant{Unlock = 1, Id = 301, Time = 100} return p:IsHarvest(), p:IsCanUpdate(), p.mCfg.plantState",
         "True False 1"},
        {"local p = plant{Unlock = 1, Id = 302, Time = 101} return p:IsHarvest(), p:IsCanUpdate(), p.mCfg.plantState",
         "False True 2"},
        {"local p = plant{Unlock = 1} return p:IsHarvest(), p:IsHavePlant(), p.mCfg.plantState", "False False 2"},
        {"return mission{Time = 0}", "True False False"},
        {"return mission{Time = 101, RoleIDs = {1}}", "False True False"},
        {"return mission{Time = 100, RoleIDs = {1}}", "False False True"},
        {"return mission{Time = 0, RoleIDs = {1}}", "False False False"},
        {"return mission{Time = 0, Uid = 0}", "False False False"},
        {"local shop = ShopMgr.GetInstance shop:InitData(sShopInfo{Gifts = {{Id = 1, Time = 100}, {Id = 2, Time = 101}}}) "
         "return shop:GetGifts().Count, shop:GetGifts()[0].Id", "1 2"},
    };
    for (const auto& [code, expected] : cases) EXPECT_EQ(run(code), expected) << code;
}

TEST_F(LobbyTest, OnlyScriptsEndAGuide) {
    // Guide 1 is sent twice and then deleted, and 7 is unknown. Afterwards two guides are left,
    // and the first still has step 3. The update for guide 4 brings step 9, but its step count
    // stays 0, so a push does not change a guide that is already there.
    EXPECT_EQ(run("guides = GuideDataMgr.GetInstance "
                  "guides:InitGuideData(sGuideList{Guides = {{Id = 1, Steps = {3}}, {Id = 4}, {Id = 1}}}) "
                  "guides:UpdateGuideData(sGuideUpdate{Guides = {{Id = 4, Steps = {9}}}}) "
                  "guides:DeleteGuide(1) guides:DeleteGuide(7) "
                  "return guides.mCurLst.Count, guides.mCurLst[0]:CheckHaveStep(3), guides:CheckInBattle(), "
                  "guides.mCurLst[1]:ToString()"),
              "2 True True GuideData id=4 stepCount=0");
    EXPECT_EQ(run("guides:HandleComplateGuide(1) return guides:CheckInBattle()"), "False");
    // The four calls after InitGuideData raise only two updates together.
    EXPECT_EQ(events(), "GuideInit GuideUpdate GuideUpdate");
}

TEST_F(LobbyTest, TheLatestWinnersComeFirst) {
    // shows(first, count) makes records with rising times, so shows(101, 25) runs from 101 to 125.
    // ends() gives the length and both ends of the list, enough to see where it was cut.
    run("raffle = RaffleMgr.GetInstance "
        "function shows(first, count) local t = {} for i = 1, count do t[i] = {Time = first + i - 1} end return t end "
        "function join(...) raffle:InitRaffleShow(sRaffleShowJoin{Shows = shows(...)}) end "
        "function push(...) raffle:UpdateRaffleShow(sRaffleShowUpdate{Shows = shows(...)}) end "
        "function ends() local all = raffle.mRaffleShowLst return all.Count, all[0].mTime, all[all.Count - 1].mTime end");
    // join keeps all 30 records. A push goes to the front, and old records fill the list up to 20:
    // 19 new ones leave room for just one old one, 101. A push of 25 is kept whole, and the next
    // push, even an empty one, cuts the list back to 20.
    const LobbyCase cases[] = {
        {"return raffle.mStepTime, raffle.mStepStage, raffle.mNormalCount, raffle.mUpCount, raffle.mUpTime, raffle.mUpItems",
         "1 2 3 4 5 "},
        {"join(1, 30) return ends()", "30 1 30"},
        {"push(101, 25) return ends()", "25 101 125"},
        {"push(0, 0) return ends()", "20 101 120"},
        {"push(201, 19) return ends()", "20 201 101"},
        {"push(301, 20) return ends()", "20 301 320"},
        // Replaced objects stay valid for the screen that shows them.
        {"last = raffle.mRaffleShowLst[19] push(401, 1) push(402, 1) return last.mTime", "320"},
    };
    for (const auto& [code, expected] : cases) EXPECT_EQ(run(code), expected) << code;
    // Drops the events of the cases above.
    events();
    // Only the first suit that was not in the previous list is reported: 9, but not 12. Without a
    // new suit there is a plain update, also for an empty list.
    run("function suits(...) local t = {} for i, id in ipairs{...} do t[i] = {SuitID = id} end "
        "raffle:UpdateSuitData(sSuitRaffleUpdate{Suits = t}) end suits(7) suits(7, 9, 12) suits(9) suits()");
    EXPECT_EQ(events(), "RaffleSuitNew:7 RaffleSuitNew:9 RaffleSuitUpdate RaffleSuitUpdate");
}

TEST_F(LobbyTest, FurnacesAndRecipesOpenWithTheDungeons) {
    // Item 999 of recipe 9 has no row here, so this recipe is counted but not found by type.
    rows<ItemConfig>("id type", {"201 54"});
    rows<AlchemyConfig>("id produceMinID dungeon", {"5 201 0", "2 201 7", "9 999 0"});
    rows<FurnaceConfig>("id dungeon", {"1 0", "2 7", "4 8"});
    rows<FurnaceLvConfig>("id type level percent doublePercet manaCostDown",
                          {"1 2 1 [1,2,3,4,5] 10 3", "2 2 5 [6,6] 20 -2", "3 4 1 [1,1,1,1,1] 40 8"});
    // Dungeon 7 opens recipe 2. The cost reduction is at first 3 + 8 = 11; at level 5 the first
    // furnace has -2, which adds nothing, so 8 is left. Level 9 has no row and becomes 5, the
    // highest one. Weights are read by position from 0: index 4 of [1,2,3,4,5] is 5, and in [6,6]
    // it lies past the end and gives 0.
    const LobbyCase cases[] = {
        {"a = AlchemyMgr.GetInstance "
         "return a.FurnaceMaxNum, a:GetAlchemys().Count, a:GetDoublePercent(), a:GetManaCostPercet(), a:GetCostDown()",
         "2 2 10 0 11"},
        {"PlayerDataMgr.GetInstance:InitDungeonData(sDungeonList{Dungeons = {{Id = 7, Status = 2}}}) "
         "return a:GetAlchemysByType(54).Count, a:GetManaCostPercet(), a:GetUnlockFurnacesWeight()[4], a:GetDoublePercent()",
         "2 3 5 10"},
        {"a:GetFurnace(1):Updata(9) "
         "return a:GetFurnace(1).mLv, a:GetUnlockFurnacesWeight()[1], a:GetUnlockFurnacesWeight()[4], a:GetCostDown()",
         "5 6 0 8"},
        {"local all = a:SortAlchmey(a:GetAlchemys(), true) return all[0].mId, all[1].mId, all[2].mId", "9 5 2"},
        {"local recipe = AlchemyData() recipe:InitData(77) return recipe.mCfg", ""},
    };
    for (const auto& [code, expected] : cases) EXPECT_EQ(run(code), expected) << code;
}

TEST_F(LobbyTest, RelicsOpenTheNextStep) {
    rows<RelicConfig>("id stepNumber local classType path", {"1 1 4 2 []", "2 2 5 2 [1,99]", "5 5 6 3 [2]", "6 1 7 2 []"});
    rows<RelicLvConfig>("id relicId level attrId", {"1 1 1 11", "2 1 2 12", "3 2 1 0", "4 5 1 11", "5 5 4 12", "6 5 10 12"});
    // Step 2 needs one unlocked relic and step 3 needs three, so a single relic moves the test
    // from step 1 to 2.
    rows<RelicStepConfig>("id number", {"1 0", "2 1", "3 3", "6 0"});
    rows<AttrColourConfig>("id type", {"11 2", "12 2"});
    run("r = RelicMgr.GetInstance function push(id, lv) r:Update(sRelicUpdate{Relics = {{Id = id, Lv = lv}}}.Relics, {8}) "
        "return r:GetRelic(id) end");
    // Relic 2 can be unlocked once relic 1 is; 99 in its path has no row and does not block it. A
    // level beyond the table takes the last row, so 12 becomes 10. Level 0 locks relic 5 again,
    // which leaves one unlocked. GetRelic with three numbers searches by stepNumber, local and
    // classType: 1, 7, 2 is relic 6. Unknown ids give nil.
    const LobbyCase cases[] = {
        {"return r.mCurStep, r.CurUnlockCount, r:GetRelic(1):CanUnlcok(), r:GetRelic(2):CanUnlcok(), r:GetRelic(6).mLvCfg",
         "1 0 True False "},
        {"local relic = push(1, 2) return r.mCurStep, r:GetRelic(2):CanUnlcok(), relic.mLvCfg.level, r.mRelicProperties[0]",
         "2 True 1 8"},
        {"local relic = push(5, 3) return relic.mLvCfg.level, relic.mAttrColourConfig.id, relic:CheckShow()", "4 11 False"},
        {"return push(5, 12).mLvCfg.level, push(5, 0):CheckLock(), r:CheckUnlock(5), r.mCurUnlockCount", "10 True False 1"},
        {"return r:GetRelic(1, 7, 2).mId, r:GetRelic(9, 1, 1), push(77, 1), r:GetAttacks().Count", "6   0"},
    };
    for (const auto& [code, expected] : cases) EXPECT_EQ(run(code), expected) << code;
}

TEST_F(LobbyTest, ShopsAndStoresShowTheirOffers) {
    rows<ShopConfig>("id type", {"12 2", "21 2", "30 2", "31 1"});
    // GetAds keeps type 2, sorted by id, so 31 (type 1) and 99 (no row) are missing. The refresh
    // pairs hold the used number and the limit: 5 - 2 = 3 are left today, and 10 - 7 = 3 until the
    // next step. A pair with one number has the limit 0. The sign's end time, 1 << 40, needs more
    // than 32 bits. CultValue's Update replaces the 9 by 4 instead of adding.
    const LobbyCase cases[] = {
        {"shop = ShopMgr.GetInstance "
         "shop:InitData(sShopInfo{Pays = {{Id = 30, Time = 4}, {Id = 12}, {Id = 31}, {Id = 99}, {Id = 21}}}) "
         "local ads = shop:GetAds() "
         "return ads.Count, ads[0].Id, ads[1].Id, ads[2].Id, shop:CheckPayUnlock(30), shop:CheckPayUnlock(12)",
         "3 12 21 30 True False"},
        {"stores = Game.StoreDataMgr.GetInstance "
         "stores:initData(sStoreInfo{Stores = {{StoreID = 1, TodayRefresh = {2, 5}, TotalRefresh = {7, 10}, "
         "RefreshCost = {{Id = 1, Num = 50}}}, {StoreID = 2, TodayRefresh = {2}}}}) local s = stores:GetStoreData(1) "
         "return s.mResidueTimes, s.mTodayTotalTimes, s.mTotalTimes, s.mNextTimes, s.refreshCost[0].Num, "
         "stores:GetStoreData(2).mTodayTotalTimes",
         "3 5 7 3 50 0"},
        {"local npcs = NpcDataMgr.GetInstance "
         "npcs:InitData(sNpcList{Npcs = {{Id = 12, Location = 1}, {Id = 3, Location = 1}, {Id = 7, Location = 2}}}) "
         "local house = npcs:GetHouseNpc(1) return house.Count, house[0].mId, house[1].mId, npcs:GetHouseNpc(5).Count",
         "2 3 12 0"},
        {"local sign = SignMgr.GetInstance "
         "sign:UpdateData(sSignUpdate{GetDay = 1, Day = 2, IsGet = 3, IsReGet = 4, EndTime = 1 << 40}) "
         "return sign.mGetDay, sign.mDay, sign.mIsGet, sign.mIsReGet, sign.mEndTime", "1 2 3 4 1099511627776"},
        {"local slot = PackageData() slot:initData(3, true) return slot.mIndex, slot.mShortCut, slot:CheckHaveGood()",
         "3 True False"},
        {"local v = CultValue() v:Init(2, 9) v:Update(4) return v.type, v.value", "2 4"},
    };
    for (const auto& [code, expected] : cases) EXPECT_EQ(run(code), expected) << code;
}

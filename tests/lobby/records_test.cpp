/*
 * Checks how the managers of the lobby merge messages into the records they hold, and what scripts
 * get back for wrong or replaced lists. The largest test is driven by a table: for each feature it
 * builds Lua chunks that send the same ids and values, then reads the manager's container back as
 * text like `1=10 2=30`. The managers keep their state between chunks, so the order of the calls,
 * and of features that share a manager, is part of the expectations. The smaller tests use fixed
 * chunks and compare results or error texts.
 */
#include "lobby_test.h"

// The strings are pieces of Lua that are pasted into chunks. `list` and `push` must be statements
// that use the local variable `records`, and `container` must be something that `pairs` can walk.
// The expected texts list the entries in the order of that walk.
struct RecordCase {
    // Names the feature in the trace of a failed check, since the checks are the same lines for
    // all features.
    const char* what;
    const char* key;        ///< field of the message with the record's id
    const char* value;      ///< field of the message whose value changes
    const char* list;       ///< applies `records` as the reply to a request
    // Gets `records` in the same form as `list`, but usually wrapped in another message type. Some
    // features adjust the records first, for example to turn a step into a list of steps.
    const char* push;       ///< applies `records` as a push
    const char* container;  ///< expression for the map or list that scripts read
    // Pasted directly after `r.`, so it must be a single member name or valid Lua after a dot.
    const char* heldKey;    ///< member of its entries with the id
    // May be a path with dots. Parts that are numbers become indexes: `mSteps.0` reads
    // `r.mSteps[0]`, and `mMail.Time` reads `r.mMail.Time`.
    const char* heldValue;  ///< member of its entries with the value
    const char* afterLists;
    const char* afterPush;
};

/// Applies two replies, records 1 and 2 with value 10, then 1 and 3 with value 20, and a push of 2 and 4 with value 30.
/// Which values win differs between features, and scripts rely on it.
TEST_F(LobbyTest, EachFeatureMergesListsAndPushesByItsOwnRule) {
    // The bag case gives its records Id 51 and reads them back by type 51, so this row must have
    // both numbers.
    rows<ItemConfig>("id type", {"51 51"});
    // There is no row for relic 4, which the push also contains. The relic case reads back relics
    // 1 to 3 by id.
    rows<RelicConfig>("id stepNumber", {"1 1", "2 1", "3 1"});
    // Used by the check of the furnaces after the loop: three rows give a FurnaceMaxNum of 3.
    rows<FurnaceConfig>("id dungeon", {"1 1", "2 1", "3 1"});
    // The second list adds record 3 but does not touch the known record 1, which keeps 10.
    const char* addMissing = "1=10 2=10 3=20";
    // The second list overwrites record 1 with 20 and adds record 3. Record 2 is absent from it
    // and stays at 10. Features with "1=20 3=20" instead drop what the new list does not contain.
    const char* updateOrAdd = "1=20 2=10 3=20";
    // Pushes differ too. For missions and equipment sets a push replaces everything, giving "2=30
    // 4=30", while purchases and stores ignore the unknown id 4. NPCs depend on the size of the
    // push: one NPC is merged, but two replace the rest. The "NPCs" case must follow "one NPC",
    // because its lists find records 1 to 4 already there and so change nothing, which explains
    // "1=10 2=30 3=20 4=30".
    const RecordCase cases[] = {
        {"heroes", "Id", "Exp", "PlayerDataMgr.GetInstance:initHeroData(sRoleList{Roles = records})",
         "PlayerDataMgr.GetInstance:UpdateRole(sRoleUpdate{Roles = records})", "PlayerDataMgr.GetInstance.mHeroDict", "mId",
         "mExp", addMissing, "1=10 2=30 3=20 4=30"},
        {"dungeons", "Id", "Status", "PlayerDataMgr.GetInstance:InitDungeonData(sDungeonList{Dungeons = records})",
         "PlayerDataMgr.GetInstance:UpdateDungeonData(sDungeonUpdate{Dungeons = records})",
         "PlayerDataMgr.GetInstance.mDungeonLst", "mId", "mStatus", "1=20 3=20", "1=20 3=20 2=30 4=30"},
        {"bag", "Uid", "Num",
         "for _, r in ipairs(records) do r.Id = 51 end GoodDataMgr.GetInstance:initData(sBagList{Items = records})",
         "for _, r in ipairs(records) do r.Id = 51 end GoodDataMgr.GetInstance:UpdateGoods(sBagUpdate{Items = records}.Items)",
         "GoodDataMgr.GetInstance:GetMedicinesByType(51)", "mId", "mNum", updateOrAdd, "1=20 2=30 3=20 4=30"},
        {"pills", "Id", "ExpPool", "DrugRoleMgr.GetInstance:UpdateData(sDrugHoleInfo{Roles = records}.Roles)",
         "DrugRoleMgr.GetInstance:UpdateData(sDrugHoleUpdate{Roles = records}.Roles)", "DrugRoleMgr.GetInstance.DrugRoleDic",
         "mId", "mExpPool", updateOrAdd, "1=20 2=30 3=20 4=30"},
        {"daily tasks", "Id", "Current", "TaskMgr.GetInstance:InitData(sTaskInfo{DailyTasks = records})",
         "TaskMgr.GetInstance:UpdateData(sTaskUpdate{DailyTasks = records})", "TaskMgr.GetInstance.mDailyTaskDict", "mId",
         "mProgress", addMissing, "1=10 2=30 3=20 4=30"},
        {"one-time tasks", "Id", "Current", "TaskMgr.GetInstance:InitData(sTaskInfo{OneTimeTasks = records})",
         "TaskMgr.GetInstance:UpdateData(sTaskUpdate{OneTimeTasks = records})", "TaskMgr.GetInstance.mOneTimeTaskDict", "mId",
         "mProgress", addMissing, "1=10 2=30 3=20 4=30"},
        {"seven-day tasks", "Id", "Current", "SevenMgr.GetInstance:InitData(sSevenInfo{Tasks = records})",
         "SevenMgr.GetInstance:UpdateData(sSevenUpdate{Tasks = records})", "SevenMgr.GetInstance.mDailyTaskDict", "mId",
         "mProgress", addMissing, "1=10 2=30 3=20 4=30"},
        {"mails", "Id", "Time", "MailMgr.GetInstance:Update(sMailList{Mails = records}.Mails)",
         "MailMgr.GetInstance:Update(sMailUpdate{Mails = records}.Mails)", "MailMgr.GetInstance.mMails", "mId",
         "mMail.Time", updateOrAdd, "1=20 2=30 3=20 4=30"},
        {"missions", "Uid", "Time", "MissionMgr.GetInstance:Init(sMissionInfo{Missions = records})",
         "MissionMgr.GetInstance:Update(sMissionUpdate{Missions = records})", "MissionMgr.GetInstance:GetMissions()", "mUid",
         "mTime", "1=20 3=20", "2=30 4=30"},
        {"one NPC", "Id", "TaskID", "NpcDataMgr.GetInstance:InitData(sNpcList{Npcs = records})",
         "for _, r in ipairs(records) do NpcDataMgr.GetInstance:Update(sNpcUpdate{Npcs = {r}}) end",
         "NpcDataMgr.GetInstance:GetNpcDatas()", "mId", "mTaskID", addMissing, "1=10 2=30 3=20 4=30"},
        {"NPCs", "Id", "TaskID", "NpcDataMgr.GetInstance:InitData(sNpcList{Npcs = records})",
         "NpcDataMgr.GetInstance:Update(sNpcUpdate{Npcs = records})", "NpcDataMgr.GetInstance:GetNpcDatas()", "mId",
         "mTaskID", "1=10 2=30 3=20 4=30", "2=30 4=30"},
        {"guides", "Id", "Steps", "for _, r in ipairs(records) do r.Steps = {r.Steps} end "
         "GuideDataMgr.GetInstance:InitGuideData(sGuideList{Guides = records})",
         "for _, r in ipairs(records) do r.Steps = {r.Steps} end "
         "GuideDataMgr.GetInstance:UpdateGuideData(sGuideUpdate{Guides = records})", "GuideDataMgr.GetInstance.mCurLst", "mId",
         "mSteps.0", "1=20 3=20", "1=20 3=20 2=30 4=30"},
        {"plots", "Index", "Time", "FarmPlantMgr.GetInstance.mFarmSize = 3 "
         "FarmPlantMgr.GetInstance:InitData(sFarmInfo{Farms = records})",
         "FarmPlantMgr.GetInstance:Update(sFarmUpdate{Farms = records})", "FarmPlantMgr.GetInstance.mFramDic", "mIndex",
         "mTime", updateOrAdd, "1=20 2=30 3=20 4=30"},
        {"farm skills", "Type", "Lv", "FarmPlantMgr.GetInstance:InitData(sFarmInfo{FarmSkills = records})",
         "FarmPlantMgr.GetInstance:UpdateFarmSkill(sFarmSkillUpdate{FarmSkills = records})",
         "FarmPlantMgr.GetInstance.mFarmSkillDic", "Type", "Lv", addMissing, "1=10 2=30 3=20 4=30"},
        {"raffles of equipment sets", "SuitID", "Count", "RaffleMgr.GetInstance:InitSuitData(sSuitRaffle{Suits = records})",
         "RaffleMgr.GetInstance:UpdateSuitData(sSuitRaffleUpdate{Suits = records})", "RaffleMgr.GetInstance.mSuitRaffleLst",
         "SuitID", "Count", "1=20 3=20", "2=30 4=30"},
        {"gifts", "Id", "Num", "ShopMgr.GetInstance:InitData(sShopInfo{Gifts = records})",
         "ShopMgr.GetInstance:Update(sShopUpdate{Gifts = records})", "ShopMgr.GetInstance.mGifts", "Id", "Num", addMissing,
         "1=10 2=30 3=20 4=30"},
        {"purchases", "Id", "Num", "ShopMgr.GetInstance:InitData(sShopInfo{Pays = records})",
         "ShopMgr.GetInstance:Update(sShopUpdate{Pays = records})", "ShopMgr.GetInstance.mPays", "Id", "Num", addMissing,
         "1=10 2=30 3=20"},
        {"stores", "StoreID", "AutoRefresh", "Game.StoreDataMgr.GetInstance:initData(sStoreInfo{Stores = records})",
         "Game.StoreDataMgr.GetInstance:updateData(sStoreUpdate{Stores = records})",
         "Game.StoreDataMgr.GetInstance.mStoreDict", "mId", "mAutoRefreshTime", updateOrAdd, "1=20 2=30 3=20"},
        {"relics", "Id", "Lv", "RelicMgr.GetInstance:Update(sRelicInfo{Relics = records}.Relics, {})",
         "RelicMgr.GetInstance:Update(sRelicUpdate{Relics = records}.Relics, {})",
         "{RelicMgr.GetInstance:GetRelic(1), RelicMgr.GetInstance:GetRelic(2), RelicMgr.GetInstance:GetRelic(3)}", "mId", "mLv",
         updateOrAdd, "1=20 2=30 3=20"},
    };
    for (const RecordCase& c : cases) {
        SCOPED_TRACE(c.what);
        // Builds a chunk that fills `records` and then runs `how`. For heroes, ids "1, 2" and
        // value 10 give `{{Id = 1, Exp = 10}, {Id = 2, Exp = 10}}`.
        const auto take = [&](const char* how, const std::string& ids, int value) {
            return run("local records = {} for _, id in ipairs{" + ids + "} do records[#records + 1] = {" + c.key +
                       " = id, " + c.value + " = " + std::to_string(value) + "} end " + how);
        };
        // Follows the path in heldValue one name at a time, starting at the entry. Every entry is
        // added with a blank in front, and `sub(2)` removes the first one.
        const std::string read = std::string("local text = '' for _, r in pairs(") + c.container +
                                 ") do local v = r for name in ('" + c.heldValue +
                                 "'):gmatch('[^.]+') do v = v[tonumber(name) or name] end "
                                 "text = text .. ' ' .. r." + c.heldKey + " .. '=' .. v end return text:sub(2)";
        // An empty result also proves that no error was raised, because `run` returns the text of
        // an error.
        EXPECT_EQ(take(c.list, "1, 2", 10), "");
        // Id 1 is known, 2 is left out and 3 is new, so the next read shows whether a list
        // overwrites, keeps or removes records.
        EXPECT_EQ(take(c.list, "1, 3", 20), "");
        EXPECT_EQ(run(read), c.afterLists);
        // Id 4 is new to the feature. Id 2 is known unless the second list removed it, as for
        // dungeons, where the push then appends it after 3.
        EXPECT_EQ(take(c.push, "2, 4", 30), "");
        EXPECT_EQ(run(read), c.afterPush);
    }
    // Only the list sets the levels of furnaces. They are found by id.
    EXPECT_EQ(run("local a = AlchemyMgr.GetInstance a:InitData(sAlchemyInfo{Furnaces = {{Id = 2, Lv = 7}, {Id = 9, Lv = 2}}}) "
                  "return a:GetFurnace(0).mLv, a:GetFurnace(1).mLv, a.FurnaceMaxNum"), "1 5 3");
}

/// Task 1000 is not part of the daily tasks. A list replaces its object, a push updates it.
TEST_F(LobbyTest, SpecialTaskIsKeptSeparately) {
    // One chunk serves both managers: the pattern splits the four words into names, which are
    // looked up in `_G`. `first` still shows 1 after the list brought 2, so the list made a new
    // object. `second` shows 3 and is still the current task, so the push changed that object. The
    // count of 0 shows that task 1000 never entered the dictionary.
    for (const char* names : {"TaskMgr DailyTasks sTaskInfo sTaskUpdate", "SevenMgr Tasks sSevenInfo sSevenUpdate"})
        EXPECT_EQ(run(std::string("local mgr, field, info, update = ('") + names + "'):match('(%w+) (%w+) (%w+) (%w+)') " + R"(
            local m = _G[mgr].GetInstance
            m:UpdateData(_G[update]{[field] = {{Id = 1000, Current = 1}}})      -- before any list
            local first = m:GetSpecialTask()
            m:InitData(_G[info]{[field] = {{Id = 1000, Current = 2}}})
            local second = m:GetSpecialTask()
            m:UpdateData(_G[update]{[field] = {{Id = 1000, Current = 3}}})
            return first.mProgress, second == m:GetSpecialTask(), second.mProgress, m.mDailyTaskDict.Count)"),
                  "1 True 3 0");
}

TEST_F(LobbyTest, WrongArgumentsGiveTheScriptAnErrorAndChangeNothing) {
    // The type of a list is checked even if it is empty, as `sBagList().Items` shows. Assigning
    // nil to an entry of mHeroDict is an error, whereas in a plain Lua table it would remove the
    // key. The chunks have one line, hence the "test.lua:1" in every text.
    const LobbyCase cases[] = {
        {"TaskMgr.GetInstance:InitData(nil)", "test.lua:1: TaskMgr.InitData: argument 1: record or list expected, got nil"},
        {"TaskMgr.GetInstance:InitData(sBagList())",
         "test.lua:1: TaskMgr.InitData: argument 1: sTaskInfo expected, got sBagList"},
        {"MailMgr.GetInstance:Update(sBagList().Items)", "test.lua:1: MailMgr.Update: expected a list of pMail"},
        {"GoodDataMgr.GetInstance:UpdateEquipSort(nil)",
         "test.lua:1: GoodDataMgr.UpdateEquipSort: argument 1: GoodBase expected, got nil"},
        {"GoodDataMgr.GetInstance:UpdateQualityDict(1, 2, GoodBase())",
         "test.lua:1: GoodDataMgr.UpdateQualityDict: the item has no row in ItemConfig"},
        {"PlayerDataMgr.GetInstance.mHeroDict[1] = nil return PlayerDataMgr.GetInstance.mHeroDict.Count",
         "test.lua:1: list.[]: argument 2: record or list expected, got nil"},
    };
    for (const auto& [code, expected] : cases) EXPECT_EQ(run(code), expected) << code;
}

TEST_F(LobbyTest, ScriptsCanReplaceLists) {
    // A plain Lua table is accepted as a list if its elements have the right type. An empty one
    // has no element to check and passes, and the two mails stay because Update merges. `mails` is
    // a global that the second case needs.
    const LobbyCase cases[] = {
        {"mails = MailMgr.GetInstance mails:Update({pMail{Id = 1}, pMail{Id = 2}}) mails:Update({}) return mails.mMails.Count",
         "2"},
        {"mails:Update({pItem()})", "test.lua:1: MailMgr.Update: expected a list of pMail"},
        {"task = TaskData() task.mRewardLst = {pItem{Id = 5}} return task.mRewardLst[0].Id, task.mRewardLst == task.mRewardLst",
         "5 True"},
    };
    for (const auto& [code, expected] : cases) EXPECT_EQ(run(code), expected) << code;
}

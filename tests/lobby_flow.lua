-- What a player does in the lobby: each feature once, asked for as the screens ask for it and checked by what they read.
-- What these ways yield happens in the world outside: the test sees to it.
local Patience = 5000  -- frames

local function wait(what, condition)
    for _ = 1, Patience do
        if condition() then return end
        coroutine.yield()
    end
    error("it never comes: " .. what, 2)
end

local receivedEvents = {}  -- events since the last request

local function send(event, ...)
    for name in pairs(receivedEvents) do receivedEvents[name] = nil end
    SceneMgr.GetInstance:SendMsg(ESceneEvent[event], {...})
end

-- The managers are asked for anew each time: a logout drops them.
local function player() return PlayerDataMgr.GetInstance end
local function hero(id) return player():GetHero(id) end
local function bag() return GoodDataMgr.GetInstance end
local function good(item) return bag():GetGoodByResId(item) end
local function pills() return DrugRoleMgr.GetInstance:GetDrugRoleById(1) end
local function plot() return FarmPlantMgr.GetInstance.mFramDic[1] end
local function mission() return MissionMgr.GetInstance:GetMissions()[0] end
local function seven() return SevenMgr.GetInstance end

local function ids(records, field)
    local all = {}
    for _, record in pairs(records) do all[#all + 1] = record[field] end
    return all
end

for event in ("OpenLobbyUI OpenLoginUI NickNameOpen ResetEquipReward MakeAlchemyReward MakeAlchemyBigReward ShowReward "
    .. "ShowRewardView NormalRaffleRandom SuitRaffleRandom RaffleShowUpdate StoreBuy "
    .. "MissionFinish PlayerHeadList GuideFinish"):gmatch("%w+") do
    NotifyMgr.GetInstance:OnLuaMsg(GameEvent[event], function() receivedEvents[event] = true end, receivedEvents)
end

--- Each deed: its name, the request, and what is to be seen then and was not before. `first` stands for what happens
--- before the request.
local steps = {
    {"a hero learns from his pool", {"ExpFromExpPool", 1}, function() return hero(1).mExp > 0 end},
    {"a hero rises by a level", {"RoleLvUp", 1}, function() return hero(1).mLv > 1 end},
    {"a hero takes a sword", function() return "Equip", 1, good(601).mId end,
     function() return hero(1):CheckInEquipBySlot(6) end},
    {"a second hero comes", {"RoleUnlock", 2, 2}, function() return hero(2) end},
    {"he goes ahead", {"RoleSelect", 2}, function() return player().mCurHero.mId == 2 end},
    {"stamina is bought", {"PowerBuy", 2}, function() return player().mPowerNum > 100 end, first = {"the line breaks"}},
    {"an acupoint opens", {"RoleChangeAcupoint", 1, 1, 3}, function() return hero(1).mAcupointProperties.Count > 0 end},

    {"a hat gets stronger", function() return "EquipEnhance", good(101).mId, 1 end, function() return good(101).Level > 0 end},
    {"its strength is given back", function() return "EquipReset", good(101).mId end, function() return receivedEvents.ResetEquipReward end},
    {"three hats become a better one", function()
        return "EquipAdvance", good(101).mId, ids(bag():GetEquipAdvances(good(101), 0), "mId")
    end, function() return good(101).mQuality > 0 end},
    {"jade gives it a star", function() return "EquipStar", good(101).mId, good(7102).mId end, function() return good(101).Star > 0 end},

    {"a pill goes into a hole", {"DrugPutIn", 5401, 1}, function() return pills().UseDrugHoleCount > 0 end},
    {"a pill is swallowed", {"DrugUse", 5501, 1}, function() return pills().mDrugCount[5501] end},
    {"incense burns", {"DrugHoleAddBuff", 1, 5201, 1}, function() return pills():GetTotalBuff() > 5 end},
    {"pills are made", {"AlchemyMake", 1, 2, 0}, function() return receivedEvents.MakeAlchemyReward or receivedEvents.MakeAlchemyBigReward end},

    {"a dungeon was won elsewhere", {"Heart"}, function() return player():CheckDungeonUnlock(1) end, first = {"the line breaks", "the first dungeon is won"}},
    {"its reward", {"DungeonGetReward", 1, 1}, function() return player().mDungeonLst[0].mRewardStatuses[0] > 2 end},
    {"the furnace that it opened", {"AlchemyFurnaceLvUp", 1}, function() return AlchemyMgr.GetInstance:GetFurnace(0).mLv > 1 end},

    {"a seed is sown", {"FarmPlant", 1, 6001}, function() return plot():IsHavePlant() end},
    {"a task is rewarded", {"TaskGetReward", 301}, function()
        return TaskMgr.GetInstance.mOneTimeTaskDict[301].mState == ETaskState.Finished
    end},
    {"a hero leaves for a mission", {"MissionStart", 1, {1}}, function() return mission():IsIng() end},
    {"the crop comes in", {"FarmGain", {1}}, function() return receivedEvents.ShowReward and not plot():IsHavePlant() end, first = {"half an hour passes"}},
    {"the hero comes back", {"MissionFinish", 1}, function() return receivedEvents.MissionFinish and mission():IsWait() end},

    {"a relic awakes", {"RelicLvUp", 11}, function() return RelicMgr.GetInstance:CheckUnlock(11) end},
    {"a wish", {"NormalRaffleRandom", 1}, function() return receivedEvents.NormalRaffleRandom end},
    {"a wish in steps", {"StepRaffleRandom"}, function() return RaffleMgr.GetInstance.mStepStage > 1 end},
    {"a certain wish", {"UpRaffleSelect", 103}, function() return RaffleMgr.GetInstance.mUpItems.Count > 0 end},
    {"a wish for a suit", {"CSuitRaffleRandom", 1, 1}, function() return receivedEvents.SuitRaffleRandom end},
    {"everybody's luck", {"CRaffleShowJoin"}, function() return receivedEvents.RaffleShowUpdate end},

    {"a bundle is bought", {"GiftBuy", 1}, function() return ShopMgr.GetInstance.mGifts[1].Num == 0 end},
    {"a stall sells", function()
        return "NpcStoreBuy", 1, Game.StoreDataMgr.GetInstance:GetStoreData(1).mItems[0].Id
    end, function() return receivedEvents.StoreBuy end},
    {"it shows other goods", {"NpcStoreRefresh", 1}, function() return Game.StoreDataMgr.GetInstance:GetStoreData(1).mTotalTimes > 0 end},
    {"stones become coins", {"ExchangeMana", 2}, function() return receivedEvents.ShowRewardView end},

    {"another name", {"CreateName", "Tom the Second"}, function() return player().mName == "Tom the Second" end, first = {"the line breaks"}},
    {"the mails are emptied", function() return "MailGet", ids(MailMgr.GetInstance:GetNotReadMail(), "mId") end,
     function() return MailMgr.GetInstance:GetNotReadMail().Count == 0 end},
    {"somebody is helped", {"NpcFinishTask", 1, 1}, function() return NpcDataMgr.GetInstance:GetNpcDatas()[0].mTaskID == 0 end},
    {"a day is signed", {"SignGet"}, function() return SignMgr.GetInstance.mGetDay > 0 end},
    {"a task of the first days", {"SevenGetReward", 11, 0}, function() return seven().mDailyTaskDict[11].mState == ETaskState.Finished end},
    {"their first prize", {"SevenGetReward", 0, 1}, function() return seven().mMainStates[0] == 2 end},
    {"a guide's step", {"GuideStep", 2, 4}, function() return true end, isUnseen = true},
    {"a guide ends", {"GuideFinish", 2}, function()
        if receivedEvents.GuideFinish then GuideDataMgr.GetInstance:HandleComplateGuide(2) end
        return not GuideDataMgr.GetInstance:CheckInCur(2)
    end},
    {"portraits", {"PlayerHeadList"}, function() return receivedEvents.PlayerHeadList end},

    {"a missed day", {"SignReGet"}, function() return SignMgr.GetInstance.mIsReGet > 0 end, first = {"two days pass", "the line breaks"}},
}

local Scenarios = {}

local function signIn(name)
    send("EnsureLogin1", name)
    wait("sign-in", function() return receivedEvents.NickNameOpen or receivedEvents.OpenLobbyUI end)
    if receivedEvents.NickNameOpen then send("CreateName", name) end
    wait("lobby", function() return receivedEvents.OpenLobbyUI end)
end
function Scenarios.enterAsTom() signIn "Tom" end
function Scenarios.enterAsJerry() signIn "Jerry" end

function Scenarios.signOut()
    send "ExitLobby"
    wait("sign-in after the lobby", function() return receivedEvents.OpenLoginUI end)
end

function Scenarios.useEveryFeature()
    send("TestAddProps", "1 2000")
    send("TestAddProps", "2 9000")
    wait("pocket money", function() return player().mManaStone > 2000 and player().mManaAir > 9000 end)
    for _, deed in ipairs(steps) do
        local name, request, shows = table.unpack(deed)
        for event in pairs(receivedEvents) do receivedEvents[event] = nil end
        assert(deed.isUnseen or not shows(), "too early: " .. name)
        for _, what in ipairs(deed.first or {}) do coroutine.yield(what) end
        if type(request) == "function" then send(request()) else send(table.unpack(request)) end
        wait(name, shows)
    end
end

--- Whoever is new here finds nothing of it all.
function Scenarios.checkNewAccount()
    for _, deed in ipairs(steps) do assert(deed.isUnseen or not deed[3](), "somebody else's: " .. deed[1]) end
end

-- Everything that the lobby shows, as lines: a name, the records, and what of each is shown. What grows by itself from
-- minute to minute is left out.
local lobbyLists = {
    {"player", function() return {player()} end, "mUid mName mFortLv mFortExp mManaStone mManaAir mLuck mRelic mCurRoleId"},
    {"hero", function() return player():GetHeros() end, "mId mLv mExp mSkillId"},
    {"worn", function() return hero(1):GetEquips() end, "mId mResId mQuality Level Star HeroId"},
    {"dungeon", function() return player().mDungeonLst end, "mId mStatus CheckHaveReward"},
    {"item", function() return bag():GetGoodsData() end, "mId mResId mNum mQuality Level Star"},
    {"pill", function() return bag():GetCultDrugs(9) end, "mId mNum"},
    {"seed", function() return bag():GetMedicinesByType(60) end, "mId mNum"},
    {"pills", function() return DrugRoleMgr.GetInstance.DrugRoleDic end, "mId HoleCountLv HoleEffectLv UseDrugHoleCount GetTotalBuff"},
    {"furnace", function() return {AlchemyMgr.GetInstance:GetFurnace(0), AlchemyMgr.GetInstance:GetFurnace(1)} end, "mId mLv"},
    {"plot", function() return FarmPlantMgr.GetInstance.mFramDic end, "mIndex mUnlock mId mTime mAutoPlant"},
    {"spring", function() return FarmPlantMgr.GetInstance.mFarmSkillDic end, "Type Lv"},
    {"relic", function() return {RelicMgr.GetInstance:GetRelic(11), RelicMgr.GetInstance:GetRelic(12)} end, "mId mLv CanUnlcok"},
    {"raffle", function() return {RaffleMgr.GetInstance} end, "mStepTime mStepStage mNormalCount mUpCount mUpTime"},
    {"suit", function() return RaffleMgr.GetInstance.mSuitRaffleLst end, "SuitID Count Time"},
    {"bundle", function() return ShopMgr.GetInstance:GetGifts() end, "Id Num Time"},
    {"entry", function() return ShopMgr.GetInstance:GetPays() end, "Id First Num Time"},
    {"stall", function() return Game.StoreDataMgr.GetInstance.mStoreDict end, "mId mResidueTimes mTotalTimes mNextTimes"},
    {"goods", function() return Game.StoreDataMgr.GetInstance:GetStoreData(1).mItems end, "Id BuyCount"},
    {"mail", function() return MailMgr.GetInstance:GetMails() end, "mId mTitle mSender"},
    {"daily task", function() return TaskMgr.GetInstance:GetDailyTasks() end, "mId mState mProgress mConditionCount"},
    {"task", function() return TaskMgr.GetInstance:GetoneTimeTasks() end, "mId mState mProgress mConditionCount"},
    {"common task", function() return {TaskMgr.GetInstance:GetSpecialTask(), seven():GetSpecialTask()} end, "mId mState mProgress"},
    {"first days", function() return seven():GetDailyTasks() end, "mId mState mProgress mConditionCount"},
    {"mission", function() return MissionMgr.GetInstance:GetMissions() end, "mUid mTime"},
    {"person", function() return NpcDataMgr.GetInstance:GetNpcDatas() end, "mId mTaskID mLocation"},
    {"days", function() return {SignMgr.GetInstance} end, "mGetDay mDay mIsGet mIsReGet mEndTime"},
    {"guide", function() return GuideDataMgr.GetInstance.mCurLst end, "mId"},
}

function Scenarios.printLobby()
    local lines = {}
    for _, view in ipairs(lobbyLists) do
        local name, records, fields = table.unpack(view)
        for _, record in pairs(records()) do
            local line = name
            for field in fields:gmatch("%w+") do
                local value = record[field]
                if type(value) == "function" then value = value(record) end
                line = line .. " " .. tostring(value)
            end
            lines[#lines + 1] = line
        end
    end
    table.sort(lines)
    coroutine.yield(table.concat(lines, "\n"))
end

return Scenarios

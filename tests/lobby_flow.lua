-- Scenarios of the lobby. They use each feature once, with the same requests as the screens, and check the data that
-- the screens read. The test handles the texts that they yield, such as "disconnect".
local List = require "lib.list"
local SkillInfo = require "battle.skill_info"
local Text = require "lib.text"

local MaxSeconds = 60  -- of real time: after a reconnect the server waits a moment before it sends changes

local function wait(what, condition)
    local start = os.time()
    while not condition() do
        if os.time() - start > MaxSeconds then error("timeout: " .. what, 2) end
        coroutine.yield()
    end
end

local receivedEvents = {}  -- events since the last request

local function send(event, ...)
    for name in pairs(receivedEvents) do receivedEvents[name] = nil end
    SceneMgr.GetInstance:SendMsg(ESceneEvent[event], {...})
end

-- Functions instead of variables, because signing out destroys the managers.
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

--- Each step has a name, a request, and a condition that must become true by the request. The test handles the texts in
--- `first` before the request.
local steps = {
    {"take experience from the pool", {"ExpFromExpPool", 1}, function() return hero(1).mExp > 0 end},
    {"level up a hero", {"RoleLvUp", 1}, function() return hero(1).mLv > 1 end},
    {"equip a sword", function() return "Equip", 1, good(601).mId end,
     function() return hero(1):CheckInEquipBySlot(6) end},
    {"unlock a second hero", {"RoleUnlock", 2, 2}, function() return hero(2) end},
    {"select the second hero", {"RoleSelect", 2}, function() return player().mCurHero.mId == 2 end},
    {"buy stamina", {"PowerBuy", 2}, function() return player().mPowerNum > 100 end, first = {"disconnect"}},
    {"open an acupoint", {"RoleChangeAcupoint", 1, 1, 3}, function() return hero(1).mAcupoints.Count > 0 end},

    {"enhance a hat", function() return "EquipEnhance", good(101).mId, 1 end, function() return good(101).Level > 0 end},
    {"reset the hat", function() return "EquipReset", good(101).mId end, function() return receivedEvents.ResetEquipReward end},
    {"improve the quality of the hat", function()
        return "EquipAdvance", good(101).mId, ids(bag():GetEquipAdvances(good(101), 0), "mId")
    end, function() return good(101).mQuality > 0 end},
    {"add a star to the hat", function() return "EquipStar", good(101).mId, good(7102).mId end,
     function() return good(101).Star > 0 end},

    {"put a pill into a slot", {"DrugPutIn", 5401, 1}, function() return pills().UseDrugHoleCount > 0 end},
    {"use a pill", {"DrugUse", 5501, 1}, function() return pills().mDrugCount[5501] end},
    {"use a wonder pill", {"DrugHoleAddBuff", 1, 5201, 1}, function() return pills():GetTotalBuff() > 5 end},
    {"brew pills", {"AlchemyMake", 1, 2, 0}, function()
        return receivedEvents.MakeAlchemyReward or receivedEvents.MakeAlchemyBigReward
    end},

    {"receive a cleared dungeon", {"Heart"}, function() return player():CheckDungeonUnlock(1) end,
     first = {"disconnect", "clear the first dungeon"}},
    {"claim the reward of the dungeon", {"DungeonGetReward", 1, 1},
     function() return player().mDungeonLst[0].mRewardStatuses[0] > 2 end},
    {"upgrade the furnace", {"AlchemyFurnaceLvUp", 1}, function() return AlchemyMgr.GetInstance:GetFurnace(0).mLv > 1 end},

    {"plant a seed", {"FarmPlant", 1, 6001}, function() return plot():IsHavePlant() end},
    {"claim a task", {"TaskGetReward", 301}, function()
        return TaskMgr.GetInstance.mOneTimeTaskDict[301].mState == ETaskState.Finished
    end},
    {"start a mission", {"MissionStart", 1, {1}}, function() return mission():IsIng() end},
    {"harvest", {"FarmGain", {1}}, function() return receivedEvents.ShowReward and not plot():IsHavePlant() end,
     first = {"advance 30 minutes"}},
    {"finish the mission", {"MissionFinish", 1}, function() return receivedEvents.MissionFinish and mission():IsWait() end},

    {"unlock a relic", {"RelicLvUp", 11}, function() return RelicMgr.GetInstance:CheckUnlock(11) end},
    {"draw from the normal raffle", {"NormalRaffleRandom", 1}, function() return receivedEvents.NormalRaffleRandom end},
    {"draw from the step raffle", {"StepRaffleRandom"}, function() return RaffleMgr.GetInstance.mStepStage > 1 end},
    {"choose a raffle prize", {"UpRaffleSelect", 103}, function() return RaffleMgr.GetInstance.mUpItems.Count > 0 end},
    {"draw from the suit raffle", {"CSuitRaffleRandom", 1, 1}, function() return receivedEvents.SuitRaffleRandom end},
    {"subscribe to the prizes of other players", {"CRaffleShowJoin"}, function() return receivedEvents.RaffleShowUpdate end},

    {"buy a parcel", {"GiftBuy", 1}, function() return ShopMgr.GetInstance.mGifts[1].Num == 0 end},
    {"buy from a store", function()
        return "NpcStoreBuy", 1, Game.StoreDataMgr.GetInstance:GetStoreData(1).mItems[0].Id
    end, function() return receivedEvents.StoreBuy end},
    {"refresh the store", {"NpcStoreRefresh", 1},
     function() return Game.StoreDataMgr.GetInstance:GetStoreData(1).mTotalTimes > 0 end},
    {"exchange stones for coins", {"ExchangeMana", 2}, function() return receivedEvents.ShowRewardView end},

    {"change the name", {"CreateName", "Tom the Second"}, function() return player().mName == "Tom the Second" end,
     first = {"disconnect"}},
    {"claim all mails", function() return "MailGet", ids(MailMgr.GetInstance:GetNotReadMail(), "mId") end,
     function() return MailMgr.GetInstance:GetNotReadMail().Count == 0 end},
    {"grant the wish of a character", {"NpcFinishTask", 1, 1},
     function() return NpcDataMgr.GetInstance:GetNpcDatas()[0].mTaskID == 0 end},
    {"claim the daily sign-in", {"SignGet"}, function() return SignMgr.GetInstance.mGetDay > 0 end},
    {"claim a task of the seven days", {"SevenGetReward", 11, 0},
     function() return seven().mDailyTaskDict[11].mState == ETaskState.Finished end},
    {"claim the first prize of the seven days", {"SevenGetReward", 0, 1}, function() return seven().mMainStates[0] == 2 end},
    {"save a tutorial step", {"GuideStep", 2, 4}, function() return true end, hasNoVisibleResult = true},
    {"finish a tutorial", {"GuideFinish", 2}, function()
        if receivedEvents.GuideFinish then GuideDataMgr.GetInstance:HandleComplateGuide(2) end
        return not GuideDataMgr.GetInstance:CheckInCur(2)
    end},
    {"request the pets", {"PlayerHeadList"}, function() return receivedEvents.PlayerHeadList end},

    {"claim a missed sign-in", {"SignReGet"}, function() return SignMgr.GetInstance.mIsReGet > 0 end,
     first = {"advance 2 days", "disconnect"}},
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
    LanguageUtils.LanguageType = 3  -- any number can be stored as the language
    assert(Text.get "good" == "Good", "a language without texts is shown in English")
    for language = 0, 2 do
        LanguageUtils.LanguageType = language
        for _, row in ipairs(List.map(SkillConfig.GetInstance.mCfgDict)) do
            local text = SkillInfo.description(row)
            assert(not text:find "[{}]", "a placeholder without a value: " .. text)
        end
    end
    LanguageUtils.LanguageType = 0
    send("TestAddProps", "1 2000")
    send("TestAddProps", "2 9000")
    wait("coins and stones", function() return player().mManaStone > 2000 and player().mManaAir > 9000 end)
    for _, step in ipairs(steps) do
        local name, request, isDone = table.unpack(step)
        for event in pairs(receivedEvents) do receivedEvents[event] = nil end
        assert(step.hasNoVisibleResult or not isDone(), "done before its request: " .. name)
        for _, what in ipairs(step.first or {}) do coroutine.yield(what) end
        if type(request) == "function" then send(request()) else send(table.unpack(request)) end
        wait(name, isDone)
    end
end

--- Checks that a new account has none of the progress of the first one.
function Scenarios.checkNewAccount()
    for _, step in ipairs(steps) do
        assert(step.hasNoVisibleResult or not step[3](), "already done on a new account: " .. step[1])
    end
end

-- All lists of the lobby: a name, the records, and their fields to print. Values that change with time are left out.
local lobbyLists = {
    {"player", function() return {player()} end, "mUid mName mFortLv mFortExp mManaStone mManaAir mLuck mRelic mCurRoleId"},
    {"hero", function() return player():GetHeros() end, "mId mLv mExp mSkillId"},
    {"equipment", function() return hero(1):GetEquips() end, "mId mResId mQuality Level Star HeroId"},
    {"dungeon", function() return player().mDungeonLst end, "mId mStatus CheckHaveReward"},
    {"item", function() return bag():GetGoodsData() end, "mId mResId mNum mQuality Level Star"},
    {"pill", function() return bag():GetCultDrugs(9) end, "mId mNum"},
    {"seed", function() return bag():GetMedicinesByType(60) end, "mId mNum"},
    {"pill slots", function() return DrugRoleMgr.GetInstance.DrugRoleDic end,
     "mId HoleCountLv HoleEffectLv UseDrugHoleCount GetTotalBuff"},
    {"furnace", function() return {AlchemyMgr.GetInstance:GetFurnace(0), AlchemyMgr.GetInstance:GetFurnace(1)} end, "mId mLv"},
    {"plot", function() return FarmPlantMgr.GetInstance.mFramDic end, "mIndex mUnlock mId mTime mAutoPlant"},
    {"spring", function() return FarmPlantMgr.GetInstance.mFarmSkillDic end, "Type Lv"},
    {"relic", function() return {RelicMgr.GetInstance:GetRelic(11), RelicMgr.GetInstance:GetRelic(12)} end, "mId mLv CanUnlcok"},
    {"raffle", function() return {RaffleMgr.GetInstance} end, "mStepTime mStepStage mNormalCount mUpCount mUpTime"},
    {"suit", function() return RaffleMgr.GetInstance.mSuitRaffleLst end, "SuitID Count Time"},
    {"parcel", function() return ShopMgr.GetInstance:GetGifts() end, "Id Num Time"},
    {"payment", function() return ShopMgr.GetInstance:GetPays() end, "Id First Num Time"},
    {"store", function() return Game.StoreDataMgr.GetInstance.mStoreDict end, "mId mResidueTimes mTotalTimes mNextTimes"},
    {"goods", function() return Game.StoreDataMgr.GetInstance:GetStoreData(1).mItems end, "Id BuyCount"},
    {"mail", function() return MailMgr.GetInstance:GetMails() end, "mId mTitle mSender"},
    {"daily task", function() return TaskMgr.GetInstance:GetDailyTasks() end, "mId mState mProgress mConditionCount"},
    {"task", function() return TaskMgr.GetInstance:GetoneTimeTasks() end, "mId mState mProgress mConditionCount"},
    {"special task", function() return {TaskMgr.GetInstance:GetSpecialTask(), seven():GetSpecialTask()} end,
     "mId mState mProgress"},
    {"task of the seven days", function() return seven():GetDailyTasks() end, "mId mState mProgress mConditionCount"},
    {"mission", function() return MissionMgr.GetInstance:GetMissions() end, "mUid mTime"},
    {"character", function() return NpcDataMgr.GetInstance:GetNpcDatas() end, "mId mTaskID mLocation"},
    {"daily sign-in", function() return {SignMgr.GetInstance} end, "mGetDay mDay mIsGet mIsReGet mEndTime"},
    {"tutorial", function() return GuideDataMgr.GetInstance.mCurLst end, "mId"},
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

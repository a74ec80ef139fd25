-- A run through the first realm by somebody who thinks little: round and round he goes, and takes the first card. So that he
-- lives to see its end nothing hurts him.
local List = require "lib.list"
local Text = require "lib.text"
local UiDriver = require "lib.ui_driver"

local Scenarios = {}
local find, clickButton, fieldOf, waitFor = UiDriver.find, UiDriver.clickButton, UiDriver.fieldOf, UiDriver.waitFor
local receivedEvents = UiDriver.receivedEvents
for event in pairs(receivedEvents) do receivedEvents[event] = nil end  -- what came on the way before

local function waitForText(text)
    UiDriver.waitFor(text, function()
        return UiDriver.findElement(function(element) return (fieldOf(element, "text") or ""):find(text, 1, true) end)
    end)
end

--- Waits until this music plays alone.
local function waitForMusic(name)
    local music, audio = "sounds/" .. name .. ".flac", AudioManager.GetInstance
    local function playing(back) return back.mSource.isPlaying and back.mSource.clip.name or nil end
    local first, second
    for _ = 1, 600 do
        first, second = playing(audio.mBackSource), playing(audio.mBackSource1)
        if (first or second) == music and not (first and second) then return end
        coroutine.yield()
    end
    error(("%s and %s play instead of %s"):format(first, second, music))
end

function Scenarios.enter()
    waitForMusic "sign_in"
    UiDriver.signIn "Tom"
end

local function enterRealm()
    clickButton "enter_realm"  -- in the lobby, which leads to the realms
    local realm = Text.byId(MapConfig.GetInstance:GetConfigItem(1).name)
    local function beginsWithIt(list)
        local row = (fieldOf(list, "numItems") or 0) > 0 and list:GetCell(0)
        local title = row and row:GetChild("title")
        return title and title.text == realm
    end
    waitFor("the realms", function()
        local realms = UiDriver.findElement(beginsWithIt)
        return realms and realms:GetCell(0):Click()
    end)
    clickButton "enter_realm"
    waitFor "OpenBattleUI"
end

--- Clicks a hint away, lets a wheel turn, and takes the first card. Says whether there was one.
local function takeFirstSkill()
    if find "hole" then find "pause":Click() end
    local wheel = find "stop"
    if wheel then wheel:Click() end
    local cards = find "cards"
    return cards and cards:GetCell(0) and cards:GetCell(0):Click()
end

function Scenarios.win()
    local Golden = 6  -- a buff
    enterRealm()
    local hero, frame, choices, jars = UnitMgr.GetInstance.Major, 0, 0, 0
    NotifyMgr.GetInstance:OnLuaMsg(GameEvent.HandleKillBoss, function()
        for _, monster in ipairs(List.map(UnitMgr.GetInstance.mMonsterLst)) do jars = jars + (monster.mCfg.pot and 1 or 0) end
    end, receivedEvents)
    while not receivedEvents.OpenBattleResultUI do
        frame = frame + 1
        if frame % 100 == 1 then
            hero:ExitBuff(Golden)  -- a boss's fall ends it, too
            hero:AddBuff(Golden)
        end
        UI.Root.steered = {math.cos(frame / 25), math.sin(frame / 25)}
        if takeFirstSkill() then choices = choices + 1 end
        coroutine.yield()
    end
    UI.Root.steered = {0, 0}
    waitFor "OpenBattleResultUI"
    assert(UiDriver.findElement(function(element) return fieldOf(element, "text") == Text.get("realm_cleared") end),
        ("he lost after %.0f s, %s bosses, %.0f %% life"):format(GameMgr.GetInstance.mTime, UnitMgr.GetInstance:GetBossKillProgress(), UnitMgr.GetInstance.HeroHpRadio * 100))
    assert(jars > 0, "bosses leave no jars")
    coroutine.yield(("won at level %d with %d choices"):format(UnitMgr.GetInstance.Major.mHeroData.mLv, choices))
    clickButton "take"
    waitFor "OpenLobbyUI"
    clickButton "good"  -- the first realm has opened other places
end

--- Whoever leaves early has lost, and is back all the same.
function Scenarios.leave()
    enterRealm()
    find "pause":Click()
    waitForMusic "realm"
    clickButton "leave_realm"
    clickButton "leave_realm"  -- he is asked once
    waitFor "OpenBattleResultUI"
    waitForText(Text.get "this_far")
    coroutine.yield "Enter"
    waitFor "OpenLobbyUI"
    waitForMusic "lobby"
end

--- He is revived once, and loses all the same. With `trouble` the line breaks before he asks for either.
function Scenarios.loseAfterRevival(trouble)
    enterRealm()
    local hero = UnitMgr.GetInstance.Major
    local Breath, Mask = 90, 35109  -- a monster's cast, and its name
    local function strike()
        for _ = 1, 2 do hero:HandleHited(100000, Breath, 1, 1) end  -- the qi takes one
    end
    strike()
    waitFor "OpenReviveUI"
    waitForText(Text.get("felled_by", Text.byId(Mask)))
    if trouble then coroutine.yield(trouble) end
    clickButton "rise_again"
    while hero.Die or hero.Invincilbe do
        takeFirstSkill()
        coroutine.yield()
    end
    strike()
    if trouble then coroutine.yield(trouble) end
    waitFor "OpenBattleResultUI"
    waitForText(Text.get("felled_by", Text.byId(Mask)))
    clickButton "back"
    waitFor "OpenLobbyUI"
end
function Scenarios.loseOffline() Scenarios.loseAfterRevival "the line breaks" end

--- He gives up and does not wait for the server, which hears of it all the same.
function Scenarios.leaveWithoutServer()
    SceneMgr.GetInstance:SendMsg(ESceneEvent.TestAddProps, {"5 20"})  -- his strength is used up by now
    enterRealm()
    coroutine.yield "the server goes"
    GameMgr.GetInstance:FailGameOver()
    clickButton "back"
    waitFor "OpenLobbyUI"
    coroutine.yield "the server is back"
end

--- The server takes his report and says nothing.
function Scenarios.leaveWithBlockedServer()
    enterRealm()
    coroutine.yield "the server falls silent"
    GameMgr.GetInstance:FailGameOver()
    clickButton "back"
    waitFor "OpenLobbyUI"
    coroutine.yield "the server speaks again"
end

--- Presses whatever answers, while he rises, falls and gives up, until he is back in the lobby.
function Scenarios.clickUntilLobby()
    SceneMgr.GetInstance:SendMsg(ESceneEvent.TestAddProps, {"5 20"})
    GuideDataMgr.GetInstance:DeleteGuide(1)  -- he knows how to walk
    SceneMgr.GetInstance:SendMsg(ESceneEvent.EnterDungeon, {1})
    local function isIn(state) return SceneMgr.GetInstance.mCurState == ESCENESTATE[state] end
    waitFor("the realm", function() return isIn "BATTLE" end)
    for moment = 1, 200 do
        for _ = 1, 20 do coroutine.yield() end
        if isIn "LOBBY" and find "places" then return end
        local buttons = {}
        UiDriver.findElement(function(element)
            local isTooEasy = element.name == "rise" or element.name == "leave" and moment < 120
            if fieldOf(element, "enabled") and not isTooEasy then buttons[#buttons + 1] = element end
        end)
        if #buttons > 0 then buttons[moment % #buttons + 1]:Click() end
        local hero = isIn "BATTLE" and UnitMgr.GetInstance.Major
        hero = hero and not GameMgr.GetInstance.mPauseGame and hero
        if hero and not hero.Die and moment % 10 == 0 then hero.mHeroData:CollectExp(30) end
        if hero and not hero.Die and moment > 60 then hero:HandleHited(100000, 90, 1, 1) end
    end
    error "he never gets out"
end

--- Somebody else signs in with his account.
function Scenarios.signedInElsewhere()
    SceneMgr.GetInstance:SendMsg(ESceneEvent.TestAddProps, {"5 20"})  -- his strength is used up by now
    enterRealm()
    Router.GetInstance:RecvMsg(SocketType.TCP, messageID.Slogout, ProtobufExtention.Deserialize(sLogout{reason = 2}))
    UiDriver.click "main"
    waitFor "OpenLoginUI"
end

return Scenarios

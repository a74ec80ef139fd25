-- Scenarios of battles in the first dungeon. The player walks in circles and takes the first skill of each choice. In
-- scenarios that must be won a buff makes the hero invulnerable. The test handles the texts that the scenarios yield, such
-- as "disconnect": `BattleFlowTest::onScenarioYield`.
local Dialogs = require "lib.dialogs"
local List = require "lib.list"
local Text = require "lib.text"
local UiDriver = require "lib.ui_driver"
local Window = require "lib.window"

local Scenarios = {}
local find, clickButton, fieldOf, waitFor = UiDriver.find, UiDriver.clickButton, UiDriver.fieldOf, UiDriver.waitFor
local receivedEvents = UiDriver.receivedEvents
for event in pairs(receivedEvents) do receivedEvents[event] = nil end  -- events of earlier scenarios

local function waitForText(text)
    UiDriver.waitFor(text, function()
        return UiDriver.findElement(function(element) return (fieldOf(element, "text") or ""):find(text, 1, true) end)
    end)
end

--- Waits until only this music track plays.
local function waitForMusic(name)
    local music, audio = "sounds/" .. name .. ".flac", AudioManager.GetInstance
    local function playing(back) return back.mSource.isPlaying and back.mSource.clip.name or nil end
    local first, second
    for _ = 1, 600 do
        first, second = playing(audio.mBackSource), playing(audio.mBackSource1)
        if (first or second) == music and not (first and second) then return end
        coroutine.yield()
    end
    error(("playing %s and %s instead of %s"):format(first, second, music))
end

function Scenarios.enter()
    waitForMusic "sign_in"
    UiDriver.signIn "Tom"
end

local function enterDungeon()
    clickButton "enter_dungeon"  -- a button of the lobby, which opens the dungeons
    local name = Text.byId(MapConfig.GetInstance:GetConfigItem(1).name)
    local function isDungeonList(list)
        local row = (fieldOf(list, "numItems") or 0) > 0 and list:GetCell(0)
        local title = row and row:GetChild("title")
        return title and title.text == name
    end
    waitFor("the dungeons", function()
        local dungeons = UiDriver.findElement(isDungeonList)
        return dungeons and dungeons:GetCell(0):Click()
    end)
    clickButton "enter_dungeon"
    waitFor "OpenBattleUI"
end
Scenarios.enterDungeon = enterDungeon

--- Closes a hint, stops the wheel of fortune, or takes the first skill. Returns whether a skill was taken.
local function takeFirstSkill()
    if find "hole" then find "pause":Click() end  -- while a hint is open, the pause button closes it
    local wheel = find "stop"
    if wheel then wheel:Click() end
    local cards = find "cards"
    return cards and cards:GetCell(0) and cards:GetCell(0):Click()
end

function Scenarios.win()
    local Shield, Invulnerable = 4, 6  -- ids of buffs
    enterDungeon()
    local hero, frame, choices, jars = UnitMgr.GetInstance.Major, 0, 0, 0
    hero:AddBuff(Shield)
    assert(hero.mData.ExtraHP > 0, "the hero cannot have a shield")
    NotifyMgr.GetInstance:OnLuaMsg(GameEvent.HandleKillBoss, function()
        for _, monster in ipairs(List.map(UnitMgr.GetInstance.mMonsterLst)) do jars = jars + (monster.mCfg.pot and 1 or 0) end
    end, receivedEvents)
    while not receivedEvents.OpenBattleResultUI do
        frame = frame + 1
        if frame % 100 == 1 then hero:AddBuff(Invulnerable) end  -- restarts its time
        UI.Root.steered = {math.cos(frame / 25), math.sin(frame / 25)}
        if takeFirstSkill() then choices = choices + 1 end
        coroutine.yield()
    end
    UI.Root.steered = {0, 0}
    waitFor "OpenBattleResultUI"
    local units = UnitMgr.GetInstance
    assert(UiDriver.findElement(function(element) return fieldOf(element, "text") == Text.get("dungeon_cleared") end),
        ("defeated after %.0f s, %s bosses, %.0f %% health"):format(GameMgr.GetInstance.mTime, units:GetBossKillProgress(),
                                                                  units.HeroHpRadio * 100))
    assert(jars > 0, "bosses drop no jars")
    coroutine.yield(("won at level %d with %d choices"):format(UnitMgr.GetInstance.Major.mHeroData.mLv, choices))
    clickButton "take"
    waitFor "OpenLobbyUI"
    clickButton "good"  -- closes the message that other pages are unlocked
end

--- Leaves the battle through the pause menu. This counts as a defeat.
function Scenarios.leave()
    enterDungeon()
    find "pause":Click()
    waitForMusic "realm"
    SignMgr.GetInstance.mIsGet = 1  -- simulates a day that ends during the battle: the client has the state of yesterday
    clickButton "leave_dungeon"
    clickButton "leave_dungeon"  -- the confirmation
    waitFor "OpenBattleResultUI"
    waitForText(Text.get "this_far")
    coroutine.yield "Enter"
    waitFor "OpenLobbyUI"
    waitForMusic "lobby"
    waitFor("the gift of the new day", function() return SignMgr.GetInstance.mIsGet == 0 end)
end

local Breath, Mask = 90, 35109  -- ids of a monster's skill and of the monster's name
local function killHero()
    for _ = 1, 2 do UnitMgr.GetInstance.Major:HandleHited(100000, Breath, 1, 1) end  -- the qi absorbs the first hit
end

--- Dies, is revived and dies again. The text `event` is yielded before the revival and before the end of the run, so
--- that the test can disconnect the client.
function Scenarios.loseAfterRevival(event)
    enterDungeon()
    local hero = UnitMgr.GetInstance.Major
    killHero()
    waitFor "OpenReviveUI"
    waitForText(Text.get("felled_by", Text.byId(Mask)))
    if event then coroutine.yield(event) end
    clickButton "rise_again"
    while hero.Die or hero.Invincilbe do
        takeFirstSkill()
        coroutine.yield()
    end
    killHero()
    if event then coroutine.yield(event) end
    waitFor "OpenBattleResultUI"
    waitForText(Text.get("felled_by", Text.byId(Mask)))
    clickButton "back"
    waitFor "OpenLobbyUI"
end
function Scenarios.loseOffline() Scenarios.loseAfterRevival "disconnect" end

--- Asks for a revival while the server is down for longer than the countdown. The hero rises when it is back.
function Scenarios.reviveWithoutServer()
    enterDungeon()
    local hero, OutageFrames = UnitMgr.GetInstance.Major, 20 * 60
    killHero()
    waitFor "OpenReviveUI"
    coroutine.yield "stop server"
    clickButton "rise_again"
    for _ = 1, OutageFrames do coroutine.yield() end
    assert(hero.Die and not GameMgr.GetInstance.mGameOver, "the run ended without the server")
    coroutine.yield "start server"
    waitFor("the revival", function() return not hero.Die end)
    GameMgr.GetInstance:FailGameOver()
    clickButton "back"
    waitFor "OpenLobbyUI"
end

--- Loses while the server is down and returns to the lobby without waiting for it.
function Scenarios.leaveWithoutServer()
    SceneMgr.GetInstance:SendMsg(ESceneEvent.TestAddProps, {"5 20"})  -- stamina, which the earlier battles used up
    enterDungeon()
    coroutine.yield "stop server"
    GameMgr.GetInstance:FailGameOver()
    clickButton "back"
    waitFor "OpenLobbyUI"
end
function Scenarios.signOut()
    SceneMgr.GetInstance:SendMsg(ESceneEvent.ExitLobby)
    waitFor "OpenLoginUI"
end

--- Loses while the server accepts requests but does not reply.
function Scenarios.leaveWithBlockedServer()
    enterDungeon()
    coroutine.yield "block server"
    GameMgr.GetInstance:FailGameOver()
    clickButton "back"
    waitFor "OpenLobbyUI"
    coroutine.yield "unblock server"
end

--- Clicks every enabled button in turn while the hero levels up, dies and gives up, until the lobby is open again.
function Scenarios.clickUntilLobby()
    SceneMgr.GetInstance:SendMsg(ESceneEvent.TestAddProps, {"5 20"})
    GuideDataMgr.GetInstance:DeleteGuide(1)  -- ends the tutorial
    Dialogs.message{title = "a question of the lobby"}
    SceneMgr.GetInstance:SendMsg(ESceneEvent.EnterDungeon, {1})
    local function isIn(state) return SceneMgr.GetInstance.mCurState == ESCENESTATE[state] end
    waitFor("the battle", function() return isIn "BATTLE" end)
    assert(not Window.isOpen(), "the question stays above the battle")
    for round = 1, 200 do
        for _ = 1, 20 do coroutine.yield() end
        if isIn "LOBBY" and find "entryBar" then return end
        local buttons = {}
        UiDriver.findElement(function(element)
            local isSkipped = element.name == "rise" or element.name == "leave" and round < 120
            if fieldOf(element, "enabled") and not isSkipped then buttons[#buttons + 1] = element end
        end)
        if #buttons > 0 then buttons[round % #buttons + 1]:Click() end
        local hero = isIn "BATTLE" and UnitMgr.GetInstance.Major
        hero = hero and not GameMgr.GetInstance.mPauseGame and hero
        if hero and not hero.Die and round % 10 == 0 then hero.mHeroData:CollectExp(600) end
        if hero and not hero.Die and round > 60 then hero:HandleHited(100000, 90, 1, 1) end
    end
    error "timeout: the lobby does not open"
end

--- Another client signs in with the same account during a battle.
function Scenarios.signedInElsewhere()
    SceneMgr.GetInstance:SendMsg(ESceneEvent.TestAddProps, {"5 20"})  -- stamina, which the earlier battles used up
    enterDungeon()
    Router.GetInstance:RecvMsg(SocketType.TCP, messageID.Slogout, ProtobufExtention.Deserialize(sLogout{reason = 2}))
    UiDriver.click "main"
    waitFor "OpenLoginUI"
end

return Scenarios

-- A run through the first realm by somebody who thinks little: round and round he goes, and takes the first card. So that he
-- lives to see its end nothing hurts him.
local List = require "lib.list"
local Text = require "lib.text"
local Visitor = require "lib.visitor"

local Road = {}
local heard, wait = Visitor.heard, Visitor.wait
for event in pairs(heard) do heard[event] = nil end  -- what came on the way before

local function read(element, field)
    local has, value = pcall(function() return element[field] end)
    return has and value or nil
end

--- The first thing below an element that fits, the topmost screen first.
local function find(fits, element)
    if not element.visible then return end
    if fits(element) then return element end
    for i = (read(element, "numChildren") or 0) - 1, 0, -1 do
        local found = find(fits, element:GetChildAt(i))
        if found then return found end
    end
end
local function press(word)
    local says = Text.say(word)
    local button
    repeat
        coroutine.yield()
        button = find(function(element) return read(element, "enabled") and element.text == says end, UI.Root)
    until button and button:Click()
end

local function see(text)
    repeat coroutine.yield() until find(function(element) return (read(element, "text") or ""):find(text, 1, true) end, UI.Root)
end

--- Waits until this music plays alone.
local function hear(name)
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

function Road.enter()
    hear "sign_in"
    Visitor.enter "Tom"
end

local function enterRealm()
    press "enter_realm"  -- in the lobby, which leads to the realms
    local realm = Text.of(MapConfig.GetInstance:GetConfigItem(1).name)
    local function beginsWithIt(list)
        local row = (read(list, "numItems") or 0) > 0 and list:GetCell(0)
        local title = row and row:GetChild("title")
        return title and title.text == realm
    end
    local realms
    repeat
        coroutine.yield()
        realms = find(beginsWithIt, UI.Root)
    until realms and realms:GetCell(0):Click()
    press "enter_realm"
    wait "OpenBattleUI"
end

--- Clicks a hint away, lets a wheel turn, and takes the first card. Says whether there was one.
local function choose()
    local hint = find(function(element) return element.name == "hole" end, UI.Root)
    if hint then hint.parent:Click() end
    local wheel = find(function(element) return element.name == "stop" end, UI.Root)
    if wheel then wheel:Click() end
    local cards = find(function(element) return element.name == "cards" end, UI.Root)
    return cards and cards:GetCell(0) and cards:GetCell(0):Click()
end

function Road.win()
    local Golden = 6  -- a buff
    enterRealm()
    local hero, frame, choices, jars = UnitMgr.GetInstance.Major, 0, 0, 0
    NotifyMgr.GetInstance:OnLuaMsg(GameEvent.HandleKillBoss, function()
        for _, monster in ipairs(List.of(UnitMgr.GetInstance.mMonsterLst)) do jars = jars + (monster.mCfg.pot and 1 or 0) end
    end, heard)
    while not heard.OpenBattleResultUI do
        frame = frame + 1
        if frame % 100 == 1 then
            hero:ExitBuff(Golden)  -- a boss's fall ends it, too
            hero:AddBuff(Golden)
        end
        UI.Root.steered = {math.cos(frame / 25), math.sin(frame / 25)}
        if choose() then choices = choices + 1 end
        coroutine.yield()
    end
    UI.Root.steered = {0, 0}
    wait "OpenBattleResultUI"
    assert(find(function(element) return read(element, "text") == Text.say("realm_cleared") end, UI.Root),
        ("he lost after %.0f s, %s bosses, %.0f %% life"):format(GameMgr.GetInstance.mTime, UnitMgr.GetInstance:GetBossKillProgress(), UnitMgr.GetInstance.HeroHpRadio * 100))
    assert(jars > 0, "bosses leave no jars")
    coroutine.yield(("won at level %d with %d choices"):format(UnitMgr.GetInstance.Major.mHeroData.mLv, choices))
    press "take"
    wait "OpenLobbyUI"
    press "good"  -- the first realm has opened other places
end

--- Whoever leaves early has lost, and is back all the same.
function Road.leave()
    enterRealm()
    find(function(element) return element.name == "pause" end, UI.Root):Click()
    hear "realm"
    press "leave_realm"
    wait "OpenBattleResultUI"
    press "back"
    wait "OpenLobbyUI"
    hear "lobby"
end

--- He is revived once, and loses all the same. With `trouble` the line breaks before he asks for either.
function Road.fall(trouble)
    enterRealm()
    local hero = UnitMgr.GetInstance.Major
    local Breath, Mask = 90, 35109  -- a monster's cast, and its name
    local function strike()
        for _ = 1, 2 do hero:HandleHited(100000, Breath, 1, 1) end  -- the qi takes one
    end
    strike()
    wait "OpenReviveUI"
    see(Text.say("felled_by", Text.of(Mask)))
    if trouble then coroutine.yield(trouble) end
    press "rise_again"
    while hero.Die or hero.Invincilbe do
        choose()
        coroutine.yield()
    end
    strike()
    if trouble then coroutine.yield(trouble) end
    wait "OpenBattleResultUI"
    see(Text.say("felled_by", Text.of(Mask)))
    press "back"
    wait "OpenLobbyUI"
end
function Road.silence() Road.fall "the line breaks" end

--- He gives up and does not wait for the server, which hears of it all the same.
function Road.impatience()
    SceneMgr.GetInstance:SendMsg(ESceneEvent.TestAddProps, {"5 20"})  -- his strength is used up by now
    enterRealm()
    coroutine.yield "the server goes"
    GameMgr.GetInstance:FailGameOver()
    press "back"
    wait "OpenLobbyUI"
    coroutine.yield "the server is back"
end

--- The server takes his report and says nothing.
function Road.patience()
    enterRealm()
    coroutine.yield "the server falls silent"
    GameMgr.GetInstance:FailGameOver()
    press "back"
    wait "OpenLobbyUI"
    coroutine.yield "the server speaks again"
end

--- Somebody else signs in with his account.
function Road.thrownOut()
    SceneMgr.GetInstance:SendMsg(ESceneEvent.TestAddProps, {"5 20"})  -- his strength is used up by now
    enterRealm()
    Router.GetInstance:RecvMsg(SocketType.TCP, messageID.Slogout, ProtobufExtention.Deserialize(sLogout{reason = 2}))
    local button
    repeat
        coroutine.yield()
        button = find(function(element) return element.name == "yes" end, UI.Root)
    until button and button:Click()
    wait "OpenLoginUI"
end

return Road

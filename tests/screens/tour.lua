-- What players do, step by step. Whatever these ways yield is the name of a moment: there the layout is checked.
local List = require "lib.list"
local Text = require "lib.text"
local Visitor = require "lib.visitor"

local shot = coroutine.yield
local click, find, findButton, read, wait = Visitor.click, Visitor.find, Visitor.findButton, Visitor.read, Visitor.wait

--- Presses the button with these words, and waits for the news that follow its reply.
local function press(word, ...)
    Visitor.press(word, ...)
    for _ = 1, 20 do coroutine.yield() end
end

local function choose(tab)
    wait("tab " .. tab, function() return find("lists"):GetChild("tabs"):GetCell(tab - 1):Click() end)
end

--- Takes what a window shows. A single gift is told in passing.
local function take()
    for _ = 1, 60 do
        if find("items") and find("ok") then break end
        coroutine.yield()
    end
    if not find("ok") then return end
    click "ok"
    wait("the window has gone", function() return not find("ok") end)
end

--- Opens a page from the lobby, looks at each of its tabs and does what there is to do.
local function visit(place, act)
    click(place)
    wait(place, function() return find("header") end)
    local tabs = find("lists"):GetChild("tabs")
    shot(place)
    for tab = 2, tabs.visible and tabs.numItems or 0 do
        choose(tab)
        shot(place .. "-" .. tab)
    end
    if act then
        if tabs.visible then choose(1) end
        act()
    end
    click "header.back"
end

local function give(gifts)
    for _, gift in ipairs(gifts) do SceneMgr.GetInstance:SendMsg(ESceneEvent.TestAddProps, {gift}) end
end

local Ways = {}

--- From the sign-in to the lobby, as somebody new.
function Ways.arrive()
    wait("sign-in", function() return find("enter") end)
    shot "sign-in"
    click "settings"
    shot "first-settings"
    click "header.back"
    click "enter"
    wait("form", function() return find("field1") end)
    if find("field2") then
        shot "register"
        find("field1").text = "王小明"
        find("field2").text = "110101199003070011"
        click "yes"
        wait("nickname", function() return find("field1") and not find("field2") end)
    end
    if not find("field1"):GetChild("label").focused then error("nobody can write his name without a touch") end
    find("field1").text = "admin"
    click "yes"
    wait("the refusal", function() return find("problem").text == Text.say("name_forbidden") end)
    find("field1").text = Text.of(30001)
    shot "nickname"
    click "yes"
    wait("loading", function() return not find("enter") end)
    shot "loading"
    wait("lobby", function() return find("places") end)
    if Lua.LuaUtil.KeptAccount() ~= "wanderer" then error("the game has forgotten who plays") end
end

--- The same with all that opens on the way to the fourth realm, and with enough to try it.
function Ways.enter()
    Ways.arrive()
    click "relics"
    wait("what opens it", function() return find("label") and find("label").text:find(Text.of(35003), 1, true) end)
    shot "lobby-new"
    give{"realm 4"}
    wait("the news of it", function() return find("items") end)
    shot "lobby-opened"
    take()
    for _ = 1, 150 do coroutine.yield() end  -- that line has gone
    give{"1 1750", "2 9999", "2 9999", "2 9999", "4 9020", "4 1000", "103 1", "203 1", "303 1", "403 3", "603 1", "5108 2", "5109 1", "5113 300"}
    wait("gifts", function() return GoodDataMgr.GetInstance:GetGoodNum(5113) > 200 end)
    shot "lobby"
end

local function tryToEnter(account, answer)
    wait("sign-in", function() return find("enter") end)
    find("account").text = account
    click "enter"
    wait(answer, function() return find("label") and find("label").text == Text.say(answer) end)
end

--- Two pages whose author erred: one cannot be made, the other one's button fails.
function Ways.err()
    local Page = require "lib.page"
    Page:new{title = "bag", events = {"RefreshPakage"}}:show()
    wait("the lobby", function() return find "places" end)
    Page:new{title = "bag", rows = function() return {{name = "Cheese", action = {text = "Sniff", act = function() NotThere() end}}} end}:show()
    wait("the button", function() return findButton("Sniff"):Click() end)
    wait("the way back", function() return find "places" end)
    wait("the reason", function() return find "label" and find("label").text == Text.say "broken_page" end)
end

function Ways.useNoAccount()
    tryToEnter("", "no_account")
    tryToEnter("@", "unknown_account")
    shot "unknown-account"
end

function Ways.callInVain() tryToEnter("wanderer", "no_server") end

function Ways.bag()
    visit "bag"
    click "bag"
    choose(3)
    press("go_to", Text.say "heroes")
    wait("the heroes", function() return find("header.title").text == Text.say("heroes") end)
    click "header.back"
    wait("the bag", function() return find("header.title").text == Text.say("bag") end)
    give{"7102 3"}
    wait("the jade", function() return GoodDataMgr.GetInstance:GetGoodByQuality(7102, 3) end)
    choose(4)
    wait("its cell", function() return find("lists"):GetChild("list"):GetCell(3):Click() end)
    press "fuse"
    wait("better jade", function() return GoodDataMgr.GetInstance:GetGoodByQuality(7102, 4) end)
    shot "bag-fused"
    click "header.back"
end

function Ways.heroes()
    click "heroes"
    press "claim"
    press "level_up"
    shot "heroes-growth"
    choose(3)
    for _ = 1, 5 do press "wear" end
    if PlayerDataMgr.GetInstance.mCurHero:GetEquips().Count ~= 5 then error("he does not wear what he was told") end
    shot "heroes-gear"
    choose(2)
    shot "heroes-attributes"
    choose(4)
    press "open"
    shot "heroes-meridians"
    choose(5)
    press "put_in"
    press "swallow"
    shot "heroes-pills"
    press "hurry"
    choose(6)
    press "invite"
    press "choose"
    shot "heroes-companions"
    press "choose"
    click "header.back"
end

function Ways.gear()
    click "gear"
    choose(4)
    shot "gear"
    press "enhance"
    press "enhance"
    press "upgrade"
    press "upgrade"  -- yes, copies and all
    shot "gear-better"
    press "reset"
    shot "gear-reset"
    press "reset"
    take()
    click "header.back"
end

function Ways.settings()
    click "settings"
    shot "settings"
    find("lists"):GetChild("list"):ScrollToItem(5)
    press "watch"
    wait("the film", function() return find("video") and find("video").texture end)
    shot "settings-film"
    wait("its end by a tap", function() return find("video").parent:Click() end)
    wait("the page below it", function() return not find("video") end)
    choose(2)
    shot "settings-account"
    press "change"
    find("field1").text = "Old Tortoise"
    shot "settings-name"
    click "yes"
    wait("the new name", function() return PlayerDataMgr.GetInstance.mName == "Old Tortoise" end)
    wait("the second row", function() return find("lists"):GetChild("list"):GetCell(1):GetChild("buy"):Click() end)
    wait("the animals", function() return find("items") end)
    shot "settings-animal"
    find("items"):GetCell(3):Click()
    wait("the tiger", function() return PlayerDataMgr.GetInstance.mHeadId == 4 end)
    press "write"
    find("field1").text = "More peaches!"
    shot "settings-letter"
    click "yes"
    wait("the letter has gone", function() return not find("field1") end)
    press "delete"
    shot "settings-delete"
    shot "Escape"
    wait("the end of the question", function() return not find("main") end)
    choose(1)
    local before = LanguageUtils.LanguageType
    press "choose"
    shot "settings-language"
    LanguageUtils.ChangeLanguage(before)
    shot "Escape"
    wait("the lobby", function() return find("places") end)
end

function Ways.loseTheLine()
    wait("the question", function() return find("main") end)
end

function Ways.connectAgain()
    shot "connection-lost"
    local back = false
    NotifyMgr.GetInstance:OnLuaMsg(GameEvent.RefreshScene, function() back = true end, Ways)
    press "connect"
    wait("the line", function() return back end)
    click "settings"
    choose(2)
    press "change"
    find("field1").text = "Returner"
    click "yes"
    wait("the new name", function() return PlayerDataMgr.GetInstance.mName == "Returner" end)
end

function Ways.deleteTheAccount()
    click "settings"
    choose(2)
    press "delete"
    press "delete"  -- yes, really
end

function Ways.comeBack()
    wait("the reason", function() return find("main") end)
    shot "session-over"
    click "main"
    wait("the sign-in", function() return find("enter") end)
    shot "sign-in-again"
    click "enter"
    wait("lobby", function() return find("places") end)
    shot "lobby-again"
    NotifyMgr.GetInstance:SendMsg(GameEvent.OpenErrorView, {14})
    shot "account-kept"
    click "main"
    NotifyMgr.GetInstance:SendMsg(GameEvent.PlayTimeLimit)
    shot "played-enough"
    click "main"
    wait("the sign-in", function() return find("enter") end)
end

function Ways.waitInVain()
    click "gear"
    choose(4)
    local button = find("detail.buttons"):GetCell(0)
    button:Click()
    wait("the sign of waiting", function() return button:GetController("state").selectedPage == "waiting" end)
    shot "button-waits"
    wait("the end of patience", function() return not button.waiting end)
    shot "no-answer"
    if find("label").text ~= Text.say("no_reply") then error("nothing was said") end
end

local function levelOf() return PlayerDataMgr.GetInstance.mCurHero.mLv end

function Ways.repeatTheLights()
    wait("level", function() return levelOf() == 12 end)
    click "heroes"
    press "level_up"
    local lights = wait("lights", function() return find("lights") end)
    shot "trial-lights"
    wait("my turn", function() return find("body").text == Text.say("your_turn") end)
    for light in LvupBigGameConfig.GetInstance:GetConfigItem(1).stateNode:gmatch("%d+") do
        lights:GetCell(light - 1):Click()
    end
    wait("the next level", function() return levelOf() == 13 end)
    click "header.back"
end

function Ways.gatherInTheStorm()
    wait("level", function() return levelOf() == 36 end)
    click "heroes"
    press "level_up"
    local sky = wait("sky", function() return find("sky") end)
    for _ = 1, 40 do coroutine.yield() end
    shot "trial-storm"
    wait("the next realm", function()
        for i = 1, not IsNull(sky) and sky.numChildren - 1 or 0 do
            local ball = sky:GetChildAt(i)
            if ball.icon ~= "glyph://🔴" then ball:Click() end
        end
        return levelOf() == 37
    end)
    shot "heroes-new-realm"
end

function Ways.halls()
    visit("mail", function()
        press "take"
        take()
        press "take_all"
        take()
        shot "mail-taken"
    end)
    visit("sign", function()
        press "claim"
        take()
        shot "sign-taken"
    end)
    visit("alchemy", function()
        press("at_a_time", 1)
        press "extras_off"
        shot "alchemy-five"
        press "brew"
        take()
    end)
    visit("farm", function()
        press "plant"
        shot "farm-grows"
        press "replant_on"
        press "water"
        take()
        shot "farm-again"
        choose(2)
        press "raise"
    end)
    visit("relics", function()
        press "wake"
        shot "relics-awake"
    end)
    visit("wishes", function()
        press("draw", 1)
        take()
        shot "wishes-news"
        choose(2)
        press "choose"
        press("draw", 1)
        take()
        choose(3)
        press("draw", 1)
        take()
        shot "wishes-ladder"
        choose(4)
        press("draw", 1)
        take()
    end)
    visit("shop", function()
        for _, tab in ipairs{1, 4, 5} do
            choose(tab)
            press "buy"
            take()
        end
        choose(6)
        press "claim"
        take()
        shot "shop-taken"
    end)
    visit("tasks", function()
        press "claim"
        take()
        choose(2)
        press "claim"
        take()
        choose(3)
        press "send"
        shot "tasks-away"
        choose(4)
        press "give"
        take()
        shot "tasks-thanks"
        press "listen"
        shot "talk"
        wait("the end of the talk", function() return not find("speaker") or find("speaker").parent:Click() and false end)
    end)
    visit("seven", function()
        press "claim"
        take()
        shot "seven-taken"
    end)
    visit "realms"
end

--- Two days after `halls`: what has grown, come back and opened since.
function Ways.laterInTheHalls()
    wait("the new day", function() return SignMgr.GetInstance.mIsGet == 0 end)
    wait("ripe herbs", function() return FarmPlantMgr.GetInstance.mFramDic[1]:IsHarvest() end)
    visit("farm", function()
        press "harvest_all"
        take()
    end)
    visit("tasks", function()
        choose(3)
        shot "tasks-back"
        press "welcome"
        take()
    end)
    visit("sign", function()
        press "claim"
        take()
        shot "sign-missed"
        press "make_up"
        take()
        shot "sign-made-up"
    end)
    visit("realms", function()
        wait("the first realm", function() return find("lists"):GetChild("list"):GetCell(0):Click() end)
        shot "realms-passed"
        press "claim"
        take()
        press "take_all"
        take()
        shot "realms-taken"
    end)
    visit("alchemy", function()
        choose(5)
        press "raise"
        shot "alchemy-raised"
    end)
    visit "shop"
    visit "seven"
end

--- For whoever works on the pages of Ways.halls.
function Ways.enterHalls()
    Ways.enter()
    Ways.halls()
end

--- From the first day to the last realm by somebody who only does what the lobby says. He wins each realm at once.
function Ways.followTheRoad()
    local Guide, Server = require "lib.guide", require "lib.server"
    local Last, Steps = 6, 400
    local words = {gear = {"wear", "enhance"}, heroes = {"wear", "open", "swallow", "level_up", "claim"}, relics = {"wake"}, tasks = {"claim", "welcome"}}
    local function send(name, fields)
        local answer
        Server.send(name, fields, function(reply) answer = reply end)
        wait("the reply to " .. name, function() return answer end)
    end
    local function win()
        local realm = List.of(PlayerDataMgr.GetInstance.mDungeonLst, function(one) return one.mStatus == 1 and one or nil end)[1]
        local bosses = {}
        for id in realm.mCfg.bossmonsters:gmatch "%d+" do bosses[#bosses + 1] = tonumber(id) end
        send("DungeonStart", {id = realm.mId})
        send("DungeonEnd", {id = realm.mId, time = 300, killBosses = bosses})
        Guide.cameBack()
    end
    local function pressAny(names)
        local list = find("lists"):GetChild("list")
        for place = 0, list.numItems - 1 do
            list:ScrollToItem(place)
            coroutine.yield()
            for _, name in ipairs(names) do
                if findButton(Text.say(name), Visitor.screens()[1]) then return press(name) end
            end
        end
    end
    for _ = 1, Steps do
        if PlayerDataMgr.GetInstance:CheckDungeonUnlock(Last) then return end
        local before = wait("the next thing to do", Guide.next)
        click "guide"
        local page = before[1]
        wait(page, function() return find("header") end)
        if before.id then wait("the guide's end", function() return Guide.next().id ~= before.id or page == "realms" end) end
        local piece = page == "gear" and GoodDataMgr.GetInstance:GetGood(before[3])
        if piece and before.text == Text.say("road_reset", Text.of(piece.mItemCfg.title)) then
            press "reset"
            press "reset"  -- yes, really
            take()
        elseif words[page] then
            pressAny(words[page])
        end
        if page == "realms" and not findButton(Text.say "take_all", Visitor.screens()[1]) then win() end
        if page == "realms" and findButton(Text.say "take_all", Visitor.screens()[1]) then press "take_all" end
        if page == "realms" or page == "tasks" then take() end
        click "header.back"
        if page == "realms" then take() end  -- what a realm has opened
    end
    error("he never saw the last realm; the lobby says: " .. Guide.next().text)
end

--- Everything that a battle shows, at its fullest.
function Ways.battle()
    local game, hero
    press "enter_realm"
    wait("the first realm", function() return find("lists"):GetChild("list"):GetCell(0):Click() end)
    press "enter_realm"
    wait("the first hint", function() return find("hole") end)
    shot "battle-hint"
    game, hero = GameMgr.GetInstance, UnitMgr.GetInstance.Major
    local function walks()
        local from = hero.Pos.x
        for _ = 1, 20 do coroutine.yield() end
        return hero.Pos.x > from + 0.1
    end
    shot "hold stick"
    if not walks() then error "the hint keeps him from pushing the stick that it speaks of" end
    hero:HandleHited(30, 90, 1, 1)
    wait("the hint on qi", function() return find("hole") end)
    for _ = 1, 20 do coroutine.yield() end
    if not find("hole") then error "who walks cannot read the second hint" end
    shot "let go"
    click "pause"
    shot "hold dash"
    if walks() then error "he walks to the button that makes him leap" end
    shot "let go"
    local function learn(...) for _, id in ipairs{...} do hero:AddSkill(id) game:LearnSkill(id) end end
    hero.Invincilbe = true
    for _, buff in ipairs{2, 3, 1} do hero:AddBuff(buff) end
    learn(204, 205, 209, 304, 310, 2041, 2042, 2043, 2044, 2091, 501, 501, 511)
    UnitMgr.GetInstance:AddMapEvent(16)
    UnitMgr.GetInstance:TriggerBornBoss()
    wait("the boss", function()
        if find("hole") then click "pause" end
        return find("bosses") and find("goal")
    end)
    shot "battle"
    game:HandleLvUp(2)
    wait("a choice", function() return find("cards") end)
    if find("cards"):GetCell(0):Click() then error "he chooses what he has not seen yet" end
    shot "battle-choice"
    press "reroll"
    wait("a new art", function() return find("cards"):GetCell(0):Click() end)
    if find("keep") then press "keep_arts" end
    for other = 1, 2 do  -- he looks at the cards once more if one of them needs no room
        if find("cards") then wait("the other card", function() return find("cards"):GetCell(other):Click() end) end
        for _ = 1, 20 do coroutine.yield() end
        if find("keep") then press "keep_arts" end
    end
    NotifyMgr.GetInstance:SendMsg(GameEvent.HandleRandomPositiveSkill, {100})  -- arts alone, and he holds as many as he can
    wait("an art too many", function() return find("cards") and find("cards"):GetCell(0):Click() end)
    shot "battle-room"
    press "keep_arts"
    game:HandleRandomLunPanSkill(50, 3, 1)
    press "spin"
    wait("the prize", function() return find("stop") and find("stop").text == Text.say "go_on" end)
    shot "battle-wheel"
    press "go_on"
    wait("the field", function() return find("pause") end)
    local charges = hero.mDashSkill.mTimes
    shot "Space"
    if hero.mDashSkill.mTimes == charges then error("the space bar does not make him leap") end
    shot "Escape"
    wait("the pause", function() return find("boosts") end)
    shot "battle-pause"
    press "go_on"
    NotifyMgr.GetInstance:SendMsg(GameEvent.OpenReviveUI, {})
    wait("the offer", function() return find("giveUp") end)
    shot "battle-revival"
    press "give_up"
    wait("the result", function() return find("facts") end)
    shot "battle-result"
    press "back"
    wait("the lobby", function() return find("places") end)
end

function Ways.sniffAtTheLarder()
    local words = require "lib.words"
    for name, text in pairs{larder = "Larder", sniff = "Sniff", smells_of = "It smells of %s"} do words[name] = {en = text} end
    require("screens.larder"):show()
    shot "example"
    press "sniff"
    click "header.back"
end

function Ways.everything()
    Ways.enter()
    Ways.bag()
    Ways.heroes()
    Ways.gear()
    Ways.settings()
    Ways.halls()
end

--- The buttons below an element that can be pressed, in two lists: those that may ask the server for something, and others. None
--- leads into a battle, where there are no pages.
local function collect(element, deeds, others)
    if not element.visible then return end
    if read(element, "enabled") and element.name ~= "back" and read(element, "text") ~= Text.say "enter_realm" then
        table.insert(type(read(element, "data")) == "string" and deeds or others, element)
    end
    for i = 0, (read(element, "numChildren") or 0) - 1 do collect(element:GetChildAt(i), deeds, others) end
end

local function any(list) return list[math.random(#list)] end

local places = {"tasks", "sign", "seven", "mail", "alchemy", "farm", "relics", "wishes", "heroes", "gear", "bag", "meridians", "shop", "realms"}
local wanderings = 0

--- Presses what comes to hand for a while. The server grants what the game offers: a refusal is a fault.
function Ways.wander()
    wanderings = wanderings + 1
    math.randomseed(wanderings)
    local Server = require "lib.server"
    local tell, pressed, refusal = Server.onProblem, {}, nil
    function Server.onProblem(text)
        if text == Text.say("no_reply") then return end  -- time runs faster here than the network
        refusal = text .. " After: " .. table.concat(pressed, " > ", math.max(1, #pressed - 5))
    end
    for _ = 1, 500 do
        local page, deeds, others = find("header.title"), {}, {}
        collect(Visitor.screens()[1], deeds, others)
        local button = not page and find("places") and find(any(places)) or page and math.random() < 0.06 and find("header.back")
            or #deeds > 0 and (#others == 0 or math.random() < 0.7) and any(deeds) or any(others)
        local words = button and read(button, "text") or ""
        if button and button:Click() then pressed[#pressed + 1] = words ~= "" and words or button.name end
        for _ = 1, 8 do coroutine.yield() end
        if refusal then error(refusal) end
    end
    Server.onProblem = tell
end

return Ways

-- Scripted UI scenarios. They yield texts to screens_test.cpp: names of screens to check, and player input.
local Gear = require "lib.gear"
local Items = require "lib.items"
local List = require "lib.list"
local Page = require "lib.page"
local Price = require "lib.price"
local Server = require "lib.server"
local Text = require "lib.text"
local Timer = require "lib.timer"
local UiDriver = require "lib.ui_driver"
local Widgets = require "lib.widgets"

local checkScreen = coroutine.yield  -- checks the layout of the screen; the name appears in errors and screenshots
-- A key, "double click NAME", or "hold NAME" (mouse) and "finger NAME" until "let go".
local input = coroutine.yield
local click, find, findButton = UiDriver.click, UiDriver.find, UiDriver.findButton
local fieldOf, waitFor = UiDriver.fieldOf, UiDriver.waitFor

--- Clicks the button with this text (a key of lib.strings) and waits 20 frames, until the updates after the reply have
--- arrived.
local function press(key, ...)
    UiDriver.clickButton(key, ...)
    for _ = 1, 20 do coroutine.yield() end
end

local function selectTab(tab)
    waitFor("tab " .. tab, function() return find("lists"):GetChild("tabs"):GetCell(tab - 1):Click() end)
end

--- Closes the window with rewards. There is none for a single reward, which only shows a toast.
local function closeRewards()
    for _ = 1, 60 do
        if find("items") and find("ok") then break end
        coroutine.yield()
    end
    if not find("ok") then return end
    click "ok"
    waitFor("the window has gone", function() return not find("ok") end)
end

--- Opens a page from the lobby, checks each of its tabs, and runs `act` on the first tab.
local function checkPage(name, act)
    click(name)
    waitFor(name, function() return find("header") end)
    local tabs = find("lists"):GetChild("tabs")
    checkScreen(name)
    for tab = 2, tabs.visible and tabs.numItems or 0 do
        selectTab(tab)
        checkScreen(name .. "-" .. tab)
    end
    if act then
        if tabs.visible then selectTab(1) end
        act()
    end
    click "header.back"
end

-- ------------------------------------------------------------------ prices

--- Returns how many of each item the player has, by id.
local function countItems()
    local counts = {}
    for _, item in ipairs(List.map(ItemConfig.GetInstance.mCfgDict)) do counts[item.id] = Items.countOwned(item.id) end
    return counts
end

--- Raises an error if an action has cost the player other items than the page has shown: as its price, as `needs` of its row, or
--- in a text. `place` is the row or detail with the button; its own item may be used up, such as a seed.
local function checkPrice(action, place, before, reply)
    local after, shown = countItems(), {}
    for _, part in ipairs(List.concat(action.price or {}, place.needs or {})) do
        shown[part.id] = (shown[part.id] or 0) + part.count
    end
    for _, item in ipairs(reply.items and Price.fromRecords(reply.items) or {}) do
        if item.id ~= Items.Insight then before[item.id] = before[item.id] + item.count end  -- insight is used at once
    end
    -- Plots that replant by themselves also use up dew and seeds.
    if List.findIndex(List.map(FarmPlantMgr.GetInstance.mFramDic), function(plot) return plot.mAutoPlant ~= 0 end) then
        before[Items.Dew] = nil
        for _, seed in ipairs(List.map(SeedConfig.GetInstance.mCfgDict)) do before[seed.id] = nil end
    end
    for id, count in pairs(before) do
        local lost = math.max(0, count - after[id])
        local isNamed = action.detail or place.item and place.item.id == id
            or (place.text or ""):find(Price.toText{{id = id, count = lost}}, 1, true)
        if lost ~= (shown[id] or 0) and not (isNamed and not shown[id]) then
            error(("%s: the page shows a price of %d %s, but the player has lost %d"):format(
                action.text, shown[id] or 0, Items.name(id), lost))
        end
    end
end

--- Checks the price of each purchase from now on, whichever page or scenario it belongs to.
local function checkAllPrices()
    local PushDelay = 0.12  -- seconds after a reply until the client knows what it has changed
    local places = setmetatable({}, {__mode = "k"})  -- row or detail of each action
    local fillRow, showDetail, fillButton = Widgets.fillRow, Page.showDetail, Widgets.fillButton
    function Widgets.fillRow(cell, row)
        if row.action then places[row.action] = row end
        fillRow(cell, row)
    end
    function Page:showDetail(detail)
        for _, action in ipairs(detail and detail.actions or {}) do places[action] = detail end
        showDetail(self, detail)
    end
    function Widgets.fillButton(button, action)
        local request = action and (action.request or action.message)
        if not request or request[1] == "Equip" then return fillButton(button, action) end  -- worn items leave the bag
        local function onSuccess(reply)
            local before = countItems()
            Timer.after(PushDelay, function() checkPrice(action, places[action] or {}, before, reply) end)
            if action.onSuccess then action.onSuccess(reply) end
        end
        fillButton(button, setmetatable({onSuccess = onSuccess}, {__index = action}))
    end
end
if not Widgets.checksPrices then  -- each scenario runs this file again
    Widgets.checksPrices = true
    checkAllPrices()
end

-- ------------------------------------------------------------------ scenarios

local function giveItems(gifts)
    for _, gift in ipairs(gifts) do SceneMgr.GetInstance:SendMsg(ESceneEvent.TestAddProps, {gift}) end
end

local Scenarios = {}

--- Signs in as a new player and enters the lobby.
function Scenarios.signInFirstTime()
    waitFor("sign-in", function() return find("enter") end)
    checkScreen "sign-in"
    click "settings"
    checkScreen "first-settings"
    click "header.back"
    find("account").text = "wanderer"
    click "enter"
    waitFor("form", function() return find("field1") end)
    if find("field2") then
        checkScreen "register"
        find("field1").text = "王小明"
        find("field2").text = "110101199003070011"
        click "yes"
        waitFor("nickname", function() return find("field1") and not find("field2") end)
    end
    if not find("field1"):GetChild("label").focused then error("the name field is not focused") end
    if find("field1").text:find "wanderer" then error("others would see the account's name, which signs the player in") end
    find("field1").text = "admin"
    click "yes"
    waitFor("the refusal", function() return find("problem").text == Text.get("name_forbidden") end)
    find("field1").text = Text.byId(30001)
    checkScreen "nickname"
    click "yes"
    waitFor("loading", function() return not find("enter") end)
    checkScreen "loading"
    waitFor("lobby", function() return find("entryBar") end)
    if Lua.LuaUtil.KeptAccount() ~= "wanderer" then error("the account name was not saved") end
end

--- Shows the card of every skill and upgrade, four at a time.
function Scenarios.allCards()
    waitFor("sign-in", function() return find("enter") end)
    local SkillInfo = require "battle.skill_info"
    local rows = List.map(SkillConfig.GetInstance.mCfgDict, function(row) return row.icon > 0 and row or nil end)
    for first = 1, #rows, 4 do
        local cards = {}
        for place = 0, 3 do
            local row = rows[first + place]
            if not row then break end
            local card = UI.Package.Create("common", "Card")
            UI.Root:AddChild(card)
            card:Fill(SkillInfo.card(row))
            card:SetPlace(34 + place * 310, 160)
            cards[#cards + 1] = card
        end
        checkScreen("cards-" .. rows[first].id)
        for _, card in ipairs(cards) do card:Dispose() end
    end
end

--- Signs in as a new player and enters the first dungeon with Enter alone.
function Scenarios.keysAlone()
    for _, element in ipairs{"enter", "field1", "entryBar", "header"} do
        waitFor(element, function() return find(element) end)
        for _ = 1, 30 do coroutine.yield() end
        input "Enter"
    end
    waitFor("the first hint", function() return find "hole" end)
end

--- Signs in as a new player with many items, and with all pages unlocked that open before the fourth dungeon.
function Scenarios.signInWithItems()
    Scenarios.signInFirstTime()
    click "relics"
    waitFor("the unlock condition", function() return find("label") and find("label").text:find(Text.byId(35003), 1, true) end)
    checkScreen "lobby-new"
    giveItems{"realm 4"}
    waitFor("the unlocked pages", function() return find("items") end)
    checkScreen "lobby-opened"
    closeRewards()
    for _ = 1, 150 do coroutine.yield() end  -- until the toast has disappeared
    giveItems{"1 1750", "2 9999", "2 9999", "2 9999", "4 9020", "4 1000", "103 1", "203 1", "303 1", "403 3", "603 1",
              "5108 2", "5109 1", "5113 300"}
    waitFor("gifts", function() return GoodDataMgr.GetInstance:GetGoodNum(5113) > 200 end)
    checkScreen "lobby"
end

local function tryToEnter(account, answer)
    waitFor("sign-in", function() return find("enter") end)
    find("account").text = account
    click "enter"
    waitFor(answer, function() return find("label") and find("label").text == Text.get(answer) end)
end

--- Opens two pages with errors: one cannot be created; the other one has a wrong row and a button that fails.
function Scenarios.scriptErrors()
    Page:new{title = "bag", events = {"RefreshPakage"}}:show()
    waitFor("the lobby", function() return find "entryBar" end)
    local action = {text = "Sniff", onClick = function() NotThere() end}
    local rows = {{name = "Cheese", action = action}, {name = "Ham", description = "It is pink."}}
    Page:new{title = "bag", rows = function() return rows end}:show()
    waitFor("the button", function() return findButton("Sniff"):Click() end)
    waitFor("the way back", function() return find "entryBar" end)
    waitFor("the reason", function() return find "label" and find("label").text == Text.get "broken_page" end)
end

function Scenarios.invalidAccounts()
    tryToEnter("", "no_account")
    tryToEnter("@", "unknown_account")
    checkScreen "unknown-account"
end

function Scenarios.serverUnreachable() tryToEnter("wanderer", "no_server") end

function Scenarios.silentServer()
    SceneMgr.GetInstance:SendMsg(ESceneEvent.ExitLobby)
    tryToEnter("wanderer", "no_reply")
end

function Scenarios.bag()
    checkPage "bag"
    click "bag"
    selectTab(3)
    press("go_to", Text.get "heroes")
    waitFor("the heroes", function() return find("header.title").text == Text.get("heroes") end)
    click "header.back"
    waitFor("the bag", function() return find("header.title").text == Text.get("bag") end)
    giveItems{"7102 3"}
    waitFor("the jade", function() return GoodDataMgr.GetInstance:GetGoodByQuality(7102, 3) end)
    selectTab(4)
    waitFor("its cell", function() return find("lists"):GetChild("list"):GetCell(3):Click() end)
    press "fuse"
    waitFor("better jade", function() return GoodDataMgr.GetInstance:GetGoodByQuality(7102, 4) end)
    checkScreen "bag-fused"
    click "header.back"

    local uid, seed = 1 << 30, 6003
    local function push(count)  -- the server leaves the quality to the item's row
        Router.GetInstance:RecvMsg(SocketType.TCP, messageID.SbagUpdate,
                                   ProtobufExtention.Deserialize(sBagUpdate{Items = {{Uid = uid, Id = seed, Num = count}}}))
    end
    push(1)
    local kind = Gear.detail(Gear.itemCell(GoodDataMgr.GetInstance:GetGood(uid))).kind
    if kind ~= Items.kindText(seed) then error("wrong quality: " .. kind) end
    push(0)
end

function Scenarios.heroes()
    click "heroes"
    press "claim"
    press "level_up"
    checkScreen "heroes-growth"
    selectTab(3)
    for _ = 1, 5 do press "wear" end
    if PlayerDataMgr.GetInstance.mCurHero:GetEquips().Count ~= 5 then error("not all items were equipped") end
    checkScreen "heroes-gear"
    selectTab(2)
    checkScreen "heroes-attributes"
    selectTab(4)
    press "open"
    checkScreen "heroes-acupoints"
    selectTab(5)
    press "put_in"
    press "swallow"
    checkScreen "heroes-pills"
    press "hurry"
    selectTab(6)
    press "invite"
    press "choose"
    checkScreen "heroes-companions"
    press "choose"
    click "header.back"
end

function Scenarios.gear()
    click "gear"
    selectTab(4)
    checkScreen "gear"
    press "enhance"
    press "enhance"
    press "upgrade"
    press "upgrade"  -- confirms that materials are consumed
    checkScreen "gear-better"
    press "reset"
    checkScreen "gear-reset"
    press "reset"
    closeRewards()
    click "header.back"
end

function Scenarios.settings()
    click "settings"
    checkScreen "settings"
    find("lists"):GetChild("list"):ScrollToItem(5)
    press "watch"
    waitFor("the video", function() return find("video") and find("video").texture end)
    checkScreen "settings-video"
    waitFor("the end of the video after a click", function() return find("video").parent:Click() end)
    waitFor("the page below it", function() return not find("video") end)
    selectTab(2)
    checkScreen "settings-account"
    press "change"
    find("field1").text = "Old Tortoise"
    checkScreen "settings-name"
    click "yes"
    waitFor("the new name", function() return PlayerDataMgr.GetInstance.mName == "Old Tortoise" end)
    waitFor("the second row", function() return find("lists"):GetChild("list"):GetCell(1):GetChild("buy"):Click() end)
    waitFor("the pets", function() return find("items") end)
    checkScreen "settings-pet"
    find("items"):GetCell(3):Click()
    waitFor("the tiger", function() return PlayerDataMgr.GetInstance.mHeadId == 4 end)
    press "write"
    find("field1").text = "More peaches!"
    checkScreen "settings-letter"
    click "yes"
    waitFor("the letter has gone", function() return not find("field1") end)
    press "delete"
    checkScreen "settings-delete"
    input "Escape"
    waitFor("the closed dialog", function() return not find("main") end)
    selectTab(1)
    local before = LanguageUtils.LanguageType
    press "choose"
    checkScreen "settings-language"
    LanguageUtils.ChangeLanguage(before)
    input "Escape"
    waitFor("the lobby", function() return find("entryBar") end)
end

function Scenarios.connectionLost()
    waitFor("the dialog", function() return find("main") end)
end

function Scenarios.reconnect()
    checkScreen "connection-lost"
    local back = false
    NotifyMgr.GetInstance:OnLuaMsg(GameEvent.RefreshScene, function() back = true end, Scenarios)
    press "connect"
    waitFor("the connection", function() return back end)
    click "settings"
    selectTab(2)
    press "change"
    find("field1").text = "Returner"
    click "yes"
    waitFor("the new name", function() return PlayerDataMgr.GetInstance.mName == "Returner" end)
end

function Scenarios.deleteTheAccount()
    click "settings"
    selectTab(2)
    press "delete"
    press "delete"  -- the confirmation
end

function Scenarios.signInAgain()
    waitFor("the reason", function() return find("main") end)
    checkScreen "session-over"
    click "main"
    waitFor("the sign-in", function() return find("enter") end)
    checkScreen "sign-in-again"
    click "enter"
    waitFor("lobby", function() return find("entryBar") end)
    checkScreen "lobby-again"
    NotifyMgr.GetInstance:SendMsg(GameEvent.OpenErrorView, {14})
    checkScreen "account-kept"
    click "main"
    NotifyMgr.GetInstance:SendMsg(GameEvent.PlayTimeLimit)
    checkScreen "played-enough"
    click "main"
    waitFor("the sign-in", function() return find("enter") end)
end

function Scenarios.requestTimeout()
    click "gear"
    selectTab(4)
    local button = find("detail.buttons"):GetCell(0)
    button:Click()
    waitFor("the pending state", function() return button:GetController("state").selectedPage == "waiting" end)
    checkScreen "button-waits"
    waitFor("the timeout", function() return not button.waiting end)
    checkScreen "no-answer"
    if find("label").text ~= Text.get("no_reply") then error("the timeout shows no message") end
end

--- Requests two lists of winners. The reply to the first request does not reach the scripts.
function Scenarios.lostReply()
    local replies = {}
    local function requestWinners(dungeon)
        Server.sendMessage("WinList", {id = dungeon}, function(reply) replies[dungeon] = reply and reply.id or "none" end)
        return Router.GetInstance:SendMark()
    end
    local mark = requestWinners(1)
    Router.GetInstance:UnLuaMsg(messageID.SwinList)
    waitFor("the timeout", function() return replies[1] end)
    waitFor("a heartbeat", function() return Router.GetInstance:IsAnswered(mark) end)
    requestWinners(2)
    local reply = waitFor("the second reply", function() return replies[2] end)
    if reply ~= 2 then error "a request without a reply takes the next one" end
end

--- Receives a refusal for a reason that only a newer server knows.
function Scenarios.unknownRefusal()
    local shown
    Server.sendMessage("WinList", {id = 1}, nil, function(text) shown = text end)
    Router.GetInstance:RecvMsg(SocketType.TCP, messageID.SwinList, ProtobufExtention.Deserialize(sWinList{result = 99}))
    assert(shown == Text.byId(301), shown)
end

local function levelOf() return PlayerDataMgr.GetInstance.mCurHero.mLv end

function Scenarios.lightsMinigame()
    waitFor("level", function() return levelOf() == 12 end)
    click "heroes"
    press "level_up"
    local lights = waitFor("lights", function() return find("lights") end)
    checkScreen "trial-lights"
    waitFor("the player's turn", function() return find("body").text == Text.get("your_turn") end)
    for light in LvupBigGameConfig.GetInstance:GetConfigItem(1).stateNode:gmatch("%d+") do
        lights:GetCell(light - 1):Click()
    end
    waitFor("the next level", function() return levelOf() == 13 end)
    click "header.back"
end

function Scenarios.stormMinigame()
    waitFor("level", function() return levelOf() == 36 end)
    click "heroes"
    press "level_up"
    local sky = waitFor("sky", function() return find("sky") end)
    for _ = 1, 40 do coroutine.yield() end
    checkScreen "trial-storm"
    waitFor("the next tier", function()
        for i = 1, not IsNull(sky) and sky.numChildren - 1 or 0 do
            local ball = sky:GetChildAt(i)
            if ball.icon ~= "glyph://🔥" then ball:Click() end
        end
        return levelOf() == 37
    end)
    checkScreen "heroes-new-tier"

    local row, hasWon = LvupHugeGameConfig.GetInstance:GetConfigItem(3), false
    row.max, row.number = 1, 1  -- the first calm ball wins, and only one ball drifts at a time
    require "screens.level_up_minigames".storm(3, function() hasWon = true end)
    waitFor("victory with single balls", function()
        local balls = find "sky"
        local ball = balls and balls.numChildren > 1 and balls:GetChildAt(1)
        if ball and ball.y ~= 0 then error("a single ball drifts at " .. ball.y) end
        if ball then ball:Click() end
        return hasWon
    end)
end

function Scenarios.features()
    checkPage("mail", function()
        press "take"
        closeRewards()
        press "take_all"
        closeRewards()
        checkScreen "mail-taken"
    end)
    checkPage("daily_sign_in", function()
        press "claim"
        closeRewards()
        checkScreen "sign-taken"
    end)
    checkPage("alchemy", function()
        press("at_a_time", 1)
        press "extras_off"
        checkScreen "alchemy-five"
        press "brew"
        closeRewards()
    end)
    checkPage("farm", function()
        press "plant"
        checkScreen "farm-grows"
        press "replant_on"
        press "water"
        closeRewards()
        checkScreen "farm-again"
        selectTab(2)
        press "raise"
    end)
    checkPage("relics", function()
        press "wake"
        checkScreen "relics-awake"
    end)
    checkPage("wishes", function()
        press("draw", 1)
        closeRewards()
        checkScreen "wishes-news"
        selectTab(2)
        press "choose"
        press("draw", 1)
        closeRewards()
        selectTab(3)
        press("draw", 1)
        closeRewards()
        checkScreen "wishes-ladder"
        selectTab(4)
        press("draw", 1)
        closeRewards()
    end)
    checkPage("shop", function()
        for _, tab in ipairs{1, 4, 5} do
            selectTab(tab)
            press "buy"
            closeRewards()
        end
        selectTab(6)
        press "claim"
        closeRewards()
        checkScreen "shop-taken"
    end)
    checkPage("tasks", function()
        press "claim"
        closeRewards()
        selectTab(2)
        press "claim"
        closeRewards()
        selectTab(3)
        press "send"
        checkScreen "tasks-away"
        selectTab(4)
        press "give"
        closeRewards()
        checkScreen "tasks-thanks"
        press "listen"
        checkScreen "talk"
        waitFor("the end of the dialogue", function() return not find("speaker") or find("speaker").parent:Click() and false end)
    end)
    checkPage("seven_days", function()
        press "claim"
        closeRewards()
        checkScreen "seven-taken"
    end)
    checkPage "dungeons"
end

--- Continues two days after `features`: crops are ripe, missions have ended, and a day was missed.
function Scenarios.featuresAfterTwoDays()
    waitFor("the new day", function() return SignMgr.GetInstance.mIsGet == 0 end)
    waitFor("ripe herbs", function() return FarmPlantMgr.GetInstance.mFramDic[1]:IsHarvest() end)
    checkPage("farm", function()
        press "harvest_all"
        closeRewards()
    end)
    checkPage("tasks", function()
        selectTab(3)
        checkScreen "tasks-back"
        press "welcome"
        closeRewards()
    end)
    checkPage("daily_sign_in", function()
        press "claim"
        closeRewards()
        checkScreen "sign-missed"
        press "make_up"
        closeRewards()
        checkScreen "sign-made-up"
    end)
    checkPage("dungeons", function()
        waitFor("the first dungeon", function() return find("lists"):GetChild("list"):GetCell(0):Click() end)
        checkScreen "dungeons-passed"
        press "claim"
        closeRewards()
        press "take_all"
        closeRewards()
        checkScreen "dungeons-taken"
    end)
    checkPage("alchemy", function()
        selectTab(5)
        press "raise"
        checkScreen "alchemy-raised"
    end)
    checkPage "shop"
    checkPage "seven_days"
end

--- Continues in the lobby on the second day of a new account.
function Scenarios.lobbyKnowsTheGiftOfTheNewDay()
    local NotYet, Shop = 0, require "screens.shop"
    waitFor("the gift of the second day", function() return Shop.offers.activites1[0].state[1] ~= NotYet end)
end

--- Buys stamina until the daily limit is reached, and leaves the shop open.
function Scenarios.useUpSupplies()
    require("screens.shop"):show(5)
    for _ = 1, 5 do press "buy" end
    waitFor("the daily limit", function() return PlayerDataMgr.GetInstance.mPowerShopBuyTimes == 5 end)
end

--- Continues a day after `useUpSupplies`.
function Scenarios.openShopHasNewSupplies()
    waitFor("the supplies of the new day", function() return PlayerDataMgr.GetInstance.mPowerShopBuyTimes == 0 end)
end

--- Prepares `featuresAfterTwoDays`. Also useful while working on one of these pages.
function Scenarios.signInAndFeatures()
    Scenarios.signInWithItems()
    Scenarios.features()
end

--- Plays from the first day to the last dungeon and does only what the lobby recommends. Each dungeon is won at once.
function Scenarios.followRecommendations()
    local Guide = require "lib.guide"
    local Last, Steps = 6, 400
    local buttons = {gear = {"wear", "enhance"}, heroes = {"wear", "open", "swallow", "level_up", "claim"}, relics = {"wake"},
                     tasks = {"claim", "welcome"}}
    local function send(name, fields)
        local answer
        Server.sendMessage(name, fields, function(reply) answer = reply end)
        waitFor("the reply to " .. name, function() return answer end)
    end
    local function win()
        local open = List.map(PlayerDataMgr.GetInstance.mDungeonLst, function(one) return one.mStatus == 1 and one or nil end)
        local dungeon = open[1]
        local bosses = {}
        for id in dungeon.mCfg.bossmonsters:gmatch "%d+" do bosses[#bosses + 1] = tonumber(id) end
        send("DungeonStart", {id = dungeon.mId})
        send("DungeonEnd", {id = dungeon.mId, time = 300, killBosses = bosses})
        Guide.finishFirstBattle()
    end
    local function pressAny(names)
        local list = find("lists"):GetChild("list")
        for place = 0, list.numItems - 1 do
            list:ScrollToItem(place)
            coroutine.yield()
            for _, name in ipairs(names) do
                if findButton(Text.get(name), UiDriver.visibleScreens()[1]) then return press(name) end
            end
        end
    end
    for _ = 1, Steps do
        if PlayerDataMgr.GetInstance:CheckDungeonUnlock(Last) then return end
        local before = waitFor("a recommendation", Guide.nextGoal)
        click "guide"
        local page = before[1]
        waitFor(page, function() return find("header") end)
        local list = find("lists"):GetChild("list")
        local isVisible = list.selectedIndex < 0 or list:GetCell(list.selectedIndex) ~= nil
        if not isVisible then error(page .. ": the chosen entry is not among the visible ones") end
        local function hasNextGoal() return Guide.nextGoal().id ~= before.id or page == "dungeons" end
        if before.id then waitFor("the next recommendation", hasNextGoal) end
        local piece = page == "gear" and GoodDataMgr.GetInstance:GetGood(before[3])
        if piece and before.text == Text.get("next_reset", Text.byId(piece.mItemCfg.title)) then
            press "reset"
            press "reset"  -- the confirmation
            closeRewards()
        elseif buttons[page] then
            pressAny(buttons[page])
        end
        if page == "dungeons" and not findButton(Text.get "take_all", UiDriver.visibleScreens()[1]) then win() end
        if page == "dungeons" and findButton(Text.get "take_all", UiDriver.visibleScreens()[1]) then press "take_all" end
        if page == "dungeons" or page == "tasks" then closeRewards() end
        click "header.back"
        if page == "dungeons" then closeRewards() end  -- pages that the dungeon has unlocked
    end
    error("the last dungeon stays locked; the lobby recommends: " .. Guide.nextGoal().text)
end

--- Opens every window of a battle and checks the HUD with as much content as possible.
function Scenarios.battle()
    local game, hero
    input "double click dungeons"  -- opens the list of dungeons, and not the first dungeon
    waitFor("the first dungeon", function() return find("lists"):GetChild("list"):GetCell(0):Click() end)
    press "enter_dungeon"
    waitFor("the first hint", function() return find("hole") end)
    checkScreen "battle-hint"
    game, hero = GameMgr.GetInstance, UnitMgr.GetInstance.Major
    local function walks()
        local from = hero.Pos.x
        for _ = 1, 20 do coroutine.yield() end
        return hero.Pos.x > from + 0.1
    end
    input "hold stick"
    if not walks() then error "the hint about the stick blocks the stick" end
    local charges = hero.mDashSkill.mTimes
    click "dash"
    if hero.mDashSkill.mTimes == charges or not walks() then error "a second finger cannot dash while the first one walks" end
    hero:HandleHited(30, 90, 1, 1)
    waitFor("the hint on qi", function() return find("hole") end)
    for _ = 1, 20 do coroutine.yield() end
    if not find("hole") then error "moving closes the second hint" end
    input "let go"
    click "pause"
    input "hold hero"  -- the hero walks there, to the left
    input "finger stick"
    if not walks() then error "a touch beside the buttons blocks the stick" end
    input "let go"
    input "hold dash"
    if walks() then error "touching the dash button also moves the hero" end
    input "let go"
    local function learn(...) for _, id in ipairs{...} do hero:AddSkill(id) game:LearnSkill(id) end end
    hero.Invincilbe = true
    for _, buff in ipairs{2, 3, 1} do hero:AddBuff(buff) end
    learn(204, 205, 209, 304, 310, 2041, 2042, 2043, 2044, 2091, 501, 501, 511)
    UnitMgr.GetInstance:AddMapEvent(16)
    UnitMgr.GetInstance:TriggerBornBoss()
    waitFor("the boss", function()
        if find("hole") then click "pause" end
        return find("bosses") and find("objective")
    end)
    checkScreen "battle"
    game:HandleLvUp(2)
    waitFor("a choice", function() return find("cards") end)
    if find("cards"):GetCell(0):Click() then error "a skill can be chosen before it is visible" end
    checkScreen "battle-choice"
    press "reroll"
    input "Right"
    input "Enter"
    for _ = 1, 20 do coroutine.yield() end
    if find("reroll") then error "the arrows and Enter take no card" end
    if find("keep") then press "keep_skills" end
    for other = 1, 2 do  -- after a choice without replacement the window offers the remaining skills
        if find("cards") then waitFor("the other card", function() return find("cards"):GetCell(other):Click() end) end
        for _ = 1, 20 do coroutine.yield() end
        if find("keep") then press "keep_skills" end
    end
    -- Only active skills, although all slots are full.
    NotifyMgr.GetInstance:SendMsg(GameEvent.HandleRandomPositiveSkill, {100})
    waitFor("a choice", function() return find("cards") end)
    for _ = 1, 20 do coroutine.yield() end  -- until the window accepts input
    input "1"
    checkScreen "battle-replacement"
    press "keep_skills"
    game:HandleRandomLunPanSkill(50, 3, 1)
    press "spin"
    waitFor("the prize", function() return find("stop") and find("stop").text == Text.get "go_on" end)
    checkScreen "battle-wheel"
    press "go_on"
    waitFor("the battle", function() return find("pause") end)
    charges = hero.mDashSkill.mTimes
    input "Space"
    if hero.mDashSkill.mTimes == charges then error("the space bar does not start a dash") end
    input "Escape"
    waitFor("the pause", function() return find("upgrades") end)
    checkScreen "battle-pause"
    press "go_on"
    UI.Root.isWindowActive = false
    waitFor("the pause while another window has the focus", function() return game.mPauseGame and find("upgrades") end)
    UI.Root.isWindowActive = true
    press "go_on"
    NotifyMgr.GetInstance:SendMsg(GameEvent.OpenReviveUI, {})
    waitFor("the offer", function() return find("giveUp") end)
    checkScreen "battle-revival"
    press "give_up"
    waitFor("the result", function() return find("statistics") end)
    checkScreen "battle-result"
    press "back"
    waitFor("the lobby", function() return find("entryBar") end)
end

function Scenarios.readmeExample()
    local strings = require "lib.strings"
    for name, text in pairs{larder = "Larder", sniff = "Sniff", smells_of = "It smells of %s"} do strings[name] = {en = text} end
    require("screens.larder"):show()
    checkScreen "example"
    press "sniff"
    click "header.back"
end

function Scenarios.allScreens()
    Scenarios.signInWithItems()
    Scenarios.bag()
    Scenarios.heroes()
    Scenarios.gear()
    Scenarios.settings()
    Scenarios.features()
end

--- Collects the enabled buttons below an element in two lists: `requests` for those that may send a request, and
--- `others`. Leaves out buttons that start a battle, which has no pages.
local function collect(element, requests, others)
    if not element.visible then return end
    if fieldOf(element, "enabled") and element.name ~= "back" and fieldOf(element, "text") ~= Text.get "enter_dungeon" then
        table.insert(type(fieldOf(element, "data")) == "string" and requests or others, element)
    end
    for i = 0, (fieldOf(element, "numChildren") or 0) - 1 do collect(element:GetChildAt(i), requests, others) end
end

local function any(list) return list[math.random(#list)] end

local places = {"tasks", "daily_sign_in", "seven_days", "mail", "alchemy", "farm", "relics", "wishes",
                "heroes", "gear", "bag", "acupoints", "shop", "dungeons"}
local seed = 0

--- Clicks random buttons. The server must accept every request that the UI offers: a refusal is an error, unless
--- `acceptsRefusals` is set.
local function clickRandomly(acceptsRefusals)
    seed = seed + 1
    math.randomseed(seed)
    local onError, pressed, refusal = Server.onError, {}, nil
    function Server.onError(text)
        if text == Text.get("no_reply") then return end  -- the test runs faster than the network
        refusal = text .. " After: " .. table.concat(pressed, " > ", math.max(1, #pressed - 5))
    end
    for _ = 1, 500 do
        local page, requests, others = find("header.title"), {}, {}
        collect(UiDriver.visibleScreens()[1], requests, others)
        local button = not page and find("entryBar") and find(any(places))
            or page and math.random() < 0.06 and find("header.back")
            or #requests > 0 and (#others == 0 or math.random() < 0.7) and any(requests)
            or any(others)
        local words = button and fieldOf(button, "text") or ""
        if button and button:Click() then pressed[#pressed + 1] = words ~= "" and words or button.name end
        for _ = 1, 8 do coroutine.yield() end
        if refusal and not acceptsRefusals then error(refusal) end
    end
    Server.onError = onError
end
function Scenarios.clickRandomly() clickRandomly() end

--- Signs in to a server that has more rows than the client's tables, and clicks random buttons.
function Scenarios.useNewerServer()
    UiDriver.signIn "wanderer"
    giveItems{"realm 6", "1 1750", "2 9999", "4 9020", "103 1", "104 1", "203 1", "303 1", "403 3", "603 1", "5108 2", "5113 300"}
    clickRandomly(true)
end

return Scenarios

-- The raffles. Each has rare prizes and shows after how many draws one is guaranteed.
local Items = require "lib.items"
local List = require "lib.list"
local Page = require "lib.page"
local Price = require "lib.price"
local Server = require "lib.server"
local ServerTime = require "lib.server_time"
local Text = require "lib.text"

local Wishes = Page:new{title = "wishes", refreshesEverySecond = true,
                        events = {"RaffleUpdate", "RaffleShowUpdate", "RaffleSuitUpdate", "RaffleSuitNew"},
                        currencies = {Items.WishRibbon, Items.Fortune, Items.Stones}}
local ChosenPrizeTab, StepTab = 2, 3  -- tabs; the following ones are equipment sets

function Wishes:onOpen(tab)
    Page.onOpen(self, tab)
    Server.request("CRaffleShowJoin")  -- subscribes to the latest prizes of all players
end

function Wishes:onClose() SceneMgr.GetInstance:SendMsg(ESceneEvent.CRaffleShowExit, {}) end

--- Returns whether the next draw of the step raffle is free.
function Wishes.isFree()
    local row = StepConfig.GetInstance:GetConfigItem(RaffleMgr.GetInstance.mStepStage)
    return row ~= nil and row.cost.Count == 0
end

function Wishes:tabs()
    return List.concat({Text.get("tree"), Text.get("chosen"), {label = Text.get("ladder"), dot = Wishes.isFree()}},
                       List.map(RaffleMgr.GetInstance.mSuitRaffleLst, function(suit)
                           return Text.byId(SetsConfig.GetInstance:GetConfigItem(suit.suitID).name)
                       end))
end

local function chosenPrize()
    local items = RaffleMgr.GetInstance.mUpItems
    return items and items.Count > 0 and items[0].id or nil
end

function Wishes:cells(tab)
    local raffle = RaffleMgr.GetInstance
    if tab == StepTab then
        return List.map(StepConfig.GetInstance.mCfgDict, function(row)
            return {icon = "glyph://🏮", quality = math.min(row.id, 4), count = row.id, key = row.id, step = row,
                    tag = row.id < raffle.mStepStage and "✓",
                    dot = row.id == raffle.mStepStage and Wishes.isFree()}
        end)
    end
    if tab > StepTab then
        local suit = raffle.mSuitRaffleLst[tab - StepTab - 1]
        return List.map(SetsConfig.GetInstance:GetConfigItem(suit.suitID).equips, function(piece)
            return {id = piece, key = piece, suit = suit, tag = suit.ids:Contains(piece) and "✓"}
        end)
    end
    return List.map(UpConfig.GetInstance.mCfgDict, function(row)
        return {id = row.id, key = row.id, tag = tab == ChosenPrizeTab and row.id == chosenPrize() and "✓"}
    end)
end

--- Returns the actions for one draw and for ten. The price is chosen as on the server: items first, then luck, then
--- stones.
local function drawActions(event, setId, reason)
    return List.map({1, 10}, function(times, option)
        local row = NormalConfig.GetInstance:GetConfigItem(option)
        local price = Price.fromCell(row.costMoney)
        for _, alternative in ipairs{Price.fromCell(row.costLuck), Price.fromCell(row.costItem)} do
            if #alternative > 0 and not Price.shortageText(alternative) then price = alternative end
        end
        return {text = Text.get("draw", times), price = price, request = {event, option, setId}, reason = reason}
    end)
end

function Wishes:detail(cell)
    local raffle = RaffleMgr.GetInstance
    if cell.step then
        local stage = raffle.mStepStage
        return {item = cell, name = Text.get("rung", cell.step.id),
                kind = Text.get("ends_in", Text.time(ServerTime.secondsUntil(raffle.mStepTime))), text = Text.get("ladder_text"),
                actions = {{text = Text.get("draw", cell.step.id), price = Price.fromCell(cell.step.cost),
                            request = {"StepRaffleRandom"},
                            finishedText = cell.step.id < stage and Text.get("done"),
                            reason = cell.step.id > stage and Text.get("one_before")}}}
    end
    local detail = {item = cell, name = Items.name(cell.id), kind = Items.kindText(cell.id)}
    if cell.suit then
        detail.text, detail.actions = Text.get("sure_in", cell.suit.count), drawActions("CSuitRaffleRandom", cell.suit.suitID)
    elseif self.tab == ChosenPrizeTab then
        detail.text = Text.get("sure_in", raffle.mUpCount) .. "\n" .. Text.get("chosen_text")
        detail.actions = List.concat({{text = Text.get("choose"), request = {"UpRaffleSelect", cell.id},
                                       finishedText = cell.tag and Text.get("chosen_one")}},
                                     drawActions("UpRaffleRandom", nil, not chosenPrize() and Text.get("choose_first") or nil))
    else
        detail.text, detail.actions = Text.get("sure_in", raffle.mNormalCount), drawActions("NormalRaffleRandom")
    end
    return detail
end

function Wishes:footer()
    local news = RaffleMgr.GetInstance.mRaffleShowLst
    local latest = news.Count > 0 and news[0]
    return {text = latest and Text.get("won_by", latest.mName, Items.name(latest.mItem.id)) or Text.get("nobody_won")}
end

return Wishes

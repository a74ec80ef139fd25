-- The wishing tree: draws of several kinds. Each of them has great prizes, and says how soon one is sure to come.
local Clock = require "lib.clock"
local Items = require "lib.items"
local List = require "lib.list"
local Page = require "lib.page"
local Price = require "lib.price"
local Server = require "lib.server"
local Text = require "lib.text"

local Wishes = Page:new{title = "wishes",
                        events = {"RaffleUpdate", "RaffleShowUpdate", "RaffleSuitUpdate", "RaffleSuitNew"},
                        purse = {{id = 5110, tab = 2}, {id = 6, tab = 3}, {id = 1, tab = 6}}}
local Tree, Chosen, Ladder = 1, 2, 3  -- tabs; after them comes one for each set of gear

function Wishes:open(tab)
    Page.open(self, tab)
    Server.ask("CRaffleShowJoin", {}, function() end)  -- news of everybody's luck
end

function Wishes:ended() SceneMgr.GetInstance:SendMsg(ESceneEvent.CRaffleShowExit, {}) end

--- Whether the next lantern costs nothing.
function Wishes.isFree()
    local row = StepConfig.GetInstance:GetConfigItem(RaffleMgr.GetInstance.mStepStage)
    return row ~= nil and row.cost.Count == 0
end

function Wishes:tabs()
    return List.join({Text.say("tree"), Text.say("chosen"), {label = Text.say("ladder"), dot = Wishes.isFree()}},
                     List.of(RaffleMgr.GetInstance.mSuitRaffleLst, function(suit)
                         return Text.of(SetsConfig.GetInstance:GetConfigItem(suit.suitID).name)
                     end))
end

local function chosenPrize()
    local items = RaffleMgr.GetInstance.mUpItems
    return items and items.Count > 0 and items[0].id or nil
end

function Wishes:cells(tab)
    local raffle = RaffleMgr.GetInstance
    if tab == Ladder then
        return List.of(StepConfig.GetInstance.mCfgDict, function(row)
            return {icon = "glyph://🏮", quality = math.min(row.id, 4), count = row.id, key = row.id, rung = row,
                    tag = row.id < raffle.mStepStage and "✓",
                    dot = row.id == raffle.mStepStage and Wishes.isFree()}
        end)
    end
    if tab > Ladder then
        local suit = raffle.mSuitRaffleLst[tab - Ladder - 1]
        return List.of(SetsConfig.GetInstance:GetConfigItem(suit.suitID).equips, function(piece)
            return {id = piece, key = piece, suit = suit, tag = suit.ids:Contains(piece) and "✓"}
        end)
    end
    return List.of(UpConfig.GetInstance.mCfgDict, function(row)
        return {id = row.id, key = row.id, tag = tab == Chosen and row.id == chosenPrize() and "✓"}
    end)
end

--- One draw and ten, paid as the server takes it: with keys, else with fortune, else with stones.
local function draws(event, more, reason)
    return List.of({1, 10}, function(times, option)
        local row = NormalConfig.GetInstance:GetConfigItem(option)
        local price = Price.ofTable(row.costMoney)
        for _, way in ipairs{Price.ofTable(row.costLuck), Price.ofTable(row.costItem)} do
            if #way > 0 and not Price.missing(way) then price = way end
        end
        return {text = Text.say("draw", times), price = price, ask = {event, option, more}, reason = reason}
    end)
end

function Wishes:detail(cell)
    local raffle = RaffleMgr.GetInstance
    if cell.rung then
        local stage = raffle.mStepStage
        return {item = cell, name = Text.say("rung", cell.rung.id),
                kind = Text.say("ends_in", Text.time(Clock.left(raffle.mStepTime))), text = Text.say("ladder_text"),
                actions = {{text = Text.say("draw", cell.rung.id), price = Price.ofTable(cell.rung.cost),
                            ask = {"StepRaffleRandom"},
                            over = cell.rung.id < stage and Text.say("done"),
                            reason = cell.rung.id > stage and Text.say("one_before")}}}
    end
    local detail = {item = cell, name = Items.name(cell.id), kind = Items.kind(cell.id)}
    if cell.suit then
        detail.text, detail.actions = Text.say("sure_in", cell.suit.count), draws("CSuitRaffleRandom", cell.suit.suitID)
    elseif self.tab == Chosen then
        detail.text = Text.say("sure_in", raffle.mUpCount) .. "\n" .. Text.say("chosen_text")
        detail.actions = List.join({{text = Text.say("choose"), ask = {"UpRaffleSelect", cell.id},
                                     over = cell.tag and Text.say("chosen_one")}},
                                   draws("UpRaffleRandom", nil, not chosenPrize() and Text.say("choose_first") or nil))
    else
        detail.text, detail.actions = Text.say("sure_in", raffle.mNormalCount), draws("NormalRaffleRandom")
    end
    return detail
end

function Wishes:foot()
    local news = RaffleMgr.GetInstance.mRaffleShowLst
    local latest = news.Count > 0 and news[0]
    return {text = latest and Text.say("won_by", latest.mName, Items.name(latest.mItem.id)) or Text.say("nobody_won")}
end

return Wishes

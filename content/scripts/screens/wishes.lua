-- The wishing tree: draws of several kinds. One that never fails for long shows how many draws are left until then.
local Clock = require "lib.clock"
local Items = require "lib.items"
local List = require "lib.list"
local Page = require "lib.page"
local Price = require "lib.price"
local Server = require "lib.server"
local Text = require "lib.text"

local Wishes = Page:new{title = "wishes", events = {"RaffleUpdate", "RaffleShowUpdate", "RaffleSuitUpdate", "RaffleSuitNew"}}
local Tree, Chosen, Ladder = 1, 2, 3  -- tabs; after them comes one for each set of gear

function Wishes:open(tab)
    Page.open(self, tab)
    Server.ask("CRaffleShowJoin", {}, function() end)  -- news of everybody's luck
end

function Wishes:close()
    if self.ui then SceneMgr.GetInstance:SendMsg(ESceneEvent.CRaffleShowExit) end
    Page.close(self)
end

function Wishes:tabs()
    return List.join({Text.say("tree"), Text.say("chosen"), Text.say("ladder")},
                     List.of(RaffleMgr.GetInstance.mSuitRaffleLst, function(suit)
                         return Text.of(SetsConfig.GetInstance:GetConfigItem(suit.suitID).name)
                     end))
end

--- One draw and ten. Tickets are taken first, then fortune, then stones.
local function draws(event, ...)
    local more = {...}
    return List.of({1, 10}, function(times, option)
        local row = NormalConfig.GetInstance:GetConfigItem(option) or NormalConfig.GetInstance:GetConfigItem(times)
        local price = Price.ofTable(row.costMoney)
        for _, other in ipairs{row.costItem, row.costLuck} do
            local way = Price.ofTable(other)
            if #way > 0 and not Price.missing(way) then price = way break end
        end
        return {text = Text.say("draw", times), price = price, ask = {event, option, table.unpack(more)}}
    end)
end

function Wishes:cells(tab)
    local raffle = RaffleMgr.GetInstance
    if tab == Tree then
        return List.of(raffle.mRaffleShowLst, function(luck)
            return {id = luck.mItem.id, quality = luck.mItem.quality > 0 and luck.mItem.quality or nil, winner = luck.mName}
        end)
    elseif tab == Chosen then
        local chosen = raffle.mUpItems and raffle.mUpItems.Count > 0 and raffle.mUpItems[0].id
        return List.of(UpConfig.GetInstance.mCfgDict, function(row)
            return {id = row.id, tag = row.id == chosen and "✓" or nil}
        end)
    elseif tab == Ladder then
        return List.of(StepConfig.GetInstance.mCfgDict, function(row)
            return {icon = "glyph://🏮", quality = math.min(row.id, 4), count = row.id, tag = row.id < raffle.mStepStage and "✓" or nil, step = row}
        end)
    end
    local suit = raffle.mSuitRaffleLst[tab - Ladder - 1]
    return List.of(SetsConfig.GetInstance:GetConfigItem(suit.suitID).equips, function(piece)
        return {id = piece, tag = suit.ids:Contains(piece) and "✓" or nil, suit = suit}
    end)
end

function Wishes:detail(cell)
    local raffle = RaffleMgr.GetInstance
    if cell.step then
        local stage = raffle.mStepStage
        return {item = cell, name = Text.say("rung", cell.step.id), text = Text.say("ladder_text"),
                actions = {{text = Text.say("draw", cell.step.id), price = Price.ofTable(cell.step.cost), ask = {"StepRaffleRandom"},
                            reason = cell.step.id < stage and Text.say("done") or cell.step.id > stage and Text.say("one_before") or nil}}}
    end
    local detail = {item = cell, name = Items.name(cell.id), kind = Text.of(ItemConfig.GetInstance:GetConfigItem(cell.id).typeName)}
    if cell.suit then
        detail.text = Text.say("sure_in", cell.suit.count)
        detail.actions = draws("CSuitRaffleRandom", cell.suit.suitID)
    elseif self.tab == Chosen then
        local hasChosen = raffle.mUpItems and raffle.mUpItems.Count > 0
        detail.text = Text.say("sure_in", raffle.mUpCount) .. " " .. Text.say("chosen_text")
        detail.actions = draws("UpRaffleRandom")
        for _, action in ipairs(detail.actions) do
            if not hasChosen then action.reason = Text.say("choose_first") end
        end
        table.insert(detail.actions, 1, {text = Text.say("choose"), ask = {"UpRaffleSelect", cell.id}, reason = cell.tag and Text.say("done") or nil})
    else
        detail.text = Text.say("won_by", cell.winner)
    end
    return detail
end

function Wishes:foot(tab)
    if tab ~= Tree then return end
    return {text = Text.say("sure_in", RaffleMgr.GetInstance.mNormalCount), actions = draws("NormalRaffleRandom")}
end

return Wishes

-- What the player does next. The server lists the guides for beginners that are still to be done; each of them ends when its
-- page is opened, but the first one leads into the first realm and ends with the battle there. Then he follows the road.
local Navigation = require "lib.navigation"
local Recommendations = require "lib.recommendations"
local Server = require "lib.server"
local Text = require "lib.text"

local Guide = {}
local FirstBattle = 1
local pages = {[FirstBattle] = "dungeons", [2] = "heroes", [3] = "bag", [4] = "alchemy", [5] = "farm"}  -- by guide

--- {page, arguments..., text = what it is, id = of a guide}
function Guide.nextGoal()
    for _, guide in pairs(GuideDataMgr.GetInstance.mCurLst) do
        local page = pages[guide.mId]
        if page and not Navigation.lockReason(page) then return {page, id = guide.mId, text = Text.get("guide_" .. page)} end
    end
    return Recommendations.next()
end

local function finish(id)
    Server.request("GuideFinish", {id}, function(reply)
        if reply and reply.result == 0 then GuideDataMgr.GetInstance:HandleComplateGuide(id) end
    end)
end

function Guide.openNextGoal()
    local next = Guide.nextGoal()
    Navigation.open(table.unpack(next))
    if next.id and next.id ~= FirstBattle then finish(next.id) end
end

--- Whoever comes back from his first battle knows what one is.
function Guide.finishFirstBattle()
    if GuideDataMgr.GetInstance:CheckInBattle() then finish(FirstBattle) end
end

return Guide

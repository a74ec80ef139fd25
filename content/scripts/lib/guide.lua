-- The next goal of the player, which the lobby shows. Tutorials that the server lists as open come first, then
-- recommendations. A tutorial ends when its page is opened; the first one ends with the first battle.
local Navigation = require "lib.navigation"
local Recommendations = require "lib.recommendations"
local Server = require "lib.server"
local Text = require "lib.text"

local Guide = {}
local FirstBattle = 1
-- Tutorial id to page.
local pages = {[FirstBattle] = "dungeons", [2] = "heroes", [3] = "bag", [4] = "alchemy", [5] = "farm"}

--- Returns {page, arguments..., text, id}; `id` is that of the tutorial, nil for recommendations. Nil without a hero.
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

--- Completes the first tutorial. Called in the lobby after a battle.
function Guide.finishFirstBattle()
    if GuideDataMgr.GetInstance:CheckInBattle() then finish(FirstBattle) end
end

return Guide

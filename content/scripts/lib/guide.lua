-- What a new player sees next. The server lists the guides that are still to be done; each of them ends when its page is
-- opened. The first one belongs to the first battle.
local Server = require "lib.server"
local Text = require "lib.text"

local Guide = {}
local pages = {[2] = "heroes", [3] = "bag", [4] = "alchemy", [5] = "farm"}  -- by guide

--- The first that can be done here: {id, page, text}.
function Guide.next()
    for _, guide in pairs(GuideDataMgr.GetInstance.mCurLst) do
        local page = pages[guide.mId]
        if page then return {id = guide.mId, page = page, text = Text.say("guide_" .. page)} end
    end
end

function Guide.go()
    local guide = Guide.next()
    require("screens." .. guide.page):show()
    Server.ask("GuideFinish", {guide.id}, function(reply)
        if reply and reply.result == 0 then GuideDataMgr.GetInstance:HandleComplateGuide(guide.id) end
    end)
end

return Guide

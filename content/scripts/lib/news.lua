-- What happened while the player was elsewhere, in a few words beside the place where it waits. Gone once he took it.
local Growth = require "lib.growth"
local List = require "lib.list"
local Text = require "lib.text"

local function some(word, count) return count > 0 and Text.say(word, count) or nil end

--- By place: its news, nil without any.
return {
    sign = function() return SignMgr.GetInstance.mIsGet == 0 and Text.say("news_sign") or nil end,
    seven = function()
        local seven = SevenMgr.GetInstance
        return (seven:CheckReward() or seven:CheckDayReward()) and Text.say("news_seven") or nil
    end,
    mail = function() return some("news_mail", MailMgr.GetInstance:GetNotReadMail().Count) end,
    farm = function()
        return some("news_farm", #List.of(FarmPlantMgr.GetInstance.mFramDic, function(plot) return plot:IsHarvest() or nil end))
    end,
    heroes = function()
        local hero = PlayerDataMgr.GetInstance.mCurHero
        if not hero then return end
        if Growth.canRise(hero) then return Text.say("news_level", hero.mLv + 1) end
        return Growth.canGather(hero) and Text.say("news_gathered") or nil
    end,
}

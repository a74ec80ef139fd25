-- Badges beside the lobby's entries: short texts that tell what can be claimed there.
local HeroProgression = require "lib.hero_progression"
local List = require "lib.list"
local Text = require "lib.text"

local function countText(key, count) return count > 0 and Text.get(key, count) or nil end

--- Entry to function that returns its badge, or nil.
return {
    daily_sign_in = function() return SignMgr.GetInstance.mIsGet == 0 and Text.get("badge_daily_sign_in") or nil end,
    seven_days = function()
        local seven = SevenMgr.GetInstance
        return (seven:CheckReward() or seven:CheckDayReward()) and Text.get("badge_seven_days") or nil
    end,
    mail = function() return countText("badge_mail", MailMgr.GetInstance:GetNotReadMail().Count) end,
    farm = function()
        local ripe = List.map(FarmPlantMgr.GetInstance.mFramDic, function(plot) return plot:IsHarvest() or nil end)
        return countText("badge_farm", #ripe)
    end,
    heroes = function()
        local hero = PlayerDataMgr.GetInstance.mCurHero
        if not hero then return end
        if HeroProgression.canLevelUp(hero) then return Text.get("badge_level", hero.mLv + 1) end
        return HeroProgression.canLevelUpFromPool(hero) and Text.get("badge_gathered") or nil
    end,
}

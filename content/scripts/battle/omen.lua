-- What the whole screen shows when a boss comes, and when he has fallen.
local Text = require "lib.text"

local Omen = {}
local Arrival = 300000  -- the row of the effect that brings him
local figure

--- The first of those who come now.
local function coming()
    local bosses = {}
    for id in GameMgr.GetInstance.mMap.bossmonsters:gmatch "%d+" do bosses[#bosses + 1] = tonumber(id) end
    local id = bosses[UnitMgr.GetInstance.mBossKillCount + 1]
    return id and MonsterConfig.GetInstance:GetConfigItem(id)
end

local function leave()
    if figure and not IsNull(figure) then figure:Destroy() end
    figure = nil
end

--- Shows an effect in this part of the screen; on his own stands the boss, with his name.
function Omen.show(over, effect)
    leave()
    local boss = effect == Arrival and coming()
    over:Fill{label = boss and Text.say("boss_comes", Text.of(boss.name)) or "", visible = true}
    local shown = EffectMgr.GetInstance:AddUIEffect(over, over:GetChild("effect"), effect)
    if not shown then return end
    shown.mReleaseCallBack = function()
        leave()
        if not IsNull(over) then over.visible = false end
    end
    if not boss then return end
    figure = PoolMgr.GetInstance:LoadPrefab(boss.modelId)
    if not figure then return end
    over:GetChild("figure").target = figure
    figure.transform.eulerAngles = {0, 150, 0}  -- he looks at the player
end

return Omen

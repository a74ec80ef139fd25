-- Full-screen effects when a boss appears and when it dies, and a warning while the hero stands on poisoned ground.
local Dialogs = require "lib.dialogs"
local List = require "lib.list"
local Text = require "lib.text"

local BossWarning = {}
local BossArrivalEffect = 300000  -- id of the effect that announces a boss
local WarningInterval = 4  -- seconds
local model
local nextWarningTime = 0  -- battle time before which there is no warning about poisoned ground

--- Returns the row of the next boss in MonsterConfig, or nil.
local function nextBoss()
    local bosses = {}
    for id in GameMgr.GetInstance.mMap.bossmonsters:gmatch "%d+" do bosses[#bosses + 1] = tonumber(id) end
    local id = bosses[UnitMgr.GetInstance.mBossKillCount + 1]
    return id and MonsterConfig.GetInstance:GetConfigItem(id)
end

local function removeModel()
    if model and not IsNull(model) then model:Destroy() end
    model = nil
end

--- Plays an effect in the component `over`. The effect that announces a boss also shows its model and name.
function BossWarning.show(over, effect)
    removeModel()
    local boss = effect == BossArrivalEffect and nextBoss()
    nextWarningTime = GameMgr.GetInstance.mTime + WarningInterval  -- do not cover the effect
    over:Fill{label = boss and Text.get("boss_comes", Text.byId(boss.name)) or "", visible = true}
    local shown = EffectMgr.GetInstance:AddUIEffect(over, over:GetChild("effect"), effect)
    if not shown then return end
    shown.mReleaseCallBack = function()
        removeModel()
        if not IsNull(over) then over.visible = false end
    end
    if not boss then return end
    model = PoolMgr.GetInstance:LoadPrefab(boss.modelId)
    if not model then return end
    over:GetChild("figure").target = model
    model.transform.eulerAngles = {0, 150, 0}  -- turns the boss to the player
end

--- Shows a toast every few seconds while the hero is outside of the safe square.
function BossWarning.updatePoisonWarning()
    local units, now = UnitMgr.GetInstance, GameMgr.GetInstance.mTime
    local poison, position, center = units.mPoisonourHandler, units.Major.Pos, Game.Map.MapMgr.GetInstance.mBossCenterPos
    local safeRadius = units.mInBoss and poison.mInPoisonous and List.map(poison.mCfg.radiuses)[poison.mPoisonousIndex + 1]
    if not safeRadius or now < nextWarningTime then return end
    if math.max(math.abs(position.x - center.x), math.abs(position.z - center.z)) < safeRadius then return end
    nextWarningTime = now + WarningInterval
    Dialogs.toast(Text.get "poisoned_ground", "glyph://🤢")
end

return BossWarning

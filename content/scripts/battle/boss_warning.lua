-- Full-screen effects when a boss appears and when it dies, and a warning while the hero stands on poisoned ground.
local Dialogs = require "lib.dialogs"
local List = require "lib.list"
local Text = require "lib.text"

local BossWarning = {}
local BossArrivalEffect = 300000  -- id of the effect that announces a boss
local WarningInterval = 4  -- seconds
local model, lastEffect
local nextWarningTime = 0  -- battle time before which there is no warning about poisoned ground

--- Returns the rows of the bosses that appear next, in MonsterConfig. `bossmonsters` lists them in groups: "[[141],[142,143]]".
local function nextBosses()
    local bosses, count = {}, 0
    for group in GameMgr.GetInstance.mMap.bossmonsters:gmatch "[%d%s,]*%d" do
        for id in group:gmatch "%d+" do
            count = count + 1
            bosses[#bosses + 1] = MonsterConfig.GetInstance:GetConfigItem(tonumber(id))
        end
        if count > UnitMgr.GetInstance.mBossKillCount then return bosses end
        bosses = {}
    end
    return bosses
end

local function removeModel()
    if model and not IsNull(model) then model:Destroy() end
    model = nil
end

--- Plays an effect in the component `overlay`. The effect that announces bosses also shows their names and the first one's model.
function BossWarning.show(overlay, effect)
    removeModel()
    local bosses = effect == BossArrivalEffect and nextBosses() or {}
    local names = table.concat(List.map(bosses, function(boss) return Text.byId(boss.name) end), Text.get "comma")
    nextWarningTime = GameMgr.GetInstance.mTime + WarningInterval  -- do not cover the effect
    overlay:Fill{label = #bosses > 0 and Text.get(#bosses > 1 and "bosses_come" or "boss_comes", names) or "", visible = true}
    local shown = EffectMgr.GetInstance:AddUIEffect(overlay, overlay:GetChild("effect"), effect)
    overlay.visible = shown ~= nil
    if not shown then return end
    lastEffect = shown
    shown.mReleaseCallBack = function()
        if lastEffect ~= shown then return end  -- a newer effect uses the overlay
        removeModel()
        if not IsNull(overlay) then overlay.visible = false end
    end
    if #bosses == 0 then return end
    model = PoolMgr.GetInstance:LoadPrefab(bosses[1].modelId)
    if not model then return end
    overlay:GetChild("figure").target = model
    model.transform.eulerAngles = {0, 150, 0}  -- turns the boss to the player
end

--- Returns whether bosses are being announced. Their health bars would cover the names.
function BossWarning.isAnnouncing(overlay) return overlay.visible and overlay:GetChild("label").text ~= "" end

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

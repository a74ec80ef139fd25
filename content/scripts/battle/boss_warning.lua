-- What the whole screen shows when a boss comes, and when he has fallen; and a word on the ground around him.
local Dialogs = require "lib.dialogs"
local List = require "lib.list"
local Text = require "lib.text"

local BossWarning = {}
local BossArrivalEffect = 300000  -- the row of the effect that brings him
local WarningInterval = 4         -- seconds
local model
local nextWarningTime = 0  -- on the poisoned ground; the battle's time

--- The first of those who come now.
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

--- Shows an effect in this part of the screen; on his own stands the boss, with his name.
function BossWarning.show(over, effect)
    removeModel()
    local boss = effect == BossArrivalEffect and nextBoss()
    nextWarningTime = GameMgr.GetInstance.mTime + WarningInterval  -- one thing after the other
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
    model.transform.eulerAngles = {0, 150, 0}  -- he looks at the player
end

--- Whoever is outside of the safe square reads what bites him there.
function BossWarning.updatePoisonWarning()
    local units, now = UnitMgr.GetInstance, GameMgr.GetInstance.mTime
    local poison, at, middle = units.mPoisonourHandler, units.Major.Pos, Game.Map.MapMgr.GetInstance.mBossCenterPos
    local safe = units.mInBoss and poison.mInPoisonous and List.map(poison.mCfg.radiuses)[poison.mPoisonousIndex + 1]
    if not safe or now < nextWarningTime or math.max(math.abs(at.x - middle.x), math.abs(at.z - middle.z)) < safe then return end
    nextWarningTime = now + WarningInterval
    Dialogs.toast(Text.get "poisoned_ground", "glyph://🤢")
end

return BossWarning

-- What the whole screen shows when a boss comes, and when he has fallen; and a word on the ground around him.
local List = require "lib.list"
local Notice = require "lib.notice"
local Text = require "lib.text"

local Omen = {}
local Arrival = 300000  -- the row of the effect that brings him
local Patience = 4      -- seconds
local figure
local nextWord = 0  -- on the poisoned ground; the battle's time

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
    nextWord = GameMgr.GetInstance.mTime + Patience  -- one thing after the other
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

--- Whoever is outside of the safe square reads what bites him there.
function Omen.step()
    local units, now = UnitMgr.GetInstance, GameMgr.GetInstance.mTime
    local poison, at, middle = units.mPoisonourHandler, units.Major.Pos, Game.Map.MapMgr.GetInstance.mBossCenterPos
    local safe = units.mInBoss and poison.mInPoisonous and List.of(poison.mCfg.radiuses)[poison.mPoisonousIndex + 1]
    if not safe or now < nextWord or math.max(math.abs(at.x - middle.x), math.abs(at.z - middle.z)) < safe then return end
    nextWord = now + Patience
    Notice.say(Text.say "poisoned_ground", "glyph://🤢")
end

return Omen

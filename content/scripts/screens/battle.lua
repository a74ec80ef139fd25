-- The bars and buttons above a battle. The field below them takes every other touch.
local Arts = require "battle.arts"
local FirstBattle = require "battle.first_battle"
local Goals = require "battle.goals"
local Halt = require "battle.halt"
local Items = require "lib.items"
local List = require "lib.list"
local Notice = require "lib.notice"
local Omen = require "battle.omen"
local Pause = require "battle.pause"
local Result = require "battle.result"
local Revival = require "battle.revival"
local Screen = require "lib.screen"
local Steering = require "battle.steering"
local Text = require "lib.text"

local Battle = Screen:new{component = "battle/Hud", events = {
    "UpdateHp", "UpdateQi", "UpdateExtraHp", "UpdateExp", "UpdateKillNum", "BossHp", "BossState", "HandleKillBoss", "HeroLvUp",
}}
local Often, Seldom = 0.05, 0.25  -- seconds between two looks at what runs out, and at what happens
local Charges = 3                 -- dots that the dash has room for
local Pictures = 12100            -- of monsters by their kind
local Meanings = 35500            -- texts of the buffs
local explained = {}              -- buffs that the player has read about since the game began

local function game() return GameMgr.GetInstance end
local function units() return UnitMgr.GetInstance end
local function dash()
    if Halt.shows "Hint" then
        Halt.close()
        if not FirstBattle.speaksOf "hint_dash" then return end
    end
    units().Major:UseDashSkill()
end

function Battle:open()
    for _, name in ipairs{"MajorRoot", "HurtRoot"} do  -- numbers of the field stay below the bars
        local layer = UI.Root:GetChild(name)
        if layer then UI.Root:AddChildAt(layer, 0) end
    end
    Steering.begin(self.ui)
    Goals.begin()
    FirstBattle.begin()
    units():AddPet(PlayerDataMgr.GetInstance.mHeadId)  -- his animal walks beside him
    game().mCurReRollTimes = game().mReRollTimes
    Halt.onChanged = function(isOpen) if self.ui then self.ui.visible = not isOpen end end
    self.ui:GetChild("pause").onClick:Add(Pause.toggle)
    self.ui:GetChild("dash").onClick:Add(dash)
    self.ui:Fill{event = false}
    self:showWaits()
    self:every(0, Steering.step)
    self:every(Often, function() self:showWaits() end)
    self:every(Seldom, function() self:look() end)
    self:every(Seldom, function() if game().mGameOver then Result.await() end end)
end

function Battle:ended()
    Halt.clear()
    Revival.stopClock()
    Result.close()
end

function Battle:press(key)
    if key == "Space" then dash() end
    if key == "Escape" then Pause.toggle() end
end

--- News stand below all that is at the top.
function Battle:newsPlace()
    local column = self.ui:GetChild("middle")
    local bottom = 0
    for i = 0, column.numChildren - 1 do
        local bar = column:GetChildAt(i)
        if bar.visible then bottom = math.max(bottom, bar.y + bar.height) end
    end
    return UI.Root.width / 2, column.y + bottom + 8
end

--- Those of this phase, with what is left of them.
local function bosses()
    local shown, monsters = {}, units().mMonsterLst
    for i = 0, units().mInBoss and monsters.Count - 1 or -1 do
        local data = monsters[i].IsBoss and monsters[i].mData
        if data then
            shown[#shown + 1] = {label = Text.of(data.mCfg.name), icon = Items.picture(Pictures + data.mCfg.id % 100), bar = {value = data.HP / math.max(1, data.MaxHp)}}
        end
    end
    return {visible = #shown > 0, height = #shown * 46 - 6, items = shown}
end

function Battle:refresh()
    local hero = units().Major
    if not hero then return end
    local data = hero.mHeroData
    local shield = data.ExtraHP > 0 and (" +%d"):format(data.ExtraHP) or ""
    self.ui:Fill{
        portrait = Items.face(PlayerDataMgr.GetInstance.mCurHero.mCfg),
        hp = units().HeroHpRadio, hpText = ("%d / %d%s"):format(data.HP, data.CurMaxHp, shield),
        qi = units().HeroQiRatio, qiText = ("%s %d"):format(Text.say "qi", data.mQiHp),
        level = {label = Text.say("level", data.mLv), bar = {value = units().HeroExpRadio}},
        kills = Text.number(units().mKillCount),
        bosses = bosses(), low = hero.mRedWarning,
    }
end

-- ------------------------------------------------------------------ what runs out

--- The dark part of something that comes back: all of it at first.
local function wait(left) return {from = 1 - left, sweep = left} end

local function slots()
    local shown = {}
    for i, art in ipairs(Arts.held()) do
        local left, all = math.max(0, art.slot.mCdTime), art.slot.mMaxCdTime
        shown[i] = {enabled = true, icon = art.icon, level = art.level, wait = wait(all > 0 and math.min(1, left / all) or 0),
                    seconds = left > 0.95 and ("%.0f"):format(math.ceil(left)) or ""}
    end
    for i = #shown + 1, game().mSkillSlotsCount do
        shown[i] = {enabled = false, icon = "", level = 0, wait = wait(0), seconds = ""}
    end
    return shown
end

--- Each kind once, with the number of them and the part of its time that has passed.
local function buffs(hero)
    local shown, known = {}, {}
    for _, buff in ipairs(List.of(hero.mBuffLst)) do
        local row = buff.mCfg
        if known[row.id] then
            known[row.id].count = (known[row.id].count == "" and 1 or known[row.id].count) + 1
        elseif row.buffIcon > 0 then
            local gone = row.loop and 0 or math.min(1, math.max(0, 1 - buff.mTime / math.max(row.time, 0.1)))
            known[row.id] = {icon = Items.picture(row.buffIcon), kind = row.isDebuff and "bad" or "good", count = "", gone = {sweep = gone}}
            shown[#shown + 1] = known[row.id]
        end
    end
    return shown
end

--- An icon says little to him who sees it for the first time.
local function explainBuffs(hero)
    for _, buff in ipairs(List.of(hero.mBuffLst)) do
        local row = buff.mCfg
        if row.buffIcon > 0 and not explained[row.id] then
            explained[row.id] = true
            Notice.say(Text.of(Meanings + row.id), Items.picture(row.buffIcon))
        end
    end
end

local function dashButton(slot)
    if not slot then return false end
    local charges = {visible = slot.MaxTimes > 1}
    for i = 1, Charges do
        charges["c" .. i] = {visible = i <= slot.MaxTimes, isFull = i <= slot.mTimes}
    end
    return {visible = true, enabled = slot:CheckCanUse(), wait = wait(slot.mTimes > 0 and 0 or math.min(1, slot.CdProgress)), charges = charges}
end

function Battle:showWaits()
    local hero = units().Major
    if not hero or not self.ui.visible then return end
    self.ui:Fill{clock = Text.time(game().mTime), slots = {items = slots()}, buffs = {items = buffs(hero)}, dash = dashButton(hero.mDashSkill)}
end

-- ------------------------------------------------------------------ what happens

function Battle:look()
    if not units().Major or game().mPauseGame or game().mGameOver then return end
    local goal = Goals.step()
    self.ui:Fill{event = goal and {visible = true, goal = goal} or false}
    explainBuffs(units().Major)
    Omen.step()
    FirstBattle.step(self.ui)
end

return Battle

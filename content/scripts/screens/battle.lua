-- The HUD of a battle. Touches outside of its buttons move the hero, see battle.movement_input.
local BossWarning = require "battle.boss_warning"
local Dialogs = require "lib.dialogs"
local Items = require "lib.items"
local List = require "lib.list"
local MovementInput = require "battle.movement_input"
local Objectives = require "battle.objectives"
local PauseMenu = require "battle.pause_menu"
local PausingWindows = require "battle.pausing_windows"
local Result = require "battle.result"
local Revival = require "battle.revival"
local Screen = require "lib.screen"
local SkillInfo = require "battle.skill_info"
local Text = require "lib.text"
local Tutorial = require "battle.tutorial"

local Battle = Screen:new{component = "battle/Hud", events = {
    "UpdateHp", "UpdateQi", "UpdateExtraHp", "UpdateExp", "UpdateKillNum", "BossHp", "BossState", "HandleKillBoss", "HeroLvUp",
}}
local CooldownInterval, EventInterval = 0.05, 0.25  -- seconds between updates
local MaxDashCharges = 3  -- number of dots on the dash button
local BuffTexts = 35500  -- text ids of buffs, by buff
local explainedBuffs = {}  -- set of buffs whose description was shown since the program started

local function game() return GameMgr.GetInstance end
local function units() return UnitMgr.GetInstance end
local function dash()
    if PausingWindows.isShowing "Hint" then
        PausingWindows.close()
        if not Tutorial.isLastHint "hint_dash" then return end
    end
    units().Major:UseDashSkill()
end

function Battle:onOpen()
    for _, name in ipairs{"MajorRoot", "HurtRoot"} do  -- damage numbers and health bars stay below the HUD
        local layer = UI.Root:GetChild(name)
        if layer then UI.Root:AddChildAt(layer, 0) end
    end
    MovementInput.attach(self.ui)
    Objectives.reset()
    Tutorial.reset()
    units():AddPet(PlayerDataMgr.GetInstance.mHeadId)  -- the player's pet
    game().mCurReRollTimes = game().mReRollTimes
    PausingWindows.onChanged = function(isOpen) if self.ui then self.ui.visible = not isOpen end end
    self.ui:GetChild("pause").onClick:Add(PauseMenu.toggle)
    self.ui:GetChild("dash").onClick:Add(dash)
    self.ui:Fill{event = false}
    self:updateCooldowns()
    self:every(0, MovementInput.update)
    self:every(CooldownInterval, function() self:updateCooldowns() end)
    self:every(EventInterval, function() self:updateEvents() end)
end

function Battle:onClose()
    PausingWindows.closeAll()
    Revival.stopCountdown()
    Result.close()
end

function Battle:onKey(key)
    if key == "Space" then dash() end
    if key == "Escape" then PauseMenu.toggle() end
end

--- Places toasts below the bars at the top.
function Battle:toastPosition()
    local column = self.ui:GetChild("middle")
    local bottom = 0
    for i = 0, column.numChildren - 1 do
        local bar = column:GetChildAt(i)
        if bar.visible then bottom = math.max(bottom, bar.y + bar.height) end
    end
    return UI.Root.width / 2, column.y + bottom + 8
end

--- Returns the health bars of the living bosses.
local function bosses()
    local shown, monsters = {}, units().mMonsterLst
    for i = 0, units().mInBoss and monsters.Count - 1 or -1 do
        local data = monsters[i].IsBoss and monsters[i].mData
        if data then
            shown[#shown + 1] = {label = Text.byId(data.mCfg.name), icon = Items.monsterIcon(data.mCfg.id),
                                 bar = {value = data.HP / math.max(1, data.MaxHp)}}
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
        portrait = Items.heroPortrait(PlayerDataMgr.GetInstance.mCurHero.mCfg),
        hp = units().HeroHpRadio, hpText = ("%d / %d%s"):format(data.HP, data.CurMaxHp, shield),
        qi = units().HeroQiRatio, qiText = ("%s %d"):format(Text.get "qi", data.mQiHp),
        level = {label = Text.get("level", data.mLv), bar = {value = units().HeroExpRadio}},
        kills = Text.number(units().mKillCount),
        bosses = not BossWarning.isAnnouncing(self.ui:GetChild("bossWarning")) and bosses(), lowHealth = hero.mRedWarning,
    }
end

-- ------------------------------------------------------------------ cooldowns and buffs

--- Returns the dark sector over an icon. `left` is the ratio of the cooldown that remains.
local function cooldownSector(left) return {from = 1 - left, sweep = left} end

local function slots()
    local shown = {}
    for i, skill in ipairs(SkillInfo.equipped()) do
        local left, all = math.max(0, skill.slot.mCdTime), skill.slot.mMaxCdTime
        shown[i] = {enabled = true, icon = skill.icon, level = skill.level,
                    cooldown = cooldownSector(all > 0 and math.min(1, left / all) or 0),
                    seconds = left > 0.95 and ("%.0f"):format(math.ceil(left)) or ""}
    end
    for i = #shown + 1, game().mSkillSlotsCount do
        shown[i] = {enabled = false, icon = "", level = 0, cooldown = cooldownSector(0), seconds = ""}
    end
    return shown
end

--- Returns the icons of the hero's buffs: each buff once, with its count and the ratio of its time that has passed.
local function buffs(hero)
    local shown, known = {}, {}
    for _, buff in ipairs(List.map(hero.mBuffLst)) do
        local row = buff.mCfg
        if known[row.id] then
            known[row.id].count = (known[row.id].count == "" and 1 or known[row.id].count) + 1
        elseif row.buffIcon > 0 then
            local elapsed = row.loop and 0 or math.min(1, math.max(0, 1 - buff.mTime / math.max(row.time, 0.1)))
            known[row.id] = {icon = Items.iconById(row.buffIcon), kind = row.isDebuff and "bad" or "good", count = "",
                             elapsed = {sweep = elapsed}}
            shown[#shown + 1] = known[row.id]
        end
    end
    return shown
end

--- Shows a description of each buff when the player gets it for the first time.
local function explainNewBuffs(hero)
    for _, buff in ipairs(List.map(hero.mBuffLst)) do
        local row = buff.mCfg
        if row.buffIcon > 0 and not explainedBuffs[row.id] then
            explainedBuffs[row.id] = true
            Dialogs.toast(Text.byId(BuffTexts + row.id), Items.iconById(row.buffIcon))
        end
    end
end

local function dashButton(slot)
    if not slot then return false end
    local charges = {visible = slot.MaxTimes > 1}
    for i = 1, MaxDashCharges do
        charges["c" .. i] = {visible = i <= slot.MaxTimes, isFull = i <= slot.mTimes}
    end
    return {visible = true, enabled = slot:CheckCanUse(), charges = charges,
            cooldown = cooldownSector(slot.mTimes > 0 and 0 or math.min(1, slot.CdProgress))}
end

function Battle:updateCooldowns()
    local hero = units().Major
    if not hero or not self.ui.visible then return end
    self.ui:Fill{clock = Text.time(game().mTime), slots = {items = slots()}, buffs = {items = buffs(hero)},
                 dash = dashButton(hero.mDashSkill)}
end

-- ------------------------------------------------------------------ events

function Battle:updateEvents()
    if game().mGameOver then return Result.startTimeout() end
    if not units().Major or game().mPauseGame then return end
    if not UI.Root.isWindowActive then return PauseMenu.open() end  -- the player looks at another window
    local objective = Objectives.update()
    self.ui:Fill{event = objective and {visible = true, objective = objective} or false}
    explainNewBuffs(units().Major)
    BossWarning.updatePoisonWarning()
    Tutorial.update(self.ui)
end

return Battle

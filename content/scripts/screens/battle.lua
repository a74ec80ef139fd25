-- The battle: bars and buttons above the field, and the windows that stop it. The field itself takes every touch beside
-- them: on the left the stick comes to the finger, elsewhere the hero walks towards it. Keys for directions work too.
local Items = require "lib.items"
local Kit = require "lib.kit"
local List = require "lib.list"
local Notice = require "lib.notice"
local Price = require "lib.price"
local Screen = require "lib.screen"
local Text = require "lib.text"
local Timer = require "lib.timer"
local Window = require "lib.window"

local Battle = Screen:new{component = "battle/Hud", events = {
    "UpdateHp", "UpdateQi", "UpdateExp", "UpdateKillNum", "BossHp", "BossState", "HandleKillBoss", "HeroLvUp",
}}
local Reach = 48  -- units that the stick's knob can be moved
local schools = {[2] = "sword", [3] = "thunder", [4] = "ice"}
local window  -- the one that stops the battle

local function game() return GameMgr.GetInstance end
local function units() return UnitMgr.GetInstance end

-- ------------------------------------------------------------------ walking

local function walk(x, y)
    if x * x + y * y < 0.01 then return units():OpStop() end
    units():OpMove(x, y)
    units():OpRotation(x, y)
end

function Battle:touched(event)
    event:CaptureTouch()
    self.touch = {x = event.x, y = event.y, stick = event.x < UI.Root.width * 0.45}
    if self.touch.stick then
        local stick = self.ui:GetChild("stick")
        stick:SetPlace(event.x - stick.width / 2, event.y - stick.height / 2)
    end
    self:touchMoved(event)
end

function Battle:touchMoved(event)
    local touch = self.touch
    if not touch then return end
    local x, y = touch.x, touch.y
    if not touch.stick then x, y = UI.Root.width / 2, UI.Root.height / 2 end
    touch.dx, touch.dy = event.x - x, y - event.y
end

--- Every frame: what the player holds, and what runs out.
function Battle:step()
    local touch, keys = self.touch, UI.Root.steered
    local x, y = keys.x, keys.y
    if touch then x, y = touch.dx / Reach, touch.dy / Reach end
    local far = math.max(1, math.sqrt(x * x + y * y))
    x, y = x / far, y / far
    if self.isWalking or x ~= 0 or y ~= 0 then walk(x, y) end
    self.isWalking = x ~= 0 or y ~= 0
    self.ui:GetChild("stick.knob"):SetPlace(56 + x * Reach, 56 - y * Reach)
    self:showSkills()
    self.ui:Fill{clock = Text.time(game().mTime)}
end

-- ------------------------------------------------------------------ bars and slots

function Battle:open()
    for _, name in ipairs{"MajorRoot", "HurtRoot"} do  -- numbers of the field stay below the bars
        local layer = UI.Root:GetChild(name)
        if layer then UI.Root:AddChildAt(layer, 0) end
    end
    self.ui.opaque = true
    self.ui.onTouchBegin:Add(function(event) self:touched(event) end)
    self.ui.onTouchMove:Add(function(event) self:touchMoved(event) end)
    self.ui.onTouchEnd:Add(function()
        self.touch = nil
        self.ui:GetChild("stick"):SetPlace(32, UI.Root.height - 208)
    end)
    self.ui:GetChild("pause").onClick:Add(function() self:pause() end)
    self.ui:Fill{event = false, buffs = false, dash = {charges = false}}
    self.ui:GetChild("dash").onClick:Add(function() units().Major:UseDashSkill() end)
    self.timer = Timer.every(0, function() self:step() end)
end

function Battle:close()
    if not self.ui then return end
    Timer.stop(self.timer)
    self.touch = nil
    Battle.closeWindow()
    Screen.close(self)
end

function Battle:refresh()
    local hero = units().Major
    if not hero then return end
    local data, boss = hero.mHeroData, units().mInBoss and units():GetBoss()
    self.ui:Fill{
        portrait = Items.face(PlayerDataMgr.GetInstance.mCurHero.mCfg),
        hp = units().HeroHpRadio, hpText = ("%d / %d"):format(data.HP, data.CurMaxHp),
        qi = units().HeroQiRatio, qiText = ("%s %d"):format(Text.say("qi"), data.mQiHp),
        level = {label = Text.say("level", data.mLv), bar = {value = units().HeroExpRadio}},
        kills = Text.number(units().mKillCount),
        boss = boss and {visible = true, label = Text.of(boss.mCfg.name), bar = {value = units().BossHpRatio}} or false,
    }
end

--- What a skill looks like, from its row.
local function skill(id)
    local row = SkillConfig.GetInstance:GetConfigItem(id)
    return row and {icon = Items.picture(row.icon), name = Text.of(row.name)} or {icon = "glyph://🗡", name = ""}
end

function Battle:showSkills()
    local hero = units().Major
    if not hero then return end
    local slots = List.of(hero.SkillDataLst, function(slot)
        local left = slot.mMaxCdTime > 0 and math.max(0, slot.mCdTime / slot.mMaxCdTime) or 0
        return {enabled = true, icon = skill(slot.mCfg.id).icon, level = math.min(slot.mLv, 5), wait = {from = 1 - left, sweep = left},
                seconds = slot.mCdTime > 0.95 and ("%d"):format(math.ceil(slot.mCdTime)) or ""}
    end)
    for i = #slots + 1, game().mSkillSlotsCount do
        slots[i] = {icon = "", level = 0, wait = {from = 0, sweep = 0}, seconds = "", enabled = false}
    end
    local dash = hero.mDashSkill
    local isReady = dash ~= nil and dash:CheckCanUse()
    local left = dash and not isReady and math.min(1, dash.mCdTime / dash.mMaxCdTime) or 0
    self.ui:Fill{slots = {items = slots}, dash = {visible = dash ~= nil, enabled = isReady, wait = {from = 1 - left, sweep = left}}}
end

-- ------------------------------------------------------------------ windows

--- The bars would shine through it.
local function open(component, values)
    Battle.closeWindow()
    local view
    window, view = Window.open("battle/" .. component, values)
    window.modal, view.opaque = false, true  -- it has a veil of its own
    view:MakeFullScreen()
    if Battle.ui then Battle.ui.visible = false end
    return view
end

function Battle.closeWindow()
    if not window then return end
    Window.close(window)
    window = nil
    if Battle.ui then Battle.ui.visible = true end
end

--- Stops the battle for as long as the window is open.
local function stopWith(component, values)
    game():SetPauseGame(true)
    return open(component, values)
end
local function goOn()
    Battle.closeWindow()
    game():SetPauseGame(false)
end

function Battle:pause()
    if window or game().mGameOver then return end
    local view = stopWith("Pause", {title = Text.say("paused"), artsTitle = Text.say("your_arts"),
                                    boostsTitle = Text.say("strengthened"), leave = Text.say("leave_realm"), goOn = {text = Text.say("go_on")}})
    Kit.list(view:GetChild("arts"), List.of(units().Major.SkillDataLst, function(slot) return slot end), function(cell, slot)
        local shown = skill(slot.mCfg.id)
        cell:Fill{cell = {icon = shown.icon, quality = "3"}, label = shown.name, level = math.min(slot.mLv, 5)}
    end)
    Kit.list(view:GetChild("boosts"), List.of(game().mLearnSkills, function(id) return id end), function(cell, id)
        cell:Fill{icon = skill(id).icon, quality = "2", count = ""}
    end)
    view:GetChild("goOn").onClick:Add(goOn)
    view:GetChild("leave").onClick:Add(function()
        Battle.closeWindow()
        game():FailGameOver()
    end)
end

function Battle.announceBoss()
    local boss = MonsterConfig.GetInstance:GetConfigItem(tonumber(game().mMap.bossmonsters:match("%d+")))
    Notice.say(Text.say("boss_comes", Text.of(boss.name)), "glyph://👹")
end

local function entry(id) return id > 0 and SkillConfig.GetInstance:GetConfigItem(id) or nil end

function Battle:learn(row)
    units().Major:AddSkill(row.id)
    game():LearnSkill(row.id)
    self:changed()
end

--- One of three, at every level and from things that lie about.
function Battle:choose(title, isSkill, offer)
    local entries = List.of(offer, entry)
    if #entries == 0 then return game():SetOutLearn() end
    local level = units().Major.mHeroData.mLv
    local view = stopWith("Choice", {title = Text.say(title), body = Text.say(isSkill and "choose_art" or "choose_boost", level),
                                     reroll = false, all = false})
    local cards = view:GetChild("cards")
    Kit.list(cards, entries, function(card, row)
        local isNew = row.skillpool and not row.passive
        card:Fill{icon = Items.picture(row.icon), title = Text.of(row.name), body = Text.of(row.desc),
                  school = schools[row.sect] or "dragon", level = isNew and 1 or 0, isNew = isNew, tag = isNew and Text.say("new") or "",
                  result = Text.of(row.influenceInfo)}
        card:GetChild("school").text = schools[row.sect] and Text.of(1300 + row.sect) or ""
    end)
    cards.onClickItem:Add(function(event)
        self:learn(entries[event.data + 1])
        goOn()
    end)
end

--- All that the wheel stops at is his. There is no picture of it yet: he is only told.
function Battle:spin()
    local sectors, stops = game():RandomLunPanPositiveSkills()
    game():SetOutLearn()
    for _, row in ipairs(List.of(stops, function(at) return entry(at < sectors.Length and sectors[at] or at) end)) do
        self:learn(row)
        Notice.say(Text.of(row.name), "glyph://🎡")
    end
end

function Battle:offerRevival()
    local view = stopWith("Revive", {title = Text.say("you_fell"), body = Text.say("rise_text"), giveUp = Text.say("give_up"),
                                     rise = {text = Text.say("rise_again")}, left = Text.say("times_left", game().mReviveTimes),
                                     seconds = game().mReviveTimes + 1, time = {sweep = 1, from = 0}})
    view:GetChild("giveUp").onClick:Add(function()
        Battle.closeWindow()
        game():FailGameOver()
    end)
    view:GetChild("rise").onClick:Add(function() SceneMgr.GetInstance:SendMsg(ESceneEvent.MajorRevive, {0}) end)
end

--- How it went, and what he brings home.
function Battle:showResult(reply)
    local fallen, all = units():GetBossKillProgress():match("(%d+)/(%d+)")
    local hasWon = fallen == all
    local view = open("Result", {
        title = Text.say(hasWon and "realm_cleared" or "this_far"), body = Text.of(game().mMap.name),
        lootTitle = Text.say("you_found"), damageTitle = Text.say("damage_by_art"), double = false, leave = {text = Text.say(hasWon and "take" or "back")},
    })
    local facts = {{Text.time(game().mTime), "time"}, {Text.number(units().mKillCount), "slain"},
                   {Text.say("level", units().Major.mHeroData.mLv), "rank"}, {units():GetBossKillProgress(), "bosses"}}
    Kit.list(view:GetChild("facts"), facts, function(cell, fact) cell:Fill{number = fact[1], label = Text.say(fact[2])} end)
    Kit.list(view:GetChild("loot"), Price.ofItems(reply.items), function(cell, item) cell:Fill(Kit.item(item)) end)
    local total = game():GetTotalDamage()
    local skills = List.of(game():GetSkillBattleDataLst(), function(data) return data end)
    Kit.list(view:GetChild("damage"), skills, function(cell, data)
        local shown = skill(data.mId)
        cell:Fill{cell = {icon = shown.icon, quality = "3"}, label = shown.name, bar = {value = data.mDamage / skills[1].mDamage},
                  number = ("%s  ·  %d%%"):format(Text.number(data.mDamage), data.mDamage * 100 // total)}
    end)
    view:GetChild("leave").onClick:Add(function() game():EndGame() end)
end

return Battle

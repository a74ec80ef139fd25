-- A bot that plays battles by simple rules, to measure the game's balance: it avoids telegraphs, projectiles and monsters,
-- collects pickups, and prefers new skills to upgrades. The script `measure` adds this file and its Config to a copy of the
-- content.
local Config = require "logic.bot_config"  -- {name, dungeon, runs, task, hero, health, attack}
local Items = require "lib.items"
local List = require "lib.list"
local PausingWindows = require "battle.pausing_windows"
local Server = require "lib.server"
local SkillInfo = require "battle.skill_info"
local Text = require "lib.text"
local Timer = require "lib.timer"
local UiDriver = require "lib.ui_driver"

local DecisionInterval = 0.2  -- seconds between two decisions
local Directions = 16         -- directions to choose from, besides standing still

local function game() return GameMgr.GetInstance end
local function units() return UnitMgr.GetInstance end
local function map() return Game.Map.MapMgr.GetInstance end
--- Sends a request and waits for its reply.
local function request(send, name, fields)
    local result
    send(name, fields, function(reply) result = reply or false end)
    while result == nil do coroutine.yield() end
end
--- Runs a test command of the server, see tools/server/README.md.
local function runTestCommand(command) request(Server.sendMessage, "TestAdd", {cmd = command}) end
--- Prints a result for `measure`: "run|dungeon=1|kills=245".
local function report(result)
    local fields = List.map(result, function(value, name) return ("%s=%s"):format(name, value) end)
    table.sort(fields)
    print("run|" .. table.concat(fields, "|"))
end

-- ------------------------------------------------------------------ dangers

--- Calls `act(object)` for each active child of a transform.
local function each(root, act)
    for i = 0, root.childCount - 1 do
        local child = root:GetChild(i).gameObject
        if child.activeSelf then act(child) end
    end
end

--- Adds the telegraphs below a transform to a list: marks of hostile effects that fill until the attack hits. `effect` and
--- `scale` are those of the transform, if it is a part of an effect.
local function addTelegraphs(seen, root, effect, scale)
    scale = scale or {x = 1, z = 1}
    each(root, function(object)
        local clock = object:GetComponent "Effect" or effect
        if clock and not clock.isHostile then return end
        local ownScale = object.transform.localScale
        local width, length = scale.x * ownScale.x, scale.z * ownScale.z
        local mark = clock and object:GetComponent "Mark"
        if mark and #mark.fill > 0 and clock.age <= mark.to then
            seen[#seen + 1] = {
                position = object.transform.position, forward = object.transform.forward,
                isLane = mark.form == Mark.Form.Lane, middle = mark.center.z * length,  -- m ahead of the position
                halfWidth = mark.radius.x * width, halfLength = mark.radius.y * length, hole = mark.hole, arc = mark.arc,
            }
        end
        addTelegraphs(seen, object.transform, clock, {x = width, z = length})
    end)
end

--- Returns whether a position is in the area of a telegraph, or close to it.
local function isInTelegraph(telegraph, x, z)
    local Margin = 0.5  -- m
    local forward = telegraph.forward
    x, z = x - telegraph.position.x, z - telegraph.position.z
    local ahead, aside = x * forward.x + z * forward.z - telegraph.middle, math.abs(x * forward.z - z * forward.x)
    if telegraph.isLane then
        return math.abs(ahead) < telegraph.halfLength + Margin and aside < telegraph.halfWidth + Margin
    end
    local distance, radius = math.sqrt(x * x + z * z), telegraph.halfWidth
    if distance > radius + Margin or distance < telegraph.hole * radius - Margin then return false end
    return telegraph.arc >= 360 or aside < ahead * math.tan(math.rad(telegraph.arc / 2)) + Margin
end

local damagingModels = {}  -- whether objects with this name hit the hero
--- Returns whether an object has a collider that hits the hero.
local function damagesHero(object)
    if damagingModels[object.name] == nil then
        damagingModels[object.name] = false
        for _, shape in ipairs{"SphereCollider", "CapsuleCollider", "BoxCollider"} do
            local collider = object:GetComponent(shape)
            for _, layer in pairs(collider and collider.touches or {}) do
                if layer == "Hero" then damagingModels[object.name] = true end
            end
        end
    end
    return damagingModels[object.name]
end

local before = {}  -- positions of projectiles at the last decision, by object
--- Returns position and velocity of all projectiles that can hit the hero.
local function findProjectiles()
    local seen, now = {}, {}
    each(map().mModel, function(object)
        if not damagesHero(object) then return end
        local at, old = object.transform.position, before[object]
        now[object] = at
        old = old or at
        seen[#seen + 1] = {x = at.x, z = at.z, vx = (at.x - old.x) / DecisionInterval, vz = (at.z - old.z) / DecisionInterval}
    end)
    before = now
    return seen
end

-- ------------------------------------------------------------------ movement

--- Returns the position of the best pickup, or nil. Prefers near ones, those without monsters around them, and loot to
--- experience.
local function bestPickup(at, crowd)
    local Experience = 1                 -- type of pickup
    local LootBonus, Crowded = 8, 1.5    -- m that loot is worth, and that each monster beside a pickup costs
    local best, least
    for _, item in pairs(map().mItemDict) do
        local place = item.Center
        local distance = math.sqrt((place.x - at.x) ^ 2 + (place.z - at.z) ^ 2)
        if MapPropConfig.GetInstance:GetConfigItem(item.mResId).poolType ~= Experience then distance = distance - LootBonus end
        if not least or distance < least then
            for _, monster in ipairs(crowd) do
                if (monster.x - place.x) ^ 2 + (monster.z - place.z) ^ 2 < 6 then distance = distance + Crowded end
            end
            if not least or distance < least then best, least = place, distance end
        end
    end
    return best
end

--- Collects everything around the hero that matters for the next decision.
local function observe(hero)
    local at, speed = hero.Pos, hero.mData.Speed
    local seen = {telegraphs = {}, projectiles = findProjectiles(), near = {}, at = at}
    addTelegraphs(seen.telegraphs, map().mEffect)
    for _, monster in pairs(units().mMonsterLst) do
        local place = monster.Pos
        local distance = math.sqrt((place.x - at.x) ^ 2 + (place.z - at.z) ^ 2)
        if distance < 15 then addTelegraphs(seen.telegraphs, monster:GetEffectPoint(1)) end  -- those that move with it
        if distance < 8 and not monster.Die and not monster.mCfg.pot then
            seen.near[#seen.near + 1] = {x = place.x, z = place.z, isBoss = monster.IsBoss, unit = monster}
        end
    end
    seen.boss = units().mInBoss
    seen.middle = seen.boss and map().mBossCenterPos
    seen.goal = bestPickup(at, seen.near)
    if not seen.goal and #seen.near == 0 then
        local monster = hero:GetNearestEnemy(60)
        seen.goal = monster and monster.Pos
    end
    return seen, at, speed
end

--- Rates the danger of being at a position in some seconds; 0 is safe.
local function dangerAt(seen, x, z, seconds)
    local MeleeRange, SafeRadius = 2.6, 6  -- m; in a boss fight only the middle of the area stays safe
    local sum = 0
    for _, monster in ipairs(seen.near) do
        local distance = math.sqrt((monster.x - x) ^ 2 + (monster.z - z) ^ 2)
        if distance < MeleeRange then sum = sum + (MeleeRange - distance) * (monster.isBoss and 2 or 1) end
    end
    for _, telegraph in ipairs(seen.telegraphs) do
        if isInTelegraph(telegraph, x, z) then sum = sum + 12 end
    end
    for _, projectile in ipairs(seen.projectiles) do
        local dx, dz = projectile.x + projectile.vx * seconds - x, projectile.z + projectile.vz * seconds - z
        local distance = math.sqrt(dx ^ 2 + dz ^ 2)
        if distance < 1.2 then sum = sum + 8 * (1.4 - distance) end
    end
    if seen.middle then
        sum = sum + 4 * math.max(0, math.abs(x - seen.middle.x) - SafeRadius, math.abs(z - seen.middle.z) - SafeRadius)
    end
    return sum
end

local blocked = {}  -- the last position, and the direction in which the hero tries to get around an obstacle
local function chooseMovement(hero)
    local seen, at, speed = observe(hero)
    local best, least, standing = {0, 0}, nil, 0  -- the best direction, its cost, and the cost of standing still
    for i = 0, Directions do
        local angle = i / Directions * 2 * math.pi
        local dx, dz = math.sin(angle), math.cos(angle)
        if i == Directions then dx, dz = 0, 0 end
        local cost = 0
        for _, seconds in ipairs{0.25, 0.6, 1} do
            local x, z = at.x + dx * speed * seconds, at.z + dz * speed * seconds
            cost = cost + dangerAt(seen, x, z, seconds)
            if not map():CheckCanBornMonster({x, 0, z}) then cost = cost + 5 end
        end
        if seen.goal then
            local x, z = at.x + dx * speed * 0.6, at.z + dz * speed * 0.6
            cost = cost + 1.5 * math.sqrt((seen.goal.x - x) ^ 2 + (seen.goal.z - z) ^ 2)
        end
        if blocked.time and game().mTime < blocked.time + 1.5 then cost = cost - 3 * (dx * blocked.x + dz * blocked.z) end
        if i == Directions then standing = cost end
        if not least or cost < least then best, least = {dx, dz}, cost end
    end
    UI.Root.steered = best
    -- The hero wants to move but has not: prefers a random direction for some time, to get around the obstacle.
    local old = blocked.at or at
    if (best[1] ~= 0 or best[2] ~= 0) and (old.x - at.x) ^ 2 + (old.z - at.z) ^ 2 < 0.01 then
        local angle = math.random() * 2 * math.pi
        blocked = {time = game().mTime, x = math.sin(angle), z = math.cos(angle)}
    end
    blocked.at = at
    if standing > 25 and least < standing / 2 and hero.mDashSkill and hero.mDashSkill:CheckCanUse() then hero:UseDashSkill() end
    return seen
end

-- ------------------------------------------------------------------ choices

local offered, window = {}, nil  -- the skills of the last choice, and the window that pauses the battle
local card, open = SkillInfo.card, PausingWindows.open
function SkillInfo.card(row)
    offered[#offered + 1] = row
    return card(row)
end
function PausingWindows.open(...)
    offered = {}
    window = open(...)
    return window
end

local function rateSkill(row)
    local Heal = 10  -- type of passive skill
    if SkillInfo.isActive(row) then return #SkillInfo.equipped() < game().mSkillSlotsCount and 5 or 0 end
    local passive = PassiveSkillConfig.GetInstance:GetConfigItem(row.id)
    if passive.type == Heal then return units().HeroHpRadio < 0.4 and 6 or 0.5 end
    return 1 + row.detailCtr / 3 + math.random()  -- `detailCtr` is higher for upgrades of a better quality
end

local windowHandlers = {
    Hint = function() PausingWindows.close() end,
    Choice = function()
        local best, cards = 1, window:GetChild "cards"
        if window:GetChild("keep").visible then return window:GetChild("keep"):Click() end
        for i = 2, #offered do
            if rateSkill(offered[i]) > rateSkill(offered[best]) then best = i end
        end
        cards:GetCell(best - 1):Click()
    end,
    Wheel = function() if window:GetChild("stop").enabled then window:GetChild("stop"):Click() end end,
    Revive = function() if not window:GetChild("rise").waiting then window:GetChild("rise"):Click() end end,
    Pause = function() PausingWindows.close() end,
}

-- ------------------------------------------------------------------ one run

--- Adds lost health to the statistics of the monster that most likely caused it: the nearest one, preferably one that casts.
--- Returns its name.
local function attributeDamage(seen, harm, lost)
    local nearest, least
    for _, monster in ipairs(seen.near) do
        local distance = (monster.x - seen.at.x) ^ 2 + (monster.z - seen.at.z) ^ 2  -- squared
        if next(List.map(monster.unit.mSkillLst)) then distance = distance - 30 end
        if not least or distance < least then nearest, least = monster.unit, distance end
    end
    local name = nearest and Text.byId(nearest.mCfg.name) or "hazards"
    harm[name] = (harm[name] or 0) + lost
    return name
end

local function setHeroStats(hero)
    local data = hero.mHeroData
    if Config.health then data.mMaxHp, data.mCurMaxHp, data.mHp = Config.health, Config.health, Config.health end
    if Config.attack then data.mBaseAttack, data.mAttack = Config.attack, Config.attack end
end

--- Returns the names of the three monsters that did the most damage.
local function worstMonsters(harm)
    local names = List.map(harm, function(_, name) return name end)
    table.sort(names, function(a, b) return harm[a] > harm[b] end)
    return table.concat(names, ", ", 1, math.min(3, #names))
end

--- Plays one run, or its first `limit` seconds, and returns its statistics. Those that begin with `first` are of the first
--- minute; without a choice of a skill `firstChoice` is the end of the run. Times are in seconds if their name does not say
--- otherwise.
local function playRun(limit)
    runTestCommand(Items.Stamina .. " 20")
    SceneMgr.GetInstance:SendMsg(ESceneEvent.EnterDungeon, {Config.dungeon})
    while not GameMgr.GetInstance or not units().Major or not game().mMap or game().mTime == 0 do coroutine.yield() end
    blocked = {}
    local hero, nextDecision, harm, deaths, crowd, fights = units().Major, 0, {}, 0, 0, {}
    local lastContact, longestIdle = game().mTime, 0  -- when a monster was near last, and the longest time without one, s
    local firstChoice, firstKills, firstIdle = nil, 0, 0
    setHeroStats(hero)
    local health, last, seen, bossFrom, wasDead = hero.mData.HP, "nobody", nil, nil, false
    while not game().mGameOver do
        if game().mTime < 60 then firstKills = units().mKillCount end
        if limit and game().mTime >= limit then game():FailGameOver() end
        if PausingWindows.isOpen() then
            if PausingWindows.isShowing "Choice" then firstChoice = firstChoice or game().mTime end
            for name, handler in pairs(windowHandlers) do
                if PausingWindows.isShowing(name) then handler() break end
            end
        elseif game().mTime >= nextDecision and not hero.Die then
            nextDecision = game().mTime + DecisionInterval
            seen = chooseMovement(hero)
            crowd = math.max(crowd, #List.map(units().mMonsterLst))
            if #seen.near > 0 then
                lastContact = game().mTime
            elseif game().mTime < 60 then
                firstIdle = firstIdle + DecisionInterval
            end
            longestIdle = math.max(longestIdle, game().mTime - lastContact)
        end
        local now = hero.mData.HP
        if now < health and seen then last = attributeDamage(seen, harm, health - now) end
        health = now
        if hero.Die and not wasDead then deaths = deaths + 1 end
        wasDead = hero.Die
        if units().mInBoss and not bossFrom then bossFrom = game().mTime end
        if bossFrom and not units().mInBoss then fights[#fights + 1], bossFrom = game().mTime - bossFrom, nil end
        coroutine.yield()
    end
    if bossFrom then fights[#fights + 1] = game().mTime - bossFrom end
    UI.Root.steered = {0, 0}
    local killed, all = units():GetBossKillProgress():match "(%d+)/(%d+)"
    local result = {
        dungeon = Config.dungeon, won = killed == all and 1 or 0, minutes = game().mTime / 60, kills = units().mKillCount,
        crowd = crowd, level = hero.mHeroData.mLv, choices = game().mTotalLearnTimes, deaths = deaths, idle = longestIdle,
        boss1 = fights[1], boss2 = fights[2], boss3 = fights[3],  -- durations
        firstChoice = firstChoice or game().mTime, firstKills = firstKills, firstIdle = firstIdle,
        killer = last, harm = worstMonsters(harm),
        skills = table.concat(List.map(game():GetSkillBattleDataLst(), function(skill)
            return ("%d:%d:%d"):format(skill.mId, skill.mDamage, skill.mKill)  -- damage and kills
        end), " "),
    }
    -- Leaves the result window at once, without looking at the result.
    while not PausingWindows.isShowing "Result" do coroutine.yield() end
    game():EndGame()
    UiDriver.waitFor "OpenLobbyUI"
    return result
end

local function measureRuns()
    for _ = 1, Config.runs do report(playRun()) end
end

--- Plays the first minute with the skill of each weapon of the hero.
local function measureStarts()
    local weapons = List.map(EquipmentAttConfig.GetInstance.mCfgDict, function(row)
        return row.professionClass == Config.hero and row.skillid > 0 and row or nil
    end)
    for _, weapon in ipairs(weapons) do
        for _ = 1, Config.runs do
            PlayerDataMgr.GetInstance.mCurHero.mSkillId = weapon.skillid
            local result = playRun(60)
            result.skill = SkillInfo.name(weapon.skillid)
            report(result)
        end
    end
end

-- ------------------------------------------------------------------ damage of skills

--- Moves to a monster and then around it, so that skills of every range can hit.
local function moveIntoRange(at, to)
    local Near = 2
    local x, z = to.x - at.x, to.z - at.z
    local distance = math.max(0.1, math.sqrt(x * x + z * z))
    UI.Root.steered = distance > Near and {x / distance, z / distance} or {z / distance, -x / distance}
end

--- Returns the damage of a skill per second, as a multiple of the hero's attack: against a crowd, or against a single boss.
--- Neither the monsters nor the hero can die.
local function measureSkill(hero, skill, isBoss)
    local Time, Attack, Endless = 60, 1000, 1 << 40
    local monsterId, count = isBoss and 343 or 302, isBoss and 1 or 14  -- a boss, or 14 moss imps
    for _, monster in ipairs(List.map(units().mMonsterLst)) do units():RemoveEventMonster(monster) end
    for _, old in ipairs(SkillInfo.equipped()) do hero:RemoveSkill(old.id) end
    hero.mData.mBaseAttack, hero.mData.mAttack = Attack, Attack
    hero:AddSkill(skill)
    local from, before = game().mTime, game():GetTotalDamage()
    local nextDecision = from
    while game().mTime < from + Time do
        if PausingWindows.isOpen() then  -- other skills are declined
            game():SetOutLearn()
            PausingWindows.close()
        elseif game().mTime >= nextDecision then
            nextDecision = game().mTime + DecisionInterval
            hero.Invincilbe = true
            local monsters = List.map(units().mMonsterLst)
            for _ = #monsters + 1, count do units():AddMonsters(monsterId, 1) end
            for _, monster in ipairs(monsters) do
                if monster.mData then monster.mData.mMaxHp, monster.mData.mHp = Endless, Endless end
            end
            local nearest = hero:GetNearestEnemy(60)
            if nearest then moveIntoRange(hero.Pos, nearest.Pos) end
        end
        coroutine.yield()
    end
    return (game():GetTotalDamage() - before) / Attack / Time / (isBoss and 2 or 1)  -- damage to bosses is counted twice
end

local function measureSkills()
    SceneMgr.GetInstance:SendMsg(ESceneEvent.EnterDungeon, {Config.dungeon})
    while not GameMgr.GetInstance or not units().Major or game().mTime == 0 do coroutine.yield() end
    units():WaitBornMonsters(1000000)  -- seconds: the dungeon's own monsters never come
    local school = units().Major.mCfg.schtype
    local ids = List.map(SkillConfig.GetInstance.mCfgDict, function(row)
        return SkillInfo.isActive(row) and row.sect == school and row.id or nil
    end)
    table.sort(ids)
    for _, id in ipairs(ids) do
        local crowd, boss = measureSkill(units().Major, id, false), measureSkill(units().Major, id, true)
        local mean = 0.8 * crowd / 3.2 + 0.2 * boss  -- divided, because a skill hits several monsters of a crowd at a time
        report{id = id, crowd = crowd, boss = boss, mean = mean, name = SkillInfo.name(id)}
    end
end

-- ------------------------------------------------------------------ casts of monsters

--- Counts how often a monster uses each of its skills in two minutes, while the hero stands beside it (`radius` 0) or circles
--- around it at this distance, m.
local function countCasts(hero, id, radius)
    local Time, Endless, Ahead = 120, 1 << 40, 0.35
    local middle = {x = 39, y = 0, z = 39}  -- of the boss area
    for _, old in ipairs(List.map(units().mMonsterLst)) do units():RemoveEventMonster(old) end
    local monster = units():AddMonster(id, middle)
    monster.mData.mMaxHp, monster.mData.mHp = Endless, Endless
    local all = List.map(monster.mSkillDataLst)
    local used, ready = {}, {}
    for i, skill in ipairs(all) do used[i], ready[i] = 0, skill.mCdTime end
    local from, nextDecision = game().mTime, 0
    hero.Pos = {x = middle.x + math.max(4, radius), y = 0, z = middle.z}
    while game().mTime < from + Time do
        for i, skill in ipairs(all) do
            if skill.mCdTime ~= ready[i] then used[i], ready[i] = used[i] + 1, skill.mCdTime end
        end
        if game().mTime >= nextDecision then
            nextDecision = game().mTime + 0.1
            hero.Invincilbe = true
            for _, other in ipairs(List.map(units().mMonsterLst)) do  -- removes its summons
                if other ~= monster and not other.Die then units():RemoveEventMonster(other) end
            end
            local at = hero.Pos
            local angle = math.atan(at.z - middle.z, at.x - middle.x) + Ahead
            local x, z = middle.x + math.cos(angle) * radius - at.x, middle.z + math.sin(angle) * radius - at.z
            local distance = math.sqrt(x * x + z * z)
            UI.Root.steered = radius > 0 and {x / distance, z / distance} or {0, 0}
        end
        coroutine.yield()
    end
    local sum = 0
    for _, count in ipairs(used) do sum = sum + count end
    return ("%d (%s)"):format(sum, table.concat(used, " "))
end

--- Measures all bosses and elites. Each of the three bots, one for each hero, takes every third of them.
local function measureCasts()
    SceneMgr.GetInstance:SendMsg(ESceneEvent.EnterDungeon, {Config.dungeon})
    while not GameMgr.GetInstance or not units().Major or game().mTime == 0 do coroutine.yield() end
    units():WaitBornMonsters(1000000)  -- seconds: the dungeon's own monsters never come
    local hero = units().Major
    for _, skill in ipairs(SkillInfo.equipped()) do hero:RemoveSkill(skill.id) end
    local ids = {}
    for id = 100, 999 do
        local row = MonsterConfig.GetInstance:GetConfigItem(id)
        if row and (row.boss or row.elite) then ids[#ids + 1] = id end
    end
    for i = Config.hero, #ids, 3 do
        report{id = ids[i], name = Text.byId(MonsterConfig.GetInstance:GetConfigItem(ids[i]).name),
               still = countCasts(hero, ids[i], 0), near = countCasts(hero, ids[i], 6), far = countCasts(hero, ids[i], 11)}
    end
end

math.randomseed(1)  -- by default it differs in each start; now the same `--seed` repeats a run exactly
local main = coroutine.create(function()
    UiDriver.signIn(Config.name)
    GuideDataMgr.GetInstance:DeleteGuide(1)  -- skips the tutorial
    runTestCommand("realm " .. Config.dungeon)
    if Config.hero > 1 then
        runTestCommand(Items.Invitation .. " 1")
        request(Server.request, "RoleUnlock", {Config.hero, 1})
        request(Server.request, "RoleSelect", {Config.hero})
    end
    local tasks = {runs = measureRuns, starts = measureStarts, skills = measureSkills, casts = measureCasts}
    tasks[Config.task]()
    print "run|over"
end)
local timer
timer = Timer.every(0, function()
    local isFine, reason = coroutine.resume(main)
    if not isFine then print("run|error|" .. tostring(reason)) end
    if coroutine.status(main) == "dead" then Timer.stop(timer) end
end)

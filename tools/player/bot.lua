-- Somebody who plays by a few rules: he keeps away from what is red, flies or bites, gathers what lies about, takes new arts
-- first and strengthens those that he has. `play` beside this file adds him to a copy of the game and gives him `Config`.
local Config = require "logic.bot_config"  -- {name, realm, runs, hero, health, attack}
local List = require "lib.list"
local PausingWindows = require "battle.pausing_windows"
local Server = require "lib.server"
local SkillInfo = require "battle.skill_info"
local Text = require "lib.text"
local Timer = require "lib.timer"
local UiDriver = require "lib.ui_driver"

local DecisionInterval = 0.2  -- seconds between two looks
local Directions = 16         -- directions that he thinks of, and standing still
local Stamina, Invitation = 5, 5111

local function game() return GameMgr.GetInstance end
local function units() return UnitMgr.GetInstance end
local function map() return Game.Map.MapMgr.GetInstance end
--- Sends a request and waits for its reply.
local function request(send, name, fields)
    local answer
    send(name, fields, function(reply) answer = reply or false end)
    while answer == nil do coroutine.yield() end
end
local function cheat(command) request(Server.sendMessage, "TestAdd", {cmd = command}) end

-- ------------------------------------------------------------------ what he sees

--- Places that are about to be struck, read off the names of the signs on the ground: "warn circle 24" is 2.4 m wide,
--- "warn lane 14 9" 1.4 m wide and 9 m long, "warn cone 50 7" 50 degrees wide and 7 m long, "warn ring 50" free in its middle.
local function isInTelegraph(sign, x, z)
    local Margin = 0.5
    x, z = x - sign.x, z - sign.z
    local far = math.sqrt(x * x + z * z)
    if sign.shape == "circle" then return far < sign.a / 10 + Margin end
    if sign.shape == "ring" then return far < sign.a / 10 + Margin and far > sign.a / 10 * 0.36 - Margin end
    local ahead, aside = x * sign.fx + z * sign.fz, math.abs(x * sign.fz - z * sign.fx)
    if ahead < -Margin or ahead > sign.b + Margin then return false end
    if sign.shape == "lane" then return aside < sign.a / 20 + Margin end
    return aside < ahead * math.tan(math.rad(sign.a / 2)) + Margin
end

local kinds = {}  -- by the name of an object: what sign it is; false for none
local function telegraphOf(name)
    if kinds[name] == nil then
        local shape, a, b = name:match "^warn[ _](%a+)[ _]?(%d*)[ _]?(%d*)"
        kinds[name] = shape and {shape, tonumber(a) or 10, tonumber(b) or 0} or false
    end
    return kinds[name]
end

--- Calls `act(object)` for each that is shown below a part of the map.
local function each(root, act)
    for i = 0, root.childCount - 1 do
        local child = root:GetChild(i).gameObject
        if child.activeSelf then act(child) end
    end
end

--- Adds the signs below a part of the scene.
local function addTelegraphs(seen, root)
    each(root, function(object)
        local sign = telegraphOf(object.name)
        if not sign then return end
        local at, to = object.transform.position, object.transform.forward
        seen[#seen + 1] = {shape = sign[1], a = sign[2], b = sign[3], x = at.x, z = at.z, fx = to.x, fz = to.z}
    end)
end

--- Whether things of this name touch the hero.
local damagingModels = {}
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

--- What flies at him: where it is and how fast, from two looks at it.
local before = {}
local function findProjectiles()
    local seen, now = {}, {}
    each(map().mModel, function(object)
        if not damagesHero(object) then return end
        local at, old = object.transform.position, before[object]
        now[object] = at
        seen[#seen + 1] = {x = at.x, z = at.z, vx = old and (at.x - old.x) / DecisionInterval or 0, vz = old and (at.z - old.z) / DecisionInterval or 0}
    end)
    before = now
    return seen
end

-- ------------------------------------------------------------------ where he goes

--- The next thing worth walking to: what is near, not below a crowd, and rather a find than a spark of experience.
local function bestPickup(at, crowd)
    local Experience, Find, Crowded = 1, 8, 1.5  -- a kind of prop; m that he would walk further for one, or for each monster there
    local best, least
    for _, item in pairs(map().mItemDict) do
        local place = item.Center
        local far = math.sqrt((place.x - at.x) ^ 2 + (place.z - at.z) ^ 2)
        if MapPropConfig.GetInstance:GetConfigItem(item.mResId).poolType ~= Experience then far = far - Find end
        if not least or far < least then
            for _, monster in ipairs(crowd) do
                if (monster.x - place.x) ^ 2 + (monster.z - place.z) ^ 2 < 6 then far = far + Crowded end
            end
            if not least or far < least then best, least = place, far end
        end
    end
    return best
end

local function observe(hero)
    local at, speed = hero.Pos, hero.mData.Speed
    local seen = {signs = {}, shots = findProjectiles(), near = {}, at = at}
    addTelegraphs(seen.signs, map().mEffect)
    for _, monster in pairs(units().mMonsterLst) do
        local place = monster.Pos
        local far = (place.x - at.x) ^ 2 + (place.z - at.z) ^ 2
        if far < 225 then addTelegraphs(seen.signs, monster:GetEffectPoint(1)) end  -- those that go with it
        if far < 64 and not monster.Die and not monster.mCfg.pot then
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

--- How bad it is to stand there in so many seconds.
local function dangerAt(seen, x, z, seconds)
    local Bite, Room = 2.6, 6  -- m; of a boss's place nothing but the middle stays safe
    local sum = 0
    for _, monster in ipairs(seen.near) do
        local far = math.sqrt((monster.x - x) ^ 2 + (monster.z - z) ^ 2)
        if far < Bite then sum = sum + (Bite - far) * (monster.isBoss and 2 or 1) end
    end
    for _, sign in ipairs(seen.signs) do
        if isInTelegraph(sign, x, z) then sum = sum + 12 end
    end
    for _, shot in ipairs(seen.shots) do
        local far = math.sqrt((shot.x + shot.vx * seconds - x) ^ 2 + (shot.z + shot.vz * seconds - z) ^ 2)
        if far < 1.2 then sum = sum + 8 * (1.4 - far) end
    end
    if seen.middle then sum = sum + 4 * math.max(0, math.abs(x - seen.middle.x) - Room, math.abs(z - seen.middle.z) - Room) end
    return sum
end

local blocked = {}  -- the place where he got no further, for a while
local function chooseMovement(hero)
    local seen, at, speed = observe(hero)
    local best, least, worst = {0, 0}, nil, 0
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
        if i == Directions then worst = cost end
        if not least or cost < least then best, least = {dx, dz}, cost end
    end
    UI.Root.steered = best
    -- He wants to go and stays where he is: round the corner, then.
    local old = blocked.at or at
    if (best[1] ~= 0 or best[2] ~= 0) and (old.x - at.x) ^ 2 + (old.z - at.z) ^ 2 < 0.01 then
        local angle = math.random() * 2 * math.pi
        blocked = {time = game().mTime, x = math.sin(angle), z = math.cos(angle)}
    end
    blocked.at = at
    if worst > 25 and least < worst / 2 and hero.mDashSkill and hero.mDashSkill:CheckCanUse() then hero:UseDashSkill() end
    return seen
end

-- ------------------------------------------------------------------ what he chooses

local offered, window = {}, nil  -- the cards of the last choice, and the window that stops the battle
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
    local Heal = 10  -- a kind of passive skill
    if SkillInfo.isActive(row) then return #SkillInfo.equipped() < game().mSkillSlotsCount and 5 or 0 end
    local passive = PassiveSkillConfig.GetInstance:GetConfigItem(row.id)
    if passive.type == Heal then return units().HeroHpRadio < 0.4 and 6 or 0.5 end
    return 1 + row.detailCtr / 3 + math.random()
end

local windowHandlers = {
    Hint = PausingWindows.close,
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

--- Who bites or casts beside him while he loses health. Kept for the report.
local function attributeDamage(seen, harm, lost)
    local nearest, least
    for _, monster in ipairs(seen.near) do
        local far = (monster.x - seen.at.x) ^ 2 + (monster.z - seen.at.z) ^ 2
        if next(List.map(monster.unit.mSkillLst)) then far = far - 30 end
        if not least or far < least then nearest, least = monster.unit, far end
    end
    local name = nearest and Text.byId(nearest.mCfg.name) or "what lies about"
    harm[name] = (harm[name] or 0) + lost
    return name
end

local function setHeroStats(hero)
    local data = hero.mHeroData
    if Config.health then data.mMaxHp, data.mCurMaxHp, data.mHp = Config.health, Config.health, Config.health end
    if Config.attack then data.mBaseAttack, data.mAttack = Config.attack, Config.attack end
end

local function sortByDamage(harm)
    local names = List.map(harm, function(_, name) return name end)
    table.sort(names, function(a, b) return harm[a] > harm[b] end)
    return names
end

local function playRun()
    cheat(Stamina .. " 20")
    SceneMgr.GetInstance:SendMsg(ESceneEvent.EnterDungeon, {Config.realm})
    while not GameMgr.GetInstance or not units().Major or not game().mMap or game().mTime == 0 do coroutine.yield() end
    local hero, nextLook, harm, deaths, crowd, fights = units().Major, 0, {}, 0, 0, {}
    local lastContact, longestIdle = game().mTime, 0  -- when somebody was near last, and the longest time without
    setHeroStats(hero)
    local health, last, seen, bossFrom, wasDead = hero.mData.HP, "nobody", nil, nil, false
    while not game().mGameOver do
        if PausingWindows.isOpen() then
            for kind, answer in pairs(windowHandlers) do
                if PausingWindows.isShowing(kind) then answer() break end
            end
        elseif game().mTime >= nextLook and not hero.Die then
            nextLook = game().mTime + DecisionInterval
            seen = chooseMovement(hero)
            crowd = math.max(crowd, #List.map(units().mMonsterLst))
            if #seen.near > 0 then lastContact = game().mTime end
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
    local fallen, all = units():GetBossKillProgress():match "(%d+)/(%d+)"
    local arts = List.map(game():GetSkillBattleDataLst(), function(art)
        return ("%s:%d:%d"):format(art.mId, art.mDamage, art.mKill)
    end)
    local seconds = List.map(fights, function(time) return ("%.0f"):format(time) end)
    print(("run|%d|%s|%.1f|%d|%d|%d|%d|%s|%d|%s|%s|%s|%.0f"):format(Config.realm, fallen == all and "won" or "lost", game().mTime / 60,
        units().mKillCount, crowd, hero.mHeroData.mLv, game().mTotalLearnTimes, table.concat(seconds, " "), deaths, last,
        table.concat(sortByDamage(harm), ", ", 1, math.min(3, #sortByDamage(harm))), table.concat(arts, " "), longestIdle))
    -- The report is on its way; he goes back without looking at it.
    while not PausingWindows.isShowing "Result" do coroutine.yield() end
    game():EndGame()
end

-- ------------------------------------------------------------------ what each art is worth

--- Up to somebody, and then around him: so that arts of every reach meet whom they are for.
local function moveIntoRange(at, to)
    local Near = 2
    local x, z = to.x - at.x, to.z - at.z
    local far = math.max(0.1, math.sqrt(x * x + z * z))
    UI.Root.steered = far > Near and {x / far, z / far} or {z / far, -x / far}
end

--- Attacks that an art deals in a second: to a crowd, then to a boss alone. Nobody falls, and nothing hurts.
local function measureSkill(hero, art, isBoss)
    local Time, Attack, Endless, Crowd, Boss = 60, 1000, 1 << 40, 14, 343
    for _, monster in ipairs(List.map(units().mMonsterLst)) do units():RemoveEventMonster(monster) end
    for _, old in ipairs(SkillInfo.equipped()) do hero:RemoveSkill(old.id) end
    hero.mData.mBaseAttack, hero.mData.mAttack = Attack, Attack
    hero:AddSkill(art)
    local from, before = game().mTime, game():GetTotalDamage()
    local nextLook = from
    while game().mTime < from + Time do
        if PausingWindows.isOpen() then  -- he learns nothing else
            game():SetOutLearn()
            PausingWindows.close()
        elseif game().mTime >= nextLook then
            nextLook = game().mTime + DecisionInterval
            hero.Invincilbe = true
            local there = List.map(units().mMonsterLst)
            for _ = #there + 1, isBoss and 1 or Crowd do units():AddMonsters(isBoss and Boss or 302, 1) end
            for _, monster in ipairs(there) do
                if monster.mData then monster.mData.mMaxHp, monster.mData.mHp = Endless, Endless end
            end
            local nearest = hero:GetNearestEnemy(60)
            if nearest then moveIntoRange(hero.Pos, nearest.Pos) end
        end
        coroutine.yield()
    end
    return (game():GetTotalDamage() - before) / Attack / Time / (isBoss and 2 or 1)  -- the report counts bosses' wounds twice
end

local function measureSkills()
    SceneMgr.GetInstance:SendMsg(ESceneEvent.EnterDungeon, {Config.realm})
    while not GameMgr.GetInstance or not units().Major or game().mTime == 0 do coroutine.yield() end
    units():WaitBornMonsters(1000000)
    for id = Config.hero * 100 + 101, Config.hero * 100 + 112 do
        local crowd, boss = measureSkill(units().Major, id, false), measureSkill(units().Major, id, true)
        print(("run|%d|%.2f|%.2f|%.2f|%s"):format(id, crowd, boss, 0.8 * crowd / 3.2 + 0.2 * boss, SkillInfo.name(id)))
    end
end

-- ------------------------------------------------------------------ who fights whom

--- How often a monster uses each of its skills while somebody stands there, or walks around the middle so many metres from it.
local function countCasts(hero, id, radius)
    local Time, Endless, Ahead = 120, 1 << 40, 0.35
    local middle = {x = 39, y = 0, z = 39}  -- of the free place for bosses
    for _, old in ipairs(List.map(units().mMonsterLst)) do units():RemoveEventMonster(old) end
    local monster = units():AddMonster(id, middle)
    monster.mData.mMaxHp, monster.mData.mHp = Endless, Endless
    local all = List.map(monster.mSkillDataLst)
    local used, ready = {}, {}
    for i, skill in ipairs(all) do used[i], ready[i] = 0, skill.mCdTime end
    local from, nextLook = game().mTime, 0
    hero.Pos = {x = middle.x + math.max(4, radius), y = 0, z = middle.z}
    while game().mTime < from + Time do
        for i, skill in ipairs(all) do
            if skill.mCdTime ~= ready[i] then used[i], ready[i] = used[i] + 1, skill.mCdTime end
        end
        if game().mTime >= nextLook then
            nextLook = game().mTime + 0.1
            hero.Invincilbe = true
            for _, other in ipairs(List.map(units().mMonsterLst)) do  -- those that it calls
                if other ~= monster and not other.Die then units():RemoveEventMonster(other) end
            end
            local at = hero.Pos
            local angle = math.atan(at.z - middle.z, at.x - middle.x) + Ahead
            local x, z = middle.x + math.cos(angle) * radius - at.x, middle.z + math.sin(angle) * radius - at.z
            local far = math.sqrt(x * x + z * z)
            UI.Root.steered = radius > 0 and {x / far, z / far} or {0, 0}
        end
        coroutine.yield()
    end
    local sum = 0
    for _, count in ipairs(used) do sum = sum + count end
    return ("%d (%s)"):format(sum, table.concat(used, " "))
end

--- All bosses and elites, shared by the three who play.
local function measureCasts()
    SceneMgr.GetInstance:SendMsg(ESceneEvent.EnterDungeon, {Config.realm})
    while not GameMgr.GetInstance or not units().Major or game().mTime == 0 do coroutine.yield() end
    units():WaitBornMonsters(1000000)
    local hero = units().Major
    for _, art in ipairs(SkillInfo.equipped()) do hero:RemoveSkill(art.id) end
    local ids = {}
    for id = 100, 999 do
        local row = MonsterConfig.GetInstance:GetConfigItem(id)
        if row and (row.boss or row.elite) then ids[#ids + 1] = id end
    end
    for i = Config.hero, #ids, 3 do
        local name = Text.byId(MonsterConfig.GetInstance:GetConfigItem(ids[i]).name)
        print(("run|%d|%s|%s|%s|%s"):format(ids[i], name, countCasts(hero, ids[i], 0), countCasts(hero, ids[i], 6), countCasts(hero, ids[i], 11)))
    end
end

local main = coroutine.create(function()
    UiDriver.signIn(Config.name)
    GuideDataMgr.GetInstance:DeleteGuide(1)  -- he knows how to walk
    cheat("realm " .. Config.realm)
    if Config.hero > 1 then
        cheat(Invitation .. " 1")
        request(Server.request, "RoleUnlock", {Config.hero, 1})
        request(Server.request, "RoleSelect", {Config.hero})
    end
    if Config.runs == 0 then measureSkills() end
    if Config.runs < 0 then measureCasts() end
    for _ = 1, Config.runs do
        playRun()
        UiDriver.waitFor "OpenLobbyUI"
    end
    print "run|over"
end)
local timer
timer = Timer.every(0, function()
    local fine, why = coroutine.resume(main)
    if not fine then print("run|error|" .. tostring(why)) end
    if coroutine.status(main) == "dead" then Timer.stop(timer) end
end)

#include "platform/scripts/script.h"

#include <set>

#include "assets/pool_mgr.h"
#include "battle/battle_test.h"
#include "battle/camera_mgr.h"
#include "battle/run/preload.h"
#include "foundation/notify_mgr.h"
#include "platform/class_registry.h"
#include "platform/scene/collision.h"

/// Uses the main classes of the battle as scripts do.
TEST_F(BattleTest, ScriptsCanControlTheBattle) {
    battle.hero();
    battle.row<BuffConfig>({{"id", 1}, {"type", EBuffType::BuffAttackMult}, {"time", 5}, {"propertyvalue", 0.5}});
    battle.row<MonsterSkillConfig>({{"id", 1}, {"type", EMonsterSkillType::SkillNormal}, {"cd", 9}, {"time", 1},
                                    {"interval", 9}});
    battle.row<MonsterConfig>({{"id", 3}, {"modelId", 3}, {"hp", 1000}, {"speed", 2000}, {"skills", "[1]"}});
    battle.row<PositiveSkillConfig>({{"id", 7}, {"type", EHeroSkillType::FeiJianShu}, {"cd", 3}});
    battle.row<SkillConfig>({{"id", 7}});
    ScriptEngine script;
    const auto run = [&](const std::string& code) {
        return joinValues(script.run("local units = UnitMgr.GetInstance local hero = units.Major " + code, "test.lua"));
    };
    frames(1);
    EXPECT_EQ(run("hero:AddSkill(7) return hero.SkillDataLst.Count, hero:GetSkill(7).mCfg.id"), "1;7;");
    EXPECT_EQ(run("hero:AddBuff(1) return hero.BuffLst.Count, hero.mHeroData.Attack, hero:GetBuff(1).mCfg.id"), "1;150;1;");
    EXPECT_EQ(run("hero:ExitBuff(1) return hero.BuffLst.Count, hero.mData.Attack"), "0;100;");
    EXPECT_EQ(run("hero:HandleHited(300, 0, 0, 1) hero:AddHp(100) return hero.mData.HP"), "800;");
    EXPECT_EQ(run("hero.Pos = {x = 3, y = 0, z = 4} return hero.transform.position.z"), "4;");

    EXPECT_EQ(run("monster = units:AddMonster(3, {x = 9, y = 0, z = 0}) monster:CreateSkill(0) "
                  "return monster:CheckCanUseSkillByIndex(0, false), monster:HandleHited(100, 0, 1, 0)"), "False;100;");
    EXPECT_EQ(run("return monster:GetSkill(1).mCfg.id, monster:GetSkillByIndex(0).CdTime > GameConsts.sTime"), "1;True;");
    EXPECT_EQ(run("return monster:GetSkill(2)"), ";");
    EXPECT_EQ(run("local cast = monster.mSkillLst[0] return cast:Affect(0), cast:Affect(0), cast.mAffectTimes"), "True;False;1;");
    EXPECT_EQ(run("monster:UseRotation{x = 1, y = 0, z = 0} monster:AsyncMoveDirect{x = 0, y = 0, z = 1} "
                  // The model turns in its next update.
                  "return monster.Direct.z, monster.transform.forward.x > 0.9"), "1;True;");
    // A number is the id of a row, a text the name of a type.
    EXPECT_EQ(run("monster:AddBuff(1) return monster:checkHaveBuff(1), monster:checkHaveBuff('BuffAttackMult')"), "True;True;");
    EXPECT_EQ(run("monster:ExitBuff(EBuffType.BuffAttackMult) return monster:checkHaveBuff(1)"), "True;");
    EXPECT_EQ(run("monster:ExitBuff('BuffAttackMult') return monster:checkHaveBuff(1)"), "False;");
    EXPECT_EQ(run("hero:AddBuff(1) return hero:checkHaveBuffByType(EBuffType.BuffAttackMult)"), "True;");
    EXPECT_EQ(run("hero:ExitBuffByType(EBuffType.BuffAttackMult) return hero:checkHaveBuff(1)"), "False;");
    battle.row<EffectConfig>({{"id", 5}, {"modelId", 10}});
    EXPECT_EQ(run("hero:AddBuffEffect(5) hero:AddBuffEffect(5) local shown = hero.mBuffEffectDict[5] hero:RemoveBuffEffect(5) "
                  "return shown.mId, shown.mReferCount, shown.mEffect ~= nil, hero.mBuffEffectDict.Count"), "5;2;True;1;");
    EXPECT_EQ(run("return monster.mRender.mLv, monster.mRender.mSpeed"), "1;2;");
    EXPECT_EQ(run("return EBossState.Die, units.mBossState == EBossState.Born1, units.mInBossState"), "2;True;False;");
    EXPECT_EQ(run("local pos = {x = 9, y = 0, z = 0} local near = units:GetNearMonsters(pos, 1) "
                  "units:GetNearMonsters(pos, 2, near) return near.Count, near[0].mUid == monster.mUid"), "1;True;");
    EXPECT_EQ(run("local buff = BuffData() buff:initData(1, 3) return buff.mType, buff:update(2), buff:update(2)"),
              "6;True;False;");
    EXPECT_EQ(run("local slot = monster:GetSkill(1) monster:Release() "
                  "return units.mMonsterLst.Count, pcall(function() return slot.mCfg end)").substr(0, 8), "0;False;");
    // An error instead of a crash.
    EXPECT_EQ(run("return monster.Die, pcall(function() monster:AddHp(1) end)").substr(0, 11), "True;False;");
}

/// Scripts may replace objects that the battle uses in every frame but cannot remove them.
TEST_F(BattleTest, ScriptsCannotRemoveRequiredObjects) {
    LogicHero& hero = battle.hero();
    battle.row<BuffConfig>({{"id", 1}, {"type", EBuffType::BuffAttackMult}, {"time", 5}, {"propertyvalue", 0.5}});
    hero.AddBuff(1);
    battle.monster(1, {5, 0, 0});
    ScriptEngine script;
    script.run("units, game, player = UnitMgr.GetInstance, GameMgr.GetInstance, PlayerDataMgr.GetInstance "
               "hero, monster = units.Major, units.mMonsterLst[0]", "test.lua");
    for (const char* code : {"hero.BuffLst[0].mCfg = nil", "hero.mCfg = nil", "monster.mCfg = nil",
                             "monster.mMonsterData.mCfg = nil", "units.mMonsterLst[0] = nil", "units.mMonsterLst:Add(nil)",
                             "hero.Render.mAnimator.motions = {}", "game.mSkillBattleDataDict[1] = nil",
                             "units:AddMapEventAction(print)", "player.mCurHero = nil",
                             "player.mCurHero = HeroData() game:InitBattleData(nil)"})
        EXPECT_THROW(script.run(code, "test.lua"), ScriptError) << code;
    script.run("kept = hero.BuffLst", "test.lua");
    hero.ClearBuffs();
    frames(1);
    EXPECT_EQ(toText(script.run("return kept.Count, kept[0] == nil", "test.lua")[1]), "True");
    script.run("monster.mCfg = MonsterConfig.GetInstance:GetConfigItem(2)", "test.lua");
    frames(3);
    EXPECT_TRUE(UnitMgr::GetInstance().mMonsterLst[0]->IsBoss());
    script.run("hero.gameObject:Destroy() monster.gameObject:Destroy()", "test.lua");
    frames(3);
    EXPECT_EQ(UnitMgr::GetInstance().mMonsterLst.size() + UnitMgr::GetInstance().mTeamLst.size(), 0);
}

/// Sets every field to nil that scripts can reach. The battle goes on or logs what is missing.
TEST_F(BattleTest, ScriptsCannotStopItWithNil) {
    battle.row<BuffConfig>({{"id", 1}, {"type", EBuffType::BuffAttackMult}, {"time", 99}, {"propertyvalue", 0.5}});
    battle.row<MapEventConfig>({{"id", 1}, {"type", EMapEventType::TimeKillEvent}, {"time", 99}, {"targets", "[9]"}});
    battle.row<BulletConfig>({{"id", 1}, {"type", EBulletType::Round}, {"radius", 9}, {"damagemult", 0.1}});
    battle.row<PositiveSkillConfig>({{"id", 7}, {"type", EHeroSkillType::ZiWeiJianJue}, {"cd", 0.1},
                                     {"bullets", "[1]"}});
    battle.row<SkillConfig>({{"id", 7}});
    LogicHero& hero = battle.hero();
    hero.AddSkill(7);
    UnitMgr::GetInstance().AddMapEvent(1);
    hero.AddBuff(1);
    battle.monster(1, {5, 0, 0}).AddBuff(1);
    ScriptEngine script;
    std::string fields = "fields = {";
    for (const Class* type : allClasses()) {
        fields += "['" + type->name + "'] = {";
        for (const Class* at = type; at; at = at->base)
            for (const Member& member : at->members)
                if (member.kind == Member::Field || member.kind == Member::Getter)
                    fields += "'" + std::string(member.name) + "', ";
        fields += "}, ";
    }
    script.run(fields + R"(}
        found = {}
        local function reach(thing)
            if type(thing) ~= 'userdata' or found[thing] then return end
            local own = fields[tostring(thing):match '^[%w%.]+']
            if own then found[thing], found[#found + 1] = true, thing end
            for _, name in ipairs(own or {}) do
                local has, value = pcall(function() return thing[name] end)
                if has then reach(value) end
            end
            pcall(function() for _, item in pairs(thing) do reach(item) end end)
        end
        for _, manager in ipairs{UnitMgr, GameMgr, Game.Map.MapMgr} do reach(manager.GetInstance) end)", "reach.lua");
    const int count = std::stoi(toText(script.run("return #found", "count.lua")[0]));
    EXPECT_GT(count, 30);
    for (int i = 1; i <= count; ++i) {
        script.run(R"(local thing = found[...]
            local own = fields[tostring(thing):match '^[%w%.]+']
            for _, name in ipairs(own) do pcall(function() thing[name] = nil end) end)", "take.lua", {i});
        frames(2, 0.1f);
    }
}

/// Scripts may destroy objects that components remember. The sanitizers end the test if one of them is used afterwards.
TEST_F(BattleTest, ScriptsCanDestroyWhatComponentsRemember) {
    battle.row<BuffConfig>({{"id", 1}, {"type", EBuffType::BuffDizzy}, {"time", 99}});
    battle.model(20, R"({"name": "effect", "components": [{"class": "EffectItem", "fields": {"loop": true}}],
        "children": [{"name": "flash", "components": [{"class": "Effect"}]}]})");
    battle.model(21, R"({"name": "model", "components": [{"class": "LogicRvoMonster", "fields": {"mRender": ""}},
        {"class": "MonsterRender", "fields": {"mAnimator": ""}},
        {"class": "Animator", "fields": {"motions": "motions/monster.json"}}],
        "children": [{"name": "figure", "components": [{"class": "BoxFigure"}]}, {"name": "stars"}]})");
    battle.row<MonsterConfig>({{"id", 9}, {"modelId", 21}, {"hp", 1000}, {"dizzy", 1}, {"ai", 52}});
    battle.hero();
    ScriptEngine script;
    script.run(R"(
        units = UnitMgr.GetInstance
        function destroy(parent, name) parent.transform:Find(name).gameObject:Destroy() end)", "test.lua");
    const std::pair<const char*, const char*> cases[] = {  // what a script does, and what it does two frames later
        {"effect = PoolMgr.GetInstance:LoadPrefab(20):GetComponent 'EffectItem' destroy(effect, 'flash')", "effect:SetTime(1)"},
        {"monster = units:AddMonster(9, {x = 5}) monster.mRender.mAnimator:Play 'walk' destroy(monster, 'figure')", ""},
        {"monster = units:AddMonster(9, {x = 5}) destroy(monster, 'stars')", "monster:AddBuff(1)"},
        {"monster = units:AddMonster(9, {x = 5}) tree = monster.mBTree assert(tree) monster.gameObject:Destroy()",
         "assert(tree.mUId == 0)"},
        {"sounds, sound = SceneObject():AddComponent 'AudioManager', SceneObject():AddComponent 'Audio.AudioController' "
         "sounds:AddController(sound) sound.gameObject:Destroy()", "sounds:ChangeBgmVolume(0)"},
    };
    for (const auto& [first, second] : cases)
        for (const char* code : {first, second}) {
            EXPECT_NO_THROW(script.run(code, "test.lua")) << code;
            frames(2);
        }
}

/// Scripts on the same object can add a monster to the list again while it is destroyed, and keep copies of the list.
TEST_F(BattleTest, DestroyedMonstersAreInNoList) {
    struct ListKeeper : Component {
        LogicMonster* monster = nullptr;
        void onDestroy() override { UnitMgr::GetInstance().mMonsterLst.push_back(monster); }
    };
    LogicMonster& monster = battle.monster(1, {3, 0, 0});
    monster.object().add<ListKeeper>().monster = &monster;
    ScriptEngine script;
    const Args copy = script.run("return UnitMgr.GetInstance.mMonsterLst", "test.lua");
    monster.object().destroy();
    frames(1);
    EXPECT_THAT(UnitMgr::GetInstance().mMonsterLst, testing::IsEmpty());
    EXPECT_EQ(joinValues(script.run("return (...).Count, (...)[0]", "test.lua", copy)), "1;;");
}

/// Scripts can preload models while the battle preloads its own. Both are called back.
TEST_F(BattleTest, ScriptsCanPreloadModels) {
    ScriptEngine script;
    GamePreLoadMgr::GetInstance().AddPreLoadUnitModel(1);
    bool begins = false;
    GamePreLoadMgr::GetInstance().BeginPreLoad([&] { begins = true; });
    script.run("local preload = GamePreLoadMgr.GetInstance preload:AddPreLoadUnitModel(2) "
               "preload:BeginPreLoad(function() ready = true end)", "test.lua");
    frames(5);
    EXPECT_TRUE(begins);
    EXPECT_EQ(toText(script.run("return ready", "test.lua")[0]), "True");
}

/// The raised camera keeps its height while it follows the hero. A new battle starts at the normal height.
TEST_F(BattleTest, ScriptsCanRaiseTheCamera) {
    auto& camera = SceneObject::create("camera").add<CameraController>();
    camera.SetCameraPos({});
    ScriptEngine script;
    const auto height = [&](const std::string& call) {
        script.run("local camera = ... " + call, "test.lua", {&camera});
        frames(5, 0.1f);
        return length(camera.transform().localPosition() - Vec3{0, 25, -23.5f});
    };
    EXPECT_NEAR(height("camera:UpCameraHeight()"), 4, 0.01f);
    EXPECT_NEAR(height("camera:BeginMove{x = 0, y = 0, z = 0}"), 4, 0.01f);
    EXPECT_NEAR(height("camera:DownCameraHeight()"), 0, 0.01f);
}

/// Scripts can fire any bullet row and change the hero's skills.
TEST_F(BattleTest, ScriptsCanFireBulletsAndCastSkills) {
    LogicHero& hero = battle.hero();
    const LogicMonster& monster = battle.monster(1, {3, 0, 0});
    battle.row<BulletConfig>({{"id", 1}, {"type", EBulletType::Round}, {"radius", 1}, {"damagemult", 0.5}});
    battle.row<BulletConfig>({{"id", 2}, {"type", EBulletType::MoveLine}, {"modelId", 11}, {"speed", 1},
                              {"time", 9}, {"damagemult", 1}});
    battle.row<PositiveSkillConfig>({{"id", 7}, {"type", EHeroSkillType::FeiJianShu}, {"cd", 9}, {"times", 1},
                                     {"interval", 0.1}, {"bullets", "[2]"}});
    battle.row<PassiveSkillConfig>({{"id", 8}, {"type", EPassiveSkillType::PassiveCommon}, {"attrtype", "[3]"},
                                    {"attrvalue", "[2]"}});
    battle.row<SkillConfig>({{"id", 7}});
    hero.AddSkill(7);
    ScriptEngine script;
    const auto run = [&](const std::string& code) {
        return toText(script.run("local bullets, hero = BulletMgr.GetInstance, UnitMgr.GetInstance.Major "
                                 "local skill, row = hero:GetSkill(7), BulletConfig.GetInstance:GetConfigItem(1) " + code,
                                 "test.lua")[0]);
    };
    run("bullets:AddBullet(1, EAttackType.Ice, row, 100, 0, 1, {x = 3, y = 0, z = 0}) return 0");
    frames(1);
    EXPECT_EQ(damageTaken(monster), 50);
    run("local ball = bullets:AddBullet(1, EAttackType.Ice, 2, 100, 0, 1, hero.Pos, {x = 0, y = 0, z = 1}, 0) "
        "ball.mPierceCount = 5 kept = ball return 0");
    frames(1);
    EXPECT_EQ(run("return kept.mCfg.id + kept:GetAttackValue() + bullets.mBulletLst.Count"), "103");
    EXPECT_EQ(run("kept:Release() return bullets.mBulletLst.Count"), "0");
    EXPECT_THROW(run("kept:SetScale(2) return 0"), ScriptError);

    EXPECT_EQ(run("skill:applySkillAttr(3, 2) skill.mCount = skill.mCount + 1 return skill.mCount"), "4");
    EXPECT_EQ(run("skill.mCdTime = 9 skill:ShortSkillCd(EAttackType.Ice, 0) return skill.CdTime"), "9");
    EXPECT_EQ(run("skill:ShortSkillCd(EAttackType.Sword, 0.5) return skill.CdTime"), "4.5");
    EXPECT_EQ(run("local cast = skill:CreateSkill() cast.mAttack = 5 return cast.mUnit == hero and hero.mSkillLst.Count"), "1");
    for (const char* code : {"Skill_Dash_Data():ApplySkillCd()", "BuffMove():SetTime(1)",
                             "bullets:AddBullet(1, 1, row, 100, 0, 1)", "skill:ApplyPassive(nil)"})
        EXPECT_THROW(run(std::string(code) + " return 0"), ScriptError) << code;
}

/// Returns code that reads all fields of a class and writes back those that are writable.
static std::string usesFields(const std::string& name) {
    std::string code = "local thing = ... ";
    EXPECT_TRUE(findClass(name)) << name;
    for (const Class* type = findClass(name); type; type = type->base)
        for (const Member& member : type->members) {
            const std::string field = std::string("thing.") + member.name;
            if (member.kind == Member::Field) code += field + " = " + field + " ";
            if (member.kind == Member::Getter) code += "seen = " + field + " ";
        }
    return code;
}

/// Reads and writes every field of all casts and skill slots.
TEST_F(BattleTest, ScriptsCanAccessEverySkillField) {
    LogicHero& hero = battle.hero();
    hero.mSkillCdTime = 1000;
    battle.row<BulletConfig>({{"id", 1}, {"type", EBulletType::Round}, {"radius", 1}});
    ScriptEngine script;
    const auto look = [&](const Object& object, const std::string& place) {
        const Class* const type = dynamicClassOf(object);
        ASSERT_TRUE(type && type->type == typeid(object)) << className(object) << " has no name of its own";
        script.run("(function(...) " + usesFields(type->name) + " end)(UnitMgr.GetInstance." + place + ")", "look.lua");
    };
    const auto lookAtCast = [&](const Cast& cast, const std::string& unit) {
        look(cast, unit + ".mSkillLst[0]");
        const std::string code = "local cast = UnitMgr.GetInstance." + unit + ".mSkillLst[0] cast.mTime = 5 cast:playAudio(1) ";
        EXPECT_EQ(toText(script.run(code + "return cast.mTime", "time.lua")[0]), "5") << className(cast);
    };
    for (const auto& [number, kind] : TypeRegistry<PositiveSkillData>::all()) {
        const std::string id = std::to_string(number + 1000);
        battle.row<PositiveSkillConfig>({{"id", id}, {"type", number}, {"times", 1}, {"time", 1},
                                         {"bullets", "[1,1,1,1]"}});
        battle.row<SkillConfig>({{"id", id}});
        hero.AddSkill(number + 1000);
        const bool isDash = number == static_cast<int32_t>(EHeroSkillType::Dash);
        PositiveSkillData& slot = isDash ? *hero.mDashSkill : *hero.GetSkill(number + 1000);
        look(slot, isDash ? "Major.mDashSkill" : "Major:GetSkill(" + id + ")");
        lookAtCast(hero.mSkillLst.add(slot.CreateSkill()), "Major");
        hero.mSkillLst.clear();
    }
    for (const auto& [number, kind] : TypeRegistry<MonsterSkillBase>::all()) {
        const std::string id = std::to_string(number + 1000);
        battle.row<MonsterSkillConfig>({{"id", id}, {"type", number}, {"times", 1}, {"time", 1},
                                        {"bullet", "[1,1,1,1]"}});
        battle.row<MonsterConfig>({{"id", id}, {"modelId", 3}, {"hp", 1000}, {"skills", "[" + id + "]"}});
        LogicMonster& monster = battle.monster(number + 1000, {6, 0, 0});
        look(monster.mSkillDataLst[0], "mMonsterLst[0]:GetSkillByIndex(0)");
        script.run("UnitMgr.GetInstance.mMonsterLst[0]:GetSkillByIndex(0):CreateSkill():playOverAction()", "cast.lua");
        lookAtCast(monster.mSkillLst[0], "mMonsterLst[0]");
        UnitMgr::GetInstance().RemoveEventMonster(monster);
    }
}

/// Fires every type of bullet with every combination of arguments.
TEST_F(BattleTest, ScriptsCanFireEveryBullet) {
    battle.hero();
    battle.monster(1, {1, 0, 0});
    battle.row<BulletConfig>({{"id", 9999}, {"type", EBulletType::Round}});
    ScriptEngine script;
    for (const auto& [type, kind] : TypeRegistry<IBulletBase>::all()) {
        SCOPED_TRACE(kind.name);
        battle.row<BulletConfig>({{"id", type + 1}, {"type", type}, {"modelId", 11},
                                  {"effectId", 0}, {"time", 0.3}, {"interval", 0.1}, {"speed", 5}, {"radius", 1},
                                  {"damagemult", 0.1}, {"triggerbullet", 9999}});
        script.run(R"(local bullets, row = BulletMgr.GetInstance, BulletConfig.GetInstance:GetConfigItem(...)
            local here, there, hero = {x = 0, y = 0, z = 0}, {x = 1, y = 0, z = 0}, UnitMgr.GetInstance.Major
            for camp = 1, 2 do
                local function try(bullet)
                    bullet:SetScale(2) bullet:SetAnimSpeed(2) bullet:SetLeiLanAddedTime(0.1) bullet:SetBulletTrigger(true)
                    bullet:ShowRender(hero) bullet:BindTarget(hero) bullet:ApplyBullet(hero, here)
                end
                for _, arguments in ipairs{{here}, {hero}, {here, there}, {here, there, true}, {here, there, hero},
                                           {here, there, there}, {here, there, there, hero}, {here, there, 1.5},
                                           {here, there, 1.5, 2}, {here, there, 1, 2, 3}, {here, there, 1, 2, 3, 4}} do
                    try(bullets:AddBullet(camp, 1, row, 10, 0, 1, table.unpack(arguments)))
                    if type(arguments[3]) == "number" then
                        try(bullets:AddBullet(camp, 1, row.id, 10, 0, 1, table.unpack(arguments)))
                    end
                    local bullet = bullets:createBullet(row.type)
                    bullet:initData(camp, 1, row, 10, 0, 1, table.unpack(arguments))
                    try(bullet)
                end
            end)", "fire.lua", {type + 1});
        script.run(usesFields(kind.name), "fields.lua", {&BulletMgr::GetInstance().bullets()[0]});
        const auto isFollowing = [](const IBulletBase& bullet) { return bullet.mCfg->id == 9999; };
        bool isFollowed = false;
        for (int i = 0; i < 8; ++i) {
            frames(1, 0.1f);
            isFollowed |= BulletMgr::GetInstance().bullets().find(isFollowing) != nullptr;
        }
        EXPECT_TRUE(!isFollowed || !kind.rules.bulletRules.empty());
        BulletMgr::GetInstance().Release();
    }
}
TEST_F(BattleTest, ScriptsCanAddEveryBuff) {
    LogicHero& hero = battle.hero();
    ScriptEngine script;
    for (const auto& [type, kind] : TypeRegistry<BuffBase>::all()) {
        SCOPED_TRACE(kind.name);
        battle.row<BuffConfig>({{"id", type}, {"type", type}, {"time", 9}, {"interval", 0.1},
                                {"propertyvalue", 0.1}});
        const PooledRef<BuffBase> buff = hero.AddBuff(type);
        script.run(usesFields(kind.name) + "thing:applyBuff()", "fields.lua", {buff.get()});
        frames(2, 0.1f);
        // Reverts its changes even if its row was replaced by one of another type.
        if (buff) script.run("local buff = ... buff.mCfg = BuffCfgItem{type = 4} buff:Release()", "ends.lua", {buff.get()});
    }
    EXPECT_TRUE(hero.mBuffLst.empty());
    EXPECT_EQ(hero.mData->Attack(), 100);
    EXPECT_TRUE(hero.CanLogic() && hero.CanMove() && hero.mCanRecoverQi);
}

/// Calls the methods that skills use to configure a bullet after firing it.
TEST_F(BattleTest, ScriptsCanConfigureFiredBullets) {
    battle.hero();
    battle.row<BuffConfig>({{"id", 1}, {"type", EBuffType::Buff_MaBi}, {"time", 9}});
    struct {
        const char *type, *arguments, *seen, *value;
    } const cases[] = {
        {"28", "SetPoints{{x = 5, y = 0, z = 0}}", "mDirect.x + it.mPoints.Count", "2"},
        {"16", "initTarget{x = 5, y = 0, z = 0}", "mTargetPos.x", "5"},
        {"14", "SetTwoPoint({x = 1, y = 0, z = 0}, {x = 5, y = 0, z = 0})", "mPoint2.x", "5"},
        {"40", "SetExtraData(7)", "mIceRatio", "7"},
        {"55", "SetExtraData(7)", "mBoomAddAttack", "7"},
        {"57", "SetExtraData(true, 8, true, 3)", "mIceCount + it.mDelayBullet", "11"},
        {"41", "SetExtraData(true, 3, false, 8)", "mIceCount + it.mBuffBulletId", "3"},
        {"42", "SetExtraData(2, true, 3, true, 8)", "mMoveLv + it.mIceCount + it.mBuffBulletId", "13"},
        {"59", "SetExtraData(2)", "mRadiusMult", "2"},
        {"35", "AddRender(other.mRender)", "mRender == other.mRender", "True"},
        {"4", "SetRadius(3)", "mRadius", "3"},
        {"4", "SetAnimSpeed(3)", "mRender.mAnimator.speed", "3"},
        {"36", "triggerBullet()", "mTargetPos.x + BulletMgr.GetInstance.mBulletLst.Count", "3"},
        {"38", "SetHideByTime(true)", "mHideByTime", "True"},
        {"58", "SetEffect(nil)", "mEffect", ""},
        {"510", "SetTrigger('state')", "mRender", ""},
        {"5", "initPrivateData(3)", "mRadius", "3"},
        {"23", "SetRadiusMult(3)", "mScale + it.mRadius", "9"},
        {"26", "SetExtraData(1, 3)", "mRadius", "6"},
        {"47", "SetScale(3)", "mMinRadius", "1"},
        {"54", "SetScale(3)", "mBuffId", "7"},
        {"11", "SetAnimSpeed(3)", "mChangedTime", "1"},
        {"51", "SetBuff(3)", "mBuffId", "3"},
        {"300", "SetAttack(50)", "mAttack", "25"},
        {"509", "BindTarget(hero)", "mUnit == hero", "True"},
        {"3", "playAudio(0, hero.Pos)", "mType", "3"},
    };
    battle.model(20, R"({"name": "ring", "components": [{"class": "BulletChildrenRender", "fields": {"mAnimator": ""}},
        {"class": "Animator", "fields": {"motions": "motions/monster.json"}}]})");
    ScriptEngine script;
    for (int32_t id = 0; const auto& [type, arguments, seen, value] : cases) {
        battle.row<BulletConfig>({{"id", ++id}, {"type", type}, {"modelId", 20}, {"damagemult", 0.5},
                                  {"triggerbullet", 1}, {"time", 1}, {"speed", 1}, {"radius", 2}, {"radius2", 1},
                                  {"ownerbuff", 7}});
        const std::string code = R"(
            local row, hero = BulletConfig.GetInstance:GetConfigItem(...), UnitMgr.GetInstance.Major
            local here, direction = {x = 0, y = 0, z = 0}, {x = 1, y = 0, z = 0}
            local function fire() return BulletMgr.GetInstance:AddBullet(1, 3, row, 100, 0, 1, here, direction) end
            local other, it = fire(), fire() it:)" + std::string(arguments) + " return it." + seen;
        EXPECT_EQ(toText(script.run(code, "test.lua", {id})[0]), value) << type << ' ' << arguments;
        BulletMgr::GetInstance().Release();
    }
    const std::string setBuff = "local buff = UnitMgr.GetInstance.Major:AddBuff(1) buff:SetOverBuff(7) return buff.mOverBuffId";
    EXPECT_EQ(toText(script.run(setBuff, "test.lua")[0]), "7");
    frames(1);
    raiseEvent(GameEvent::GMShowAttackRange, {true});
    EXPECT_EQ(toText(script.run("return BulletMgr.GetInstance.mShowAttackRange", "test.lua")[0]), "True");
}

/// Reads and writes every field of all passive skills, under the names of their classes.
TEST_F(BattleTest, ScriptsCanAccessEveryPassiveSkill) {
    ScriptEngine script;
    std::set<std::string> names;
    for (int32_t id = 100; const auto& [name, type] : enumTypeOf<EPassiveSkillType>().members) {
        const LogicHero& hero = battle.hero();
        learnPassive(std::to_string(++id), std::to_string(type), "[1,1,1,1]");
        for (const auto& action : hero.mActions.all()) {
            const Class* const bound = dynamicClassOf(*action);
            ASSERT_TRUE(bound && bound->name != "PassiveAction") << name;
            script.run(usesFields(bound->name), "fields.lua", {action.get()});
            names.insert(bound->name);
        }
    }
    EXPECT_EQ(names.size(), 59);
}

/// Each case learns a passive skill. Scripts can see and change its state, and call its functions.
TEST_F(BattleTest, ScriptsCanUsePassiveSkills) {
    struct {
        const char *type, *values, *action, *code, *expected;
    } const cases[] = {
        {"17", "[3,0.25]", "units:GetMonsterKillAction(17)",
         "for _ = 1, 2 do it:HandleAction(1, hero.Pos, pot) end return it.mCount, it.mPerCount, it.mRatio", "2;3;0.25;"},
        {"10009", "[9,0]", "units:GetMonsterKillAction(10009)",
         "it.mPerCount = 7 it:HandleAction(1, hero.Pos, pot) return it.mPerCount", "8;"},
        {"206", "[0.25,0]", "hero:GetHurtAction(206)",
         "return it:HandleAction(100), it:HandleAction(900), it.mOnce, it.mRatio", "100;0;False;4;"},
        {"18", "[0.25,0.5]", "hero.mHeroData:GetAttrChangeAction(18)", "it:HandleAction(500) return it.mOldChange", "1;"},
        {"205", "[0,5]", "hero:RePlaceSkillAction(205)", "it:onUpdate(2) return it.mTime, it.mMaxTime", "3;5;"},
        {"104", "[9,0]", "hero.mAddSkillActionLst[0]",
         "it:HandleAction(SkillConfig.GetInstance:GetConfigItem(50)) return it.mTimes", "1;"},
        {"114", "[1,9,0]", "units.mMonsterHurtActionLst[0]",
         "it.mMaxTimes = 5 pot:HandleHited(1, 0, 1, 1) return it.mTimes, it.mMaxTimes", "1;5;"},
        {"106", "[1]", "units.mEventActionLst[0]", "it:HandleEventBegin() return hero.BuffLst.Count", "1;"},
        {"47", "[0.5]", "hero:GetOnceChangeAction(47)", "return it.mOldChange, it.mType", "0.5;47;"},
    };
    battle.row<MonsterConfig>({{"id", 3}, {"modelId", 2}, {"hp", 1000}, {"pot", 1}, {"elite", 1}});
    battle.row<SkillConfig>({{"id", 50}, {"passive", 1}, {"skillpool", 1}});
    battle.row<BuffConfig>({{"id", 1}, {"type", EBuffType::BuffAttackMult}, {"time", 9}});
    ScriptEngine script;
    for (int32_t id = 100; const auto& [type, values, action, code, expected] : cases) {
        battle.hero();
        learnPassive(std::to_string(++id), type, values);
        const std::string all = "local units = UnitMgr.GetInstance local hero = units.Major "
            "local pot = units:AddMonster(3, {x = 5, y = 0, z = 0}) local it = " + std::string(action) + " " + code;
        EXPECT_EQ(joinValues(script.run(all, "test.lua")), expected) << type;
    }
}

/// Scripts can fire rows that they created or copied. A bullet with a target hits the target.
TEST_F(BattleTest, ScriptsCanFireTheirOwnBulletRows) {
    battle.hero();
    const std::array monsters{&battle.monster(2, {5, 0, 0}), &battle.monster(2, {0, 0, 0.5f})};
    battle.row<BulletConfig>({{"id", 1}, {"type", EBulletType::Round}, {"radius", 1}, {"damagemult", 0.1}});
    frames(1);
    struct {
        const char* row;
        const char* at;
        std::array<int64_t, 2> lost;
    } const cases[] = {
        {"BulletConfig.GetInstance:GetConfigItem(1)", "{x = 5, y = 0, z = 0}", {10, 0}},
        {"BulletCfgItem{id = 1, type = 12, radius = 9, damagemult = 0.5}", "{x = 5, y = 0, z = 0}", {50, 50}},  // id in use
        {"BulletCfgItem{type = 12, radius = 1, damagemult = 0.5}", "{x = 5, y = 0, z = 0}", {50, 0}},
        {"BulletCfgItem{type = 21, radius = 1, damagemult = 1}", "monster", {100, 0}},
        {"nil", "monster", {0, 0}},
    };
    ScriptEngine script;
    for (const auto& [row, at, damage] : cases) {
        const std::string arguments = std::string(row) + ", 100, 0, 1, " + at;
        script.run("local monster = ... BulletMgr.GetInstance:AddBullet(1, 2, " + arguments + ")", "test.lua", {monsters[0]});
        frames(1);
        for (size_t i = 0; i < monsters.size(); ++i) {
            EXPECT_EQ(damageTaken(*monsters[i]), damage[i]) << row << ' ' << i;
            monsters[i]->mData->SetHP(1000);
        }
    }
}

TEST_F(BattleTest, ScriptsCanUseBehaviourTreeVariables) {
    battle.hero();
    battle.row<MonsterConfig>({{"id", 3}, {"modelId", 2}, {"hp", 1000}, {"radius", 0.4}, {"ai", 15}});
    battle.monster(3, {1, 0, 0});
    ScriptEngine script;
    const auto answer = script.run(R"(local monster = UnitMgr.GetInstance.mMonsterLst[0]
        local tree = monster.mBTree
        tree:AddVariable("mine", 5)
        tree:GetVariable("mine").Value = 7
        monster:SetBTVariableValue("hited", true)
        return tree:GetVariableValue("mine"), tree:GetVariableValue("hited"), tree:GetVariable("none"))", "tree.lua");
    EXPECT_EQ(joinValues(answer), "7;True;;");
}

TEST_F(BattleTest, ScriptsReceiveMapEvents) {
    battle.row<MapEventConfig>({{"id", 1}, {"type", EMapEventType::TimeKillEvent}, {"time", 9}, {"targets", "[0]"}});
    ScriptEngine script;
    script.run(R"(heard = ""
        UnitMgr.GetInstance:AddMapEventAction{
            HandleEventBegin = function() heard = heard .. "begun " end,
            HandleEventSuccess = function(self, event) heard = heard .. "won " .. event.mCfg.id end,
        })", "test.lua");
    battle.hero();
    UnitMgr::GetInstance().mEventDataLst.push_back(std::make_shared<MapEventData>(1, 0, -1));
    frames(3);
    EXPECT_EQ(toText(script.run("return heard", "test.lua")[0]), "begun won 1");
}

/// Models with CharacterMove stop at walls while their collider is enabled.
TEST_F(BattleTest, ScriptMovedModelsCollideWithWalls) {
    battle.model(20, R"({"name": "figure", "components": [
        {"class": "CapsuleCollider"}, {"class": "CharacterMove", "fields": {"mController": ""}}]})");
    SceneObject& wall = SceneObject::create("wall");
    wall.layer = "Rock";
    wall.transform().setPosition({3, 0, 0});
    wall.add<BoxCollider>().size = {1, 4, 40};
    Component* const figure = PoolMgr::GetInstance().LoadPrefab(20)->components().back();
    ScriptEngine script;
    const auto xAfterMove = [&](const std::string& prepare) {
        const std::string code =
            "local figure = ... figure:SetPos{x = 1, y = 0, z = 0} " + prepare + " return figure:Move(1.5, 0).x";
        return script.run(code, "test.lua", {figure})[0].as<double>();
    };
    EXPECT_NEAR(xAfterMove(""), 1, 0.01f);
    EXPECT_NEAR(xAfterMove("figure:SetControllerEnable(false)"), 2.5, 0.01f);
}

/// The layers that stop the models of pets and partners.
TEST_F(BattleTest, PetsStopAtTheirLayers) {
    battle.model(20, R"({"name": "pet", "components": [{"class": "MonsterCharacter"}]})");
    battle.model(21, R"({"name": "partner", "components": [{"class": "PartnerCharacter"}]})");
    ScriptEngine script;
    const auto stoppedBy = [&](int32_t model, const std::string& mask) {
        Component* const character = PoolMgr::GetInstance().LoadPrefab(model)->components().back();
        std::string layers;
        for (const char* layer : {"Hero", "Obstruct", "Rock", "Water", "FlyMonster", "Monster", "Boss", "FlyBoss", "Plant",
                                  "Build", "Partner"}) {
            SceneObject& wall = SceneObject::create("wall");
            wall.layer = layer;
            wall.transform().setPosition({0.9f, 0, 0});
            wall.add<BoxCollider>().size = {1, 4, 4};
            frames(1);
            const std::string code =
                "local character = ... return character:CheckForwardCast(character." + mask + ", {x = 1, y = 0, z = 0})";
            if (script.run(code, "test.lua", {character})[0].as<bool>()) layers += layer + std::string(" ");
            wall.destroy();
        }
        return layers;
    };
    EXPECT_EQ(stoppedBy(20, "maskValue"), "Obstruct Rock Monster Boss Plant Build ");
    EXPECT_EQ(stoppedBy(20, "monsterMask"), "Hero Monster Boss ");
    EXPECT_EQ(stoppedBy(21, "maskValue"), "Hero Monster Build Partner ");
}

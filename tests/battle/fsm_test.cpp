#include "battle/models/fsm.h"

#include "assets/pool_mgr.h"
#include "battle/battle_test.h"
#include "battle/models/unit_render.h"
#include "platform/files/storage.h"
#include "platform/scene/animator.h"
#include "platform/scene/template.h"
#include "platform/scene/renderables.h"
#include "platform/scripts/script.h"

/// A unit that records the events of its animation states.
struct Listener : LogicUnit {
    std::string events;
    void HandleFsmAction(EFsmAction action, int32_t first, int32_t second) override {
        constexpr const char* Names[]{"", "SetCanMove", "Attack", "AffectSkill", "BeginAffectSkill", "BeginAttack", "Dash",
            "EnterSpecialState", "ExitSpecialState", "SetFastMultSpeed", "BeginSpecialAttack", "SpecialAttack", "BowStartAttack",
            "BowSpecialAttack", "Die", "Hit", "ToolAttackStart", "ToolAttack", "Boom"};
        events += std::string(Names[int(action)]) + std::to_string(first) + (second ? "," + std::to_string(second) : "") + " ";
    }
};

/// Creates animated models that stay in the state "rest" until a test plays another one, and records their events.
class FsmTest : public BattleTest {
   protected:
    Animator& figure(const std::string& motions, const std::string& components = "") {
        SceneObject& object = Template::parse(R"({"name": "figure", "components": [{"class": "BoxFigure"},
            {"class": "HeroFsm", "fields": {"mAnim": "", "mIgnoreParameters": ["b"]}},
            {"class": "Animator", "fields": {"speed": 0, "motions": "motions/)" + motions + R"(.json"}})" + components + "]}",
            motions)->instantiate();
        object.get<Fsm>()->mUnit = &object.add<Listener>();
        frames(2);
        return *object.get<Animator>();
    }
    void states(const std::string& motions, const std::string& states) {
        battle.motions(motions, R"({"numbers": ["time", "n"], "flags": ["a", "b", "c", "attack", "runfast"],
            "states": [{"name": "rest"}, )" + states + "]}");
    }
    static std::string& events(const Animator& animator) { return animator.object().get<Listener>()->events; }
};

/// The recorded events of a state behaviour, separated by "|": on entering the state, at 0.15, 0.35, 0.55, 0.75, 0.95
/// and 1.15 of its animation, and on leaving it. Before the events stand the parameters that were reset, such as "-a".
struct BehaviourCase {
    const char* name;
    std::string fields, complete;
    std::string interrupted;  ///< events when the state is left after 0.15
};

TEST_F(FsmTest, StateBehavioursNotifyTheUnit) {
    const auto strike = [](const std::string& index) {
        return '"' + index + R"(": 3, "mPreNameLst": ["a"], "mAfterNameLst": ["b"], "mExitReset": true, "mResetLst": ["c"])";
    };
    const BehaviourCase cases[]{
        {"CommonStateBehaviour", R"("mCanMove": false, "mResetLst": ["c"])", "SetCanMove0 |||||||", "SetCanMove0 ||"},
        {"AttackStateBehaviour", strike("mAttackIndex"),
         "SetCanMove1 BeginAttack3 |||-a |-b |Attack3 ||-c ", "SetCanMove1 BeginAttack3 ||-c Attack3 "},
        {"SpecialAttackStateBehaviour", strike("mAttackIndex"),
         "SetCanMove1 BeginSpecialAttack3 |||-a |-b |SpecialAttack3 ||-c ", "SetCanMove1 BeginSpecialAttack3 ||-c "},
        {"BowSpecialBehaviour", strike("mAttackIndex"),
         "SetCanMove1 BeginSpecialAttack3 |||-a |-b |SpecialAttack3 BowSpecialAttack3 ||-c ",
         "SetCanMove1 BeginSpecialAttack3 ||-c "},
        {"ToolAttackStateBehaviour", strike("mToolType"),
         "SetCanMove1 ToolAttackStart3 |||-a |-b |ToolAttack3 ||-c ", "SetCanMove1 ToolAttackStart3 ||-c ToolAttack3 "},
        {"BowAttackBehaviour", "", "SetCanMove1 BowStartAttack1 |||||||", "SetCanMove1 BowStartAttack1 ||"},
        {"BoomStateBehaviour", R"("mActionTime": 0.5)", "SetCanMove1 |||Boom1 ||||", "SetCanMove1 ||"},
        {"DieStateBehaviour", "", "SetCanMove1 |||||Die1 ||", "SetCanMove1 ||"},
        {"DashStateBehaviour", "", "SetCanMove1 Dash1 |||||||-runfast ", "SetCanMove1 Dash1 ||-runfast "},
        {"HitStateBehaviour", "", "SetCanMove1 Hit1 |||||||Hit0 ", "SetCanMove1 Hit1 ||Hit0 "},
        {"SkillBeginStateBehaviour", R"("mSkillIndex": 2)",
         "SetCanMove1 BeginAffectSkill2 |||||||", "SetCanMove1 BeginAffectSkill2 ||"},
        {"SkillOverStateBehaviour", R"("mSkillIndex": 2)", "SetCanMove1 AffectSkill2 |||||||", "SetCanMove1 AffectSkill2 ||"},
        {"SkillStateBehaviour", R"("mSkillIndex": 2, "mActionTimeLst": [0.2, 0.25, 0.9])",
         "SetCanMove1 BeginAffectSkill2 ||AffectSkill2 |AffectSkill2,1 ||AffectSkill2,2 ||", "SetCanMove1 BeginAffectSkill2 ||"},
        {"SpecialStateBehaviour", R"("mSpecialState": 4)",
         "SetCanMove1 EnterSpecialState4 |||||||ExitSpecialState4 ", "SetCanMove1 EnterSpecialState4 ||ExitSpecialState4 "},
        {"WorkStateBehaviour", R"("mReset": true)", "SetCanMove1 |||-a -c -attack -runfast ||||", "SetCanMove1 ||"},
        {"WorkStateBehaviour", "", "SetCanMove1 |||||||", "SetCanMove1 ||"},
        {"AttackMachineBehaviour", R"("mAttackIndex": 1, "mExitResetLst": ["a"])",
         "-time BeginAttack1 SetCanMove0 ||-attack Attack1 ||-attack |||-a ",
         "-time BeginAttack1 SetCanMove0 ||-a -attack Attack1 "},
        {"ResetBoolBehaviour", R"("mResetLst": ["a", "b"])", "|||||||-a -b ", "||-a -b "},
        {"ResetParameterBehaviour", R"("mResetLst": ["n"])", "|||||||-n ", "||-n "},
    };
    for (size_t i = 0; i < std::size(cases); ++i) {
        const auto& [name, fields, complete, interrupted] = cases[i];
        SCOPED_TRACE(name);
        const std::string motions = "fsm" + std::to_string(i);
        states(motions, R"({"name": "it", "repeats": true, "behaviours": [{"class": ")" + std::string(name) +
                            R"(", "fields": {)" + fields + "}}]}");
        Animator& animator = figure(motions);
        const auto changesAfter = [&](auto step) {
            constexpr const char* Parameters[]{"a", "b", "c", "n", "attack", "runfast", "time"};
            for (const char* parameter : Parameters) animator.set(parameterId(parameter), 1);
            step();
            std::string changes;
            for (const char* parameter : Parameters)
                if (animator.get(parameterId(parameter)) == 0) changes += std::string("-") + parameter + " ";
            return changes + std::exchange(events(animator), "");
        };
        const auto playState = [&](int steps) {
            std::string changes = changesAfter([&] { animator.play("it"); }) + "|";
            for (int step = 0; step < steps; ++step)
                changes += changesAfter([&] { animator.advance(step ? 0.2f : 0.15f); }) + "|";
            return changes + changesAfter([&] { animator.play("rest"); });
        };
        EXPECT_EQ(playState(6), complete);
        EXPECT_EQ(playState(1), interrupted);  // entering the state again starts from the beginning
        animator.object().get<Fsm>()->mUnit = nullptr;
        // Without a unit there are no events. Their names begin with these letters.
        EXPECT_EQ(playState(6).find_first_of("ABDEHST"), std::string::npos);
    }
}

/// If two states have the same `mAttackIndex`, the weapon sets the hit time of the first only. Both still hit, and an
/// error is logged.
TEST_F(FsmTest, WeaponsSetTheHitTimes) {
    const auto attackState = [](const char* name, const char* index) {
        return R"({"name": ")" + std::string(name) + R"(", "behaviours": [
            {"class": "AttackMachineBehaviour", "fields": {"mAttackIndex": )" + index + "}}]}";
    };
    states("combo", attackState("first", "1") + ", " + attackState("twin", "1") + ", " + attackState("second", "2"));
    Animator& animator = figure("combo", R"(, {"class": "LuaComponent", "fields": {"mComponentDataList": [
        {"name": "fsm", "type": "HeroFsm", "component": ""}]}})");
    EXPECT_THAT(problems.back(), testing::HasSubstr("figure has two combo attacks with mAttackIndex 1"));
    ScriptEngine().run("local own = {} (...):BindComponents(own) own.fsm:SetWeaponActionTimes({0.1, 0.5, 0.9}, 1)", "test.lua",
                 {animator.object().components().at(4)});
    for (const auto& [state, at] : {std::pair("first", 1), std::pair("twin", 3), std::pair("second", 5)}) {
        animator.play(state);
        int steps = 0;
        while (events(animator).find(" Attack") == std::string::npos && ++steps < 9) animator.advance(0.101f);
        events(animator).clear();
        EXPECT_EQ(steps, at) << state;
    }
}

/// The overrides of a weapon change the animations of one model. Another model with the same animation file is not
/// affected.
TEST_F(FsmTest, WeaponsOverrideAnimations) {
    states("armed", R"({"name": "strike", "pose": {"raise": [1]}}, {"name": "cut", "seconds": 2, "pose": {"raise": [2]}},
        {"name": "stab", "pose": {"raise": [3]}}, {"name": "kick", "pose": {"raise": [4]}})");
    const std::string weapons = R"(, {"class": "WeaponController", "fields": {"mAnim": "", "mWeaponHand": "", "mWeapons": [
        {"mName": "sword", "mClips": [{"mName": "strike", "mClip": "cut"}, {"mName": "throw", "mClip": "cut"}]},
        {"mName": "spear", "mClips": [{"mName": "strike", "mClip": "stab"}]},
        {"mName": "boots", "mClips": [{"mName": "strike", "mClip": "kick"}]}]}})";
    const Animator* const figures[]{&figure("armed", weapons), &figure("armed", weapons)};
    ScriptEngine script;
    const auto strikes = [&](const std::string& change) {
        std::string heights;
        script.run("(...):" + change, "test.lua", {figures[0]->object().components().at(4)});
        for (const Animator* animator : figures) {
            const_cast<Animator*>(animator)->play("strike");
            const_cast<Animator*>(animator)->advance(0.1f);
            heights += std::to_string(int(animator->object().get<BoxFigure>()->raise));
        }
        return heights;
    };
    EXPECT_EQ(strikes("ChangeAction(0, -1)"), "21");
    EXPECT_EQ(strikes("ChangeAction(0, 1)"), "21");  // no change: the weapon is already held
    EXPECT_EQ(strikes("ChangeAction(1, 2)"), "41");  // the added weapon wins
    EXPECT_EQ(strikes("ChangeAction(7, 9)"), "41");  // indices beyond the end select the last weapon
    EXPECT_EQ(strikes("ChangeAction(1, -1)"), "31");

    SceneObject& sword = SceneObject::create("sword");
    sword.transform().setPosition({5, 5, 5});
    script.run("local weapons, sword = ... weapons:AddWeapon(0, sword) weapons:AddWeapon(0, nil)", "test.lua",
               {figures[0]->object().components().at(4), &sword});
    EXPECT_EQ(sword.parent(), &figures[0]->object());
    EXPECT_EQ(sword.transform().localPosition(), Vec3());
    EXPECT_THAT(problems.back(), testing::HasSubstr("weaponObj is null!!!!"));
}

/// Dash animations move monsters. The hero's dash skill moves the hero itself.
TEST_F(BattleTest, DashAnimationsMoveOnlyMonsters) {
    battle.row<BuffConfig>({{"id", 10001}, {"type", EBuffType::Dash}, {"time", 0.3}, {"speed", 5}});
    battle.hero();
    LogicMonster& monster = battle.monster(1, {5, 0, 0});
    for (LogicUnit* unit : {static_cast<LogicUnit*>(&monster), static_cast<LogicUnit*>(UnitMgr::GetInstance().mMajor.get())}) {
        unit->HandleFsmAction(EFsmAction::Dash, 1, 0);
        EXPECT_EQ(unit->GetBuff(10001) != nullptr, unit == &monster);
    }
}

/// Kills the hero as poisoned ground does: after the hero's own update. The death animation is then triggered twice, by the hit
/// and in the next frame.
struct Poison : Component {
    void update() override {
        UnitMgr::GetInstance().mMajor->HandleRadioHurt(2, EAttackType::Common, DamageNumber::Hit);
        destroy();
    }
};
TEST_F(BattleTest, RevivedHeroStaysAlive) {
    battle.motions("monster", readFile("content/motions/hero.json").value());
    LogicHero& hero = battle.hero();
    frames(2);
    SceneObject::create("poison").add<Poison>();
    std::string states;
    for (int second = 0; second < 3; ++second) {
        frames(10, 0.1f);
        states += hero.Render()->mAnimator->state() + " ";
        if (second == 0) hero.HanleMajorRevive();
    }
    EXPECT_EQ(states, "fallen idle idle ");
}

/// Objects with an end animation are pooled only after most of it was shown.
TEST_F(BattleTest, EndAnimationsFinishBeforePooling) {
    int32_t id = 20;
    for (const auto& [behaviour, node] : {
             std::pair("BulletEndStateBehaviour", R"("BulletNode", "fields": {"mReleaseByAnim": true)"),
             std::pair("EffectEndStateBehaviour", R"("EffectAnimatorItem", "fields": {"mHaveEndAnim": true)")}) {
        battle.motions(behaviour, R"({"triggers": ["end"], "ways": ["burns > goes out: end"], "states": [{"name": "burns"},
            {"name": "goes out", "behaviours": [{"class": ")" + std::string(behaviour) + R"(", "fields": {"time": 0.5}}]}]})");
        battle.model(++id, R"({"name": "lamp", "components": [{"class": )" + std::string(node) + R"(, "mAnimator": "flame"}}],
            "children": [{"name": "flame", "components": [
                {"class": "Animator", "fields": {"motions": "motions/)" + behaviour + R"(.json"}}]}]})");
        SceneObject& lamp = *PoolMgr::GetInstance().LoadPrefab(id);
        lamp.get<PrefabNode>()->Release();
        EXPECT_EQ(countPerFrame(8, [&] { return lamp.active(); }), "11111000") << behaviour;
    }
}

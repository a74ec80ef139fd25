/*
 * Fires bullets of many types at units that stand at known places and checks how many bullets
 * exist after a frame, how much damage the units took and which effects or animation states show.
 * The tests write rows for bullets, and models and effects where needed, then call `fire`, let
 * `frames` pass and compare the result. Bullet, effect and map managers are singletons, and pools
 * hand used objects out again, so the tests that go through many bullet types call `Release` on
 * BulletMgr after each one. Several tests fire twice or loop twice because only the second use
 * shows what a reused object kept.
 */
#include "battle/battle_test.h"
#include "battle/bullets/repeated_area_hits.h"
#include "battle/effects/effect_mgr.h"
#include "platform/scene/animator.h"
#include "platform/scene/collision.h"

namespace {
using enum EBulletType;
// One shot with its expected result. `row` is laid over the base row that EveryBulletHitsItsArea
// writes, so a case can replace a column of it: BulletBloodBomb sets `damagemult` to 0.5 in place
// of 1 and deals 50 instead of 100.
struct Case {
    EBulletType type;
    BattleFixture::Cells row;
    BulletArgs args;
    // The length of the string also decides how many frames the case runs. "110" runs three frames
    // and expects one bullet after 0.1 s and 0.2 s and none after 0.3 s.
    std::string bullets;            // number of bullets after each frame of 0.1 s
    // The order must match the array `units` in EveryBulletHitsItsArea, which is compared index by
    // index. Units left out of the initializer expect 0 damage.
    std::array<int64_t, 4> damage;  // to the monsters at x = 2 m, x = 5 m and z = 3 m, and to the hero
    // 0 leaves the scale of the bullet alone. The first case has a radius of 1 m, which would not
    // reach the monster at 2 m; a scale of 3 makes it reach those at 2 m and 3 m, but not the one
    // at 5 m.
    float scale = 0;
    // Called on the new bullet before its first frame. A plain function pointer is enough because
    // the lambdas in the table capture nothing.
    void (*setUp)(IBulletBase& bullet) = nullptr;
};
const Vec3 right{1, 0, 0};
// The numbers are chosen so that a wrong rule changes the result. The ring from 2.5 m to 4 m hits
// only the monster at 3 m. LongTimeRound lives 0.35 s, in which two intervals of 0.15 s fit, hence
// 200 damage. DaQianJianXia needs 6.6 / 26.4 = 0.25 s, so its model was last seen at 5.28 m after
// two frames; from there Burst reaches the monster at 5 m, while from the target it would be 1.6 m
// away. Damage of 10 comes from Burst, whose `damagemult` is 0.1.
const std::vector<Case> cases{
    // Single hits.
    {Round, {{"radius", 1}}, {}, "00", {100, 0, 100, 0}, 3},
    {Round, {{"radius", 1}}, {.pos = {5, 4, 0}}, "00", {0, 100, 0, 0}},  // starts above the monster
    {Bullet_Annular, {{"radius", 4}, {"radius2", 2.5}}, {}, "00", {0, 0, 100, 0}},
    {BulletDelayRound, {{"radius", 3}, {"delay", 0.15}}, {}, "110", {100, 0, 100, 0}},
    {BulletSceneRound, {{"radius", 3}, {"delay", 0.15}}, {}, "110", {100, 0, 100, 100}},
    {LockTargetArea, {{"radius", 2.9}}, {}, "00", {100, 0, 0, 0}},
    {LineRay, {{"h", 8}}, {.dir = right}, "00", {100, 100, 0, 0}},
    {BoxRay, {{"w", 1}, {"h", 4}}, {.dir = right}, "00", {100, 0, 0, 0}},
    {LineRay, {{"h", 8}}, {.pos = {0, 5, 0}, .dir = right}, "00", {}},  // passes over the monsters
    {BulletBloodBomb, {{"radius", 3}, {"damagemult", 0.5}}, {}, "00", {50, 0, 50, 0}},
    {Bullet_LeiYu_Boom, {{"radius", 3}, {"delay", 0.35}}, {}, "00", {100, 0, 100, 0}},
    {QianJunJianJue, {{"radius", 3}}, {}, "00", {}},  // without `times` there are no hits
    // Bullets that last.
    {LongTimeRound, {{"radius", 1}, {"time", 0.35}, {"interval", 0.15}}, {}, "1110", {200, 0, 200, 0}, 3},
    {Bullet_TriggerBoom, {{"radius", 1}, {"time", 0.35}}, {.pos = {9, 0, 0}}, "1110", {}},
    {Bullet_TriggerBoom, {{"radius", 1}, {"time", 0.35}}, {.pos = {5, 0, 0}}, "00", {0, 100, 0, 0}},
    {ShenXiaoLeiFa_MoveMajor, {{"radius", 3}, {"interval", 0.15}}, {}, "1111", {200, 0, 200, 0}},  // does not move
    // SetBulletApplyed ends only those types that wait for it.
    {MoveLine, {{"time", 0.25}}, {}, "110", {}, 0, [](IBulletBase& bullet) { bullet.SetBulletApplyed(); }},
    {Monster_SealRing, {}, {}, "00", {}, 0, [](IBulletBase& bullet) { bullet.SetBulletApplyed(); }},
    // Moving bullets.
    {BulletInfiniteArrow, {{"speed", 24}, {"time", 0.25}, {"modelId", 11}}, {.dir = right}, "110", {100, 100, 0, 0}},
    {MoveLineToTargetPos, {{"speed", 24}, {"time", 9}, {"modelId", 11}}, {.targetPos = {{6, 0, 0}}}, "110", {100, 100, 0, 0}},
    {BulletAnimCollider, {{"speed", 20}, {"time", 0.25}, {"modelId", 11}, {"triggerbullet", Burst}}, {.dir = right},
     "1110", {100, 10, 0, 0}},
    {MoveParacure, {{"speed", 20}, {"time", 0.2}, {"radius", 1}}, {.targetPos = {{5, 0, 0}}}, "11110", {0, 100, 0, 0}},
    {MoveParacure, {{"time", 0.15}, {"radius", 1}}, {.targetPos = {{5, 0, 0}}}, "10", {0, 100, 0, 0}},
    // The following bullet starts at the last position of this one's model.
    {DaQianJianXia, {{"speed", 26.4}, {"radius", 1}, {"triggerbullet", Burst}}, {.targetPos = {{6.6f, 0, 0}}},
     "1110", {0, 10, 0, 0}},
    // The bullet's collider touches the monster before its centre arrives; the following bullet starts at the point of
    // contact.
    {BulletDanMu, {{"speed", 14}, {"time", 9}, {"modelId", 11}}, {.pos = {0, 0.5f, 0}, .dir = right},
     "10", {150, 0, 0, 0}, 0, [](IBulletBase& bullet) { bullet.SetNingJianProb(100, 98); }},
};
}  // namespace

/// A pool hits after each full second except the last, in which it ends.
TEST_F(BattleTest, BulletsLastExactlyAsLongAsTheirRowsSay) {
    // The damage of all four pools adds up on this hero and is checked once at the end. Pools of
    // 0.1 s, 0.8 s and 1 s never hit, and the one of 3 s hits after 1 s and 2 s, which makes 2 *
    // 10 = 20.
    LogicHero& hero = battle.hero();
    const AttackStats monster{EUnitType::Monster, EAttackType::Common, 10};
    int32_t id = 0;
    for (const float seconds : {0.1f, 0.8f, 1.0f, 3.0f}) {
        battle.row<BulletConfig>({{"id", ++id}, {"type", EBulletType::MonsterLongTimeRound}, {"damagemult", 1}, {"radius", 1},
                                  {"time", seconds}, {"interval", 1}});
        fire(monster, id, {.pos = hero.Pos()});
        // Rounds instead of truncating, because a float such as 0.1f is not exact and a product
        // just below a whole number would lose a frame. 0.8 s gives 48 frames: the pool must still
        // exist after 47 and be gone after 48.
        const auto length = static_cast<int>(std::lround(seconds * 60));
        frames(length - 1, 1 / 60.0f);
        EXPECT_EQ(bullets(), 1) << seconds;
        frames(1, 1 / 60.0f);
        EXPECT_EQ(bullets(), 0) << seconds;
    }
    EXPECT_EQ(damageTaken(hero), 20);
}

TEST_F(BattleTest, EveryBulletHitsItsArea) {
    LogicHero& hero = battle.hero();
    // Same order as `Case::damage`.
    const std::array<LogicUnit*, 4> units{&battle.monster(2, {2, 0, 0}), &battle.monster(2, {5, 0, 0}),
                                          &battle.monster(2, {0, 0, 3}), &hero};
    battle.row<BulletConfig>({{"id", Burst}, {"type", Round}, {"damagemult", 0.1}, {"radius", 1}});
    // The bullet that follows BulletDanMu. Its radius of 5 cm hits only if it starts at the point
    // of contact, and it adds 50 to the 100 of the first hit, which gives the 150 in the table.
    battle.row<BulletConfig>({{"id", 98}, {"type", Round}, {"damagemult", 0.5}, {"radius", 0.05}});
    frames(1);
    // Each twice: the second bullet comes from the pool and must behave like the first.
    for (size_t i = 0; i < 2 * cases.size(); ++i) {
        const Case& test = cases[i / 2];
        // Both runs of a case get an id of their own, for example 100 and 101 for the first case,
        // so no row is written twice. Ids from 100 on also stay clear of row 98.
        const auto id = static_cast<int32_t>(100 + i);
        SCOPED_TRACE(fmt::format("type {}, id {}", typeId(test.type), id));
        battle.row<BulletConfig>({{"id", id}, {"type", test.type}, {"damagemult", 1}}, test.row);
        IBulletBase* const bullet = fire(shot(), id, test.args);
        // Stops the whole test if no bullet was created, since the next lines use the pointer.
        ASSERT_TRUE(bullet);
        if (test.scale > 0) bullet->SetScale(test.scale);
        if (test.setUp) test.setUp(*bullet);
        EXPECT_EQ(countPerFrame(static_cast<int>(test.bullets.size()), bullets), test.bullets);
        for (size_t k = 0; k < units.size(); ++k) {
            EXPECT_EQ(damageTaken(*units[k]), test.damage[k]) << k;
            // Restores the HP after every shot, so each case is compared with its own damage and
            // no monster dies over the many shots.
            units[k]->mData->SetHP(1000);
        }
        // Some bullets outlast their case, such as ShenXiaoLeiFa_MoveMajor with its "1111".
        // Without this they would count and hit in the next case.
        BulletMgr::GetInstance().Release();
    }
}

/// Hits show their effect on monsters but not on the hero. The second hit of a hailstone shows no effect of its own.
TEST_F(BattleTest, SomeHitsShowNoEffect) {
    // The effect lasts 9 s, so a flash that was created is still there when the test counts after
    // one frame.
    battle.model(20, R"({"name": "flash", "components": [{"class": "EffectItem", "fields": {"totalTime": 9}}]})");
    battle.row<EffectConfig>({{"id", 5}, {"modelId", 20}, {"mountType", 1}});
    battle.row<BulletConfig>({{"id", 1}, {"type", Bullet_XuanLongZhua}, {"damagemult", 0.1}, {"radius", 3}, {"angle", 360},
                              {"hiteffect", 5}});
    battle.row<BulletConfig>({{"id", 2}, {"type", Bullet_YuChengBingXian_Delay}, {"damagemult", 0.1}, {"radius", 3},
                              {"effectId", 5}});
    LogicHero& hero = battle.hero();
    LogicMonster& monster = battle.monster(2, {2, 0, 0});
    frames(1);
    // Bullets of the hero's camp hit the monster and those of the monsters' camp hit the hero.
    // Each unit takes two hits of 100 * 0.1, so 20 proves that both bullets hit even where no
    // flash shows.
    for (const EUnitType camp : {EUnitType::Hero, EUnitType::Monster})
        for (const int32_t id : {1, 2}) fire({.camp = camp, .attack = 100}, id, {});
    frames(1);
    // Counts direct children only, so a flash must hang on the unit itself or, for effects not
    // bound to a unit, on `mEffect`.
    const auto flashes = [](const Transform& at) {
        return std::ranges::count_if(at.children(), [](const Transform* child) { return child->object().name == "flash"; });
    };
    EXPECT_EQ(damageTaken(hero), 20);
    EXPECT_EQ(damageTaken(monster), 20);
    EXPECT_EQ(flashes(monster.transform()), 1);
    EXPECT_EQ(flashes(hero.transform()) + flashes(*MapMgr::GetInstance().mEffect), 0);
}

TEST_F(BattleTest, BulletsWithEmptyRowsDoNoHarm) {
    battle.hero();
    battle.monster(1, {2, 0, 0});
    frames(1);
    problems.clear();  // drops the warnings of the set-up
    // Goes through the registry, so a newly registered bullet type is tested without a change
    // here. The rows hold just an id and a type; all other columns are left at their defaults.
    for (const auto& [type, entry] : TypeRegistry<IBulletBase>::all()) {
        SCOPED_TRACE(entry.name);
        battle.row<BulletConfig>({{"id", 1000 + type}, {"type", type}});
        fire(shot(), 1000 + type, {});
        frames(3, 0.1f);
        EXPECT_LE(bullets(), 2);  // the bullet may still exist when the one that it triggers starts
        BulletMgr::GetInstance().Release();
        // `Release` comes before this check, so problems that it reports count too. The message
        // after `<<` is evaluated only on failure, when `problems` has a first element.
        EXPECT_TRUE(problems.empty()) << problems.front();
        problems.clear();
    }
}

/// Two rows that trigger each other would otherwise create bullets without end.
TEST_F(BattleTest, CyclicTriggerBulletsStop) {
    battle.hero();
    battle.monster(2, {0.5f, 0, 0});
    frames(1);
    for (const auto& [type, entry] : TypeRegistry<IBulletBase>::all()) {
        SCOPED_TRACE(entry.name);
        // Two id ranges, 1000 and 2000 above the type, let the rows of a pair name each other:
        // first triggers second and second triggers first.
        const int32_t first = 1000 + type, second = 2000 + type;
        for (const auto& [id, next] : {std::pair{first, second}, {second, first}})
            battle.row<BulletConfig>({{"id", id}, {"type", type}, {"triggerbullet", next}, {"modelId", 11}, {"time", 0.1},
                                      {"time2", 3}, {"radius", 1}, {"speed", 1}});
        fire(shot(), first, {});
        // 1.5 s is many times the `time` of 0.1 s, so an unbroken chain would have gone round
        // several times by then.
        frames(15, 0.1f);
        EXPECT_LE(bullets(), 1);  // some types wait for their target
        BulletMgr::GetInstance().Release();
    }
    // Checked once after all types, because types that wait for their target need not report a
    // loop. One report from any type is enough.
    EXPECT_THAT(problems, testing::Contains(testing::HasSubstr("triggers itself in an endless loop")));
}

// For the elite, `damagemult` is a share of its HP and not of the attack: 0.3 * 1000 = 300, where
// an attack of 100 would give only 30. All three monsters stand 2 m away, inside the radius of 3
// m, so the differences come from their rows alone.
TEST_F(BattleTest, BellKillsMonstersAndDamagesElites) {
    battle.hero();
    battle.row<MonsterConfig>({{"id", 3}, {"modelId", 2}, {"hp", 1000}, {"radius", 0.4}, {"elite", 1}});
    const std::array monsters{&battle.monster(1, {2, 0, 0}), &battle.monster(3, {0, 0, 2}), &battle.monster(2, {0, 0, -2})};
    battle.row<BulletConfig>({{"id", 1}, {"type", BulletRoundQinPing}, {"damagemult", 0.3}, {"radius", 3}});
    frames(1);
    fire(shot(), 1, {});
    frames(2);
    EXPECT_TRUE(monsters[0]->Die());
    EXPECT_EQ(damageTaken(*monsters[1]), 300);
    EXPECT_EQ(damageTaken(*monsters[2]), 0);
}

/// A blade turns to the right within a second, where a monster stands. The next blade gets the same model and begins at its start
/// again.
TEST_F(BattleTest, BladesHitWhenTheyArrive) {
    // The box reaches from the hand 4 m along z and is 1 m wide, so at the start it misses the
    // monster at x = 3 m. After the turn of 90 degrees about y it lies along x from 0 to 4 m and
    // covers it.
    battle.model(20, R"({"name": "blade", "components": [{"class": "BulletRender"}, {"class": "Effect", "fields": {"time": 1}}],
        "children": [{"name": "hand", "components": [
            {"class": "Motion", "fields": {"turn": [0, 90, 0]}}, {"class": "BulletCollision", "fields": {"mRender": ""}},
            {"class": "BoxCollider", "fields": {
                "size": {"x": 1, "y": 2, "z": 4}, "center": {"x": 0, "y": 1, "z": 2}, "touches": ["Boss"]}}]}]})");
    battle.row<BulletConfig>({{"id", 1}, {"type", JuJian}, {"damagemult", 1}, {"time", 2}, {"modelId", 20}});
    const LogicMonster& monster = battle.monster(2, {3, 0, 0});
    fire(shot(), 1, {});
    frames(3, 0.1f);
    // The blade has turned for 0.3 s. The 2 s that pass during the pause would be enough to finish
    // the turn, so 0 damage shows that the pause stops it.
    GameMgr::GetInstance().SetPauseGame(true);
    frames(20, 0.1f);
    EXPECT_EQ(damageTaken(monster), 0);
    GameMgr::GetInstance().SetPauseGame(false);
    frames(20, 0.1f);
    EXPECT_EQ(damageTaken(monster), 100);
    fire(shot(), 1, {});
    frames(3, 0.1f);
    // The total stays at 100 because the second blade has only begun its turn. If the reused model
    // had kept the turned pose, it would hit at once and the total would be 200.
    EXPECT_EQ(damageTaken(monster), 100);
}

/// Models may have animations of their own for the phases after the flight.
TEST_F(BattleTest, SwordModelsChangeAnimationWhenTurning) {
    // The states start with different letters, because the test records only the first letter of
    // the current state for each frame.
    battle.motions("sword", R"({"triggers": ["state"], "states": [{"name": "flies"}, {"name": "turns"}],
        "ways": ["flies > turns: state", "turns > flies: state"]})");
    battle.model(20, R"({"name": "sword", "components": [{"class": "BulletMoveRender"}], "children": [
        {"name": "blade", "components": [{"class": "Animator", "fields": {"motions": "motions/sword.json"}}]}]})");
    const std::pair<EBulletType, std::string> swords[] = {
        {LingYunJianJueJianXuan, "fftttt-"},     // hovers
        {LingYunJianJueJianFan, "fftttffff-"}};  // returns
    for (int32_t id = 0; const auto& [type, expected] : swords) {
        battle.row<BulletConfig>({{"id", ++id}, {"type", type}, {"time", 0.15}, {"speed", 10}, {"speed2", 10}, {"modelId", 20}});
        fire(shot(), id, {});
        std::string states;
        // One frame for each expected letter. The final '-' means that no model is left, so the
        // next sword in the loop cannot be confused with the previous one.
        while (states.size() < expected.size()) {
            frames(1, 0.1f);
            const auto* const blade = MapMgr::GetInstance().mModel->object().getInChildren<Animator>();
            states += blade ? blade->state()[0] : '-';
        }
        EXPECT_EQ(states, expected);
    }
}

/// One effect stays for all hits of a heavy sword and is told of each but the first.
TEST_F(BattleTest, AnimatedHeavySwordsFallAgain) {
    battle.motions("sword", R"({"triggers": ["state"], "states": [{"name": "falls"}, {"name": "again"}],
        "ways": ["falls > again: state"]})");
    battle.model(20, R"({"name": "sword", "components": [{"class": "Animator", "fields": {"motions": "motions/sword.json"}},
        {"class": "EffectAnimatorItem", "fields": {"mAnimator": "", "totalTime": 9}}]})");
    battle.row<EffectConfig>({{"id", 1}, {"modelId", 20}});
    battle.row<BulletConfig>({{"id", 1}, {"type", QianJunJianJue}, {"interval", 0.15}, {"effectId", 1}});
    // The row has no `times`, so the hits must be set on the bullet before the first frame runs.
    fire<Bullet_QianJunJianJue>(shot(), 1, {})->SetExtraData(3, 1);
    std::string states;
    for (int i = 0; i < 6; ++i) {
        frames(1, 0.1f);
        const auto* const sword = MapMgr::GetInstance().mEffect->object().getInChildren<Animator>();
        states += sword ? sword->state()[0] : '-';
    }
    // The effect alone would last 9 s. That it is missing from the fifth frame on shows that it
    // ends with the bullet.
    EXPECT_EQ(states, "fffa--");
}

/// The previous user of a pooled object may have changed its fields.
TEST_F(BattleTest, PooledObjectsAreReset) {
    battle.motions("sword", R"({"states": [{"name": "flies"}]})");
    // Ends with the brackets that close the component list and the object, so it must come last in
    // both templates.
    const std::string animated = R"({"class": "Animator", "fields": {"motions": "motions/sword.json"}},
        {"class": "Effect", "fields": {"loops": true}}]})";
    battle.model(20, R"({"name": "sword", "components": [{"class": "SphereCollider"},
        {"class": "BulletNode", "fields": {"mAnimator": ""}}, )" + animated);
    battle.model(21, R"({"name": "storm", "components": [
        {"class": "EffectAnimatorItem", "fields": {"mAnimator": ""}}, )" + animated);
    battle.row<EffectConfig>({{"id", 5}, {"modelId", 21}});
    // Collects the addresses from both passes. Two instead of four proves that the second pass got
    // the same objects; otherwise its checks would pass on new objects without testing any reset.
    std::set<const SceneObject*> used;
    for (int time = 0; time < 2; ++time) {
        BulletNode& sword = *BulletNode::spawn(20);
        EffectItem& storm = *spawnEffect(5, {});
        EXPECT_TRUE(sword.object().get<Collider>()->enabled());
        EXPECT_EQ(sword.mAnimator->speed, 1);
        EXPECT_EQ(storm.object().get<Animator>()->speed, 1);
        EXPECT_TRUE(storm.loop);
        used.insert({&sword.object(), &storm.object()});
        // Changes whatever the checks above read, then releases both objects, so the next pass
        // fails if one of these values survives in the pool.
        sword.SetColliderEnabled(false);
        sword.SetAnimSpeed(3);
        storm.SetAnimSpeed(3);
        storm.loop = false;
        sword.Release();
        storm.Release();
    }
    EXPECT_EQ(used.size(), 2);
}

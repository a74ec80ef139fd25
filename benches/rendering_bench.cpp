// Measures the rendering of a crowded battle in the whole sample game: 300 monsters on the screen, 30 effects, 60
// damage numbers.
#include <epoxy/gl.h>

#include "battle/effects/effect_mgr.h"
#include "battle/game_mgr.h"
#include "battle/hud/map_ui_mgr.h"
#include "battle/map/map_mgr.h"
#include "battle/units/area_query.h"
#include "battle/units/unit_mgr.h"
#include "benchmark.h"
#include "config/tables/bullets.h"
#include "config/tables/skills.h"
#include "flow/scene_mgr.h"
#include "full_game_test.h"
#include "lobby/guide_data_mgr.h"
#include "renderer/window.h"

namespace {
// Starts the whole game, enters a battle and keeps its load constant from frame to frame.
// Construction includes the warm-up, so a caller only has to check `isReady` and then time calls
// of frame().
class RenderedBattle : FullGameTest {
   public:
    explicit RenderedBattle(int monsters, int effects, int numbers) : mMonsters(monsters), mEffects(effects), mNumbers(numbers) {
        LaunchView::sAutoAccept = true;
        window = Window::open(1280, 720, true);
        FullGameTest::startGame();
        if (!waitForScripts()) return;
        runScenario("tests/battle_flow.lua", "enter");
        GuideDataMgr::GetInstance().DeleteGuide(1);  // the tutorial would pause the battle
        SceneMgr::GetInstance().SendMsg(ESceneEvent::EnterDungeon, {int64_t{1}});
        // Waits for three seconds on the battle's own clock, and copes with a manager that has not
        // been created yet.
        if (!waitUntil([] { return GameMgr::TryGetInstance() && GameMgr::GetInstance().mTime > 3; })) return;
        isReady = window != nullptr;
        GameMgr::GetInstance().mChoices.mInLearn = true;  // no skill choices: they would pause the battle
        // Gathers effect ids from the bullets of each skill in the table. Bullets without a row or
        // without an effect are skipped, and duplicates are kept. At least one id must be found if
        // effects are requested, since frame() divides by the size of the list.
        for (const auto art : PositiveSkillConfig::GetInstance().rows())
            for (int32_t i = 0; i < sizeOf(art->bullets); ++i)
                if (const auto bullet = findRow<BulletConfig>(idAt(art->bullets, i)); bullet && bullet->effectId > 0)
                    mEffectIds.push_back(bullet->effectId);
        // These 300 frames fill the battle up to its targets and keep the initial spawning out of
        // the measurement.
        for (int i = 0; i < 300; ++i) frame();
    }
    void frame() {
        UnitMgr& units = UnitMgr::GetInstance();
        // The battle has to last through the warm-up and all measured frames, so the player's unit
        // must not die.
        units.mMajor->SetInvincilbe(true);
        constexpr std::array Crowd{101, 102, 161};  // only melee monsters: bullets would add far more than 30 effects
        // Replaces fallen monsters at once. The number is a lower bound, because monsters beyond
        // it are not removed.
        while (static_cast<int>(units.mMonsterLst.size()) < mMonsters)
            units.AddMonster(Crowd[static_cast<size_t>(Utils::Random(0, 2))], near(4, 9));
        // Counting the children for each new effect would be wasteful, so `live` starts from one
        // count and goes up with each spawn. With four ids the order is 0, 1, 2, 3, 0 and so on,
        // continued in the next frame.
        for (int live = shownEffects(); live < mEffects; ++live) spawnEffect(mEffectIds[mNext++ % mEffectIds.size()], near(1, 7));
        MapUIMgr& mapUI = MapUIMgr::GetInstance();
        while (static_cast<int>(mapUI.visibleNumbers()) < mNumbers) mapUI.AddHurtUI(DamageNumber::Hit, 120, near(1, 7));
        // A constant time step makes the course of the battle independent of the speed of the
        // machine.
        loop().runFrame(1 / 60.0f);
        window->draw();
        // Without this the driver could still be working on the frame when the next one begins,
        // and its cost would move there.
        glFinish();
    }
    std::unique_ptr<Window> window;
    bool isReady = false;

   private:
    void TestBody() override {}
    // near(4, 9) starts at the player's position and goes 4 + Utils::Range(5) along a random
    // direction.
    static Vec3 near(float least, float most) {
        return UnitMgr::GetInstance().mMajor->Pos() + randomDirection() * (least + Utils::Range(most - least));
    }
    // Looks only at active objects, as finished effects may remain attached to the map.
    static int shownEffects() {
        return static_cast<int>(std::ranges::count_if(MapMgr::GetInstance().mEffect->children(),
                                                      [](const Transform* one) { return one->object().active(); }));
    }
    const int mMonsters, mEffects, mNumbers;
    std::vector<int32_t> mEffectIds;
    size_t mNext = 0;
};

/// The CPU time of one frame.
struct Cost {
    double allThreads, mainThread;
};
// Throws instead of returning zeros, so that a battle that did not start cannot pass for a fast
// one.
Cost costOf(int monsters, int effects, int numbers) {
    constexpr int Frames = 300;
    RenderedBattle battle(monsters, effects, numbers);
    if (!battle.isReady) throw InvalidOperation("the battle does not start");
    // Both watches start after the warm-up and cover the same frames. The process clock adds up
    // all threads, so it can advance faster than real time.
    const Stopwatch all(CLOCK_PROCESS_CPUTIME_ID), own;
    for (int i = 0; i < Frames; ++i) battle.frame();
    return {all.seconds() / Frames, own.seconds() / Frames};
}
// Two rows use this result, one for each field, but the static variable makes the battle run only
// once. If costOf() throws, nothing is stored and the next call tries again.
const Cost& crowdedBattle() {
    static const Cost cost = costOf(300, 30, 60);
    return cost;
}
const Cost& emptyBattle() {
    static const Cost cost = costOf(0, 0, 0);
    return cost;
}

const BenchmarkGroup rows({
    {"rendering, battle frame with 300 monsters, CPU time of all threads", [] { return crowdedBattle().allThreads; },
     "empty battle", [] { return emptyBattle().allThreads; }, ms(40)},
    {"rendering, battle frame with 300 monsters, main thread", [] { return crowdedBattle().mainThread; },
     "empty battle", [] { return emptyBattle().mainThread; }, ms(7)},
});
}  // namespace

// A crowded battle as a player sees it, in the whole sample game: 300 monsters on the screen, 30 effects, 60 numbers.
#include <benchmark/benchmark.h>
#include <epoxy/gl.h>

#include <ctime>

#include "battle/effects/effect_mgr.h"
#include "battle/game_mgr.h"
#include "battle/hud/map_ui_mgr.h"
#include "battle/map/map_mgr.h"
#include "battle/strike.h"
#include "battle/units/unit_mgr.h"
#include "config/tables/bullets.h"
#include "config/tables/skills.h"
#include "flow/scene_mgr.h"
#include "lobby/guide_data_mgr.h"
#include "play_test.h"
#include "view/window.h"

namespace {
// Counts only the time in which this thread runs on a processor, so waiting for other threads or
// for the screen does not add to it.
double secondsOfThisThread() {
    timespec time;
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    return static_cast<double>(time.tv_sec) + static_cast<double>(time.tv_nsec) * 1e-9;
}

// Brings the game into a battle in its constructor and then keeps that battle equally crowded, one
// frame() at a time. If a step on the way fails, the constructor returns early and `isReady` stays
// false, so callers have to check it before the first frame.
class Play : PlayTest {
   public:
    explicit Play(int monsters, int effects, int numbers) : mMonsters(monsters), mEffects(effects), mNumbers(numbers) {
        LaunchView::sAlwaysYes = true;
        window = Window::open(1280, 720, true);
        PlayTest::start();
        if (!scriptsRun()) return;
        walk("tests/battle_road.lua", "enter");
        GuideDataMgr::GetInstance().DeleteGuide(1);  // it would stop the battle for its hints
        SceneMgr::GetInstance().SendMsg(ESceneEvent::EnterDungeon, {int64_t{1}});
        // TryGetInstance() is asked first because the manager may not exist until the battle is
        // entered.
        if (!comes([] { return GameMgr::TryGetInstance() && GameMgr::GetInstance().mTime > 3; })) return;
        isReady = window != nullptr;
        GameMgr::GetInstance().mInLearn = true;  // nobody is there to choose
        // Collects the effects of all bullets that these skills use. One that occurs in several
        // skills is listed several times and so appears more often. The list must not be empty if
        // effects are wanted, because frame() takes a remainder by its size.
        for (const auto art : PositiveSkillConfig::GetInstance().rows())
            for (int32_t i = 0; i < sizeOf(art->bullets); ++i)
                if (const auto bullet = rowOf<BulletConfig>(idAt(art->bullets, i)); bullet && bullet->effectId > 0)
                    mKinds.push_back(bullet->effectId);
        // Five seconds of game time at 60 frames per second let the crowd build up before anything
        // is measured.
        for (int i = 0; i < 300; ++i) frame();
    }
    void frame() {
        UnitMgr& units = UnitMgr::GetInstance();
        units.mMajor->SetInvincilbe(true);
        constexpr std::array Crowd{101, 102, 161};  // nobody who shoots: that would be far more than 30 effects
        // Only tops up: monsters that died are replaced, but surplus ones stay. With a target of 0
        // nothing is added here.
        while (static_cast<int>(units.mMonsterLst.size()) < mMonsters)
            units.AddMonster(Crowd[static_cast<size_t>(Utils::Random(0, 2))], near(4, 9));
        // The shown effects are counted once and then tracked in `live`, which assumes that each
        // call shows one more. `mNext` runs on across frames, so the kinds take turns.
        for (int live = shownEffects(); live < mEffects; ++live) showOnMap(mKinds[mNext++ % mKinds.size()], near(1, 7));
        while (static_cast<int>(MapUIMgr::GetInstance().live()) < mNumbers) MapUIMgr::GetInstance().AddHurtUI(1, 120, near(1, 7));
        // The step is fixed, however long the frame really took, so a slow machine plays the same
        // amount of game time.
        loop().frame(1 / 60.0f);
        window->draw();
        // Waits until OpenGL has carried out the commands, so that work left over from one frame
        // is not charged to a later one.
        glFinish();
    }
    std::unique_ptr<Window> window;
    bool isReady = false;

   private:
    // The test base class requires a body, although no test is run here.
    void TestBody() override {}
    static Vec3 near(float least, float most) {
        return UnitMgr::GetInstance().mMajor->Pos() + somewhere() * (least + Utils::Range(most - least));
    }
    // Inactive children do not count, so an effect that is switched off but still attached gets
    // replaced.
    static int shownEffects() {
        return static_cast<int>(std::ranges::count_if(MapMgr::GetInstance().mEffect->children(),
                                                      [](const Transform* one) { return one->object().active(); }));
    }
    const int mMonsters, mEffects, mNumbers;
    std::vector<int32_t> mKinds;
    size_t mNext = 0;
};

void draw(benchmark::State& state, int monsters, int effects, int numbers) {
    Play play(monsters, effects, numbers);
    if (!play.isReady) return state.SkipWithError("the battle does not begin");
    const double begin = secondsOfThisThread();
    for (auto _ : state) play.frame();
    // Milliseconds per frame: 1.8 s of processor time over 300 frames give 6.
    state.counters["main"] = (secondsOfThisThread() - begin) * 1000 / static_cast<double>(state.iterations());
    state.counters["monsters"] = static_cast<double>(UnitMgr::GetInstance().mMonsterLst.size());
}
/// The processor's time of all threads below 27 ms, that of the main thread ("main") below 7.
void View_CrowdedBattle(benchmark::State& state) { draw(state, 300, 30, 60); }
// The same battle without additions, so that the difference between the two shows what the crowd
// costs.
void View_CrowdedBattle_Empty(benchmark::State& state) { draw(state, 0, 0, 0); }

BENCHMARK(View_CrowdedBattle)->Unit(benchmark::kMillisecond)->UseRealTime()->MeasureProcessCPUTime()->Iterations(300);
BENCHMARK(View_CrowdedBattle_Empty)->Unit(benchmark::kMillisecond)->UseRealTime()->MeasureProcessCPUTime()->Iterations(300);
}  // namespace

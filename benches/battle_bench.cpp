// A crowded battle: 1,000 monsters walk after a hero who does not stand still, each with its tree and a buff that hurts it,
// while 300 lasting areas strike into them and 200 swords fly through them. One frame lasts 1/60 s.
#include <benchmark/benchmark.h>

#include <atomic>
#include <map>

#include "assets/pool_mgr.h"
#include "battle/arena.h"
#include "battle/bullets/moving_bullets.h"
#include "battle/hud/map_ui_mgr.h"
#include "battle/strike.h"
#include "battle/units/unit_mgr.h"
#include "pack/compose.h"
#include "pack/relations.h"
#include "platform/files/storage.h"
#include "platform/scene/ways.h"

static std::atomic<int64_t> sAllocations = 0;
void* operator new(size_t size) {
    ++sAllocations;
    if (void* memory = std::malloc(size)) return memory;
    throw std::bad_alloc();
}
void operator delete(void* memory) noexcept { std::free(memory); }
void operator delete(void* memory, size_t) noexcept { std::free(memory); }

namespace {
struct Battle {
    Loop loop;
    Arena arena{std::filesystem::temp_directory_path() / "battle_bench"};
    LogicHero* hero = nullptr;
    int monsters, areas, swords;

    Battle(int monsterCount, int areaCount, int swordCount, const char* interval = "0.25")
        : monsters(monsterCount), areas(areaCount), swords(swordCount) {
        dice().seed(1);
        arena.row<MonsterSkillConfig>({{"id", "1"}, {"type", "1"}, {"cd", "2"}, {"delay", "0.3"}, {"time", "1"}, {"interval", "0.1"},
                                       {"times", "1"}, {"bullet", "[3]"}, {"attackDis", "1.5"}});
        arena.row<MonsterConfig>({{"id", "1"}, {"modelId", "2"}, {"hp", "3000"}, {"radius", "0.4"}, {"speed", "2000"}, {"atk", "1"},
                                  {"ai", "15"}, {"skills", "[1]"}, {"moveDis", "1"}});
        arena.row<BulletConfig>({{"id", "1"}, {"type", "30"}, {"damagemult", "0.1"}, {"radius", "1.5"}, {"time", "3"},
                                 {"interval", interval}, {"effectId", "1"}, {"hiteffect", "1"}});
        arena.row<BulletConfig>({{"id", "2"}, {"type", "3"}, {"damagemult", "0.1"}, {"pierce", "1000"}, {"time", "3"}, {"speed", "8"}, {"hiteffect", "1"},
                                 {"modelId", "11"}});
        arena.row<BulletConfig>({{"id", "3"}, {"type", "12"}, {"damagemult", "1"}, {"radius", "1"}});
        arena.row<EffectConfig>({{"id", "1"}, {"modelId", "10"}});
        PoolMgr::GetInstance().PreLoadPrefab(10, 2000);  // as many as are seen at its fullest moment
        arena.row<BuffConfig>({{"id", "1"}, {"type", "8"}, {"loop", "1"}, {"interval", "0.5"}, {"propertyvalue", "2"}});
        hero = &arena.hero(1 << 30);
        // Flying swords, a ring of swords, a formation and shards of ice.
        arena.row<BulletConfig>({{"id", "11"}, {"type", "1"}, {"damagemult", "1"}, {"delay", "0.4"}, {"radius", "3"}, {"time", "5"},
                                 {"speed", "12"}, {"modelId", "11"}});
        arena.row<BulletConfig>({{"id", "12"}, {"type", "4"}, {"damagemult", "0.5"}, {"anglespeed", "180"}, {"modelId", "12"}});
        arena.row<BulletConfig>({{"id", "13"}, {"type", "5"}, {"damagemult", "0.2"}, {"radius", "4"}});
        arena.row<BulletConfig>({{"id", "14"}, {"type", "55"}, {"damagemult", "1"}, {"time", "1"}, {"speed", "15"}, {"modelId", "11"}});
        skill("1", "4", "11", "8", "0.1");
        skill("2", "2", "12", "3", "0.1");
        skill("3", "3", "13", "1", "0.25");
        skill("4", "31", "14", "6", "0.2");
    }
    void skill(const char* id, const char* type, const std::string& bullet, const char* times, const char* interval) {
        arena.row<PositiveSkillConfig>({{"id", id}, {"type", type}, {"cd", "3"}, {"interval", interval}, {"time", "2.5"}, {"radius", "8"},
                                        {"targetradius", "6"}, {"times", times}, {"angle", "20"}, {"bullets", "[" + bullet + "]"}});
        arena.row<SkillConfig>({{"id", id}});
        hero->AddSkill(std::stoi(id));
    }
    Vec3 somewhereNear(float least, float most) const { return hero->Pos() + somewhere() * (least + Utils::Range(most - least)); }

    void frame() {
        while (static_cast<int>(UnitMgr::GetInstance().mMonsterLst.size()) < monsters)
            arena.monster(1, somewhereNear(8, 30)).AddBuff(1);
        const Shot shot{EUnitType::Hero, EAttackType::Sword, 100, 20, 2};
        for (int i = count(1); i < areas; ++i) fire(shot, 1, {.pos = somewhereNear(0, 12)});
        for (int i = count(2); i < swords; ++i) fire(shot, 2, {.pos = somewhereNear(0, 5), .dir = somewhere()});
        const float time = static_cast<float>(loop.time().now) * 0.3f;
        hero->OpMove(std::cos(time), std::sin(time));
        loop.frame(1 / 60.0f);
    }
    static int count(int32_t bulletId) {
        return static_cast<int>(std::ranges::count(BulletMgr::GetInstance().bullets(), bulletId,
                                                   [](const IBulletBase* bullet) { return bullet->mCfg->id; }));
    }
};

struct CountHits : PassiveAction {
    int64_t hits = 0;
    void onHit(EAttackType, LogicMonster&, int32_t, int32_t) override { ++hits; }
};

void Battle_Frame(benchmark::State& state) {
    Battle battle(static_cast<int>(state.range(0)), static_cast<int>(state.range(1)), static_cast<int>(state.range(2)),
                state.range(3) ? "0.25" : "0");
    auto* const counter = new CountHits;
    battle.hero->mActions.add(std::unique_ptr<PassiveAction>(counter), momentsOf<CountHits>());
    for (int i = 0; i < 900; ++i) battle.frame();
    counter->hits = 0;
    const int64_t allocations = sAllocations, numbers = MapUIMgr::GetInstance().shown(), kills = UnitMgr::GetInstance().mKillCount;
    for (auto _ : state) battle.frame();
    const auto perFrame = [&](int64_t count) { return static_cast<double>(count) / static_cast<double>(state.iterations()); };
    state.counters["allocations"] = perFrame(sAllocations - allocations);
    state.counters["numbers"] = perFrame(MapUIMgr::GetInstance().shown() - numbers);
    state.counters["hits"] = perFrame(counter->hits);
    state.counters["kills"] = perFrame(UnitMgr::GetInstance().mKillCount - kills);
}

/// The same walks and strikes as a plain loop over a grid, with nothing around them: what any battle of this size costs.
class PlainBattle {
   public:
    PlainBattle(int monsters, int areas, int swords, float interval) : mInterval(interval) {
        dice().seed(1);
        for (int i = 0; i < monsters; ++i) mMonsters.push_back({somewhere() * 20, somewhere() * Utils::Range(Crowded), 3000});
        mAreas.resize(size_t(areas));
        mSwords.resize(size_t(swords));
    }
    void frame() {
        constexpr float dt = 1 / 60.0f;
        mHero = mHero + directionAt(mTime * 0.3f) * (4 * dt);
        mTime += dt;
        for (Monster& one : mMonsters) {
            const Vec3 way = mHero + one.spot - one.pos;
            if (const float left = length(way); left > 0.1f) one.pos = one.pos + way * (2 * dt / left);
        }
        sort();
        for (Area& area : mAreas) {
            if ((area.left -= dt) <= 0) area = {mHero + somewhere() * Utils::Range(12), 3, 0};
            if ((area.wait -= dt) > 0) continue;
            area.wait = mInterval;
            near(area.pos, 1.5f + Body, [this](Monster& one) { strike(one); });
        }
        for (Sword& sword : mSwords) {
            if ((sword.left -= dt) <= 0) sword = {mHero + somewhere() * Utils::Range(5), somewhere(), 3};
            const Vec3 before = sword.pos;
            sword.pos = sword.pos + sword.direction * (8 * dt);
            near(sword.pos, 0.3f + Body, [&](Monster& one) {  // those that it begins to touch
                if (length(one.pos - before) > 0.3f + Body) strike(one);
            });
        }
    }
    int64_t hits = 0;

   private:
    static constexpr int Cells = 64;  // of a metre and a half, around the hero
    static constexpr float CellSize = 1.5f, Body = 0.4f, Crowded = 14;
    struct Monster {
        Vec3 pos, spot;
        int32_t hp;
    };
    struct Area {
        Vec3 pos;
        float left = 0, wait = 0;
    };
    struct Sword {
        Vec3 pos, direction;
        float left = 0;
    };
    void strike(Monster& one) {
        ++hits;
        if ((one.hp -= 10) <= 0) one = {mHero + somewhere() * 20, one.spot, 3000};
    }
    int cell(float at, float middle) const { return std::clamp(toInt((at - middle) / CellSize) + Cells / 2, 0, Cells - 1); }
    void sort() {
        mFirst.fill(0);
        for (const Monster& one : mMonsters) ++mFirst[placeOf(one) + 1];
        for (size_t i = 1; i < mFirst.size(); ++i) mFirst[i] += mFirst[i - 1];
        mOrder.resize(mMonsters.size());
        auto next = mFirst;
        for (Monster& one : mMonsters) mOrder[next[placeOf(one)]++] = &one;
    }
    size_t placeOf(const Monster& one) const { return size_t(cell(one.pos.z, mHero.z) * Cells + cell(one.pos.x, mHero.x)); }
    template <class Act>
    void near(Vec3 pos, float radius, Act act) {
        for (int z = cell(pos.z - radius, mHero.z); z <= cell(pos.z + radius, mHero.z); ++z)
            for (int x = cell(pos.x - radius, mHero.x); x <= cell(pos.x + radius, mHero.x); ++x)
                for (size_t i = mFirst[size_t(z * Cells + x)]; i < mFirst[size_t(z * Cells + x) + 1]; ++i)
                    if (length(mOrder[i]->pos - pos) <= radius) act(*mOrder[i]);
    }
    float mTime = 0;
    const float mInterval;
    Vec3 mHero;
    std::vector<Monster> mMonsters;
    std::vector<Area> mAreas;
    std::vector<Sword> mSwords;
    std::array<uint32_t, Cells * Cells + 1> mFirst;
    std::vector<Monster*> mOrder;
};
void Battle_PlainLoop(benchmark::State& state) {
    PlainBattle battle(static_cast<int>(state.range(0)), static_cast<int>(state.range(1)), static_cast<int>(state.range(2)),
                       state.range(3) ? 0.25f : 0);
    for (int i = 0; i < 900; ++i) battle.frame();
    battle.hits = 0;
    for (auto _ : state) battle.frame();
    state.counters["hits"] = static_cast<double>(battle.hits) / static_cast<double>(state.iterations());
}

// Monsters, areas, swords; whether areas strike four times a second or in every frame.
void sizes(benchmark::internal::Benchmark* bench) {
    for (const auto& size : std::vector<std::vector<int64_t>>{{1000, 300, 200, 1}, {1000, 300, 200, 0}, {1000, 300, 0, 1},
                                                              {1000, 0, 200, 1}, {1000, 0, 0, 1}, {100, 30, 20, 1}})
        bench->Args(size);
    bench->Unit(benchmark::kMillisecond);
}
BENCHMARK(Battle_Frame)->Apply(sizes);
BENCHMARK(Battle_PlainLoop)->Apply(sizes);

/// What a long battle left lying about, while the hero walks among it.
void Battle_Props(benchmark::State& state) {
    Battle battle(0, 0, 0);
    battle.arena.model(40, R"({"name": "drop", "components": [{"class": "PropAnimItem"}], "children": [{"name": "thing", "components": [{"class": "BoxFigure"}]}]})");
    battle.arena.row<MapPropConfig>({{"id", "1"}, {"poolType", "2"}, {"modelId", "40"}, {"radius", "30"}});
    for (int64_t i = 0; i < state.range(0); ++i) MapMgr::GetInstance().addProps(battle.hero->Pos(), 1, false);
    for (int i = 0; i < 100; ++i) battle.frame();
    for (auto _ : state) battle.frame();
    state.counters["lying"] = static_cast<double>(MapMgr::GetInstance().items().size());
}
BENCHMARK(Battle_Props)->Arg(0)->Arg(2000)->Unit(benchmark::kMillisecond);

/// The ways over a realm: its ground in tiles, and what stands on it.
void Battle_Ways(benchmark::State& state) {
    std::vector<Block> blocks;
    const auto add = [&](Vec3 at, float width, float height) {
        Block& block = blocks.emplace_back();
        for (const Vec3 corner : {Vec3{0, 0, 0}, Vec3{0, 0, width}, Vec3{width, 0, width}, Vec3{width, 0, 0}}) {
            block.foot.push_back(at + corner);
            block.top.push_back(at + corner + Up * height);
        }
    };
    for (float x = 0; x < 80; x += 4)
        for (float z = 0; z < 80; z += 4) add({x, -0.2f, z}, 4, 0.2f);
    for (int i = 0; i < 100; ++i) add({Utils::Range(78), 0, Utils::Range(78)}, 2, 3);
    for (auto _ : state) benchmark::DoNotOptimize(Ways::build(blocks, {0, -12, 0}, {250, 12, 250}));
}
BENCHMARK(Battle_Ways)->Unit(benchmark::kMillisecond);

/// The trees alone, when everybody thinks as the boss with the longest one does. Each is ticked every 0.3 s of the battle.
void Battle_BossTrees(benchmark::State& state) {
    Battle battle(0, 0, 0);
    battle.arena.row<MonsterConfig>({{"id", "2"}, {"modelId", "2"}, {"hp", "1000000000"}, {"radius", "0.4"}, {"speed", "2000"}, {"atk", "1"},
                                     {"skills", "[1,1,1,1,1]"}});
    std::vector<BTTree*> trees;
    for (int i = 0; i < 1000; ++i) {
        trees.push_back(BTPoolMgr::GetInstance().Spawn(29));
        trees.back()->BindObject(battle.arena.monster(2, battle.somewhereNear(3, 30)));
        trees.back()->set("attackDis", 1.5f);
        trees.back()->set("moveDis", 1.0f);
    }
    constexpr size_t Frames = 18;
    size_t frame = 0;
    for (auto _ : state) {
        battle.frame();
        const auto begin = std::chrono::steady_clock::now();
        for (size_t i = ++frame % Frames; i < trees.size(); i += Frames) trees[i]->Tick(BTTree::Step);
        state.SetIterationTime(std::chrono::duration<double>(std::chrono::steady_clock::now() - begin).count());
    }
}
BENCHMARK(Battle_BossTrees)->UseManualTime()->Unit(benchmark::kMillisecond);

/// The game's own tables and models in place of the bench's, as long as it lasts.
struct SampleGame {
    SampleGame() {
        loadTables("content/tables");
        const std::string templates = "templates/", effects = templates + "effects/";
        std::map<std::string, std::string> texts;
        for (const auto& [name, text] : listedEffects(*readFile("content/" + effects + "list.json"), "list.json"))
            texts[effects + name + ".json"] = text;
        const auto read = [&](const std::string& file) { return texts.contains(file) ? texts[file] : readFile("content/" + file).value(); };
        const std::filesystem::path package = device().packagedFolder + "Resources";
        using enum std::filesystem::copy_options;
        std::filesystem::copy("content/motions", package / "motions", recursive | overwrite_existing);
        for (const auto& [id, row] : ModelConfig::GetInstance().mCfgDict) {
            auto& model = static_cast<ModelCfgItem&>(*row);
            if (!model.asset || !model.asset->starts_with(templates)) continue;
            model.bundle = "Resources";
            std::filesystem::create_directories((package / *model.asset).parent_path());
            std::ofstream(package / *model.asset) << composeTemplate(*model.asset, read);
        }
    }
    ~SampleGame() {
        for (const auto& [name, table] : ConfigRes::configRes()) table->Clear();
    }
};

/// Every skill of a hero's school with all that strengthens it, in the middle of monsters of the last realm, whom nothing fells.
void Battle_FullHero(benchmark::State& state) {
    Battle battle(0, 0, 0);
    battle.hero->Release();
    const SampleGame game;
    const auto school = static_cast<int32_t>(state.range(0));
    battle.hero = &battle.arena.hero(1 << 30, school - 1);
    auto* const counter = new CountHits;
    battle.hero->mActions.add(std::unique_ptr<PassiveAction>(counter), momentsOf<CountHits>());
    for (const auto row : SkillConfig::GetInstance().rows())
        if (const int32_t skill = row->id > 999 ? row->id / 10 : row->id; skill > school * 100 && skill <= school * 100 + 12)
            for (int32_t i = 0; i < std::max(row->passive ? row->times : 1, 1); ++i) battle.hero->AddSkill(row->id);
    for (int64_t i = 0; i < state.range(1); ++i) {
        UnitData& data = *battle.arena.monster(std::array{605, 606, 607, 609}[size_t(i % 4)], battle.somewhereNear(4, 15)).mData;
        data.mHp = data.mMaxHp = 1ll << 40;
    }
    for (int i = 0; i < 900; ++i) battle.loop.frame(1 / 60.0f);
    counter->hits = 0;
    const int64_t allocations = sAllocations;
    int64_t bullets = 0;
    for (auto _ : state) {
        battle.loop.frame(1 / 60.0f);
        bullets += static_cast<int64_t>(BulletMgr::GetInstance().bullets().size());
    }
    const auto perFrame = [&](int64_t count) { return static_cast<double>(count) / static_cast<double>(state.iterations()); };
    state.counters["allocations"] = perFrame(sAllocations - allocations);
    state.counters["bullets"] = perFrame(bullets);
    state.counters["hits"] = perFrame(counter->hits);
}
BENCHMARK(Battle_FullHero)->ArgNames({"school", "monsters"})->Args({2, 300})->Args({3, 300})->Args({4, 300})->Unit(benchmark::kMillisecond);

/// What the other thread does every 0.1 s.
void Battle_CrowdStep(benchmark::State& state) {
    Battle battle(static_cast<int>(state.range(0)), 0, 0);
    for (int i = 0; i < 900; ++i) battle.frame();
    std::vector<Walker> walkers;
    for (const LogicMonster* monster : UnitMgr::GetInstance().mMonsterLst) {
        const Vec3 pos = monster->Pos(), way = toward(pos, battle.hero->Pos()) * 2;
        walkers.push_back({.position = {pos.x, pos.z}, .wanted = {way.x, way.z}, .radius = 0.4f, .maxSpeed = 6, .id = monster->mUid});
    }
    Avoidance avoidance;
    for (auto _ : state) {
        std::vector<Walker> step = walkers;
        avoidance.step(step, {}, Crowd::Step);
    }
}
BENCHMARK(Battle_CrowdStep)->Arg(100)->Arg(1000)->Unit(benchmark::kMillisecond);
}  // namespace

// Measures frames of battles and parts of them, above all of a crowded battle: 1,000 monsters, each with a behaviour tree and
// a damaging buff, chase a hero who keeps moving, while 300 lasting damage areas and 200 flying swords hit them.
#include <atomic>
#include <map>

#include "assets/pool_mgr.h"
#include "battle/battle_fixture.h"
#include "battle/bullets/moving_bullets.h"
#include "battle/passives/passive_binding.h"
#include "battle/units/area_query.h"
#include "battle/units/unit_mgr.h"
#include "benchmark.h"
#include "content_builder/table_validator.h"
#include "content_builder/template_composer.h"
#include "platform/files/storage.h"
#include "platform/scene/nav_mesh.h"

static std::atomic<int64_t> sAllocations = 0;  // counted by operator new
void* operator new(size_t size) {
    ++sAllocations;
    if (void* memory = std::malloc(size)) return memory;
    throw std::bad_alloc();
}
void operator delete(void* memory) noexcept { std::free(memory); }
void operator delete(void* memory, size_t) noexcept { std::free(memory); }

namespace {
constexpr float Frame = 1 / 60.0f;  // seconds of game time
struct BattleSize {
    int monsters = 0, areas = 0, swords = 0;
    float interval = 0.25f;  // seconds between two hits of an area; 0: hits every frame
    auto operator<=>(const BattleSize&) const = default;
};
/// The averages of one frame: CPU seconds, hits, allocations.
struct FrameCost {
    double seconds, hits, allocations = 0;
};

/// A battle that keeps its size: each frame replaces killed monsters, expired areas and swords.
struct Battle {
    static constexpr int32_t AreaId = 1, SwordId = 2, ClawId = 3;  // bullets
    Loop loop;
    BattleFixture fixture{std::filesystem::temp_directory_path() / "battle_bench"};
    LogicHero* hero = nullptr;
    const BattleSize size;

    explicit Battle(BattleSize wanted = {}) : size(wanted) {
        gameRandom().seed(1);
        fixture.row<MonsterSkillConfig>({{"id", 1}, {"type", EMonsterSkillType::SkillNormal}, {"cd", 2},
                                         {"delay", 0.3}, {"time", 1}, {"interval", 0.1}, {"times", 1},
                                         {"bullet", "[3]"}, {"attackDis", 1.5}});
        fixture.row<MonsterConfig>({{"id", 1}, {"modelId", 2}, {"hp", 3000}, {"radius", 0.4}, {"speed", 2000},
                                    {"atk", 1}, {"ai", 15}, {"skills", "[1]"}, {"moveDis", 1}});
        bullet(AreaId, EBulletType::LongTimeRound, {{"damagemult", 0.1}, {"radius", 1.5}, {"time", 3}, {"effectId", 1},
                                                    {"hiteffect", 1}, {"interval", size.interval}});
        bullet(SwordId, EBulletType::MoveLine, {{"damagemult", 0.1}, {"pierce", 1000}, {"time", 3}, {"speed", 8},
                                                {"hiteffect", 1}, {"modelId", 11}});
        bullet(ClawId, EBulletType::Round, {{"damagemult", 1}, {"radius", 1}});
        fixture.row<EffectConfig>({{"id", 1}, {"modelId", 10}});
        PoolMgr::GetInstance().PreLoadPrefab(10, 2000);  // the most that are visible at a time
        fixture.row<BuffConfig>({{"id", 1}, {"type", EBuffType::BuffHpHit}, {"loop", 1}, {"interval", 0.5},
                                 {"propertyvalue", 2}});
        hero = &fixture.hero(1 << 30);
        // The skills of the hero: flying swords, a ring of swords, a formation and ice shards.
        bullet(11, EBulletType::BulletFeiJian, {{"damagemult", 1}, {"delay", 0.4}, {"radius", 3}, {"time", 5},
                                                {"speed", 12}, {"modelId", 11}});
        bullet(12, EBulletType::HuShenJianQi, {{"damagemult", 0.5}, {"anglespeed", 180}, {"modelId", 12}});
        bullet(13, EBulletType::QianHuanJianZhen, {{"damagemult", 0.2}, {"radius", 4}});
        bullet(14, EBulletType::Bullet_HanYingBingXian, {{"damagemult", 1}, {"time", 1}, {"speed", 15}, {"modelId", 11}});
        addSkill("1", EHeroSkillType::FeiJianShu, "[11]", "8", "0.1");
        addSkill("2", EHeroSkillType::SkillHuShenJianQi, "[12]", "3", "0.1");
        addSkill("3", EHeroSkillType::QianHuanJianZheng, "[13]", "1", "0.25");
        addSkill("4", EHeroSkillType::HanYingBingXian, "[14]", "6", "0.2");
    }
    void bullet(int32_t id, EBulletType type, BattleFixture::Cells cells) {
        cells.insert(cells.end(), {{"id", id}, {"type", type}});
        fixture.row<BulletConfig>(cells);
    }
    void addSkill(const char* id, EHeroSkillType type, const char* bullets, const char* times, const char* interval) {
        fixture.row<PositiveSkillConfig>({{"id", id}, {"type", type}, {"cd", 3}, {"interval", interval},
                                          {"time", 2.5}, {"radius", 8}, {"targetradius", 6}, {"times", times},
                                          {"angle", 20}, {"bullets", bullets}});
        fixture.row<SkillConfig>({{"id", id}});
        hero->AddSkill(std::stoi(id));
    }
    Vec3 randomPositionNearHero(float least, float most) const {
        return hero->Pos() + randomDirection() * (least + Utils::Range(most - least));
    }

    void frame() {
        while (static_cast<int>(UnitMgr::GetInstance().mMonsterLst.size()) < size.monsters)
            fixture.monster(1, randomPositionNearHero(8, 30)).AddBuff(1);
        const AttackStats shot{EUnitType::Hero, EAttackType::Sword, 100, 20, 2};
        for (int i = count(AreaId); i < size.areas; ++i) fire(shot, AreaId, {.pos = randomPositionNearHero(0, 12)});
        for (int i = count(SwordId); i < size.swords; ++i)
            fire(shot, SwordId, {.pos = randomPositionNearHero(0, 5), .dir = randomDirection()});
        const float time = static_cast<float>(loop.time().now) * 0.3f;
        hero->OpMove(std::cos(time), std::sin(time));
        loop.runFrame(Frame);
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

/// Returns the averages of 600 frames, after 3,000 frames of warm-up.
template <class Act>
FrameCost averageFrame(const int64_t& hits, Act frame) {
    constexpr int Before = 3000, Frames = 600;
    for (int i = 0; i < Before; ++i) frame();
    const int64_t hitsBefore = hits, allocations = sAllocations;
    const Stopwatch watch;
    for (int i = 0; i < Frames; ++i) frame();
    return {watch.seconds() / Frames, static_cast<double>(hits - hitsBefore) / Frames,
            static_cast<double>(sAllocations - allocations) / Frames};
}
FrameCost battle(const BattleSize& size) {
    Battle battle(size);
    auto* const counter = new CountHits;
    battle.hero->mActions.add(std::unique_ptr<PassiveAction>(counter), eventsOf<CountHits>());
    return averageFrame(counter->hits, [&] { battle.frame(); });
}

/// Baseline: the same movement and hits as plain loops over a grid, without the game's architecture. A battle of this size cannot
/// cost less.
class BaselineBattle {
   public:
    explicit BaselineBattle(const BattleSize& size) : mInterval(size.interval) {
        gameRandom().seed(1);
        for (int i = 0; i < size.monsters; ++i)
            mMonsters.push_back({randomDirection() * 20, randomDirection() * Utils::Range(CrowdRadius), 3000});
        mAreas.resize(size_t(size.areas));
        mSwords.resize(size_t(size.swords));
    }
    void frame() {
        constexpr float dt = Frame;
        mHero = mHero + directionFromAngle(mTime * 0.3f) * (4 * dt);
        mTime += dt;
        for (Monster& one : mMonsters) {
            const Vec3 way = mHero + one.spot - one.pos;
            if (const float left = length(way); left > 0.1f) one.pos = one.pos + way * (2 * dt / left);
        }
        sort();
        for (Area& area : mAreas) {
            if ((area.left -= dt) <= 0) area = {mHero + randomDirection() * Utils::Range(12), 3, 0};
            if ((area.wait -= dt) > 0) continue;
            area.wait = mInterval;
            near(area.pos, 1.5f + Body, [this](Monster& one) { strike(one); });
        }
        for (Sword& sword : mSwords) {
            if ((sword.left -= dt) <= 0) sword = {mHero + randomDirection() * Utils::Range(5), randomDirection(), 3};
            const Vec3 before = sword.pos;
            sword.pos = sword.pos + sword.direction * (8 * dt);
            near(sword.pos, 0.3f + Body, [&](Monster& one) {  // only at the first contact
                if (length(one.pos - before) > 0.3f + Body) strike(one);
            });
        }
    }
    int64_t hits = 0;

   private:
    static constexpr int Cells = 64;  // cells of 1.5 m in each direction, centred on the hero
    static constexpr float CellSize = 1.5f, Body = 0.4f, CrowdRadius = 20;
    struct Monster {
        Vec3 pos, spot;  // spot: the place to which the monster walks, relative to the hero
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
        if ((one.hp -= 10) <= 0) one = {mHero + randomDirection() * 20, one.spot, 3000};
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
FrameCost measureBaseline(const BattleSize& size) {
    BaselineBattle battle(size);
    return averageFrame(battle.hits, [&] { battle.frame(); });
}

/// Measures each battle once; several lines of the benchmark use the result.
const FrameCost& cachedCost(FrameCost (*measure)(const BattleSize&), const BattleSize& size) {
    static std::map<std::pair<FrameCost (*)(const BattleSize&), BattleSize>, FrameCost> known;
    const auto [found, isNew] = known.try_emplace({measure, size});
    if (isNew) found->second = measure(size);
    return found->second;
}

/// Returns the time of a frame in which the hero walks among `count` pickups.
double pickupsFrame(int count) {
    Battle battle;
    battle.fixture.model(40, R"({"name": "drop", "components": [{"class": "PropAnimItem"}],
                                 "children": [{"name": "thing", "components": [{"class": "BoxFigure"}]}]})");
    battle.fixture.row<MapPropConfig>({{"id", 1}, {"poolType", 2}, {"modelId", 40}, {"radius", 30}});
    for (int i = 0; i < count; ++i) MapMgr::GetInstance().addProps(battle.hero->Pos(), 1, false);
    for (int i = 0; i < 100; ++i) battle.frame();
    return secondsPerCall([&] { battle.frame(); });
}

/// Builds the nav mesh of a dungeon: 400 ground tiles and 100 obstacles.
double buildNavMesh() {
    std::vector<Block> blocks;
    const auto add = [&](Vec3 at, float width, float height) {
        Block& block = blocks.emplace_back();
        for (const Vec3 corner : {Vec3{0, 0, 0}, Vec3{0, 0, width}, Vec3{width, 0, width}, Vec3{width, 0, 0}}) {
            block.base.push_back(at + corner);
            block.top.push_back(at + corner + Up * height);
        }
    };
    for (float x = 0; x < 80; x += 4)
        for (float z = 0; z < 80; z += 4) add({x, -0.2f, z}, 4, 0.2f);
    for (int i = 0; i < 100; ++i) add({Utils::Range(78), 0, Utils::Range(78)}, 2, 3);
    return secondsPerCall([&] { doNotOptimize(NavMesh::build(blocks, {0, -12, 0}, {250, 12, 250}).get()); });
}

/// Measures only the behaviour trees, with the longest boss tree for all 1,000 monsters. Each tree is ticked every
/// 0.3 s of game time, so a frame ticks one in 18.
double bossTreesUpdate() {
    Battle battle;
    battle.fixture.row<MonsterConfig>({{"id", 2}, {"modelId", 2}, {"hp", 1000000000}, {"radius", 0.4}, {"speed", 2000},
                                       {"atk", 1}, {"skills", "[1,1,1,1,1]"}});
    std::vector<BTTree*> trees;
    for (int i = 0; i < 1000; ++i) {
        trees.push_back(BTPoolMgr::GetInstance().Spawn(29));
        trees.back()->BindObject(battle.fixture.monster(2, battle.randomPositionNearHero(3, 30)));
        trees.back()->set("attackDis", 1.5f);
        trees.back()->set("moveDis", 1.0f);
    }
    constexpr size_t Frames = 18;
    return smallestOf([&] {
        double seconds = 0;
        for (size_t frame = 0; frame < Frames; ++frame) {
            battle.frame();
            const Stopwatch watch;
            for (size_t i = frame; i < trees.size(); i += Frames) trees[i]->Tick(BTTree::TickInterval);
            seconds += watch.seconds();
        }
        return seconds / Frames;
    });
}

/// Replaces the benchmark's tables and models by those of the sample game until it is destroyed.
struct SampleGame {
    SampleGame() {
        loadTables("content/tables");
        const std::string templates = "templates/", effects = templates + "effects/";
        std::map<std::string, std::string> texts;
        for (const auto& [name, text] : expandEffectList(*readFile("content/" + effects + "list.json"), "list.json"))
            texts[effects + name + ".json"] = text;
        const auto read = [&](const std::string& file) {
            return texts.contains(file) ? texts[file] : readFile("content/" + file).value();
        };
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

/// Returns the time of a frame in which a hero with all skills of a school and their upgrades fights 300 monsters of the last
/// dungeon, which cannot be killed.
double allSkillsFrame(int32_t school) {
    Battle battle;
    battle.hero->Release();
    const SampleGame game;
    battle.hero = &battle.fixture.hero(1 << 30, school - 1);
    for (const auto row : SkillConfig::GetInstance().rows())  // 201 is a skill of school 2, 2011 its first upgrade
        if (const int32_t skill = row->id > 999 ? row->id / 10 : row->id; skill > school * 100 && skill <= school * 100 + 12)
            for (int32_t i = 0; i < std::max(row->passive ? row->times : 1, 1); ++i) battle.hero->AddSkill(row->id);
    for (size_t i = 0; i < 300; ++i) {
        constexpr std::array Monsters{605, 606, 607, 609};
        UnitData& data = *battle.fixture.monster(Monsters[i % Monsters.size()], battle.randomPositionNearHero(4, 15)).mData;
        data.mHp = data.mMaxHp = 1ll << 40;
    }
    return averageFrame(0, [&] { battle.loop.runFrame(Frame); }).seconds;
}

/// Measures one update of the crowd simulation, which the game runs every 0.1 s on its own thread.
double crowdUpdate(int monsters) {
    Battle battle({monsters});
    for (int i = 0; i < 900; ++i) battle.frame();
    std::vector<AgentState> walkers;
    for (const LogicMonster* monster : UnitMgr::GetInstance().mMonsterLst) {
        const Vec3 pos = monster->Pos(), way = directionTo(pos, battle.hero->Pos()) * 2;
        walkers.push_back({.position = {pos.x, pos.z}, .preferredVelocity = {way.x, way.z}, .radius = 0.4f, .maxSpeed = 6,
                           .id = monster->mUid});
    }
    Avoidance avoidance;
    return secondsPerCall([&] {
        std::vector<AgentState> step = walkers;
        avoidance.simulate(step, {}, Crowd::TimeStep);
    });
}

/// Compares a frame of a battle of this size with one of the baseline.
Benchmark frameOf(const char* name, const BattleSize& size, Limit limit = {}) {
    return {name, [=] { return cachedCost(battle, size).seconds; },
            "plain loops", [=] { return cachedCost(measureBaseline, size).seconds; }, limit};
}
const BattleSize Crowded{1000, 300, 200};
const BenchmarkGroup rows({
    frameOf("battle frame, 1,000 monsters, 300 damage areas, 200 flying swords", Crowded, ms(0.7)),
    {"  the same battle, hits in a frame", [] { return cachedCost(battle, Crowded).hits; },
     "plain loops", [] { return cachedCost(measureBaseline, Crowded).hits; }, {}, ""},
    {"  the same battle, memory allocations in a frame", [] { return cachedCost(battle, Crowded).allocations; }, "", {}, {1}, ""},
    frameOf("battle frame, 1,000 monsters, 300 areas with 60 hits/s, 200 swords", {1000, 300, 200, 0}),
    frameOf("battle frame, 1,000 monsters, 300 areas", {1000, 300}),
    frameOf("battle frame, 1,000 monsters, 200 swords", {1000, 0, 200}),
    frameOf("battle frame, 1,000 monsters", {1000}),
    frameOf("battle frame, 100 monsters, 30 areas, 20 swords", {100, 30, 20}),
    {"battle frame, 2,000 pickups", [] { return pickupsFrame(2000); }, "no pickups", [] { return pickupsFrame(0); }},
    {"battle frame, 300 monsters, sword hero with all skills", [] { return allSkillsFrame(2); }, "", {}, ms(3)},
    {"battle frame, 300 monsters, thunder hero with all skills", [] { return allSkillsFrame(3); }, "", {}, ms(3)},
    {"battle frame, 300 monsters, ice hero with all skills", [] { return allSkillsFrame(4); }, "", {}, ms(3)},
    {"battle frame, only the behaviour trees of 1,000 bosses", bossTreesUpdate, "", {}, ms(0.1)},
    {"battle, one update of crowd avoidance for 1,000 monsters", [] { return crowdUpdate(1000); },
     "100 monsters", [] { return crowdUpdate(100); }},
    {"battle, building the nav mesh of a dungeon", buildNavMesh, "", {}, ms(500)},
});
}  // namespace

#include "battle/run/monster_spawner.h"

#include "battle/bullets/monster_bullets.h"
#include "battle/core/countdown.h"
#include "battle/core/directions.h"
#include "battle/core/game_consts.h"
#include "battle/core/random.h"
#include "battle/core/table_rows.h"
#include "battle/game_mgr.h"
#include "battle/map/map_mgr.h"
#include "battle/run/preload.h"
#include "battle/units/unit_mgr.h"
#include "config/cell_parser.h"
#include "config/tables/maps.h"
#include "config/tables/skills.h"
#include "config/tables/units.h"
#include "foundation/log.h"
#include "foundation/notify_mgr.h"
#include "foundation/utils.h"
#include "platform/class_binding.h"
#include "platform/files/json.h"

static BIND_ENUM(EBossState);

/// Parses lists of monster ids from a table cell. An invalid cell is logged and spawns nothing, but the run goes on.
static MonsterSpawner::Groups parseGroups(const column::Text& text) {
    if (text.value_or("").empty()) return {};
    try {
        column::Objects lists;
        parseCell(*text, lists);
        MonsterSpawner::Groups groups;
        for (const Value& list : *lists) {
            auto& group = groups.emplace_back();
            for (const Value& id : listOf(list)) group.push_back(toInt(numberOf(id)));
        }
        return groups;
    } catch (const std::exception& error) {
        Log::e("the monsters ", *text, ": ", error.what());
        return {};
    }
}
static std::vector<int32_t> groupAt(const MonsterSpawner::Groups& groups, int32_t stage) {
    return static_cast<size_t>(stage) < groups.size() ? groups[size_t(stage)] : std::vector<int32_t>();
}
/// Returns the first stage whose number of kills is still ahead, or -1 after the last stage.
static int32_t nextStage(const column::Ints& counts, int32_t kills) {
    for (int32_t i = 0; i < sizeOf(counts); ++i)
        if (idAt(counts, i) > kills) return i;
    return -1;
}

// ------------------------------------------------------------------ stages

void MonsterSpawner::initMapData(const std::shared_ptr<MapCfgItem>& mapCfg) {
    if (!mapCfg) throw ArgumentError("there is no such map");
    const bool isReady = minitMap;
    *this = MonsterSpawner(*mUnits);
    minitMap = isReady;
    mMapCfg = mapCfg;
    mNormalMonsterPool = parseGroups(mapCfg->normalmonsters);
    mElitistMonsterPool = parseGroups(mapCfg->elitistmonsters);
    mBossMonsterPool = parseGroups(mapCfg->bossmonsters);
    for (int32_t i = 0; i < sizeOf(mapCfg->bosspercount); ++i) mTotalBossCount += idAt(mapCfg->bosspercount, i);
    mBossKillTarget = mTotalBossCount;
    Log::d("初始化  boss总数量  count=", mTotalBossCount);
    loadSpawnLimits(nextStage(mapCfg->killcount, 0));
    loadMonsterGroup(nextStage(mapCfg->normalcount, 0));
    loadElites(nextStage(mapCfg->elitistcount, 0));
    loadBosses(nextStage(mapCfg->bosscount, -1));
    mUnits->mEventDataLst = readSchedule(*mapCfg);
}

void MonsterSpawner::PreLoadMonsters() const {
    GamePreLoadMgr& preload = GamePreLoadMgr::GetInstance();
    for (const Groups* pool : {&mNormalMonsterPool, &mElitistMonsterPool, &mBossMonsterPool})
        for (const auto& group : *pool)
            for (const int32_t id : group) {
                const auto row = findRow<MonsterConfig>(id);
                if (!row) continue;
                preload.AddPreLoadUnitModel(row->modelId);
                for (int32_t i = 0; i < sizeOf(row->skills); ++i)
                    preload.AddPreLoadMonsterSkill(findRow<MonsterSkillConfig>(idAt(row->skills, i)));
            }
}

// After the last stage (-1) the values stay as they are.
void MonsterSpawner::loadSpawnLimits(int32_t stage) {
    if (stage < 0) return;
    mMaxKillCount = idAt(mMapCfg->killcount, stage);
    mStayMaxCount = idAt(mMapCfg->existmonsters, stage);
    mMaxDetectInterval = valueAt(mMapCfg->detectinterval, stage);
    mMaxPerBornCount = idAt(mMapCfg->perBornCount, stage);
}
void MonsterSpawner::loadMonsterGroup(int32_t stage) {
    if (stage < 0) return;
    mNormalCount = idAt(mMapCfg->normalcount, stage);
    mNormalMonsters = groupAt(mNormalMonsterPool, stage);
}
void MonsterSpawner::loadElites(int32_t stage) {
    if (stage < 0) return;
    mElitistTriggerCount = idAt(mMapCfg->elitistcount, stage);
    mElitistPerCount = idAt(mMapCfg->elitistpercount, stage);
    mElitistMonsters = groupAt(mElitistMonsterPool, stage);
}
void MonsterSpawner::loadBosses(int32_t stage) {
    if (stage < 0) return;
    mBossTriggerCount = idAt(mMapCfg->bosscount, stage);
    mBossMonsters = groupAt(mBossMonsterPool, stage);
    if (stage < sizeOf(mMapCfg->poisonouses)) mPoisonourId = idAt(mMapCfg->poisonouses, stage);
}

// ------------------------------------------------------------------ spawning

void MonsterSpawner::onUpdate(float dt) {
    if (mUpdateKill && (mKillUpdateTime += dt) >= 0.1f) {
        mKillUpdateTime = 0;
        mUpdateKill = false;
        raiseEvent(GameEvent::UpdateKillNum);
    }
    if (minitMap && intervalElapsed(mDetectInterval, dt, mMaxDetectInterval)) checkNormalMonsters();
}

void MonsterSpawner::updateMonsterCount() { mStayMonsterCount = static_cast<int32_t>(mUnits->mMonsterLst.size()); }

void MonsterSpawner::checkNormalMonsters() {
    // Kills update the count. If the last monsters were removed in another way, no kill will follow.
    if (mStayMonsterCount >= mStayMaxCount && mUnits->mMonsterLst.empty()) updateMonsterCount();
    if (mInBoss || mStayMonsterCount >= mStayMaxCount || mNormalMonsters.empty()) return;
    const int32_t missing = mStayMaxCount - mStayMonsterCount;
    for (int32_t n = std::min(mMaxPerBornCount, missing); n > 0; --n) AddMonsters(*randomElement(mNormalMonsters));
}

void MonsterSpawner::AddMonsters(int32_t id, int32_t num) {
    const auto row = findRowOrLog<MonsterConfig>(id);
    for (; row && num > 0; --num) spawnNearHero(*row);
}
/// Spawns a monster 10 to 24 m from the hero. The first attempt is ahead of the hero, unless `borntype` is 1.
void MonsterSpawner::spawnNearHero(const MonsterCfgItem& row) {
    constexpr int Tries = 7;
    const MapMgr& map = MapMgr::GetInstance();
    for (int i = 0; i < Tries; ++i) {
        const bool ahead = i == 0 && row.borntype != 1;
        const Vec3 direction = ahead ? turned(mUnits->mMajor->MoveDirect(), Utils::Range(90) - 45) : randomDirection();
        Vec3 pos = map.mCenterPos + direction * static_cast<float>(Utils::Random(10, 24));
        pos.y = 0.1f;
        if (!map.CheckCanBornMonster(pos)) continue;
        mUnits->AddMonster(row.id, pos);
        return;
    }
}

void MonsterSpawner::bornPotMonsters() {
    for (const Vec3 pos : MapMgr::GetInstance().CalacPotPoints(idAt(mMapCfg->potcount, mBossKillCount)))
        mUnits->AddMonster(mMapCfg->potid, pos);
}

// ------------------------------------------------------------------ kills

void MonsterSpawner::handleKill(LogicMonster& monster, int32_t skillId) {
    if (mInBoss && !monster.IsBoss()) return;  // only bosses count during a boss fight
    GameMgr::GetInstance().HandleMonsterDie(skillId, monster);
    if (mInBoss) return handleBossDie(monster);
    if (monster.mCfg->elite)
        ++mEliteKillCount;
    else if (monster.mCfg->pot)
        ++mKillPotCount;
    else
        AddKill();
    updateMonsterCount();
}

void MonsterSpawner::AddKill() {
    mUpdateKill = true;
    const int32_t kills = ++mKillCount;
    if (!mMapCfg) return;
    if (kills == mMaxKillCount) loadSpawnLimits(nextStage(mMapCfg->killcount, kills));
    if (kills == mNormalCount) loadMonsterGroup(nextStage(mMapCfg->normalcount, kills));
    if (kills == mElitistTriggerCount) {
        for (int32_t i = 0; i < mElitistPerCount && !mElitistMonsters.empty(); ++i) AddMonsters(*randomElement(mElitistMonsters));
        loadElites(nextStage(mMapCfg->elitistcount, kills));
    }
    if (kills == mBossTriggerCount) {
        BornBossMonsters();
        loadBosses(nextStage(mMapCfg->bosscount, kills));
    }
}

// ------------------------------------------------------------------ bosses

void MonsterSpawner::BornBossMonsters() {
    if (mBossMonsters.empty()) return;
    for (LogicMonster* monster : std::exchange(mUnits->mMonsterLst, {})) monster->ReleaseMonsterByBoss();
    updateMonsterCount();
    mUnits->mMajor->mSkillCdTime = 4;
    mCurBossCount = 0;
    raiseEvent(GameEvent::PlayBossUIEffect, {GameConsts::BossBornEffectId});
    MapMgr::GetInstance().AddBossEffect();
    mInBossState = mInBoss = true;
    mBossState = EBossState::Born1;
    mInBossTime = 2;
    raiseEvent(GameEvent::BossState, {2});
    MapMgr::GetInstance().PlayBossAudio();
    mCurBossBornLst = mBossMonsters;
    mPoisonourHandler.InitPoisonous(mPoisonourId);
}
/// Spawns a boss in the boss area. Several bosses stand side by side.
bool MonsterSpawner::AddBoss(int32_t id) {
    constexpr float Distance = 4;
    const Vec3 offset{static_cast<float>((mCurBossCount + 1) / 2) * (mCurBossCount % 2 ? Distance : -Distance), 0, 0};
    if (!mUnits->AddMonster(id, MapMgr::GetInstance().mBossCenterPos + offset)) return false;
    mLookBossLst.push_back(id);
    return true;
}

void MonsterSpawner::handleBossState(float dt) {
    if (!countDown(mInBossTime, dt)) return;
    int32_t missing = 0;
    switch (mBossState) {
        case EBossState::Born1:
            mBossState = EBossState::Born2;
            mInBossTime = 1;
            for (const int32_t id : std::exchange(mCurBossBornLst, {})) ++(AddBoss(id) ? mCurBossCount : missing);
            mTotalBossCount -= missing;  // a boss that cannot spawn counts as killed
            mBossKillTarget -= missing;
            if (missing > 0) checkBossesDefeated();
            break;
        case EBossState::Born2:
            mInBossState = false;
            raiseEvent(GameEvent::BossState, {3});
            break;
        case EBossState::Die:
            mInBossState = false;
            Loop::get().setTimeScale(1);
            GameMgr::GetInstance().mChoices.mInBossDie = false;
            if (!mInBoss) mUnits->mMajor->mIsFrozen = false;  // outside of a boss fight `handleBossDie` is not called
            bornPotMonsters();
            break;
    }
}

void MonsterSpawner::HandleBossDieState() {
    mUnits->mMajor->mIsFrozen = true;
    mBossState = EBossState::Die;
    mInBossState = true;
    mInBossTime = 0.5f;
    Loop::get().setTimeScale(0.2f);
    GameMgr::GetInstance().mChoices.mInBossDie = true;
    endShiSuns(false);
}

void MonsterSpawner::handleBossDie(LogicMonster& boss) {
    GameMgr& game = GameMgr::GetInstance();
    handleBossLoot(boss.Pos());
    raiseEvent(GameEvent::PlayBossUIEffect, {GameConsts::BossDieEffectId});
    mInBossState = game.mChoices.mInBossDie = false;
    Loop::get().setTimeScale(1);
    --mCurBossCount;
    --mTotalBossCount;
    ++mBossKillCount;
    mUnits->mMajor->mIsFrozen = false;
    mBossLst.push_back(boss.mCfg->id);
    Log::d("boss死亡。。。。。totalBossCount=", mTotalBossCount, " curBossCount=", mCurBossCount);
    checkBossesDefeated();
    raiseEvent(GameEvent::HandleKillBoss);
}
void MonsterSpawner::handleBossLoot(Vec3 pos) {
    if (const auto loot = GameMgr::GetInstance().GetBossLoot(mBossKillCount)) MapMgr::GetInstance().addProps(pos, loot->id, true);
}
/// Wins the run if all bosses of the map are dead. Ends the boss fight if its own bosses are.
void MonsterSpawner::checkBossesDefeated() {
    if (mTotalBossCount < 1) {
        GameMgr::GetInstance().WinGameOver();
    } else if (mCurBossCount < 1) {
        mInBoss = false;
        mStayMonsterCount = 0;
        MapMgr::GetInstance().RemoveBossEffect();
        MapMgr::GetInstance().PlayNormalAudio();
    }
}

static std::string progress(int32_t done, int32_t target) { return std::to_string(done) + "/" + std::to_string(target); }
std::string MonsterSpawner::GetBossKillProgress() const { return progress(mBossKillCount, mBossKillTarget); }
std::string MonsterSpawner::GetNormalKillProgress() const { return progress(mKillCount, mBossTriggerCount); }

#pragma once
#include <memory>
#include <string>
#include <vector>

#include "battle/run/poison_zone.h"
#include "platform/enum.h"

class LogicMonster;
class UnitMgr;
struct MapCfgItem;
struct MonsterCfgItem;

/// Moments of a boss fight in which monsters stand still: before the bosses spawn, after that, and while a boss dies.
#define EBossState_MEMBERS(X) X(Born1, 0) X(Born2, 1) X(Die, 2)
ENUM(EBossState);

/// Spawns the monsters of a map: keeps a number of normal ones alive and adds elites and bosses at certain kill counts. A boss
/// fight removes all other monsters, and no normal ones spawn until its bosses are dead.
class MonsterSpawner {
   public:
    explicit MonsterSpawner(UnitMgr& units) : mUnits(&units) {}

    using Groups = std::vector<std::vector<int32_t>>;

    bool minitMap = false;      ///< spawning is enabled; set once the hero exists
    bool mInBoss = false;       ///< a boss fight is running
    bool mInBossState = false;  ///< the monsters stand still; `mBossState` says why
    EBossState mBossState = EBossState::Born1;
    int32_t mKillCount = 0, mEliteKillCount = 0, mKillPotCount = 0, mBossKillCount = 0;
    int32_t mMaxKillCount = 0;                    ///< kills at which the current stage ends
    int32_t mBossTriggerCount = 0;                ///< kills at which the next bosses spawn
    int32_t mBossKillTarget = 0;                  ///< number of bosses that have to be killed on this map
    std::vector<int32_t> mLookBossLst, mBossLst;  ///< ids of the bosses that have spawned; of those that have died
    // Written by passive skills.
    float mEliteBossHitMult = 1;  ///< damage factor against elites and bosses
    bool mHaveMiYao = false;      ///< the pickup `mMiYaoId` drops more often, by `mMiYaoPropRatio` percent
    int32_t mMiYaoId = 0, mMiYaoPropRatio = 0;

    PoisonousHandle mPoisonourHandler;

    void initMapData(const std::shared_ptr<MapCfgItem>& mapCfg);
    void HandleBossDieState();  ///< a boss begins its death animation
    void PreLoadMonsters() const;
    void SetInitMapFlag() { minitMap = true; }
    void WaitBornMonsters(float time) { mDetectInterval = time; }  ///< delays the next normal monsters
    void AddMonsters(int32_t id, int32_t num = 1);  ///< near the hero
    void AddKill();                                 ///< counts the kill of a normal monster
    void BornBossMonsters();                        ///< begins a boss fight; its bosses spawn 2 s later
    bool AddBoss(int32_t id);
    void handleBossLoot(Vec3 pos);
    void bornPotMonsters();  ///< places pots; `mBossKillCount` selects their number
    std::string GetBossKillProgress() const;
    std::string GetNormalKillProgress() const;

    void onUpdate(float dt);  ///< reports kills to the scripts and spawns normal monsters
    void handleBossState(float dt);
    void updateMonsterCount();
    void handleKill(LogicMonster& monster, int32_t skillId);  ///< called after the death animation

   private:
    void checkNormalMonsters();
    void spawnNearHero(const MonsterCfgItem& row);
    void loadSpawnLimits(int32_t stage);
    void loadMonsterGroup(int32_t stage);
    void loadElites(int32_t stage);
    void loadBosses(int32_t stage);
    void handleBossDie(LogicMonster& boss);
    void checkBossesDefeated();

    UnitMgr* mUnits;  // the owner; a pointer, because `initMapData` assigns a new spawner to `*this`
    RecordPtr<MapCfgItem> mMapCfg;
    Groups mNormalMonsterPool, mElitistMonsterPool, mBossMonsterPool;       // monster ids of each stage
    std::vector<int32_t> mNormalMonsters, mElitistMonsters, mBossMonsters;  // monster ids of the current stage

    // Normal monsters spawn every `mMaxDetectInterval` seconds, at most `mMaxPerBornCount` at once, while fewer than
    // `mStayMaxCount` monsters are alive.
    int32_t mStayMaxCount = 50, mMaxPerBornCount = 3;
    float mMaxDetectInterval = 0.3f, mDetectInterval = 0;  // `mDetectInterval`: seconds until the next spawn
    int32_t mStayMonsterCount = 0;                         // living monsters, as of the last spawn or kill
    int32_t mNormalCount = 0;                              // kills at which `mNormalMonsters` change
    int32_t mElitistTriggerCount = 25, mElitistPerCount = 2;  // kills at which the next elites spawn, and their number

    std::vector<int32_t> mCurBossBornLst;            // ids of the bosses of the current fight
    int32_t mCurBossCount = 0, mTotalBossCount = 0;  // bosses still to be killed: in the current fight, on the whole map
    int32_t mPoisonourId = 0;                        // poison of the next boss fight
    float mInBossTime = 3;                           // seconds until the current `mBossState` ends

    bool mUpdateKill = false;   // `mKillCount` has changed since it was reported to scripts
    float mKillUpdateTime = 0;  // seconds since then; the report follows after 0.1 s
};

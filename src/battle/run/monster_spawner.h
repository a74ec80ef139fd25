#pragma once
#include <memory>
#include <string>
#include <vector>

#include "battle/run/poison_zone.h"

class LogicMonster;
class UnitMgr;
struct MapCfgItem;
struct MonsterCfgItem;

/// Who comes, when and where: a crowd that is kept up to a number, elites and bosses at certain kills. A phase of bosses
/// clears the crowd and stops the births until all of them have fallen.
class MonsterSpawner {
   public:
    explicit MonsterSpawner(UnitMgr& units) : mUnits(&units) {}

    using Groups = std::vector<std::vector<int32_t>>;
    enum class EBossState : int32_t { Born1, Born2, Die };

    bool minitMap = false;         ///< the hero is there: births begin
    bool mInBoss = false;          ///< a phase of bosses
    bool mInBossState = false;     ///< they come or fall: no monster is stepped
    int32_t mKillCount = 0, mEliteKillCount = 0, mKillPotCount = 0, mBossKillCount = 0;
    int32_t mMaxKillCount = 0, mBossTriggerCount = 0, mBossKillTarget = 0;
    std::vector<int32_t> mLookBossLst, mBossLst;  ///< bosses that came, and that fell
    // Written by passive skills.
    float mEliteBossHitMult = 1;  ///< how much harder elites and bosses are hit
    bool mHaveMiYao = false;      ///< one kind of find drops more often
    int32_t mMiYaoId = 0, mMiYaoPropRatio = 0;

    PoisonousHandle mPoisonourHandler;

    void initMapData(const std::shared_ptr<MapCfgItem>& mapCfg);
    void HandleBossDieState();  ///< a boss begins to fall
    void PreLoadMonsters() const;
    void SetInitMapFlag() { minitMap = true; }
    void WaitBornMonsters(float time) { mDetectInterval = time; }
    void AddMonsters(int32_t id, int32_t num = 1);  ///< somewhere around the hero
    void AddKill();                                 ///< of an ordinary monster
    void BornBossMonsters();
    bool AddBoss(int32_t id);
    void handleBossLoot(Vec3 pos);
    void bornPotMonsters();
    std::string GetBossKillProgress() const;
    std::string GetNormalKillProgress() const;

    void onUpdate(float dt);  ///< tells of kills, and looks whether there is room for more monsters
    void handleBossState(float dt);
    void updateMonsterCount();
    void handleKill(LogicMonster& monster, int32_t skillId);  ///< its death was played to the end

   private:
    void checkNormalMonsters();
    void spawnNearHero(const MonsterCfgItem& row);
    void loadSpawnLimits(int32_t stage);
    void loadMonsterGroup(int32_t stage);
    void loadElites(int32_t stage);
    void loadBosses(int32_t stage);
    void handleBossDie(LogicMonster& boss);
    void checkBossesDefeated();

    UnitMgr* mUnits;  // whose they are
    RecordPtr<MapCfgItem> mMapCfg;
    Groups mNormalMonsterPool, mElitistMonsterPool, mBossMonsterPool;
    std::vector<int32_t> mNormalMonsters, mElitistMonsters, mBossMonsters, mCurBossBornLst;
    int32_t mStayMaxCount = 50, mMaxPerBornCount = 3, mNormalCount = 0;
    int32_t mElitistTriggerCount = 25, mElitistPerCount = 2;
    int32_t mStayMonsterCount = 0;  // as the last birth or kill left it
    int32_t mCurBossCount = 0, mTotalBossCount = 0, mPoisonourId = 0;
    float mDetectInterval = 0, mMaxDetectInterval = 0.3f, mKillUpdateTime = 0, mInBossTime = 3;
    bool mUpdateKill = false;
    EBossState mBossState = EBossState::Born1;
};

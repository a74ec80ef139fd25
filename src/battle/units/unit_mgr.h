#pragma once
#include "battle/crowd/crowd.h"
#include "battle/map_events/map_event.h"
#include "battle/passives/passive.h"
#include "battle/units/logic_hero.h"
#include "battle/units/logic_monster.h"
#include "battle/run/monster_spawner.h"

class HeroData;

/// Creates, updates and removes the units of a battle.
class UnitMgr : public SingletonBase<UnitMgr> {
   public:
    MonsterSpawner mSpawner{*this};
    PooledRef<LogicHero> mMajor;             ///< the hero; using it while it is null throws, which ends only the current update
    std::vector<LogicMonster*> mMonsterLst;  ///< in the order in which they spawned, so ordered by uid
    std::vector<LogicUnit*> mTeamLst;        ///< hero and pets
    Crowd mCrowd;
    MapEventSchedule mEventDataLst;  ///< events that have not started yet
    UpdateList<MapEvent> mEventLst;
    PassiveActions mActions;         ///< passive skills of scripts; exists before the hero does
    int32_t mRemoveCount = 0;        ///< used by scripts only
    static inline int32_t sUid = 1;  ///< uid of the next monster; never reset

    /// Updates in this order: damage numbers, crowd, passive skills, spawner, monsters, poison zone, hero and pets, map events.
    void onUpdate(float dt);

    /// Spawns the hero with the attributes and skills from the lobby; null if the row or the model is missing.
    LogicHero* AddMajor(Vec3 pos, const HeroData& data);
    LogicUnit* AddPet(int32_t id);  ///< spawns a pet beside the hero; null if its row or model is missing
    void RemoveTeamItem(LogicUnit& unit);
    void RemoveAllBornMonsters();  ///< kills the monsters that were shown before the hero spawned

    // Input of the player. Ignored while the game is paused.
    void OpMove(float dx, float dy);
    void OpRotation(float dx, float dy);
    void OpStopRotation();
    void OpStop();

    LogicMonster* AddMonster(int32_t id, Vec3 pos);                    ///< null if its row or model is missing
    LogicMonster* AddMonster(const RecordPtr<UnitMonsterData>& data);  ///< with data created by a script
    void AddGuideMonsters(int32_t id, float radius, int32_t count);  ///< for the tutorial: on a circle around the hero
    void RemoveMonster(LogicMonster& monster, int32_t skillId, EAttackType dieType);
    void RemoveMonsterBoom(LogicMonster& monster);   ///< it destroyed itself, which does not count as a kill
    void RemoveEventMonster(LogicMonster& monster);  ///< its event has ended, which does not count as a kill
    bool removeFromLists(LogicUnit& unit);           ///< returns true if it was one of the monsters
    MapEvent* AddMapEvent(int32_t id);
    void HandleMapEventStart();  ///< notifies passive skills and scripts
    void HandleMapEventSuccess(MapEvent& event);

    LogicMonster* GetMonster(int32_t uid) const;
    LogicMonster* GetOneMonster() const;
    std::vector<LogicMonster*> GetNearMonsters(Vec3 pos, float attackDis) const;  ///< living monsters at the height of `pos`
    /// The nearest living monster at the height of `pos`, at any distance.
    LogicMonster* GetNearestMonster(Vec3 pos, float attackDis) const;
    int32_t GetMonsterCount(Vec3 pos, float len) const;  ///< includes dying monsters
    /// The first living boss, otherwise a dying one, otherwise any monster; null if there are none.
    LogicMonster* GetBoss() const;

    // These count the damage for the skill and notify passive skills. A hit on a boss or an elite calls both.
    void HandleMonsterHurt(EAttackType attackType, int32_t skillId, LogicMonster& monster, int32_t damage);
    void HandleBossEliteHurt(EAttackType attackType, int32_t skillId, LogicMonster& monster, int32_t damage);

   protected:
    void onCreate() override;
    void OnDestory() override;

   private:
    LogicMonster* addAt(int32_t id, Vec3 pos);
    LogicMonster* add(UnitMonsterData& data);
    /// Notifies the passive skills of the hero, then those of scripts.
    template <class Hook, class... Args>
    void notifyPassives(PassiveActions::PassiveEvent event, Hook hook, Args&&... args) {
        if (mMajor) mMajor->mActions.notify(event, hook, args...);
        mActions.notify(event, hook, args...);
    }
    void startDueEvent(float dt);
};

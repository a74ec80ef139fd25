#pragma once
#include "battle/crowd/crowd.h"
#include "battle/map/map_event.h"
#include "battle/passives/passive.h"
#include "battle/units/logic_hero.h"
#include "battle/units/logic_monster.h"
#include "battle/run/monster_spawner.h"

class HeroData;

/// All units of one battle, and the step that drives them.
class UnitMgr : public SingletonBase<UnitMgr> {
   public:
    MonsterSpawner mSpawner{*this};
    PooledRef<LogicHero> mMajor;                 ///< using him where there is none is an error that ends one step
    std::vector<LogicMonster*> mMonsterLst;  ///< in the order of their births, and so of their uids
    std::vector<LogicUnit*> mTeamLst;        ///< the hero's side
    Crowd mCrowd;
    std::vector<MapEventData> mEventDataLst;  ///< those that are still to come
    UpdateList<MapEvent> mEventLst;
    PassiveActions mActions;  ///< what scripts let wait, also before there is a hero
    int32_t mRemoveCount = 0;          ///< kept for the scripts
    static inline int32_t sUid = 1;  ///< of the next monster, through all battles

    /// One step of the battle, in this order: numbers, the crowd, monsters, the hero's side, events.
    void onUpdate(float dt);

    LogicHero* AddMajor(Vec3 pos, const HeroData& data);  ///< as he stands in the lobby, and with his skills
    LogicUnit* AddPet(int32_t id);                        ///< walks beside the hero; null for one without a row or a model
    void RemoveTeamItem(LogicUnit& unit);
    void RemoveAllBornMonsters();                         ///< those who greeted the hero

    // What the player does; nothing while the game is paused.
    void OpMove(float dx, float dy);
    void OpRotation(float dx, float dy);
    void OpStopRotation();
    void OpStop();

    LogicMonster* AddMonster(int32_t id, Vec3 pos);  ///< null without its row or its model
    LogicMonster* AddMonster(const RecordPtr<UnitMonsterData>& data);  ///< with values that a script made
    LogicMonster* AddSummonMonsters(int32_t id, Vec3 pos) { return AddMonster(id, pos); }
    void AddGuideMonsters(int32_t id, float radius, int32_t count);  ///< in a ring around the hero
    void RemoveMonster(LogicMonster& monster, int32_t skillId, EAttackType dieType);
    void RemoveMonsterBoom(LogicMonster& monster);   ///< it blew itself up, which is no kill
    void RemoveEventMonster(LogicMonster& monster);  ///< its event is over, which is none either
    bool removeFromLists(LogicUnit& unit);                    ///< it is in no list any more; whether it was one of the monsters
    MapEvent* AddMapEvent(int32_t id);
    void HandleMapEventStart();  ///< tells the hero's passive skills and the scripts
    void HandleMapEventSuccess(MapEvent& event);

    LogicMonster* GetMonster(int32_t uid) const;
    LogicMonster* GetOneMonster() const;
    std::vector<LogicMonster*> GetNearMonsters(Vec3 pos, float attackDis) const;  ///< the living ones on its height
    LogicMonster* GetNearestMonster(Vec3 pos, float attackDis) const;             ///< of those, however far
    int32_t GetMonsterCount(Vec3 pos, float len) const;                           ///< with those who are dying
    LogicMonster* GetBoss() const;  ///< the first boss that lives; without one whoever is first

    void HandleMonsterHurt(EAttackType attackType, int32_t skillId, LogicMonster& monster, int32_t hurt);
    void HandleBossEliteHurt(EAttackType attackType, int32_t skillId, LogicMonster& monster, int32_t hurt);

   protected:
    void onCreate() override;
    void OnDestory() override;

   private:
    LogicMonster* addAt(int32_t id, Vec3 pos);
    LogicMonster* add(UnitMonsterData& data);
    /// First the hero's passive skills, then what scripts added.
    template <class Hook, class... Args>
    void notifyPassives(PassiveActions::PassiveEvent moment, Hook hook, Args&&... args) {
        if (mMajor) mMajor->mActions.notify(moment, hook, args...);
        mActions.notify(moment, hook, args...);
    }
    void startDueEvent(float dt);
};

#pragma once
#include <deque>
#include <functional>
#include <unordered_map>

#include "config/config_table.h"
#include "foundation/singleton.h"
#include "platform/coroutine.h"

struct BulletCfgItem;
struct MonsterSkillCfgItem;
struct PassiveSkillCfgItem;
struct PositiveSkillCfgItem;
struct SkillCfgItem;

/// Makes the models of a battle before they are first needed, one kind a frame.
class GamePreLoadMgr : public SingletonBase<GamePreLoadMgr> {
   public:
    void AddPreLoadUnitModel(int32_t id) { add(id, Unit); }
    void AddPreLoadModel(int32_t modelId) { add(modelId, Visual); }
    bool AddPreEffect(int32_t id);
    void AddPreLoadBullet(RowRef<BulletCfgItem> bullet);  ///< with all that it sets off
    void AddPreLoadPositiveSkill(RowRef<PositiveSkillCfgItem> skill);
    void AddPreLoadMonsterSkill(RowRef<MonsterSkillCfgItem> skill);
    void AddPreLoadPassiveSkill(RowRef<PassiveSkillCfgItem> skill);  ///< what it may fire or cast
    void AddPreLoadSkill(RowRef<SkillCfgItem> skill);                ///< either of the hero's
    /// Runs `over` as soon as all of them stand ready.
    void BeginPreLoad(std::function<void()> callback);
    void AddOverAction(std::function<void()> action) { mOverAction = std::move(action); }  ///< the same for a script, once
    void Clear();  ///< the models went with the battle

   private:
    enum Kind { Visual = 1, Unit = 2 };
    void add(int32_t id, Kind kind);
    Coroutine load(std::function<void()> callback);
    std::unordered_map<int32_t, Kind> mLoadedDict;
    std::deque<int32_t> mLoadQueue;
    std::function<void()> mOverAction;
};

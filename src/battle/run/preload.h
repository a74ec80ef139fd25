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

/// Creates the pooled objects of a battle before they are needed, one model per frame.
class GamePreLoadMgr : public SingletonBase<GamePreLoadMgr> {
   public:
    void AddPreLoadUnitModel(int32_t id) { add(id, Unit); }
    void AddPreLoadModel(int32_t modelId) { add(modelId, Visual); }
    bool AddPreEffect(int32_t id);  ///< returns false if there is no such effect
    void AddPreLoadBullet(RowRef<BulletCfgItem> bullet);  ///< with all bullets that it triggers
    void AddPreLoadPositiveSkill(RowRef<PositiveSkillCfgItem> skill);
    void AddPreLoadMonsterSkill(RowRef<MonsterSkillCfgItem> skill);
    void AddPreLoadPassiveSkill(RowRef<PassiveSkillCfgItem> skill);  ///< the bullets and skills that it may use
    void AddPreLoadSkill(RowRef<SkillCfgItem> skill);                ///< active or passive
    /// Calls `callback` after all objects have been created.
    void BeginPreLoad(std::function<void()> callback);
    /// For scripts: called once, after `callback`.
    void AddOverAction(std::function<void()> action) { mOverAction = std::move(action); }
    void Clear();  ///< call this when the pools are emptied

   private:
    enum Kind { Visual = 1, Unit = 2 };
    void add(int32_t id, Kind kind);
    Coroutine load(std::function<void()> callback);
    std::unordered_map<int32_t, Kind> mLoadedDict;
    std::deque<int32_t> mLoadQueue;
    std::function<void()> mOverAction;
};

#pragma once
#include <memory>
#include <unordered_map>
#include <vector>

#include "foundation/singleton.h"
#include "platform/enum.h"
#include "platform/fifo.h"

/// The pools of `PoolDataMgr`. The column `poolType` of `MapPropConfig` contains their numbers.
#define PoolEnum_MEMBERS(X) \
    X(MapData, 0) X(MapExpProp, 1) X(MapGoldProp, 2) X(MapBuffProp, 3) X(MapTaskProp, 5) X(MapSkillProp, 6) \
    X(MapPassiveSkillProp, 7) X(MapLiuPaiSkillProp, 8) X(MapRecoverHpProp, 9) X(MapCollectExpProp, 10) \
    X(MapItemProp, 11) X(MapDaoZangProp, 12) X(MapSceneSkillProp, 13) X(MapLunPanProp, 14) X(MapItemRender, 40) \
    X(MapTrapSpike, 50) X(MapTrapTripwire, 51) X(MapTrapGuardrail, 52) X(MapTrapShield, 53) \
    X(MapTrapBombBarrel, 54) X(MapTrapFireTotems, 55) X(MapTrapLightTotems, 56) X(FarmPlant, 80) \
    X(BuffEffectData, 90) X(UnitLogic, 100) X(UnitHero, 101) X(UnitMonster, 102) X(UnitNpc, 103) X(RoomItem, 199) \
    X(TileItem, 200) X(AppendItem, 400) X(Line, 500) X(Rect, 501) X(Circle, 502) X(Sector, 503) \
    X(ReleaseRenderData, 1001) X(Effect3D, 2001) X(EffectUI, 2002) X(PopMsg, 3001) X(PopReward, 3002) \
    X(PopTool, 3003) X(SkillData, 6000) X(PassiveSkillData, 6001) X(MonsterData, 6005) X(TechUI, 6006) \
    X(CookingUI, 6007) X(RepairUI, 6008)

ENUM(PoolEnum);

class PoolDataMgr;

/// Base of pooled data, such as the values of monsters, which is reused instead of allocated each time.
class IPoolData : public Object {
   public:
    IPoolData& operator=(const IPoolData&) { return *this; }  // an item that gets new values stays in its pool
    virtual void onCreate(PoolEnum) {}  ///< runs once after construction, not when the item is reused
    virtual void Release() = 0;         ///< returns the item to its pool by `PoolDataMgr::Despawn`

   private:
    friend class PoolDataMgr;
    PoolEnum mKey{};
    PoolDataMgr* mOwner = nullptr;  // null while the item is in its pool
};

/// Owns all pooled data. Callers keep an item in a `PooledRef`, which becomes null when the item returns to its pool.
/// Destroying the instance destroys all items.
class PoolDataMgr : public SingletonBase<PoolDataMgr> {
   public:
    /// Returns a new item, or the one that has been unused for longest. A reused item still has its old values.
    template <std::derived_from<IPoolData> T>
    T& Spawn(PoolEnum key) {
        auto& idle = mPoolDict[key];
        if (idle.empty()) return createItem<T>(key);
        T* item = dynamic_cast<T*>(idle.front());
        if (!item) throw CastError("this pool has items of another type");
        idle.pop();
        item->mOwner = this;
        return *item;
    }
    /// Returns an item to its pool. Does nothing if it is there already or belongs to another instance of the manager.
    void Despawn(PoolEnum key, IPoolData& item);
    bool Contains(PoolEnum key) const;  ///< whether the pool has an unused item

   private:
    template <class T>
    T& createItem(PoolEnum key) {
        auto owned = std::make_unique<T>();
        T& item = *owned;
        mItems.push_back(std::move(owned));
        item.mKey = key;
        item.mOwner = this;
        item.onCreate(key);  // last, because it may spawn other items
        return item;
    }
    std::vector<std::unique_ptr<IPoolData>> mItems;
    std::unordered_map<PoolEnum, Fifo<IPoolData*>> mPoolDict;
};

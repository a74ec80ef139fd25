#pragma once
#include <memory>
#include <unordered_map>
#include <vector>

#include "foundation/singleton.h"
#include "platform/fifo.h"

#define POOL_KEYS(X) \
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

enum class PoolEnum : int32_t {
#define X(name, value) name = value,
    POOL_KEYS(X)
#undef X
};

class PoolDataMgr;

/// Plain data that is used again and again: skills, props, monsters' values.
class IPoolData : public Object {
   public:
    virtual void onCreate(PoolEnum) {}  ///< once, when it is first made
    virtual void Release() = 0;         ///< gives itself back through `PoolDataMgr::Despawn`

   private:
    friend class PoolDataMgr;
    PoolEnum mKey{};
    PoolDataMgr* mOwner = nullptr;  // as long as somebody uses it
};

/// Owns pooled data and hands it out, the oldest first. Keep what you got by `PooledRef`; all of it ends with the instance.
class PoolDataMgr : public SingletonBase<PoolDataMgr> {
   public:
    /// A used one comes back as it was given away: the caller sets it up.
    template <std::derived_from<IPoolData> T>
    T& Spawn(PoolEnum key) {
        auto& idle = mPoolDict[key];
        if (idle.empty()) return createItem<T>(key);
        T* item = dynamic_cast<T*>(idle.front());
        if (!item) throw CastError("this pool holds things of another kind");
        idle.pop();
        item->mOwner = this;
        return *item;
    }
    /// Takes back what came from this pool. What is back already, or comes from an instance that was dropped, changes nothing.
    void Despawn(PoolEnum key, IPoolData& item);
    bool Contains(PoolEnum key) const;

   private:
    template <class T>
    T& createItem(PoolEnum key) {
        auto made = std::make_unique<T>();
        T& item = *made;
        mItems.push_back(std::move(made));
        item.mKey = key;
        item.mOwner = this;
        item.onCreate(key);  // which may take others
        return item;
    }
    std::vector<std::unique_ptr<IPoolData>> mItems;
    std::unordered_map<PoolEnum, Fifo<IPoolData*>> mPoolDict;
};

#pragma once
#include "battle/hud/map_ui_mgr.h"
#include "platform/value.h"

/// A bar over somebody's head. It looks as a component of the interface says whose child "hp" shows how full it is.
struct IHp : MapUI, std::enable_shared_from_this<IHp> {
    int32_t mType = 0;
    Ref<ui::Group> mUI;
    Vec3 worldPos;

    void Show() override;
    void Hide() override;
    void UpdatePos() override;
    void MoveTo(Vec3 pos);
    void UpdateHp(int32_t hp, int32_t maxHp);
    void Release();  ///< back to its pool
};

/// The bars, for scripts: they say how each kind looks, take one out, and put it where they want.
class MapUIPoolMgr : public SingletonBase<MapUIPoolMgr> {
   public:
    OrderedMap<int32_t, std::string> mNameDict;  ///< the address of each kind's component
    std::shared_ptr<IHp> Spawn(Vec3 pos, int32_t type);
    void Despawn(const std::shared_ptr<IHp>& bar);
    void Clear();  ///< the battle is over, and all bars with it

   private:
    Ref<ui::Group> mRoot;
    OrderedMap<int32_t, std::vector<std::shared_ptr<IHp>>> mPoolDict;
};

#pragma once
#include "battle/hud/map_ui_mgr.h"
#include "platform/value.h"

/// An HP bar above a unit: a UI component whose child `hp` shows how full it is.
struct IHp : MapUI, std::enable_shared_from_this<IHp> {
    int32_t mType = 0;
    Ref<ui::Group> mUI;
    Vec3 worldPos;

    void Show() override;
    void Hide() override;
    void UpdatePos() override;
    void MoveTo(Vec3 pos);
    void UpdateHp(int32_t hp, int32_t maxHp);
    ui::Element* child(const char* name) const { return mUI ? mUI->child(name) : nullptr; }
    void Release();  ///< returns the bar to its pool
};

/// Pool of HP bars, for scripts. They set a UI component for each type in `mNameDict`, then spawn and move the bars.
class MapUIPoolMgr : public SingletonBase<MapUIPoolMgr> {
   public:
    OrderedMap<int32_t, std::string> mNameDict;  ///< address of the UI component by type
    std::shared_ptr<IHp> Spawn(Vec3 pos, int32_t type);
    void Despawn(const std::shared_ptr<IHp>& bar);
    void Clear();  ///< removes all bars at the end of the battle

   private:
    Ref<ui::Group> mRoot;
    OrderedMap<int32_t, std::vector<std::shared_ptr<IHp>>> mPoolDict;
};

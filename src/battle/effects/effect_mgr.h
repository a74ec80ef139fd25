#pragma once
#include "config/config_table.h"
#include "foundation/singleton.h"

class EffectUIItem;
struct EffectCfgItem;
namespace ui {
class Group;
class Model;
}

/// Puts effects into the battle.
class EffectMgr : public SingletonBase<EffectMgr> {
   public:
    /// At a place below `parent`, turned by an angle about the vertical axis, in radians. Null without row or model.
    SceneObject* Add3DEffect(Transform* parent, RowRef<EffectCfgItem> cfg, Vec3 pos, float rotation, Vec3 size);
    /// The same, facing a direction of the world.
    SceneObject* Add3DEffect(Transform* parent, RowRef<EffectCfgItem> cfg, Vec3 pos, Vec3 rotation, Vec3 size);
    /// Within the interface: `wrapper` fills `parent` and shows it there. Null without row or model, or when it is made for the scene.
    EffectUIItem* AddUIEffect(ui::Group& parent, ui::Model& wrapper, int32_t id);
};

/// An effect on the ground of the map, by the number of its row; null for 0 and below. Most end by themselves; who wants to end
/// or change one keeps what these give.
class EffectItem* spawnEffect(int32_t effectId, Vec3 pos, float rotation = 0);
EffectItem* spawnEffect(int32_t effectId, Vec3 pos, Vec3 direction);
/// An effect on a unit, where the row wants it mounted.
EffectItem* spawnEffectOn(class LogicUnit& unit, int32_t effectId);

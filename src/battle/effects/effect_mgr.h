#pragma once
#include "config/config_table.h"
#include "foundation/singleton.h"

class EffectUIItem;
struct EffectCfgItem;
namespace ui {
class Group;
class Model;
}

/// Creates visual effects.
class EffectMgr : public SingletonBase<EffectMgr> {
   public:
    /// Creates an effect as a child of `parent`. `rotation` is the angle about the vertical axis in radians. Returns null without
    /// a row or a model.
    SceneObject* Add3DEffect(Transform* parent, RowRef<EffectCfgItem> cfg, Vec3 pos, float rotation, Vec3 size);
    /// Creates an effect that faces a direction in world space.
    SceneObject* Add3DEffect(Transform* parent, RowRef<EffectCfgItem> cfg, Vec3 pos, Vec3 direction, Vec3 size);
    /// Creates an effect in the UI: `wrapper` shows it and fills `parent`. Returns null without a row or a model, or if
    /// the effect has no `EffectUIItem`.
    EffectUIItem* AddUIEffect(ui::Group& parent, ui::Model& wrapper, int32_t id);
};

/// Shows an effect at a position of the map. Returns null for ids of 0 and below. Most effects release themselves; keep the
/// result only to change or to end one earlier.
class EffectItem* spawnEffect(int32_t effectId, Vec3 pos, float rotation = 0);
EffectItem* spawnEffect(int32_t effectId, Vec3 pos, Vec3 direction);
/// Shows an effect on a unit, at the mount point that its row names.
EffectItem* spawnEffectOn(class LogicUnit& unit, int32_t effectId);

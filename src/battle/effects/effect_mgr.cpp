#include "battle/effects/effect_mgr.h"

#include "assets/audio_manager.h"
#include "assets/pool_mgr.h"
#include "battle/core/table_rows.h"
#include "battle/effects/effect_item.h"
#include "battle/map/map_mgr.h"
#include "battle/units/logic_unit.h"
#include "config/tables/effects.h"
#include "foundation/utils.h"
#include "platform/class_binding.h"
#include "platform/ui/ui.h"

static SceneObject* createEffect(Transform* parent, RowRef<EffectCfgItem> cfg, Vec3 pos, Vec3 size) {
    SceneObject* const effect = cfg ? PoolMgr::GetInstance().LoadPrefab(cfg->modelId) : nullptr;
    if (!effect) return nullptr;
    Utils::AddChild(parent, &effect->transform(), false);
    effect->transform().setLocalPosition(pos);
    effect->transform().setLocalScale(size);
    return effect;
}
static SceneObject* playEffectSound(SceneObject* effect, RowRef<EffectCfgItem> cfg) {
    if (effect && cfg->audio > 0)
        AudioManager::GetInstance().Play3DOneShot(cfg->audio, effect->transform().position(), 0);
    return effect;
}

SceneObject* EffectMgr::Add3DEffect(Transform* parent, RowRef<EffectCfgItem> cfg, Vec3 pos, float rotation, Vec3 size) {
    SceneObject* const effect = createEffect(parent, cfg, pos, size);
    if (effect) effect->transform().setLocalRotation(Quat::fromAxisAngle({0, 1, 0}, rotation));
    return playEffectSound(effect, cfg);
}

SceneObject* EffectMgr::Add3DEffect(Transform* parent, RowRef<EffectCfgItem> cfg, Vec3 pos, Vec3 direction, Vec3 size) {
    SceneObject* const effect = createEffect(parent, cfg, pos, size);
    if (effect) effect->transform().setRotation(Quat::lookRotation(direction));
    return playEffectSound(effect, cfg);
}

EffectUIItem* EffectMgr::AddUIEffect(ui::Group& parent, ui::Model& wrapper, int32_t id) {
    const auto row = findRowOrLog<EffectConfig>(id);
    SceneObject* const effect = row ? PoolMgr::GetInstance().LoadPrefab(row->modelId) : nullptr;
    if (!effect) return nullptr;
    EffectUIItem* const item = effect->get<EffectUIItem>();
    if (!item) {
        logErrorThrottled("effect " + std::to_string(id) + " has no `EffectUIItem`");
        PoolMgr::GetInstance().Despawn(row->modelId, effect);
        return nullptr;
    }
    item->SetWrapper(wrapper);
    if (wrapper.parent() != &parent) parent.add(&wrapper);
    wrapper.setPlace(0, 0);
    wrapper.setSize(parent.width(), parent.height());
    if (row->audio > 0) AudioManager::GetInstance().PlayUI(row->audio);
    return item;
}

static EffectItem* itemOf(SceneObject* effect) { return effect ? effect->get<EffectItem>() : nullptr; }

static EffectItem* spawnOnMap(int32_t effectId, Vec3 pos, auto rotation) {
    if (effectId < 1) return nullptr;
    const auto row = findRowOrLog<EffectConfig>(effectId);
    return itemOf(EffectMgr::GetInstance().Add3DEffect(MapMgr::GetInstance().mEffect.get(), row, pos, rotation, {1, 1, 1}));
}
EffectItem* spawnEffect(int32_t effectId, Vec3 pos, float rotation) { return spawnOnMap(effectId, pos, rotation); }
EffectItem* spawnEffect(int32_t effectId, Vec3 pos, Vec3 direction) { return spawnOnMap(effectId, pos, direction); }

/// Does nothing if the unit is hidden: otherwise the effect would appear when the pooled unit is used again.
EffectItem* spawnEffectOn(LogicUnit& unit, int32_t effectId) {
    const auto row = findRowOrLog<EffectConfig>(effectId);
    if (effectId < 1 || !row || !unit.object().activeInHierarchy()) return nullptr;
    return itemOf(EffectMgr::GetInstance().Add3DEffect(unit.GetEffectPoint(row->mountType), row, {}, 0.0f, {1, 1, 1}));
}

/// The overloads for scripts: rotated by an angle, or facing a direction.
template <class Rotation>
static auto adds3DEffect = method([](EffectMgr& self, Transform* parent, const std::shared_ptr<EffectCfgItem>& row, Vec3 pos,
                                     Rotation rotation, Vec3 size) {
    const std::shared_ptr<ConfigItem> item = row;
    return self.Add3DEffect(parent, RowRef<EffectCfgItem>(row ? &item : nullptr), pos, rotation, size);
});

static ClassBinding<EffectMgr> effectMgr("EffectMgr", {
    {"GetInstance", property(&EffectMgr::GetInstance)},
    {"Add3DEffect", adds3DEffect<float>}, {"Add3DEffect", adds3DEffect<Vec3>},
    {"AddUIEffect", &EffectMgr::AddUIEffect},
});

// What lies on the map to be picked up.
#include "battle/map/map_data.h"

#include "assets/pool_data_mgr.h"
#include "assets/pool_mgr.h"
#include "battle/game_mgr.h"
#include "battle/map/map_mgr.h"
#include "battle/strike.h"
#include "battle/units/unit_mgr.h"

void MapData::initData(const std::shared_ptr<MapPropCfgItem>& cfg, int32_t uid, Vec3 pos) {
    mCfg = cfg;
    mUid = uid;
    const Vec3 way = somewhere();
    center = pos + way * ((0.3f + Utils::Range(0.7f)) * cfg->radius);
    begin();
}
void MapData::show() {
    SceneObject* const model = PoolMgr::GetInstance().LoadPrefab(mCfg->modelId);
    if (!model) return;
    Utils::AddChild(MapMgr::GetInstance().mProp.get(), &model->transform(), false);
    model->transform().setLocalPosition(center);
    mRender = model->get<PrefabNode>();
}

void MapData::RemovePropItem(Vec3 pos) {
    mCanSelect = false;
    mRender ? flyTo(pos) : Release();
}
void MapData::flyTo(Vec3 pos) {
    Loop::get().moveTo(mRender->transform(), pos, 0.2f, [item = Lease<MapData>(this)] {
        if (item) item->arriveNow();
    });
}
void MapData::arriveNow() {
    Release();
    if (LogicHero* hero = UnitMgr::GetInstance().mMajor.get()) arrive(*hero);
}
void MapData::count() const { GameMgr::GetInstance().AddPick(mCfg->id); }
void MapData::end() {
    if (mRender) Loop::get().stopMoving(mRender->transform());
}

// ------------------------------------------------------------------ what they do on arrival

namespace {
/// Flies to him from as far as he looks for things.
struct MapExpProp : MapData {
    bool CheckInRadius(Vec3) const override { return true; }
    void arrive(LogicHero& hero) override { hero.HandleCollectExp(mCfg->expNum); }
};
Known<MapData, MapExpProp> experience(PoolEnum::MapExpProp);
}  // namespace
static Prop gold(PoolEnum::MapGoldProp, [](LogicHero&, const MapPropCfgItem& row) { GameMgr::GetInstance().mRelicNum += row.expNum; });
static Prop relics(PoolEnum::MapDaoZangProp, [](LogicHero&, const MapPropCfgItem& row) {
    GameMgr::GetInstance().AddRelicNum(Utils::Random(row.minNum, row.expNum));
});
static Prop heals(PoolEnum::MapRecoverHpProp, [](LogicHero& hero, const MapPropCfgItem& row) {
    hero.RecoverRatioHp(static_cast<float>(row.expNum) * 0.001f);
    hero.PlayRecoverHpEffect(2);
});

// They queue a choice of skills.
static Prop skill(PoolEnum::MapSkillProp,
                  [](LogicHero&, const MapPropCfgItem& row) { GameMgr::GetInstance().HandleSelectPositiveSkill(row.sectprob); });
static Prop passiveSkill(PoolEnum::MapPassiveSkillProp,
                         [](LogicHero&, const MapPropCfgItem&) { GameMgr::GetInstance().HandleRandomPassiveSkill(); });
static Prop wheel(PoolEnum::MapLunPanProp, [](LogicHero&, const MapPropCfgItem& row) {
    if (sizeOf(row.value) > 2) GameMgr::GetInstance().HandleRandomLunPanSkill(idAt(row.value, 0), idAt(row.value, 1), idAt(row.value, 2));
});

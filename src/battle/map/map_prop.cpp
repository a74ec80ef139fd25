// Items that the hero can pick up, and their effects.
#include "assets/pool_mgr.h"
#include "battle/core/random.h"
#include "battle/core/table_rows.h"
#include "battle/core/type_binding.h"
#include "battle/game_mgr.h"
#include "battle/map/map_mgr.h"
#include "battle/map/map_prop.h"
#include "battle/units/unit_mgr.h"
#include "config/tables/maps.h"
#include "foundation/log.h"
#include "foundation/utils.h"

void MapProp::initData(int32_t id, int32_t uid, Vec3 pos, bool anim) {
    mResId = id;
    mUid = uid;
    mCfg = findRow<MapPropConfig>(id);
    mMapType = EMapType::Prop;
    mCanSelect = true;
    mInitPos = pos;
    const Vec3 direction = randomDirection();
    center = pos + direction * ((0.3f + Utils::Range(0.7f)) * (mCfg ? mCfg->radius : 0));
    mBound = {center, {0.2f, 0.2f, 0.2f}};
    onBegin();
    Show(anim);
    addToMap();
}
void MapProp::addToMap() {
    MapMgr& map = MapMgr::GetInstance();
    map.AddMapItem(*this);
    map.AddItem2Grid(toInt(center.x), toInt(center.z), *this);
    map.AddToNode(*this);
}
void MapProp::Show(bool anim) {
    if (mRender) return;
    if (!mCfg) return Log::e("道具配置为空 ResID:", mResId);  // the item exists, but is invisible
    SceneObject* const model = PoolMgr::GetInstance().LoadPrefab(mCfg->modelId);
    if (!model) return;
    Utils::AddChild(MapMgr::GetInstance().mProp.get(), &model->transform(), false);
    mRender = model->get<PropItem>();
    if (mRender) mRender->PlayInitAnim(mInitPos, center, anim);
}

void MapProp::RemovePropItem(Vec3 pos) {
    mCanSelect = false;
    mRender ? flyTo(pos) : Release();
}
void MapProp::flyTo(Vec3 pos) {
    mRender->StopAnim();
    Loop::get().moveTo(mRender->transform(), pos, 0.2f, [item = PooledRef<MapProp>(this)] {
        if (item) item->pickUpNow();
    });
}
void MapProp::pickUpNow() {
    Release();
    if (LogicHero* hero = UnitMgr::GetInstance().mMajor.get()) onPickedUp(*hero);
}
void MapProp::countPickup() const { GameMgr::GetInstance().AddPick(mCfg->id); }
void MapProp::onEnd() {
    MapData::onEnd();
    if (mRender) Loop::get().stopMoving(mRender->transform());
}

static BattleClassBinding<MapProp, MapData> mapProp("Game.Map.MapProp", {
    {"mCfg", &MapProp::mCfg},
    {"mRender", property(+[](MapProp& self) { return self.mRender.get(); })},
});

// ------------------------------------------------------------------ pickups that only need a function

namespace {
/// Whether a pickup flies to the hero when a magnet buff collects the whole map.
enum class Magnet : uint8_t { Ignores, Follows };

/// A pickup that calls a function when it reaches the hero.
template <void (*Apply)(LogicHero&, const MapPropCfgItem&), Magnet magnet>
struct Prop : MapProp {
    void RemoveProp(Vec3 pos) override {
        if (magnet == Magnet::Follows && mCanSelect) RemovePropItem(pos);
    }
    void onPickedUp(LogicHero& hero) override {
        countPickup();
        Apply(hero, *mCfg);
    }
};

/// Experience. Can be picked up in the whole pickup range of the hero, whatever range its row has.
struct MapExpProp : MapProp {
    int32_t mExpNum = 0;
    void onBegin() override { mExpNum = mCfg->expNum; }
    void UpdateExp(int32_t exp) override { mExpNum += exp; }
    bool CheckInRadius(Vec3) const override { return true; }
    void RemoveProp(Vec3 pos) override {
        if (mCanSelect) RemovePropItem(pos);
    }
    void CollectExpPropItems(Vec3 pos) override {
        if (!std::exchange(mCanSelect, false)) return;
        mRender ? flyTo(pos) : pickUpNow();
    }
    void onPickedUp(LogicHero& hero) override { hero.HandleCollectExp(mExpNum); }
};
TypeBinding<MapExpProp, MapProp> experience(PoolEnum::MapExpProp, "Game.Map.MapExpProp", {{"mExpNum", &MapExpProp::mExpNum}});

void addGold(LogicHero&, const MapPropCfgItem& row) { GameMgr::GetInstance().AddManaAirNum(row.expNum); }
void addRelics(LogicHero&, const MapPropCfgItem& row) {
    GameMgr::GetInstance().AddRelicNum(Utils::Random(row.minNum, row.expNum));
}
void heal(LogicHero& hero, const MapPropCfgItem& row) {
    hero.RecoverRatioHp(static_cast<float>(row.expNum) * 0.001f);
    hero.PlayRecoverHpEffect(HealEffect::Big);
}
void pullExperience(LogicHero&, const MapPropCfgItem&) { MapMgr::GetInstance().CollectExpItems(); }
void castSkill(LogicHero& hero, const MapPropCfgItem& row) {
    if (!hero.Die()) hero.CreateSkill(row.skillid);
}
// These offer a choice of skills.
void offerSkill(LogicHero&, const MapPropCfgItem& row) {
    GameMgr::GetInstance().mChoices.HandleSelectPositiveSkill(row.sectprob);
}
void offerPassiveSkill(LogicHero&, const MapPropCfgItem&) { GameMgr::GetInstance().mChoices.HandleRandomPassiveSkill(); }
void turnWheel(LogicHero&, const MapPropCfgItem& row) {
    if (sizeOf(row.value) <= 2) return;
    GameMgr::GetInstance().mChoices.HandleRandomLunPanSkill(idAt(row.value, 0), idAt(row.value, 1), idAt(row.value, 2));
}
void doNothing(LogicHero&, const MapPropCfgItem&) {}  // for pickups that are only counted

using enum Magnet;
TypeBinding<Prop<addGold, Ignores>, MapProp> goldProp(PoolEnum::MapGoldProp, "Game.Map.MapGoldProp");
TypeBinding<Prop<addRelics, Ignores>, MapProp> relicProp(PoolEnum::MapDaoZangProp, "Game.Map.MapDaoZangProp");
TypeBinding<Prop<heal, Follows>, MapProp> healProp(PoolEnum::MapRecoverHpProp, "Game.Map.MapRecoverHpProp");
TypeBinding<Prop<pullExperience, Follows>, MapProp> expMagnetProp(PoolEnum::MapCollectExpProp, "Game.Map.MapCollectExpProp");
TypeBinding<Prop<castSkill, Ignores>, MapProp> castProp(PoolEnum::MapSceneSkillProp, "Game.Map.MapSceneSkillProp");
TypeBinding<Prop<offerSkill, Follows>, MapProp> skillProp(PoolEnum::MapSkillProp, "Game.Map.MapSkillItemProp");
TypeBinding<Prop<offerPassiveSkill, Follows>, MapProp> passiveSkillProp(PoolEnum::MapPassiveSkillProp,
                                                                        "Game.Map.MapPasstiveSkillProp");
TypeBinding<Prop<doNothing, Follows>, MapProp> schoolSkillProp(PoolEnum::MapLiuPaiSkillProp, "Game.Map.MapLiuPaiSkillProp");
TypeBinding<Prop<turnWheel, Follows>, MapProp> wheelProp(PoolEnum::MapLunPanProp, "Game.Map.MapLunPanProp");
}  // namespace

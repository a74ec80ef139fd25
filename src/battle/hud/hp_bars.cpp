#include "battle/hud/hp_bars.h"

#include "battle/units/unit_mgr.h"
#include "platform/class_binding.h"

namespace {
/// An HP bar with a level. The colour of its child `lv` shows how dangerous that level is for the hero.
struct Hp : IHp {
    void initLv(int32_t lv) {
        struct Danger {
            int32_t upTo;  // highest difference to the hero's level
            Color color;
        };
        static constexpr std::array<Danger, 4> dangers{
            {{-11, {0, 0.26f, 0, 1}}, {-4, {0.13f, 0.8f, 0.13f, 1}}, {2, {1, 1, 1, 1}}, {9, {1, 0.4f, 0, 1}}}};
        auto* const text = dynamic_cast<ui::Text*>(child("lv"));
        if (!text) return;
        const LogicHero* const hero = UnitMgr::GetInstance().mMajor.get();
        const int64_t difference = int64_t{lv} - (hero ? hero->mData->mLv : lv);
        const auto match = std::ranges::find_if(dangers, [=](const Danger& danger) { return difference <= danger.upTo; });
        text->setText("Lv." + std::to_string(lv));
        text->color = match == dangers.end() ? Color{1, 0, 0, 1} : match->color;
        text->updateLayout();
    }
};
struct MapHp : IHp {};
enum Type : int32_t { WithLevel = 1, Plain = 2 };
}  // namespace

void IHp::Show() {
    if (mUI) mUI->setVisible(true);
}
void IHp::Hide() {
    if (mUI) mUI->setVisible(false);
}
void IHp::UpdatePos() {
    if (const auto at = worldToUi(worldPos); at && mUI) mUI->setPlace(at->x, at->y);
}
void IHp::MoveTo(Vec3 pos) {
    worldPos = pos;
    UpdatePos();
}
void IHp::UpdateHp(int32_t hp, int32_t maxHp) {
    ui::Element* const fill = child("hp");
    const float ratio = maxHp > 0 ? std::clamp(static_cast<float>(hp) / static_cast<float>(maxHp), 0.0f, 1.0f) : 0;
    if (auto* shape = dynamic_cast<ui::Shape*>(fill))
        shape->fillAmount = ratio;
    else if (fill)
        ui::fill(*fill, ratio);
}
void IHp::Release() { MapUIPoolMgr::GetInstance().Despawn(shared_from_this()); }

std::shared_ptr<IHp> MapUIPoolMgr::Spawn(Vec3 pos, int32_t type) {
    auto& idle = mPoolDict[type];
    std::shared_ptr<IHp> bar;
    if (!idle.empty()) {
        bar = std::move(idle.back());
        idle.pop_back();
    } else {
        const auto address = mNameDict.find(type);
        if (address == mNameDict.end())
            throw InvalidOperation("mNameDict has no address for bars of type " + std::to_string(type));
        auto component = ui::Package::build(address->second);
        if (!mRoot) mRoot = addScreenLayer("HpRoot");
        if (type == WithLevel)
            bar = makeRecord<Hp>();
        else
            bar = makeRecord<MapHp>();
        bar->mType = type;
        bar->mUI = dynamic_cast<ui::Group*>(component.get());
        mRoot->add(std::move(component));
    }
    bar->Show();
    bar->MoveTo(pos);
    return bar;
}
void MapUIPoolMgr::Despawn(const std::shared_ptr<IHp>& bar) {
    if (!bar || !bar->mUI) return;
    bar->Hide();
    auto& idle = mPoolDict[bar->mType];
    if (std::ranges::find(idle, bar) == idle.end()) idle.push_back(bar);
}
void MapUIPoolMgr::Clear() {
    mPoolDict.clear();
    if (mRoot) mRoot->dispose();
}

static ClassBinding<IHp, MapUI> iHp("IHp", {
    {"Type", &IHp::mType}, {"mType", &IHp::mType},
    {"mUI", &IHp::mUI}, {"mHpUI", property(+[](IHp& self) { return self.child("hp"); })},
    {"worldPos", &IHp::worldPos},
    {"UpdatePos", overload<>(&IHp::UpdatePos)},
    {"UpdatePos", &IHp::MoveTo},
    {"UpdateHp", &IHp::UpdateHp},
    {"Release", &IHp::Release},
});
static ClassBinding<Hp, IHp> hp("Hp", {
    {"mLv", property(+[](Hp& self) { return self.child("lv"); })},
    {"initLv", &Hp::initLv},
});
static ClassBinding<MapHp, IHp> mapHp("MapHp", {});
static ClassBinding<MapUIPoolMgr> mapUIPoolMgr("MapUIPoolMgr", {
    {"GetInstance", property(&MapUIPoolMgr::GetInstance)},
    {"mNameDict", &MapUIPoolMgr::mNameDict},
    {"Spawn", &MapUIPoolMgr::Spawn},
    {"Despawn", &MapUIPoolMgr::Despawn},
});

#include "battle/hud/map_ui_mgr.h"

#include "battle/units/logic_unit.h"
#include "platform/class_table.h"
#include "platform/scene/visual.h"

static constexpr const char* Package = "lobby";

static ui::Group* addLayer(const char* name) {
    auto& layer = ui::make<ui::Group>();
    layer.name = name;
    layer.touchable = false;
    ui::Root::get().addAt(&layer, 0);
    layer.makeFullScreen();
    return &layer;
}
void MapUIMgr::onCreate() {
    if (!ui::Package::find(Package)) return;
    mMajorRoot = addLayer("MajorRoot");
    mHurtRoot = addLayer("HurtRoot");
}
void MapUIMgr::OnDestory() {
    for (const auto& layer : {mHurtRoot, mMajorRoot})
        if (layer) layer->dispose();
}

static size_t placeOf(HurtNumber type) { return static_cast<size_t>(type) - 1; }

ui::Group* MapUIMgr::numberOf(HurtNumber type) {
    static constexpr std::array<const char*, Kinds> names{"hurtNormal", "hurtCrit", "hurtPlayer", "healing", "hurtDot"};
    auto& idle = mIdle[placeOf(type)];
    if (!idle.empty()) {
        ui::Group* const used = idle.back().get();
        idle.pop_back();
        return used;
    }
    ui::Group* const layer = (type == HurtNumber::OnHero || type == HurtNumber::Healing ? mMajorRoot : mHurtRoot).get();
    if (!layer) return nullptr;
    auto* const made = dynamic_cast<ui::Group*>(ui::Package::create(Package, names[placeOf(type)]));
    if (made) layer->add(made);
    return made;
}

void MapUIMgr::AddHurtUI(HurtNumber type, int32_t hurtNum, Vec3 pos) {
    if (hurtNum < 1 || mHurtLst.size() > 60 || placeOf(type) >= Kinds) return;
    ++mShown;
    ui::Group* const number = numberOf(type);
    mHurtLst.push_back({type, number, 0.5f});
    const Camera* const camera = Camera::main();
    if (!number || !camera) return;
    const Vec3 at = camera->toScreen(pos) * (1 / ui::Root::get().unit());
    number->setPlace(at.x, at.y);
    number->setVisible(true);
    if (ui::Element* text = number->child("hurtNum")) {
        text->setText(std::to_string(hurtNum));
        text->alpha = 1;
        text->setY(-text->height() / 2);  // its last motion took it away
    }
    number->play("rise");
}

void MapUIMgr::onUpdate(float dt) {
    std::erase_if(mHurtLst, [&](Hurt& hurt) {
        if ((hurt.time -= dt) > 0) return false;
        if (hurt.number) {
            hurt.number->setVisible(false);
            mIdle[placeOf(hurt.type)].push_back(hurt.number);
        }
        return true;
    });
}

static Define<MapUIMgr> mapUIMgr("MapUIMgr", {
    {"GetInstance", getter(&MapUIMgr::GetInstance)},
    {"AddHurtUI", &MapUIMgr::AddHurtUI},
});

#include "battle/hud/map_ui_mgr.h"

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

ui::Group* MapUIMgr::numberOf(int32_t type) {
    static constexpr std::array<const char*, Kinds> names{"hurtNormal", "hurtCrit", "hurtPlayer", "healing", "hurtDot"};
    auto& idle = mIdle[size_t(type - 1)];
    if (!idle.empty()) {
        ui::Group* const used = idle.back().get();
        idle.pop_back();
        return used;
    }
    ui::Group* const layer = (type == 3 || type == 4 ? mMajorRoot : mHurtRoot).get();
    if (!layer) return nullptr;
    auto* const made = dynamic_cast<ui::Group*>(ui::Package::create(Package, names[size_t(type - 1)]));
    if (made) layer->add(made);
    return made;
}

void MapUIMgr::AddHurtUI(int32_t type, int32_t hurtNum, Vec3 pos) {
    if (hurtNum < 1 || mHurtLst.size() > 60 || type < 1 || type > Kinds) return;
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
            mIdle[size_t(hurt.type - 1)].push_back(hurt.number);
        }
        return true;
    });
}

static Define<MapUIMgr> mapUIMgr("MapUIMgr", {
    {"GetInstance", getter(&MapUIMgr::GetInstance)},
    {"AddHurtUI", &MapUIMgr::AddHurtUI},
});

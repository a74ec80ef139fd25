#include "battle/hud/map_ui_mgr.h"

#include "battle/hud/hp_bars.h"
#include "battle/units/logic_unit.h"
#include "platform/class_binding.h"
#include "platform/scene/renderables.h"

static constexpr const char* Package = "lobby";

ui::Group* addScreenLayer(const char* name) {
    auto& layer = ui::createElement<ui::Group>();
    layer.name = name;
    layer.touchable = false;
    ui::Root::get().addAt(&layer, 0);
    layer.makeFullScreen();
    return &layer;
}
std::optional<Vec2> worldToUi(Vec3 pos) {
    const Camera* const camera = Camera::main();
    if (!camera) return {};
    const Vec3 screen = camera->worldToScreen(pos) * (1 / ui::Root::get().unit());
    return Vec2{screen.x, screen.y};
}

// ------------------------------------------------------------------ one damage number

void Hurt::Show(int32_t hurtNum, float x, float y) {
    mTime = 0.5f;
    mIsIdle = false;
    if (!mUI) return;
    mUI->setPlace(x, y);
    mUI->setVisible(true);
    if (ui::Element* text = mUI->child("hurtNum")) {
        text->setText(std::to_string(hurtNum));
        text->alpha = 1;
        text->setY(-text->height() / 2);  // the last animation moved it
    }
    mUI->play("rise");
}
void Hurt::Release() {
    if (std::exchange(mIsIdle, true)) return;
    if (mUI) mUI->setVisible(false);
    if (HurtPoolMgr* pool = HurtPoolMgr::TryGetInstance()) pool->Despawn(shared_from_this());
}

// ------------------------------------------------------------------ pool of damage numbers

void HurtPoolMgr::onCreate() {
    if (!ui::Package::find(Package)) return;
    mMajorRoot = addScreenLayer("MajorRoot");
    mHurtRoot = addScreenLayer("HurtRoot");
}
void HurtPoolMgr::OnDestory() {
    for (const auto& layer : {mHurtRoot, mMajorRoot})
        if (layer) layer->dispose();
}

std::shared_ptr<Hurt> HurtPoolMgr::make(DamageNumber type) const {
    static constexpr std::array<const char*, TypeCount> names{"hurtNormal", "hurtCrit", "hurtPlayer", "healing", "hurtDot"};
    auto hurt = makeRecord<Hurt>();
    hurt->mType = type;
    ui::Group* const layer = (type == DamageNumber::OnHero || type == DamageNumber::Healing ? mMajorRoot : mHurtRoot).get();
    if (!layer) return hurt;
    hurt->mUI = dynamic_cast<ui::Group*>(ui::Package::create(Package, names[indexOf(type)]));
    if (hurt->mUI) layer->add(hurt->mUI.get());
    return hurt;
}
void HurtPoolMgr::Despawn(std::shared_ptr<Hurt> hurt) {
    if (const size_t index = indexOf(hurt->mType); index < TypeCount) mIdle[index].push_back(std::move(hurt));
}
void HurtPoolMgr::PreLoad(DamageNumber type, int32_t count) {
    if (indexOf(type) >= TypeCount) return;
    for (int32_t i = 0; i < count; ++i) Despawn(make(type));
}
std::shared_ptr<Hurt> HurtPoolMgr::Spawn(DamageNumber type, int32_t hurtNum, Vec3 pos) {
    if (indexOf(type) >= TypeCount) return nullptr;
    auto& idle = mIdle[indexOf(type)];
    if (idle.empty()) idle.push_back(make(type));
    const std::shared_ptr<Hurt> hurt = std::move(idle.back());
    idle.pop_back();
    const Vec2 at = worldToUi(pos).value_or(Vec2());
    hurt->Show(hurtNum, at.x, at.y);
    return hurt;
}

void MapUIMgr::AddHurtUI(DamageNumber type, int32_t hurtNum, Vec3 pos) {
    if (hurtNum < 1 || mHurtLst.size() >= MaxNumbers) return;
    const std::shared_ptr<Hurt> hurt = HurtPoolMgr::GetInstance().Spawn(type, hurtNum, pos);
    if (!hurt) return;
    mHurtLst.push_back(hurt);
}
void MapUIMgr::onUpdate(float dt) {
    auto shown = std::exchange(mHurtLst, {});  // hidden elements can call scripts, which may add numbers
    std::erase_if(shown, [dt](const std::shared_ptr<Hurt>& hurt) {
        if (!hurt->onUpdate(dt)) return false;
        hurt->Release();
        return true;
    });
    std::ranges::move(mHurtLst, std::back_inserter(shown));
    mHurtLst = std::move(shown);
}

// ------------------------------------------------------------------ other elements in the world

void MapUIMgr::AddMapUI(const std::shared_ptr<MapUI>& element) {
    if (!element || std::ranges::find(mUILst, element) != mUILst.end()) return;
    mUILst.push_back(element);
    element->Show();
}
void MapUIMgr::RemoveMapUI(const std::shared_ptr<MapUI>& element) {
    if (std::erase(mUILst, element) > 0) element->Hide();
}
void MapUIMgr::UpdatePos() {
    for (const auto& element : mUILst) element->UpdatePos();
}
void MapUIMgr::OnDestory() {
    HurtPoolMgr::DoDestroyInstance();
    if (MapUIPoolMgr* bars = MapUIPoolMgr::TryGetInstance()) bars->Clear();
}

static ClassBinding<MapUI> mapUI("MapUI", {
    {"Show", &MapUI::Show},
    {"Hide", &MapUI::Hide},
    {"UpdatePos", &MapUI::UpdatePos},
});
static ClassBinding<Hurt> hurt("Hurt", {
    {"mType", &Hurt::mType},
    {"mUI", &Hurt::mUI},
    {"mTime", &Hurt::mTime},
    {"Show", &Hurt::Show},
    {"onUpdate", &Hurt::onUpdate},
    {"Release", &Hurt::Release},
});
static ClassBinding<HurtPoolMgr> hurtPoolMgr("HurtPoolMgr", {
    {"GetInstance", property(&HurtPoolMgr::GetInstance)},
    {"Spawn", &HurtPoolMgr::Spawn},
    {"PreLoad", &HurtPoolMgr::PreLoad},
    {"initData", method([](HurtPoolMgr&) {})},  // `GetInstance` has already created the pool
});
static ClassBinding<MapUIMgr> mapUIMgr("MapUIMgr", {
    {"GetInstance", property(&MapUIMgr::GetInstance)},
    {"mUILst", &MapUIMgr::mUILst},
    {"AddHurtUI", &MapUIMgr::AddHurtUI},
    {"AddMapUI", &MapUIMgr::AddMapUI},
    {"RemoveMapUI", &MapUIMgr::RemoveMapUI},
    {"UpdatePos", &MapUIMgr::UpdatePos},
});

#include "ui/fgui_adapter.h"

#include <algorithm>

#include "platform/class_binding.h"
#include "platform/log.h"
#include "platform/system/device.h"

static constexpr const char* ObjectName = "FguiAdapter";
static Ref<FguiAdapter> sInst;

std::string RegisterInfo::ToString() const {
    return fmt::format("name:{}, type:{}, useGlobal:{}", name, enumText(adaptedType), useGlobalAdaptedType ? "True" : "False");
}

FguiAdapter* FguiAdapter::Inst() {
    if (!sInst) SceneObject::create(ObjectName).add<FguiAdapter>();
    return sInst.get();
}
void FguiAdapter::DestroyInst() {
    if (sInst) sInst->destroy();
    sInst = nullptr;
}

// ------------------------------------------------------------------ fitting elements

static void restore(const RegisterInfo& info) {
    info.go->setPlace(info.sx, info.sy);
    info.go->setSize(info.sw, info.sh);
    info.go->scale = {info.ssw, info.ssh};
}

void FguiAdapter::adapt(const RegisterInfo& info) const {
    ui::Element& go = *info.go;
    const ui::Root& root = ui::Root::get();
    const AdaptedType type = info.useGlobalAdaptedType ? globalAdaptedType : info.adaptedType;
    if (type < AdaptedType::None || type > AdaptedType::Center) return;  // scripts can set invalid numbers
    restore(info);
    switch (type) {
        case AdaptedType::None: break;
        case AdaptedType::RelationFullScreen: go.setSize(root.width(), root.height()); break;
        case AdaptedType::ScaleFullScreen: go.scale = {root.width() / go.width(), root.height() / go.height()}; break;
        case AdaptedType::Center:
            go.setPlace((root.width() - go.width()) * 0.5f, (root.height() - go.height()) * 0.5f);
            break;
    }
}

static int64_t keyOf(ui::Element* go) { return static_cast<int64_t>(Ref<ui::Element>(go).id()); }

void FguiAdapter::AdaptSingle(ui::Element* go) {
    const auto found = mRegisterMap.find(keyOf(go));
    if (found != mRegisterMap.end()) adapt(*found->second);
}

void FguiAdapter::ForceAdaptAll() {
    const OrderedMap<int64_t, std::shared_ptr<RegisterInfo>> elements = mRegisterMap;  // a copy: resized lists call scripts
    for (const auto& [key, info] : elements) {
        if (info->go && !info->go->disposed())
            adapt(*info);
        else
            mRemoveList.push_back(key);
    }
}

void FguiAdapter::lateUpdate() {
    const bool isResized = device().screenWidth != mLastWidth || device().screenHeight != mLastHeight;
    mLastWidth = device().screenWidth;
    mLastHeight = device().screenHeight;
    if (std::exchange(mLastGlobalType, globalAdaptedType) != globalAdaptedType || isResized) ForceAdaptAll();
    for (const int64_t key : std::exchange(mRemoveList, {})) mRegisterMap.erase(key);
    Count = static_cast<int32_t>(mRegisterMap.size());
}

// ------------------------------------------------------------------ registration

void FguiAdapter::notifyChanged() {
    if (OnRegisterChanged) OnRegisterChanged();
}

/// Changes how the element is fitted if it is registered already, but keeps its stored original state.
void FguiAdapter::Register(ui::Element* go, AdaptedType adaptedType, bool usingGlobalAdaptedType, const std::string& name) {
    if (!go) throw ArgumentNullError("the element must not be null");
    std::shared_ptr<RegisterInfo>& info = mRegisterMap[keyOf(go)];
    const bool isNew = !info;
    if (isNew) {
        info = makeRecord<RegisterInfo>();
        info->instId = ++mInstCounter;
        info->hc = keyOf(go);
        info->sx = go->x();
        info->sy = go->y();
        info->sw = go->width();
        info->sh = go->height();
        info->ssw = go->scale.x;
        info->ssh = go->scale.y;
        info->go = go;
        RegisterList.push_back(info);
    } else if (name.empty()) {
        ++info->instId;
    }
    info->adaptedType = adaptedType;
    info->useGlobalAdaptedType = usingGlobalAdaptedType;
    info->name = name.empty() ? fmt::format("AutoName_{}", info->instId) : name;
    adapt(*info);
    if (isNew) notifyChanged();
}

void FguiAdapter::Unregister(ui::Element* go, bool recover) {
    const auto found = mRegisterMap.find(keyOf(go));
    if (found == mRegisterMap.end()) return;
    const auto info = found->second;
    if (recover) restore(*info);  // can call a script that unregisters the element
    mRegisterMap.erase(info->hc);
    std::erase(RegisterList, info);
    notifyChanged();
}

// ------------------------------------------------------------------ the single instance

void FguiAdapter::onAwake() {
    FguiAdapter* const earlier = sInst.get();
    sInst = this;
    object().keepAcrossScenes();
    if (earlier) {
        logWarning("FguiAdapter should be only one instance is better.");
        takeStateFrom(*earlier);
        return;
    }
    if (object().name != ObjectName)
        logWarning("FguiAdapter should be on an object of its own, not on \"" + object().name + "\"");
    mLastWidth = device().screenWidth;
    mLastHeight = device().screenHeight;
}

/// Takes over the settings and elements of the earlier instance and destroys it, with its scene object if that is
/// another one.
void FguiAdapter::takeStateFrom(FguiAdapter& earlier) {
    OnRegisterChanged = std::exchange(earlier.OnRegisterChanged, nullptr);
    RegisterList = std::exchange(earlier.RegisterList, {});
    mRegisterMap = std::exchange(earlier.mRegisterMap, {});
    mRemoveList = std::exchange(earlier.mRemoveList, {});
    globalAdaptedType = earlier.globalAdaptedType;
    mLastGlobalType = earlier.mLastGlobalType;
    mInstCounter = earlier.mInstCounter;
    mLastWidth = earlier.mLastWidth;
    mLastHeight = earlier.mLastHeight;
    if (&earlier.object() == &object())
        earlier.destroy();
    else
        earlier.object().destroy();
}

void FguiAdapter::onDestroy() {
    OnRegisterChanged = nullptr;
    mRegisterMap.clear();
    RegisterList.clear();
    if (sInst.get() == this) sInst = nullptr;
}

// ------------------------------------------------------------------ external textures

void TextureLoader::OnLoadSuccess(std::shared_ptr<Texture> texture) {
    if (!url().empty()) externalLoaded(std::move(texture));
}
void TextureLoader::OnLoadFail(const std::string& error) {
    logError("TextureLoader::OnLoadFail load " + url() + " failed: " + error);
    externalFailed();
}

static EnumBinding<AdaptedType> adaptedTypes("AdaptedType", {
    {"None", 0}, {"RelationFullScreen", 1}, {"ScaleFullScreen", 2}, {"Center", 3}});
static ClassBinding<RegisterInfo> registerInfo("FguiAdapter.RegisterInfo", {
    {"name", &RegisterInfo::name},
    {"instId", &RegisterInfo::instId},
    {"hc", &RegisterInfo::hc},
    {"adaptedType", &RegisterInfo::adaptedType},
    {"useGlobalAdaptedType", &RegisterInfo::useGlobalAdaptedType},
    {"sx", &RegisterInfo::sx},
    {"sy", &RegisterInfo::sy},
    {"sw", &RegisterInfo::sw},
    {"sh", &RegisterInfo::sh},
    {"ssw", &RegisterInfo::ssw},
    {"ssh", &RegisterInfo::ssh},
    {"go", &RegisterInfo::go},
    {"ToString", &RegisterInfo::ToString},
});
using Adapter = FguiAdapter;
static ClassBinding<FguiAdapter, Component> adapter("FguiAdapter", {
    {"Inst", property(&FguiAdapter::Inst)},
    {"DestroyInst", &FguiAdapter::DestroyInst},
    {"Register", method([](Adapter& a, ui::Element* go, AdaptedType type, bool global, const std::optional<std::string>& name) {
         a.Register(go, type, global, name.value_or(""));
     })},
    {"Register", method([](Adapter& a, ui::Element* go, AdaptedType type, bool global) { a.Register(go, type, global); })},
    {"Register", method([](Adapter& a, ui::Element* go, AdaptedType type) { a.Register(go, type); })},
    {"Register", method([](Adapter& a, ui::Element* go) { a.Register(go); })},
    {"Unregister", &FguiAdapter::Unregister},
    {"Unregister", method([](Adapter& a, ui::Element* go) { a.Unregister(go); })},
    {"ForceAdaptAll", &FguiAdapter::ForceAdaptAll},
    {"AdaptSingle", &FguiAdapter::AdaptSingle},
    {"globalAdaptedType", &FguiAdapter::globalAdaptedType},
    {"OnRegisterChanged", &FguiAdapter::OnRegisterChanged},
    {"RegisterList", &FguiAdapter::RegisterList},
    {"Count", &FguiAdapter::Count},
});
static ClassBinding<DesignScreen, Component> designScreen("DesignScreen", {
    {"IdealWide", property(+[] { return DesignScreen::IdealWide; })},
    {"IdealHigh", property(+[] { return DesignScreen::IdealHigh; })},
});
static ClassBinding<TextureLoader, ui::Loader> textureLoader("TextureLoader", {
    {"new", &ui::createElement<TextureLoader>},
    {"OnLoadSuccess", &TextureLoader::OnLoadSuccess},
    {"OnLoadFail", &TextureLoader::OnLoadFail},
});

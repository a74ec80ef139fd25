#include "ui/view_base.h"

#include <algorithm>

#include "assets/prefab_node.h"
#include "foundation/notify_mgr.h"
#include "foundation/utils.h"
#include "platform/class_binding.h"

static std::shared_ptr<SViewCfg> makeConfig(EUITYPE type, std::string bundle, std::string assetPath, bool pool, EUILAYER layer) {
    auto config = makeRecord<SViewCfg>();
    config->type = type;
    config->bundle = std::move(bundle);
    config->assetPath = std::move(assetPath);
    config->pool = pool;
    config->layer = layer;
    return config;
}

std::vector<std::shared_ptr<SViewCfg>>& UIConfigs::Configs() {
    static std::vector<std::shared_ptr<SViewCfg>> all = [] {
        std::vector<std::shared_ptr<SViewCfg>> rows;
        for (const auto& [type, path] : {std::pair{EUITYPE::LOAD, "ui/lobby_view"},
                                         {EUITYPE::LOBBY, "ui/lobby_view.json"},
                                         {EUITYPE::BuildSelect, "ui/build_select_view.json"}})
            rows.push_back(makeConfig(type, "assets/ui", path, false, EUILAYER::MAIN));
        return rows;
    }();
    return all;
}

std::shared_ptr<SViewCfg> UIConfigs::GetUIConfig(EUITYPE type) {
    const auto found = std::ranges::find_if(Configs(), [type](const auto& row) { return row->type == type; });
    return found == Configs().end() ? nullptr : *found;
}

void ViewBase::Open(const Args&) { Utils::SetActiveSafe(&object(), true); }
void ViewBase::Hide() { Utils::SetActiveSafe(&object(), false); }

void ViewBase::Close() {
    PrefabNode* pooled = uiCfg && uiCfg->pool ? object().get<PrefabNode>() : nullptr;
    if (pooled)
        pooled->Release();
    else
        object().destroy();
}

void ViewBase::OnUIEnable() { transform().setAsLastSibling(); }

void ViewBase::regNotify(GameEvent msgId, std::function<void(const Args&)> callback) {
    NotifyMgr::GetInstance().OnMsg(msgId, std::move(callback), this);
}

void ViewBase::unRegNotifies() {
    if (NotifyMgr* events = NotifyMgr::TryGetInstance()) events->removeListeners(this);
}

static EnumBinding<EUITYPE> types("EUITYPE", {{"LOAD", 0}, {"LOBBY", 1}, {"BuildSelect", 2}, {"BATTLE", 3}});
static EnumBinding<EUILAYER> layers("EUILAYER", {{"MAIN", 0}, {"TOOL", 1}, {"NOTICE", 2}});
static ClassBinding<SViewCfg> config("SViewCfg", {
    {"new", &makeConfig},
    {"new", +[](std::shared_ptr<SViewCfg> fields) { return fields ? fields : makeRecord<SViewCfg>(); }},
    {"type", &SViewCfg::type},
    {"bundle", &SViewCfg::bundle},
    {"assetPath", &SViewCfg::assetPath},
    {"modelId", &SViewCfg::modelId},
    {"pool", &SViewCfg::pool},
    {"layer", &SViewCfg::layer},
});
static ClassBinding<UIConfigs> configs("UIConfigs", {
    {"Configs", &UIConfigs::Configs()},
    {"GetUIConfig", &UIConfigs::GetUIConfig},
});
static ClassBinding<ViewBase, Component> viewBase("ViewBase", {
    {"uiCfg", &ViewBase::uiCfg},
    {"Open", method([](ViewBase& view, const std::optional<Args>& datas) { view.Open(datas.value_or(Args())); })},
    {"Close", &ViewBase::Close},
    {"Hide", &ViewBase::Hide},
    {"OnUIEnable", &ViewBase::OnUIEnable},
    {"OnUIDisable", &ViewBase::OnUIDisable},
    {"bindComponents", &ViewBase::bindComponents},
    {"regNotifies", &ViewBase::regNotifies},
    {"unRegNotifies", &ViewBase::unRegNotifies},
    {"regNotify", &ViewBase::regNotify},
});

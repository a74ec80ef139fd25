#include "ui/view_base.h"

#include <algorithm>

#include "assets/prefab_node.h"
#include "foundation/notify_mgr.h"
#include "foundation/utils.h"
#include "platform/class_table.h"

std::vector<std::shared_ptr<SViewCfg>>& UIConfigs::Configs() {
    static std::vector<std::shared_ptr<SViewCfg>> all = [] {
        std::vector<std::shared_ptr<SViewCfg>> rows;
        for (const auto& [type, path] : {std::pair{EUITYPE::LOAD, "ui/lobby_view"},
                                         {EUITYPE::LOBBY, "ui/lobby_view.json"},
                                         {EUITYPE::BuildSelect, "ui/build_select_view.json"}}) {
            rows.push_back(std::make_shared<SViewCfg>());
            rows.back()->type = type;
            rows.back()->bundle = "assets/ui";
            rows.back()->assetPath = path;
        }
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
    if (std::ranges::find(mEvents, msgId) != mEvents.end()) return;
    mEvents.push_back(msgId);
    NotifyMgr::GetInstance().OnMsg(msgId, std::move(callback), this, false);
}

void ViewBase::unRegNotifies() {
    if (NotifyMgr* bus = NotifyMgr::TryGetInstance())
        for (const GameEvent event : mEvents) bus->UnMsg(event, this);
    mEvents.clear();
}

static DefineEnum<EUITYPE> types("EUITYPE", {{"LOAD", 0}, {"LOBBY", 1}, {"BuildSelect", 2}, {"BATTLE", 3}});
static DefineEnum<EUILAYER> layers("EUILAYER", {{"MAIN", 0}, {"TOOL", 1}, {"NOTICE", 2}});
static Define<SViewCfg> config("SViewCfg", {
    {"type", &SViewCfg::type},
    {"bundle", &SViewCfg::bundle},
    {"assetPath", &SViewCfg::assetPath},
    {"modelId", &SViewCfg::modelId},
    {"pool", &SViewCfg::pool},
    {"layer", &SViewCfg::layer},
});
static Define<UIConfigs> configs("UIConfigs", {
    {"Configs", getter(&UIConfigs::Configs)},
    {"GetUIConfig", &UIConfigs::GetUIConfig},
});
static Define<ViewBase, Component> viewBase("ViewBase", {
    {"uiCfg", &ViewBase::uiCfg},
    {"Open", &ViewBase::Open},
    {"Close", &ViewBase::Close},
    {"Hide", &ViewBase::Hide},
    {"OnUIEnable", &ViewBase::OnUIEnable},
    {"OnUIDisable", &ViewBase::OnUIDisable},
    {"bindComponents", &ViewBase::bindComponents},
    {"regNotifies", &ViewBase::regNotifies},
    {"unRegNotifies", &ViewBase::unRegNotifies},
    {"regNotify", &ViewBase::regNotify},
});

#include "ui/ui_manager.h"

#include <algorithm>

#include "assets/pool_mgr.h"
#include "foundation/utils.h"
#include "platform/class_table.h"

Component& sceneFreeHost() { return UIManager::GetInstance(); }

static bool isOf(const Ref<ViewBase>& view, EUITYPE type) { return view && view->uiCfg && view->uiCfg->type == type; }

RectTransform* UIManager::GetParent(EUILAYER uiLayer) {
    Ref<RectTransform>& root = uiLayer == EUILAYER::NOTICE ? mNoticeUI : uiLayer == EUILAYER::TOOL ? mToolUI : mMainUI;
    if (!root) {
        SceneObject& made = SceneObject::create(enumText(uiLayer), &transform());
        root = &RectTransform::of(made);
        root->sizeDelta = {ui::Root::get().width(), ui::Root::get().height()};
    }
    return root.get();
}

ViewBase* UIManager::GetUI(EUITYPE type) const {
    const auto found = std::ranges::find_if(mUILst, [type](const auto& view) { return isOf(view, type); });
    return found == mUILst.end() ? nullptr : found->get();
}

void UIManager::push(ViewBase& view, const std::shared_ptr<SViewCfg>& config) {
    view.uiCfg = config;
    mUILst.emplace_back(&view);
    Utils::AddChild(&GetParent(config->layer)->transform(), &view.transform(), false);
}

ViewBase* UIManager::OpenUI(EUITYPE type, const Args& datas) {
    if (isOf(mCurUI, type)) return mCurUI.get();
    ViewBase* view = GetUI(type);
    if (view) {
        std::erase(mUILst, Ref<ViewBase>(view));
        mUILst.emplace_back(view);
    } else {
        const auto config = UIConfigs::GetUIConfig(type);
        SceneObject* object = config ? PoolMgr::GetInstance().LoadPrefab(config->modelId) : nullptr;
        view = object ? object->get<ViewBase>() : nullptr;
        if (!view) return nullptr;
        push(*view, config);
    }
    if (mCurUI) mCurUI->OnUIDisable();
    mCurUI = view;
    view->Open(datas);
    return view;
}

void UIManager::OpenLoadUI(const std::shared_ptr<Asset>& view) {
    const auto* from = dynamic_cast<const Template*>(view.get());
    auto* made = from ? from->instantiate().get<ViewBase>() : nullptr;
    if (!made) return;
    push(*made, UIConfigs::GetUIConfig(EUITYPE::LOAD));
    made->Open({});
}

void UIManager::showTop() {
    mCurUI = mUILst.empty() ? nullptr : mUILst.back();
    if (mCurUI) mCurUI->OnUIEnable();
}

void UIManager::CloseUI(EUITYPE type) {
    const bool isCurrent = isOf(mCurUI, type);
    const auto found = std::find_if(mUILst.rbegin(), mUILst.rend(), [&](const Ref<ViewBase>& view) {
        return isCurrent ? view == mCurUI : isOf(view, type);
    });
    if (found == mUILst.rend()) return;
    const Ref<ViewBase> view = *found;
    mUILst.erase(std::next(found).base());
    view->Close();
    if (isCurrent) showTop();
}

/// A load view may lie above the current one, which therefore is looked up and not taken from the top.
void UIManager::HideUI(EUITYPE type) {
    if (isOf(mCurUI, type)) {
        const Ref<ViewBase> view = mCurUI;
        std::erase(mUILst, view);
        mUILst.insert(mUILst.begin(), view);
        view->Hide();
        return showTop();
    }
    const auto found =
        std::find_if(mUILst.rbegin(), mUILst.rend(), [type](const auto& view) { return isOf(view, type); });
    if (found != mUILst.rend()) (*found)->Hide();
}

void UIManager::CloseAll() {
    const auto views = std::exchange(mUILst, {});
    mCurUI = nullptr;
    for (auto view = views.rbegin(); view != views.rend(); ++view)
        if (*view) (*view)->Close();
}

static Define<UIManager, Component> uiManager("UIManager", {
    {"GetInstance", getter(&UIManager::GetInstance)},
    {"curUI", getter(&UIManager::curUI, &UIManager::setCurUI)},
    {"OpenUI", &UIManager::OpenUI},
    {"OpenLoadUI", &UIManager::OpenLoadUI},
    {"GetUI", method([](UIManager& views, EUITYPE type) { return views.GetUI(type); })},
    {"CloseUI", &UIManager::CloseUI},
    {"HideUI", &UIManager::HideUI},
    {"CloseAll", &UIManager::CloseAll},
    {"GetParent", &UIManager::GetParent},
    {"mBackUI", &UIManager::mBackUI},
    {"mMainUI", &UIManager::mMainUI},
    {"mToolUI", &UIManager::mToolUI},
    {"mNoticeUI", &UIManager::mNoticeUI},
});

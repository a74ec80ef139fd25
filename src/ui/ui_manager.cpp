#include "ui/ui_manager.h"

#include <algorithm>

#include "assets/pool_mgr.h"
#include "foundation/utils.h"
#include "platform/class_binding.h"
#include "platform/scene/template.h"

Component& persistentCoroutineHost() { return UIManager::GetInstance(); }

static bool hasType(const Ref<ViewBase>& view, EUITYPE type) { return view && view->uiCfg && view->uiCfg->type == type; }

RectTransform* UIManager::GetParent(EUILAYER uiLayer) {
    // Creates all layers at once, because a later sibling is drawn above an earlier one.
    const std::pair<Ref<RectTransform>&, EUILAYER> layers[] = {
        {mMainUI, EUILAYER::MAIN}, {mToolUI, EUILAYER::TOOL}, {mNoticeUI, EUILAYER::NOTICE}};
    for (const auto& [root, layer] : layers)
        if (!root) {
            root = &RectTransform::of(SceneObject::create(enumText(layer), &transform()));
            root->sizeDelta = {ui::Root::get().width(), ui::Root::get().height()};
        }
    return (uiLayer == EUILAYER::NOTICE ? mNoticeUI : uiLayer == EUILAYER::TOOL ? mToolUI : mMainUI).get();
}

ViewBase* UIManager::GetUI(EUITYPE type) const {
    const auto found = std::ranges::find_if(mUILst, [type](const auto& view) { return hasType(view, type); });
    return found == mUILst.end() ? nullptr : found->get();
}

void UIManager::push(ViewBase& view, const std::shared_ptr<SViewCfg>& config) {
    view.uiCfg = config;
    mUILst.emplace_back(&view);
    Utils::AddChild(&GetParent(config->layer)->transform(), &view.transform(), false);
}

ViewBase* UIManager::OpenUI(EUITYPE type, const Args& datas) {
    if (hasType(mCurUI, type)) return mCurUI.get();
    ViewBase* view = GetUI(type);
    if (view) {
        std::erase(mUILst, Ref<ViewBase>(view));
        mUILst.emplace_back(view);
    } else {
        const auto config = UIConfigs::GetUIConfig(type);
        SceneObject* object = config ? PoolMgr::GetInstance().LoadPrefab(config->modelId) : nullptr;
        if (!object) return nullptr;
        view = object->get<ViewBase>();
        if (!view) {
            PoolMgr::GetInstance().Despawn(config->modelId, object);
            return nullptr;
        }
        push(*view, config);
    }
    if (mCurUI) mCurUI->OnUIDisable();
    mCurUI = view;
    view->Open(datas);
    return view;
}

void UIManager::OpenLoadUI(const std::shared_ptr<Asset>& viewTemplate) {
    const auto* source = dynamic_cast<const Template*>(viewTemplate.get());
    if (!source) return;
    SceneObject& object = source->instantiate();
    auto* loadView = object.get<ViewBase>();
    if (!loadView) return object.destroy();
    push(*loadView, UIConfigs::GetUIConfig(EUITYPE::LOAD));
    loadView->Open({});
}

void UIManager::showTop() {
    mCurUI = mUILst.empty() ? nullptr : mUILst.back();
    if (mCurUI) mCurUI->OnUIEnable();
}

/// Returns the topmost view of a type, or null.
Ref<ViewBase> UIManager::topmost(EUITYPE type) const {
    const auto found = std::find_if(mUILst.rbegin(), mUILst.rend(), [type](const auto& view) { return hasType(view, type); });
    return found == mUILst.rend() ? nullptr : *found;
}

// The current view is `mCurUI`, not the top of the stack: a load view may be above it.

void UIManager::CloseUI(EUITYPE type) {
    const bool isCurrent = hasType(mCurUI, type);
    const Ref<ViewBase> view = isCurrent ? mCurUI : topmost(type);
    if (!view) return;
    std::erase(mUILst, view);
    view->Close();
    if (isCurrent) showTop();
}

void UIManager::HideUI(EUITYPE type) {
    const bool isCurrent = hasType(mCurUI, type);
    const Ref<ViewBase> view = isCurrent ? mCurUI : topmost(type);
    if (!view) return;
    view->Hide();
    if (!isCurrent) return;
    std::erase(mUILst, view);
    mUILst.insert(mUILst.begin(), view);
    showTop();
}

void UIManager::CloseAll() {
    const auto views = std::exchange(mUILst, {});
    mCurUI = nullptr;
    for (auto view = views.rbegin(); view != views.rend(); ++view)
        if (*view) (*view)->Close();
}

static ClassBinding<UIManager, Component> uiManager("UIManager", {
    {"GetInstance", property(&UIManager::GetInstance)},
    {"curUI", property(&UIManager::curUI, &UIManager::setCurUI)},
    {"OpenUI", method([](UIManager& views, EUITYPE type, const std::optional<Args>& datas) {
         return views.OpenUI(type, datas.value_or(Args()));
     })},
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
    {"mUICamera", &UIManager::mUICamera},
    {"mCanvas", &UIManager::mCanvas},
});

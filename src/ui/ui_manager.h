#pragma once
#include "foundation/singleton.h"
#include "platform/ui/canvas.h"
#include "platform/scene/renderables.h"
#include "ui/view_base.h"

/// Manages the stack of views. The current view is on top, or below a load view. Coroutines of the manager survive scene
/// changes. The instance is created on first use and exists until the program ends.
class UIManager : public SingletonScriptBehaviour<UIManager> {
   public:
    ViewBase* curUI() const { return mCurUI.get(); }
    void setCurUI(ViewBase* view) { mCurUI = view; }
    /// Opens the view of this type on top of the stack and makes it current, unless it is current already. Returns null if
    /// there is no such view.
    ViewBase* OpenUI(EUITYPE type, const Args& datas = {});
    /// Creates the load view from a template. The current view stays current.
    void OpenLoadUI(const std::shared_ptr<Asset>& viewTemplate);
    ViewBase* GetUI(EUITYPE type) const;  ///< the lowest of this type, or null
    template <class T>
    T* GetUI(EUITYPE type) const {
        return dynamic_cast<T*>(GetUI(type));
    }
    void CloseUI(EUITYPE type);
    void HideUI(EUITYPE type);  ///< the current view moves to the bottom of the stack, others stay where they are
    void CloseAll();
    /// Returns the parent of the views in a layer. Created here unless the scene has set it.
    RectTransform* GetParent(EUILAYER uiLayer);

    Ref<RectTransform> mMainUI, mToolUI, mNoticeUI;  ///< parents of the views in each layer
    // Unused by the C++ code, accessed by scripts.
    Ref<RectTransform> mBackUI;
    Ref<Camera> mUICamera;
    Ref<canvas::Canvas> mCanvas;

   private:
    void push(ViewBase& view, const std::shared_ptr<SViewCfg>& config);
    void showTop();
    Ref<ViewBase> topmost(EUITYPE type) const;
    std::vector<Ref<ViewBase>> mUILst;
    Ref<ViewBase> mCurUI;
};

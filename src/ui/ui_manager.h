#pragma once
#include "foundation/singleton.h"
#include "platform/ui/canvas.h"
#include "platform/scene/renderables.h"
#include "ui/view_base.h"

/// Keeps the stack of views, the current one on top, and hosts routines that belong to no scene. Made on first use, it
/// lives with the program.
class UIManager : public SingletonScriptBehaviour<UIManager> {
   public:
    ViewBase* curUI() const { return mCurUI.get(); }
    void setCurUI(ViewBase* view) { mCurUI = view; }
    /// Brings the view of this kind to the top and opens it; the current one is not opened again. Null when there is none.
    ViewBase* OpenUI(EUITYPE type, const Args& datas = {});
    /// Makes an instance of a template the load view. The current view stays.
    void OpenLoadUI(const std::shared_ptr<Asset>& view);
    ViewBase* GetUI(EUITYPE type) const;  ///< the first from the bottom
    template <class T>
    T* GetUI(EUITYPE type) const {
        return dynamic_cast<T*>(GetUI(type));
    }
    void CloseUI(EUITYPE type);
    void HideUI(EUITYPE type);  ///< it keeps its place, or goes to the bottom when it was the current one
    void CloseAll();
    /// Where the views of a layer stand; made when the scene brings none.
    RectTransform* GetParent(EUILAYER uiLayer);

    Ref<RectTransform> mBackUI, mMainUI, mToolUI, mNoticeUI;
    Ref<Camera> mUICamera;        // kept for the scripts, as is the next one
    Ref<canvas::Canvas> mCanvas;

   private:
    void push(ViewBase& view, const std::shared_ptr<SViewCfg>& config);
    void showTop();
    Ref<ViewBase> topmost(EUITYPE type) const;
    std::vector<Ref<ViewBase>> mUILst;
    Ref<ViewBase> mCurUI;
};

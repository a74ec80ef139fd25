#include "platform/ui/ui_panel.h"

#include "platform/class_binding.h"

ui::Group* UIPanel::ui() {
    if (!mShown && !isDestroyed()) {
        if (packageName.empty())
            mShown = &ui::createElement<ui::Group>();
        else
            mShown = dynamic_cast<ui::Group*>(ui::Package::create(packageName, componentName));
        mShown->makeFullScreen();
        ui::Root::get().add(mShown.get());
    }
    return mShown.get();
}

void UIPanel::onDestroy() {
    if (mShown) mShown->dispose();
}

static ClassBinding<UIPanel, Component> panels("UIPanel", {
    {"packageName", &UIPanel::packageName},
    {"componentName", &UIPanel::componentName},
    {"ui", property(&UIPanel::ui)},
});

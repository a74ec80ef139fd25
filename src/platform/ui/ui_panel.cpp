#include "platform/ui/ui_panel.h"

#include "platform/class_binding.h"

ui::Group* UIPanel::ui() {
    if (!mContent && !isDestroyed()) {
        if (packageName.empty())
            mContent = &ui::createElement<ui::Group>();
        else
            mContent = dynamic_cast<ui::Group*>(ui::Package::create(packageName, componentName));
        mContent->makeFullScreen();
        ui::Root::get().add(mContent.get());
    }
    return mContent.get();
}

void UIPanel::onDestroy() {
    if (mContent) mContent->dispose();
}

static ClassBinding<UIPanel, Component> panels("UIPanel", {
    {"packageName", &UIPanel::packageName},
    {"componentName", &UIPanel::componentName},
    {"ui", property(&UIPanel::ui)},
});

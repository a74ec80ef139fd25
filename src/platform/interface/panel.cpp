#include "platform/interface/panel.h"

#include "platform/class_table.h"

ui::Group* UIPanel::ui() {
    if (!mShown && !ended()) {
        if (packageName.empty())
            mShown = &ui::make<ui::Group>();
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

static Define<UIPanel, Component> panels("UIPanel", {
    {"packageName", &UIPanel::packageName},
    {"componentName", &UIPanel::componentName},
    {"ui", getter(&UIPanel::ui)},
});

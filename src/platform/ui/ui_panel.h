#pragma once
#include "platform/ui/ui.h"
#include "platform/scene/object.h"

/// Keeps one component of a UI package on the screen as long as its scene object is there.
class UIPanel : public Component {
   public:
    std::string packageName, componentName;
    ui::Group* ui();  ///< what is shown
    void onDestroy() override;

   private:
    Ref<ui::Group> mShown;
};

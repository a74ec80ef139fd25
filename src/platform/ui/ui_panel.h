#pragma once
#include "platform/ui/ui.h"
#include "platform/scene/object.h"

/// Displays a full-screen component of a UI package for as long as its scene object exists.
class UIPanel : public Component {
   public:
    std::string packageName, componentName;  ///< no package: an empty group
    ui::Group* ui();  ///< the component, created at the first call; null once the scene object is destroyed
    void onDestroy() override;

   private:
    Ref<ui::Group> mContent;
};

#pragma once
#include <vector>

#include "platform/ui/ui.h"
#include "platform/scene/object.h"

/// A debugging component that shows frame rate and memory use in a corner of the screen. A button opens the panel.
class FPSDisplay : public Component {
   public:
    float deltaTime = 0;  ///< smoothed frame time, in seconds
    int totalFram = 60;   ///< frames per second, updated about once a second
    int frame = 0;        ///< frames since the last update of `totalFram`
    float time = 0;       ///< seconds since the last update of `totalFram`
    bool inShow = false;  ///< whether the panel is open

    void update() override;
    void onDisable() override;

   private:
    void draw();
    Ref<ui::Group> mPanel;
    std::vector<Ref<ui::Text>> mLines;
};

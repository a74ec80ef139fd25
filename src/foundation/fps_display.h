#pragma once
#include <vector>

#include "platform/ui/ui.h"
#include "platform/scene/object.h"

/// Frame rate and memory in the corner of the screen, for a scene that carries it. A button opens and closes it.
class FPSDisplay : public Component {
   public:
    float deltaTime = 0;  ///< smoothed, seconds
    int totalFram = 60;   ///< frames in the last second or so
    int frame = 0;
    float time = 0;
    bool inShow = false;

    void update() override;
    void onDisable() override;

   private:
    void draw();
    Ref<ui::Group> mPanel;
    std::vector<Ref<ui::Text>> mLines;
};

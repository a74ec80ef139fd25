#pragma once
#include <functional>

#include "platform/interface/paint.h"
#include "view/instances.h"
#include "view/layer.h"

/// The interface while it stands still, as most screens do: to paint it anew costs more than the whole scene behind it. So it is painted
/// into a picture, of which the following frames take the parts where something is.
class Still {
   public:
    Still();
    /// False when the list is another one than in the last frame, or shows what may change by itself: then it has to be painted as usual.
    bool show(const PaintList& list, const std::function<void()>& paint);

   private:
    void findPlaces();

    struct Place {
        float x, y, width, height;  ///< in parts of the screen, from the bottom left
    };
    Instances mCopy;
    Layer mLayer;
    PaintList mList;
    std::vector<Place> mPlaces;
    bool mIsPainted = false;
};

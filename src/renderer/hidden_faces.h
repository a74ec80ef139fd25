#pragma once
#include <cstdint>
#include <unordered_map>
#include <vector>

#include "platform/scene/renderables.h"

/// Which sides of a figure's boxes lie behind its other boxes: a third of what a crowd turns to the camera. They are found
/// once for each kind of figure and direction from which it is seen.
class HiddenFaces {
   public:
    enum Face : uint8_t { Right = 1, Left = 2, Top = 4, Bottom = 8, Front = 16, Back = 32 };

    /// The hidden sides of each box, seen from `eye`, a place in the figure's own space. Null while they are not known.
    const std::vector<uint8_t>* of(const BoxFigure& figure, Vec3 eye);
    void beginFrame() { mBudget = 4; }

   private:
    std::unordered_map<uint64_t, std::vector<uint8_t>> mKnown;  // by kind and direction
    int mBudget = 0;  // new ones for which this frame has time
};

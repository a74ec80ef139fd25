#pragma once
#include <cstdint>
#include <unordered_map>
#include <vector>

#include "platform/scene/renderables.h"

/// Finds the faces of a model's boxes that its other boxes cover. Skipping them saves a third of the faces of a crowd.
/// The result is cached for each shape of model and viewing direction.
class HiddenFaces {
   public:
    enum Face : uint8_t { Right = 1, Left = 2, Top = 4, Bottom = 8, Front = 16, Back = 32 };

    /// Returns the hidden faces of each box as flags of `Face`, or null while they are unknown. `eye` is the camera's
    /// position in the model's space.
    const std::vector<uint8_t>* of(const BoxFigure& figure, Vec3 eye);
    void beginFrame() { mBudget = 4; }

   private:
    std::unordered_map<uint64_t, std::vector<uint8_t>> mCache;  // by shape and direction
    int mBudget = 0;  // number of results that may still be computed in this frame
};

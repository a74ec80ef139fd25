#pragma once
#include <algorithm>
#include <cmath>

/// Decides how many frames of the game each drawn image advances. All frames have the same length, so that the game plays alike
/// on every display; a slow one shows fewer of them.
class FramePacer {
   public:
    static constexpr float FrameLength = 1.0f / 60;  ///< seconds

    /// Returns the number of frames for the next image, at least 1. `seconds` have passed since the last image; what remains
    /// of them counts for the following ones.
    int framesAfter(float seconds) {
        mRest += seconds;
        const float count = std::max(std::round(mRest / FrameLength), 1.0f);
        // The rest fades, so that a display with 59.9 images per second shows exactly one frame in each and does not stutter.
        mRest = 0.98f * (mRest - count * FrameLength);
        return static_cast<int>(count);
    }

   private:
    float mRest = 0;
};

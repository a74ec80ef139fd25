#pragma once
#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "platform/media/mixer.h"

/// Writes a film as WebM or MP4, whichever its name ends with. Throws an IoError where that fails.
class VideoWriter {
   public:
    VideoWriter(const std::string& file, int width, int height, int framesPerSecond, const Samples& sound = {});
    ~VideoWriter();
    /// Red, green, blue and alpha of all pixels, from the top left.
    void addFrame(const std::vector<uint8_t>& picture);
    void finish();

   private:
    struct Encoder;
    std::unique_ptr<Encoder> mParts;
};

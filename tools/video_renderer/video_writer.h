#pragma once
#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "platform/media/mixer.h"

/// Writes a video file, as WebM or MP4 according to its extension. Throws an IoError if that fails.
class VideoWriter {
   public:
    VideoWriter(const std::string& file, int width, int height, int framesPerSecond, const Samples& sound = {});
    ~VideoWriter();
    /// Adds a frame: red, green, blue and alpha of all pixels, row by row from the top left.
    void addFrame(const std::vector<uint8_t>& pixels);
    void finish();  ///< writes the remaining frames and completes the file

   private:
    struct Encoder;
    std::unique_ptr<Encoder> mEncoder;
};

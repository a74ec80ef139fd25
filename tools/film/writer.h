#pragma once
#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "platform/files/mixer.h"

/// Writes a film as WebM or MP4, whichever its name ends with. Throws an IoError where that fails.
class FilmWriter {
   public:
    FilmWriter(const std::string& file, int width, int height, int picturesPerSecond, const Samples& sound = {});
    ~FilmWriter();
    /// Red, green, blue and alpha of all pixels, from the top left.
    void add(const std::vector<uint8_t>& picture);
    void finish();

   private:
    struct Parts;
    std::unique_ptr<Parts> mParts;
};

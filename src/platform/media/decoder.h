#pragma once
#include <memory>
#include <stop_token>
#include <string>
#include <string_view>

#include "platform/media/mixer.h"

/// What a file of sound or film says of itself.
struct MediaInfo {
    double startTime = 0, length = 0;  ///< seconds; of a file that was cut short, what is left of it
    std::string error;             ///< why nothing of it can be played, or not all
};
/// Such files come from outside: what is larger or longer than a film needs is refused, and none can open another.
MediaInfo readMediaInfo(std::string_view bytes);

/// A whole sound at once. Throws a FormatError when there is none, or more than memory bears.
Samples decodeSamples(std::string_view bytes);

/// The pictures of a file or its sound, decoded one after another. The bytes must outlive it. Whoever asks it to stop gets nothing
/// more from it.
template <class Piece>
class Track {
   public:
    virtual ~Track() = default;
    virtual bool read(Piece& next) = 0;     ///< false when it is over, and at once where the file has no such track
    virtual bool isDamaged() const = 0;     ///< something had to be left out
};
struct VideoFrame {
    double time = 0;
    int width = 0, height = 0;
    std::vector<uint8_t> pixels;  ///< red, green, blue, alpha
};
struct AudioChunk {
    double time = 0;
    Samples samples;
};

/// What reads such files. Its libraries bring eighty others with them, which would double the time that every program takes to
/// start: so it is a module, loaded when it is used for the first time.
struct Decoder {
    MediaInfo (*readInfo)(std::string_view bytes);
    std::unique_ptr<Track<VideoFrame>> (*openVideo)(std::string_view bytes, std::stop_token stop);
    std::unique_ptr<Track<AudioChunk>> (*openAudio)(std::string_view bytes, std::stop_token stop);
};
const Decoder& decoder();

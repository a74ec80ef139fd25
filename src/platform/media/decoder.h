#pragma once
#include <memory>
#include <stop_token>
#include <string>
#include <string_view>

#include "platform/media/mixer.h"

/// Length and errors of an audio or video file.
struct MediaInfo {
    double startTime = 0, length = 0;  ///< seconds; the available length if the file is truncated
    std::string error;                 ///< why the file cannot be played, or not completely; empty if it can
};
/// Examines a file; an invalid one returns an `error`.
MediaInfo readMediaInfo(std::string_view bytes);

/// Decodes a whole sound. Throws a FormatError if there is none.
Samples decodeSamples(std::string_view bytes);

/// Decodes the frames (`VideoFrame`) or the sound (`AudioChunk`) of a file one after another. The bytes must outlive
/// the track. After a request to stop, `read` returns false.
template <class Item>
class Track {
   public:
    virtual ~Track() = default;
    virtual bool read(Item& next) = 0;      ///< false at the end, and always if the file has no such track
    virtual bool isDamaged() const = 0;     ///< true if data had to be skipped
};
struct VideoFrame {
    double time = 0;  ///< seconds, on the file's clock
    int width = 0, height = 0;
    std::vector<uint8_t> pixels;  ///< red, green, blue, alpha
};
struct AudioChunk {
    double time = 0;  ///< seconds, on the file's clock
    Samples samples;
};

/// The functions of the decoder library. It is a shared library that `decoder()` loads at its first call, because it
/// depends on eighty others, which would double the start-up time of every program.
struct Decoder {
    MediaInfo (*readInfo)(std::string_view bytes);
    std::unique_ptr<Track<VideoFrame>> (*openVideo)(std::string_view bytes, std::stop_token stop);
    std::unique_ptr<Track<AudioChunk>> (*openAudio)(std::string_view bytes, std::stop_token stop);
};
const Decoder& decoder();  ///< throws a FormatError if the library cannot be loaded

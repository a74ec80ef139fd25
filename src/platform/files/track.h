#pragma once
#include <memory>
#include <stop_token>
#include <string>
#include <string_view>

#include "platform/files/mixer.h"

struct AVFrame;
struct SwrContext;
struct SwsContext;

/// What a file of sound or film says of itself.
struct MediaInfo {
    double begin = 0, length = 0;  ///< seconds; of a file that was cut short, what is left of it
    std::string fault;             ///< why nothing of it can be played, or not all
};
/// Such files come from outside: what is larger or longer than a film needs is refused, and none can open another.
MediaInfo readMediaInfo(std::string_view bytes);

/// A whole sound at once. Throws a FormatError when there is none, or more than memory bears.
Samples readSamples(std::string_view bytes);

/// The pictures of a file or its sound, decoded one after another. The bytes must outlive it. Whoever asks it to stop gets nothing
/// more from it.
class Track {
   public:
    enum Kind { Pictures, Sound };
    Track(Kind kind, std::string_view bytes, std::stop_token stop);
    ~Track();
    const AVFrame* next();   ///< null after the last one, and at once where the file has no such track
    double time() const;     ///< of what came last, in seconds
    bool isDamaged() const;  ///< something had to be left out

   private:
    struct Parts;
    std::unique_ptr<Parts> mParts;
};

class PictureTrack {
   public:
    struct Picture {
        double time = 0;
        int width = 0, height = 0;
        std::vector<uint8_t> pixels;  ///< red, green, blue, alpha
    };
    explicit PictureTrack(std::string_view bytes, std::stop_token stop = {}) : mTrack(Track::Pictures, bytes, std::move(stop)) {}
    ~PictureTrack();
    bool read(Picture& next);  ///< false when it is over
    bool isDamaged() const { return mTrack.isDamaged(); }

   private:
    Track mTrack;
    SwsContext* mConverter = nullptr;
};

class SoundTrack {
   public:
    struct Piece {
        double time = 0;
        Samples samples;
    };
    explicit SoundTrack(std::string_view bytes, std::stop_token stop = {});
    ~SoundTrack();
    bool read(Piece& next);  ///< false when it is over
    bool isDamaged() const { return mTrack.isDamaged(); }

   private:
    Track mTrack;
    SwrContext* mConverter;
};

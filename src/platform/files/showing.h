#pragma once
#include <atomic>
#include <condition_variable>
#include <deque>
#include <thread>

#include "platform/files/texture.h"
#include "platform/files/decoder.h"

class VideoClip;

/// What a film shows: one picture after another.
class Screen : public Texture {
   public:
    uint32_t shown = 0;  ///< so many pictures
};

/// A film while it is shown: a thread of its own decodes a little ahead of what is seen and heard. The film's time is the game's,
/// so the sound waits while the game stands still, and leaves out what a fast game passes over.
class Showing : public SoundStream {
   public:
    explicit Showing(std::shared_ptr<const VideoClip> film);
    ~Showing() override { stop(); }
    /// So many seconds of it are over: the screen shows the picture that belongs there.
    void goOn(double seconds, Screen& screen);
    void stop();  ///< nothing is decoded or heard any more
    std::string takeFault();  ///< what went wrong since somebody asked last
    void read(std::span<int16_t> out) override;

   private:
    struct Piece {
        int64_t begin;  // counted in samples of one channel
        Samples samples;
        int64_t end() const { return begin + static_cast<int64_t>(samples.size() / 2); }
    };
    void decode(const std::stop_token& stop);
    bool wantsPicture() const;
    bool wantsSound() const;
    void add(FilmSound piece);

    const std::shared_ptr<const VideoClip> mFilm;
    std::mutex mLock;
    std::condition_variable_any mChanged;
    int64_t mNow = 0, mHeard = 0;  // in samples, as above
    std::deque<FilmPicture> mPictures;
    std::deque<Piece> mSound;
    bool mPicturesEnd = false, mSoundEnds = false;
    std::string mFault;
    std::jthread mThread;
};

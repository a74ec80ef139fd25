#pragma once
#include <atomic>
#include <condition_variable>
#include <deque>
#include <thread>

#include "platform/files/texture.h"
#include "platform/media/decoder.h"

class VideoClip;

/// What a film shows: one picture after another.
class VideoTexture : public Texture {
   public:
    uint32_t frameCount = 0;  ///< so many pictures
};

/// A film while it is shown: a thread of its own decodes a little ahead of what is seen and heard. The film's time is the game's,
/// so the sound waits while the game stands still, and leaves out what a fast game passes over.
class VideoPlayback : public SoundStream {
   public:
    explicit VideoPlayback(std::shared_ptr<const VideoClip> film);
    ~VideoPlayback() override { stop(); }
    /// So many seconds of it are over: the screen shows the picture that belongs there.
    void update(double seconds, VideoTexture& screen);
    void stop();  ///< nothing is decoded or heard any more
    std::string takeError();  ///< what went wrong since somebody asked last
    void read(std::span<int16_t> out) override;

   private:
    struct QueuedAudio {
        int64_t begin;  // counted in samples of one channel
        Samples samples;
        int64_t end() const { return begin + static_cast<int64_t>(samples.size() / 2); }
    };
    void decode(const std::stop_token& stop);
    bool needsVideo() const;
    bool needsAudio() const;
    void add(AudioChunk piece);

    const std::shared_ptr<const VideoClip> mClip;
    std::mutex mLock;
    std::condition_variable_any mChanged;
    int64_t mNow = 0, mAudioPosition = 0;  // in samples, as above
    std::deque<VideoFrame> mVideoQueue;
    std::deque<QueuedAudio> mAudioQueue;
    bool mVideoEnded = false, mAudioEnded = false;
    std::string mError;
    std::jthread mThread;
};

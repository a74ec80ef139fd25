#pragma once
#include <condition_variable>
#include <deque>
#include <thread>

#include "platform/files/texture.h"
#include "platform/media/decoder.h"

class VideoClip;

/// The current frame of a video.
class VideoTexture : public Texture {
   public:
    uint32_t frameCount = 0;  ///< increases with every new frame, so that the renderer knows when to upload it
};

/// Plays one video. Its own thread decodes a little ahead of the playback position, which follows the game's clock: the
/// sound pauses with the game, and skips when the game runs faster than real time. The main thread calls everything
/// except `read`, which the sound card's thread calls.
class VideoPlayback : public SoundStream {
   public:
    explicit VideoPlayback(std::shared_ptr<const VideoClip> clip);
    ~VideoPlayback() override { stop(); }
    /// Sets the playback position in seconds from the clip's beginning, and copies the frame for it to `texture`.
    void update(double seconds, VideoTexture& texture);
    void stop();  ///< ends the thread; the sound falls silent
    std::string takeError();  ///< returns and clears the last error; empty if there is none
    void read(std::span<int16_t> out) override;

   private:
    struct QueuedAudio {
        int64_t begin;  // position in the clip, in samples of one channel
        Samples samples;
        int64_t end() const { return begin + static_cast<int64_t>(samples.size() / 2); }
    };
    void decode(const std::stop_token& stop);
    bool needsVideo() const;
    bool needsAudio() const;
    void add(AudioChunk chunk);

    const std::shared_ptr<const VideoClip> mClip;
    std::mutex mLock;  // guards all that follows, except mThread
    std::condition_variable_any mChanged;  // wakes the decoder thread after the position changed
    int64_t mNow = 0, mAudioPosition = 0;  // playback position, and that of the next sample to play; in samples of one channel
    std::deque<VideoFrame> mVideoQueue;
    std::deque<QueuedAudio> mAudioQueue;
    bool mVideoEnded = false, mAudioEnded = false;
    std::string mError;
    std::jthread mThread;
};

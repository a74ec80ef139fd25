#pragma once
#include <functional>

#include "platform/media/audio_source.h"

class Texture;
class VideoPlayback;
class VideoTexture;

/// A video file, or a slide show: a JSON file {"length": seconds, "pictures": [URLs], "sound": path} whose images are
/// displayed for equal times.
class VideoClip : public Asset {
   public:
    double startTime = 0, length = 0;   ///< seconds; the first timestamp in a file may be above 0
    std::string error;                  ///< why the clip cannot be played, or not completely; empty if it can
    std::string bytes;                  ///< in WebM or MP4 format; empty for a slide show
    std::vector<std::string> pictures;  ///< image URLs of a slide show
    std::shared_ptr<AudioClip> sound;   ///< sound of a slide show
};

/// Plays a clip once. A clip with an error ends at once, or where the file does; the error is logged.
class VideoPlayer : public Component {
   public:
    std::shared_ptr<VideoClip> clip;  ///< played by the next `Play`
    Ref<AudioSource> audio;  ///< plays the clip's sound; null for a silent video
    float volume = 1;
    std::function<void()> onEnd;  ///< called when the clip has ended, but not by `Stop`

    void Play();
    void Stop();
    bool isPlaying() const { return mStartTime >= 0; }
    std::string imageUrl() const;  ///< URL of the current image of a slide show; otherwise empty
    std::shared_ptr<Texture> texture() const;  ///< the current frame of a video file; null for a slide show

    void update() override;
    void onDisable() override { Stop(); }

   private:
    double mStartTime = -1;  // game time in seconds, -1 while stopped
    std::shared_ptr<VideoClip> mPlayingClip;
    std::shared_ptr<VideoTexture> mTexture;
    std::shared_ptr<VideoPlayback> mPlayback;
};

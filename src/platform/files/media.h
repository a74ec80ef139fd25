#pragma once
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "platform/files/assets.h"
#include "platform/scene/object.h"

// Sounds and videos run on the game's own time: whether somebody hears and sees them changes nothing.

class AudioClip : public Asset {
   public:
    std::string bytes;  ///< a FLAC file
    float length = 0;   ///< seconds
};

/// Sounds from its scene object.
class AudioSource : public Component {
   public:
    std::shared_ptr<AudioClip> clip;
    float volume = 1;
    bool loops = false;

    /// Plays the clip from its beginning. Switched off or without a clip it stays silent.
    void Play();
    /// Plays a clip once, beside what already sounds.
    void PlayOneShot(std::shared_ptr<AudioClip> once);
    void Stop();  ///< everything
    void Pause();
    void UnPause();
    bool isPlaying() const;

    /// One clip that sounds.
    struct Voice {
        std::shared_ptr<AudioClip> clip;
        bool once;     ///< beside the source's own clip
        double began;  ///< the game's time
        uint64_t id;
    };
    bool sounds(const Voice& voice) const;
    const std::vector<Voice>& voices() const { return mVoices; }  ///< also those that are over
    bool paused() const { return mPausedAt >= 0; }
    static const std::vector<AudioSource*>& all();

    void onEnable() override;
    void onDisable() override;

   private:
    double now() const;
    void begin(std::shared_ptr<AudioClip> what, bool once);
    std::vector<Voice> mVoices;
    double mPausedAt = -1;
};

/// From now on what plays is heard, for as long as the loop lives. Without a sound card it says so in the log.
void openSpeakers();

/// Pictures that follow each other in equal steps, with a sound: {"length", "pictures": [addresses], "sound": path}.
class VideoClip : public Asset {
   public:
    float length = 0;  ///< seconds
    std::vector<std::string> pictures;
    std::shared_ptr<AudioClip> sound;
};

/// Shows a clip once. Whoever shows the picture asks for its address each frame.
class VideoPlayer : public Component {
   public:
    std::shared_ptr<VideoClip> clip;
    Ref<AudioSource> audio;  ///< where its sound comes from
    std::function<void()> onEnd;

    void Play();
    void Stop();
    bool isPlaying() const { return mBegan >= 0; }
    std::string picture() const;  ///< empty while nothing is shown

    void update() override;
    void onDisable() override { Stop(); }

   private:
    double mBegan = -1;
};

#pragma once
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "platform/files/assets.h"
#include "platform/media/mixer.h"
#include "platform/scene/object.h"

class VideoTexture;
class VideoPlayback;
class Texture;

// Sounds and videos run on the game's own time: whether somebody hears and sees them changes nothing.

class AudioClip : public Asset {
   public:
    std::string bytes;  ///< a FLAC file
    float length = 0;   ///< seconds
};

/// Stands where somebody listens, and turns with his eyes. Without one that runs, all sounds are as loud as they are.
class AudioListener : public Component {
   public:
    static const AudioListener* current();
    void onEnable() override;
    void onDisable() override;
};

/// Sounds from its scene object.
class AudioSource : public Component {
   public:
    std::shared_ptr<AudioClip> clip;
    float volume = 1;
    bool loops = false;
    bool placed = false;        ///< softer further off, and from its side
    float near = 3, far = 30;   ///< metres: as loud as it is up to the first, silent from the second on
    std::shared_ptr<SoundStream> videoSound;  ///< speaks through it, while all its other sounds go on unheard
    float videoVolume = 1;

    /// Plays the clip from its beginning. Switched off or without a clip it stays silent.
    void Play();
    /// Plays a clip once, beside what already sounds.
    void PlayOneShot(std::shared_ptr<AudioClip> once);
    void Stop();  ///< everything
    void StopOneShot(const AudioClip& once);
    void Pause();
    void UnPause();
    bool isPlaying() const;

    /// One clip that sounds.
    struct Voice {
        std::shared_ptr<AudioClip> clip;
        bool isOneShot;     ///< beside the source's own clip
        double startTime;  ///< the game's time
        uint64_t id;
    };
    bool isAudible(const Voice& voice) const;
    const std::vector<Voice>& voices() const { return mVoices; }  ///< also those that are over
    bool paused() const { return mPausedAt >= 0; }
    static const std::vector<AudioSource*>& all();
    struct StereoVolume {
        float left, right;
    };
    StereoVolume stereoVolume() const;  ///< for who listens now

    void onEnable() override;
    void onDisable() override;

   private:
    double now() const;
    void begin(std::shared_ptr<AudioClip> what, bool once);
    std::vector<Voice> mVoices;
    double mPausedAt = -1;
};

/// From now on what plays is heard, for as long as the loop lives. Without a sound card it says so in the log.
void openAudioOutput();

/// A film, or pictures that follow each other in equal steps, with a sound:
/// {"length", "pictures": [addresses], "sound": path}.
class VideoClip : public Asset {
   public:
    double begin = 0, length = 0;  ///< seconds; those of a film may begin late
    std::string fault;             ///< why not all of it can be shown, or nothing
    std::string bytes;             ///< a WebM or MP4 file; empty for a list
    std::vector<std::string> pictures;
    std::shared_ptr<AudioClip> sound;
};

/// Shows a clip once. One that cannot be shown is over at once, which the log explains.
class VideoPlayer : public Component {
   public:
    std::shared_ptr<VideoClip> clip;
    Ref<AudioSource> audio;  ///< where its sound comes from
    float volume = 1;
    std::function<void()> onEnd;

    void Play();
    void Stop();
    bool isPlaying() const { return mStartTime >= 0; }
    std::string imageUrl() const;  ///< the address of what a list shows now; else empty
    std::shared_ptr<Texture> texture() const;  ///< what a film shows

    void update() override;
    void onDisable() override { Stop(); }

   private:
    double mStartTime = -1;
    std::shared_ptr<VideoTexture> mTexture;
    std::shared_ptr<VideoPlayback> mPlayback;
};

#pragma once
#include <memory>
#include <string>
#include <vector>

#include "platform/files/assets.h"
#include "platform/media/mixer.h"
#include "platform/scene/object.h"

// Sounds and videos follow the game's clock. They also run without a sound card or a window, with the same timing.

/// A sound file.
class AudioClip : public Asset {
   public:
    std::string bytes;  ///< in FLAC format, decoded when it is first heard
    float length = 0;   ///< seconds
};

/// The position and direction from which `placed` sources are heard.
/// Without a listener each source plays at its own volume on both sides.
class AudioListener : public Component {
   public:
    static const AudioListener* current();  ///< the listener enabled last, or null
    void onEnable() override;
    void onDisable() override;
};

/// Plays sounds at the position of its scene object.
class AudioSource : public Component {
   public:
    std::shared_ptr<AudioClip> clip;
    float volume = 1;           ///< 0 to 1
    bool loops = false;         ///< repeats `clip`; one-shot sounds are never repeated
    bool placed = false;        ///< volume and panning depend on the position relative to the listener
    float near = 3, far = 30;   ///< metres: full volume up to `near`, silent from `far` on
    std::shared_ptr<SoundStream> videoSound;  ///< sound of a video; mutes the source's other sounds, which continue silently
    float videoVolume = 1;

    /// Plays `clip` from its beginning in place of the previous clip; a null `clip` only ends that one. Resumes a paused
    /// source. Does nothing while the source is disabled.
    void Play();
    /// Plays a clip once, in addition to the current sounds.
    void PlayOneShot(std::shared_ptr<AudioClip> oneShot);
    void Stop();  ///< stops all sounds
    void StopOneShot(const AudioClip& oneShot);
    void Pause();
    void UnPause();
    bool isPlaying() const;

    /// One playing clip.
    struct Voice {
        std::shared_ptr<AudioClip> clip;
        bool isOneShot;     ///< started by `PlayOneShot`
        double startTime;  ///< game time in seconds; each pause moves it by its length
        uint64_t id;        ///< unique among all sources
    };
    bool isAudible(const Voice& voice) const;  ///< false once the clip has ended
    const std::vector<Voice>& voices() const { return mVoices; }  ///< may contain ended voices
    bool paused() const { return mPausedAt >= 0; }
    static const std::vector<AudioSource*>& all();  ///< the enabled sources
    struct StereoVolume {
        float left, right;
    };
    StereoVolume stereoVolume() const;  ///< volume for each side, as the current listener hears the source

    void onEnable() override;
    void onDisable() override;

   private:
    double now() const;
    void addVoice(std::shared_ptr<AudioClip> newClip, bool isOneShot);
    std::vector<Voice> mVoices;
    double mPausedAt = -1;  // game time in seconds, -1 while not paused
};

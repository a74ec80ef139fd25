#pragma once
#include "foundation/singleton.h"
#include "platform/media/audio_source.h"

/// Plays sounds on one audio source, by their id in `AudioConfig`. An unknown id or a missing clip changes nothing.
class AudioBase : public ScriptBehaviour {
   public:
    Ref<AudioSource> mSource;
    bool mLoop = false;
    float mVolume = 1;
    int32_t mPlayAudioId = -1;  ///< the sound whose clip is in the source; -1 after `Stop`

    virtual void Play();
    virtual void Stop();
    virtual void SetVolume(float volume);
    virtual void Pause();
    virtual void Resume();
    virtual void Play(int32_t audioId, std::shared_ptr<AudioClip> clip);
    virtual void Play(int32_t audioId);
    virtual void PlayOneShort(int32_t audioId, float volume);
    virtual float PlayOneShort(int32_t audioId, Vec3 pos);  ///< returns the length in seconds
    virtual void PlayShortByTime(int32_t audioId, Vec3 pos, float time);  ///< loops; only `Audio3D` stops after `time` seconds

   protected:
    void onStart() override { setLoop(mLoop); }
    void setLoop(bool loop);
    /// Puts the clip of a sound into the source. False if there is no source or no such clip.
    bool selectClip(int32_t audioId);
};

/// Plays music on one source and fades it in and out.
class AudioBack : public AudioBase {
   public:
    Curve mPlayCurve, mStopCurve;  ///< factor of `mVolume` by seconds, for fading in and out

    bool CheckInPlay() const { return mState < FadingOut; }  ///< false while fading out and when stopped
    void StopImmediate();

    void Play() override;
    void Stop() override;
    void Play(int32_t audioId, std::shared_ptr<AudioClip> clip) override;
    void Play(int32_t audioId) override;
    using AudioBase::PlayOneShort;
    float PlayOneShort(int32_t, Vec3) override { return 0; }

    void update() override;

   private:
    enum State { FadingIn, Playing, FadingOut, Stopped };
    static constexpr float FadeOutTime = 2;  // seconds
    void fadeIn();
    State mState = Stopped;
    float mTime = 0;
};

/// Plays one 3D sound at a time. `AudioManager` keeps a pool of these.
class Audio3D : public AudioBase {
   public:
    using AudioBase::PlayOneShort;
    float PlayOneShort(int32_t audioId, Vec3 pos) override;
    void PlayShortByTime(int32_t audioId, Vec3 pos, float time) override;
    bool onUpdate(float dt);  ///< returns true when the sound has ended

   private:
    float mTime = 0;  // seconds left
};

/// The looping sound of a scene object. Stops and resumes when the player mutes and unmutes the music, and does not start while
/// sounds are muted.
class AudioController : public ScriptBehaviour {
   public:
    Ref<AudioSource> mSource;
    void Stop();
    void Resume();

   protected:
    void onStart() override;
    void onEnable() override;
    void onDestroy() override;
};

#pragma once
#include "foundation/singleton.h"
#include "platform/media/media.h"

/// Plays sounds by their number in the audio table on one source. An unknown number or a missing clip changes nothing.
class AudioBase : public ScriptBehaviour {
   public:
    Ref<AudioSource> mSource;
    bool mLoop = false;
    float mVolume = 1;
    int32_t mPlayAudioId = -1;  ///< whose clip the source holds

    virtual void Play();
    virtual void Stop();
    virtual void SetVolume(float volume);
    virtual void Pause();
    virtual void Resume();
    virtual void Play(int32_t audioId, std::shared_ptr<AudioClip> clip);
    virtual void Play(int32_t audioId);
    virtual void PlayOneShort(int32_t audioId, float volume);
    virtual float PlayOneShort(int32_t audioId, Vec3 pos);  ///< gives its length in seconds
    virtual void PlayShortByTime(int32_t audioId, Vec3 pos, float time);

   protected:
    void onStart() override { setLoop(mLoop); }
    void setLoop(bool loop);
    /// The source holds the clip of this number afterwards; false when there is no such clip.
    bool selectClip(int32_t audioId);
};

/// Music, which fades in and out.
class AudioBack : public AudioBase {
   public:
    Curve mPlayCurve, mStopCurve;  ///< part of the volume over seconds

    bool CheckInPlay() const { return mState < FadingOut; }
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
    static constexpr float FadeOutTime = 2;
    void fadeIn();
    State mState = Stopped;
    float mTime = 0;
};

/// A sound of the world, used again and again.
class Audio3D : public AudioBase {
   public:
    using AudioBase::PlayOneShort;
    float PlayOneShort(int32_t audioId, Vec3 pos) override;
    void PlayShortByTime(int32_t audioId, Vec3 pos, float time) override;
    bool onUpdate(float dt);  ///< true when it is over

   private:
    float mTime = 0;
};

/// Lets a scene object's own sound follow the switches of the player.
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

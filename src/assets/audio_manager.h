#pragma once
#include <deque>
#include <unordered_map>

#include "assets/audio.h"
#include "foundation/singleton.h"
#include "platform/coroutine.h"

/// Plays all sounds by their id in `AudioConfig`: music with a cross-fade between two sources, UI sounds, and up to
/// three 3D sounds of the same id at once. `BGM` and `Back` in names stand for the music. A volume up to 0.05 is muted.
/// The first scene contains the instance with its sources; an instance that is created on demand has none and plays 3D
/// sounds only.
class AudioManager : public SingletonScriptBehaviour<AudioManager> {
   public:
    void PlayBGM(int32_t audioId);
    void StopBGM();
    void ReplaySceneBGM();                  ///< starts the last music again, unless it is playing
    AudioSource* GetCurrentSource() const;  ///< of the music; may be null
    void PlayUI(int32_t audioId);
    void PlayUIBGM(int32_t audioId);  ///< music of the UI, in addition to that of the scene
    void StopUIBGM();
    void PlayOneShot(int32_t audioId, AudioBase* audio);  ///< on a source of the caller

    void init3dSource();
    /// Loops the sound for `time` seconds, or plays it once if `time` is at most 0.001.
    void Play3DOneShot(int32_t audioId, Vec3 pos, float time) { Play3D(audioId, pos, time); }
    Audio3D* Play3D(int32_t audioId, Vec3 pos, float time);  ///< null if muted, or if three of this id are active
    void Pause(bool pause);                                  ///< pauses or resumes the 3D sounds
    void Clear();                                            ///< destroys the 3D sounds and their pool

    void ChangeBgmVolume(float value);
    void ChangeOneShotVolume(float volume);
    void AddController(AudioController* controller) {
        if (controller) mControllerLst.push_back(controller);
    }
    void RemoveController(AudioController* controller) { std::erase(mControllerLst, controller); }

    Ref<AudioBack> mBackSource, mBackSource1;  ///< play the scene's music in turns, for the cross-fade
    Ref<AudioBack> mUIBackSource;
    Ref<AudioBase> mUISource;
    bool mCanPlayOneShot = true, mCanPlayBack = true;
    float mBgmVolume = 0.5f, mOneShotVolume = 0.5f;

    void update() override;

   protected:
    void onAwake() override;

   private:
    struct ActiveSound {
        Ref<Audio3D> audio;
        int32_t id;  ///< the id in `mAudioLimitDict`; `audio` may play another sound by now
    };
    AudioBack* currentMusicSource() const { return (mInBack ? mBackSource : mBackSource1).get(); }
    Coroutine playBgm(Ref<AudioBack> target, int32_t audioId, int32_t request);
    Audio3D& createAudio3D();

    bool mInBack = false;  // whether `mBackSource` is the current music source, not `mBackSource1`
    int32_t mBackAudioId = -1;
    int32_t mMusicRequest = 0;  // number of the latest music request; delayed earlier ones are dropped
    std::shared_ptr<AudioClip> mBgmClip;
    int32_t mNextName = 0;
    std::vector<ActiveSound> mAudioLst;
    std::deque<Ref<Audio3D>> mAudioPoolLst;
    std::unordered_map<int32_t, int32_t> mAudioLimitDict;  // active 3D sounds by id
    std::vector<Ref<AudioController>> mControllerLst;
};

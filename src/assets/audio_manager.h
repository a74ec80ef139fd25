#pragma once
#include <deque>
#include <unordered_map>

#include "assets/audio.h"
#include "foundation/singleton.h"
#include "platform/coroutine.h"

/// Plays every sound by its number in the audio table: the music on two sources that fade into each other, the sounds of
/// the screen, and those of the world, of which three with one number sound at once. A volume of at most 0.05 is off.
/// The first scene brings it along with its sources; one that is made on demand plays the world's sounds alone.
class AudioManager : public SingletonScriptBehaviour<AudioManager> {
   public:
    void PlayBGM(int32_t audioId);
    void StopBGM();
    void ReplaySceneBGM();
    AudioSource* GetCurrentSource() const;
    void PlayUI(int32_t audioId);
    void PlayUIBGM(int32_t audioId);
    void StopUIBGM();
    void PlayOneShot(int32_t audioId, AudioBase* audio);

    void init3dSource();
    /// For `time` seconds; a time of at most 0.001 plays the sound once.
    void Play3DOneShot(int32_t audioId, Vec3 pos, float time) { Play3D(audioId, pos, time); }
    Audio3D* Play3D(int32_t audioId, Vec3 pos, float time);  ///< null when nothing was started
    void Pause(bool pause);                                  ///< the world's sounds
    void Clear();                                            ///< ends them

    void ChangeBgmVolume(float value);
    void ChangeOneShotVolume(float volume);
    void AddController(AudioController* controller) {
        if (controller) mControllerLst.push_back(controller);
    }
    void RemoveController(AudioController* controller) { std::erase(mControllerLst, controller); }

    Ref<AudioBack> mBackSource, mBackSource1, mUIBackSource;
    Ref<AudioBase> mUISource;
    bool mCanPlayOneShot = true, mCanPlayBack = true;
    float mBgmVolume = 0.5f, mOneShotVolume = 0.5f;

    void update() override;

   protected:
    void onAwake() override;

   private:
    struct ActiveSound {
        Ref<Audio3D> audio;
        int32_t id;  ///< under which it counts, whatever it plays
    };
    AudioBack* currentMusicSource() const { return (mInBack ? mBackSource : mBackSource1).get(); }
    Coroutine playBgm(Ref<AudioBack> target, int32_t audioId, int32_t request);
    Audio3D& createAudio3D();

    bool mInBack = false;
    int32_t mBackAudioId = -1;
    int32_t mMusicRequest = 0;  // of the music: what is newer ends the wait of what is older
    std::shared_ptr<AudioClip> mBgmClip;
    int32_t mNextName = 0;
    std::vector<ActiveSound> mAudioLst;
    std::deque<Ref<Audio3D>> mAudioPoolLst;
    std::unordered_map<int32_t, int32_t> mAudioLimitDict;
    std::vector<AudioController*> mControllerLst;
};

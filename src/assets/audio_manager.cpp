/*
 * Plays the music, the UI sounds and the 3D sounds of the game, and keeps their volumes in the
 * settings. Music changes between two sources, so that one can fade out while the other fades in;
 * a request number cancels starts that are out of date. 3D sounds come from a pool: Play3D takes
 * one, update counts it down and puts it back. The two mute flags follow from the volumes and are
 * checked before sounds start.
 */
#include "assets/audio_manager.h"

#include "config/tables/resources.h"
#include "foundation/notify_mgr.h"
#include "foundation/utils.h"
#include "platform/class_binding.h"
#include "platform/files/storage.h"

static constexpr float MuteThreshold = 0.05f;  // volumes up to this one are muted
static constexpr int32_t MaxInstancesPerSound = 3;  // 3D sounds with the same id
static constexpr int InitialPoolSize = 10;  // 3D sounds

void AudioManager::onAwake() {
    SingletonScriptBehaviour::onAwake();
    object().keepAcrossScenes();
    // The current field is the default when nothing is saved. The flags must follow the loaded
    // values, because the code below and the play methods use them.
    mBgmVolume = static_cast<float>(settings().real("BgmVolume", mBgmVolume));
    mOneShotVolume = static_cast<float>(settings().real("OneShotVolume", mOneShotVolume));
    mCanPlayBack = mBgmVolume > MuteThreshold;
    mCanPlayOneShot = mOneShotVolume > MuteThreshold;
    if (!mBackSource || !mBackSource1) Log::w("AudioManager has no sources for the music");
    for (const auto& source : {mBackSource, mBackSource1})
        if (mCanPlayBack && source) source->SetVolume(mBgmVolume);
    init3dSource();
}

// ------------------------------------------------------------------ music

void AudioManager::PlayBGM(int32_t audioId) {
    // Remembered even while muted, so that ChangeBgmVolume can start this music when the volume is
    // raised.
    mBackAudioId = audioId;
    if (!mCanPlayBack) return;
    if (AudioBack* old = currentMusicSource()) old->Stop();
    // Between the two calls of currentMusicSource, so that the old source fades out and the other
    // one gets the new music.
    mInBack = !mInBack;
    startCoroutine(*this, playBgm(currentMusicSource(), audioId, ++mMusicRequest));
}

/// Starts the music 0.1 s after the previous one began to fade out, unless another request came in between.
Coroutine AudioManager::playBgm(Ref<AudioBack> target, int32_t audioId, int32_t request) {
    if (!AudioConfig::GetInstance().GetConfigItem(audioId)) {
        Log::e("PlayBgm   audioCfg is NULL audioId=", audioId);
        co_return;
    }
    co_yield Seconds(0.1f);
    // Both can change during the wait. If two requests get the numbers 7 and 8 within 0.1 s, the
    // first wakes up, finds 8 and ends. The target may also have been destroyed.
    if (request != mMusicRequest || !target) co_return;
    target->Play(audioId);
    // Kept for ReplaySceneBGM, which passes the clip on without looking it up again.
    if (target->mSource) mBgmClip = target->mSource->clip;
}

void AudioManager::StopBGM() {
    // Cancels a start that is still waiting in playBgm; it would otherwise begin after the stop.
    ++mMusicRequest;
    for (const auto& source : {mBackSource, mBackSource1})
        if (source) source->Stop();
    mInBack = false;
}

void AudioManager::ReplaySceneBGM() {
    // Has no effect while the source is at full volume, since AudioBack ignores Play in that
    // state.
    if (AudioBack* source = currentMusicSource()) source->Play(mBackAudioId, mBgmClip);
}

AudioSource* AudioManager::GetCurrentSource() const {
    const AudioBack* source = currentMusicSource();
    return source ? source->mSource.get() : nullptr;
}

void AudioManager::ChangeBgmVolume(float value) {
    // Read before the flag changes, because only a change between muted and audible starts or
    // stops sounds.
    const bool wasOn = mCanPlayBack;
    mBgmVolume = value;
    mCanPlayBack = value > MuteThreshold;
    // A muted volume is saved as 0: 0.03 is below the threshold, so the settings get 0, while
    // mBgmVolume keeps 0.03 until the next start.
    settings().set("BgmVolume", mCanPlayBack ? double{value} : 0.0);
    settings().save();
    AudioBack* const source = currentMusicSource();
    if (mCanPlayBack) {
        for (const auto& each : {mBackSource, mBackSource1})
            if (each) each->SetVolume(value);
        // If the music was already on, setting the volume above was enough.
        if (wasOn || mBackAudioId < 1) return;
        if (source) source->Play(mBackAudioId);
        for (const auto& controller : mControllerLst)
            if (controller) controller->Resume();
    } else if (wasOn) {
        // A start that is still waiting must not play after muting.
        ++mMusicRequest;
        if (source) source->Stop();
        for (const auto& controller : mControllerLst)
            if (controller) controller->Stop();
    }
}

// ------------------------------------------------------------------ UI sounds

void AudioManager::PlayUI(int32_t audioId) {
    if (mCanPlayOneShot && mUISource) mUISource->PlayOneShort(audioId, mOneShotVolume);
}

void AudioManager::PlayOneShot(int32_t audioId, AudioBase* audio) {
    if (!mCanPlayOneShot || !audio) return;
    // Ends what this source still plays, so that the new sound does not mix with it.
    if (audio->mSource && audio->mSource->isPlaying()) audio->mSource->Stop();
    audio->PlayOneShort(audioId, mOneShotVolume);
}

void AudioManager::PlayUIBGM(int32_t audioId) {
    if (!mCanPlayBack || !mUIBackSource) return;
    if (AudioConfig::GetInstance().GetConfigItem(audioId))
        mUIBackSource->Play(audioId);
    else
        Log::e("PlayUIBGM   audioCfg is NULL audioId=", audioId);
}

void AudioManager::StopUIBGM() {
    if (mUIBackSource) mUIBackSource->Stop();
}

void AudioManager::ChangeOneShotVolume(float volume) {
    settings().set("OneShotVolume", double{volume});
    settings().save();
    // Flag and volume are set before the message goes out, so listeners that read them see the new
    // state. Sounds that are already playing keep their volume.
    mCanPlayOneShot = volume > MuteThreshold;
    mOneShotVolume = volume;
    NotifyMgr::GetInstance().SendMsg(GameEvent::UpdateAudioShot, {mCanPlayOneShot});
}

// ------------------------------------------------------------------ 3D sounds

Audio3D& AudioManager::createAudio3D() {
    SceneObject& object = SceneObject::create(std::to_string(mNextName++));
    // As a child of the manager, which is kept across scenes, the pooled object does not belong to
    // a single scene.
    Utils::AddChild(&transform(), &object.transform(), false);
    AudioSource& source = object.add<AudioSource>();
    source.volume = 0.5f;
    source.placed = true;
    Audio3D& audio = object.add<Audio3D>();
    audio.mSource = &source;
    // Idle sounds are inactive; Play3D activates them.
    object.setActive(false);
    return audio;
}

void AudioManager::init3dSource() {
    // Scripts can call this too. A pool that still has entries is left as it is.
    if (!mAudioPoolLst.empty()) return;
    for (int i = 0; i < InitialPoolSize; ++i) mAudioPoolLst.push_back(&createAudio3D());
}

Audio3D* AudioManager::Play3D(int32_t audioId, Vec3 pos, float time) {
    // The first use of an id creates its count with 0. At 3 active sounds with this id, a fourth
    // request returns null.
    int32_t& activeCount = mAudioLimitDict[audioId];
    if (!mCanPlayOneShot || activeCount >= MaxInstancesPerSound) return nullptr;
    Ref<Audio3D> audio;
    // The object of a pooled sound may have been destroyed. Such entries are dropped until a
    // living one is found; if none is left, the pool grows by one.
    while (!audio && !mAudioPoolLst.empty()) {
        audio = mAudioPoolLst.front();
        mAudioPoolLst.pop_front();
    }
    if (!audio) audio = &createAudio3D();
    audio->object().setActive(true);
    // Times up to 0.001 s, such as 0, mean one pass of the clip; with longer times the clip loops
    // until they are over.
    if (time <= 0.001f)
        audio->PlayOneShort(audioId, pos);
    else
        audio->PlayShortByTime(audioId, pos, time);
    ++activeCount;
    mAudioLst.push_back({audio, audioId});
    return audio.get();
}

void AudioManager::update() {
    const float dt = loop().time().dt;
    // Backwards, because erasing moves only the entries behind this one, which have already been
    // visited.
    for (size_t i = mAudioLst.size(); i-- > 0;) {
        // A copy, because the entry is erased before its last use.
        const ActiveSound sound = mAudioLst[i];
        // A sound whose object is gone counts as ended: its count is reduced and its entry
        // removed, but it does not return to the pool.
        if (sound.audio && !sound.audio->onUpdate(dt)) continue;
        --mAudioLimitDict[sound.id];
        mAudioLst.erase(mAudioLst.begin() + static_cast<ptrdiff_t>(i));
        if (!sound.audio) continue;
        sound.audio->object().setActive(false);
        // Added at the back while Play3D takes from the front, so the sound that has rested
        // longest is used first.
        mAudioPoolLst.push_back(sound.audio);
    }
}

void AudioManager::Pause(bool pause) {
    // Affects only the active 3D sounds; music and UI sounds go on.
    for (const ActiveSound& sound : mAudioLst)
        if (sound.audio) pause ? sound.audio->Pause() : sound.audio->Resume();
}

void AudioManager::Clear() {
    // Active sounds join the idle ones, so that one loop destroys both. The counts are cleared
    // with them, since update will not reduce them any more.
    for (const ActiveSound& sound : mAudioLst) mAudioPoolLst.push_back(sound.audio);
    for (const auto& audio : mAudioPoolLst)
        if (audio) audio->object().destroy();
    mAudioLst.clear();
    mAudioPoolLst.clear();
    mAudioLimitDict.clear();
    mNextName = 0;
}

// PlayBattleBGM is a second script name for PlayBGM, so both share the sources and the request
// number.
static ClassBinding<AudioManager, Component> audioManager("AudioManager", {
    {"GetInstance", property(&AudioManager::GetInstance)},
    {"mBackSource", &AudioManager::mBackSource},
    {"mBackSource1", &AudioManager::mBackSource1},
    {"mUIBackSource", &AudioManager::mUIBackSource},
    {"mUISource", &AudioManager::mUISource},
    {"mCanPlayOneShot", &AudioManager::mCanPlayOneShot},
    {"mCanPlayBack", &AudioManager::mCanPlayBack},
    {"mBgmVolume", &AudioManager::mBgmVolume},
    {"mOneShotVolume", &AudioManager::mOneShotVolume},
    {"PlayBGM", &AudioManager::PlayBGM},
    {"PlayBattleBGM", &AudioManager::PlayBGM},
    {"StopBGM", &AudioManager::StopBGM},
    {"ReplaySceneBGM", &AudioManager::ReplaySceneBGM},
    {"GetCurrentSource", &AudioManager::GetCurrentSource},
    {"PlayUI", &AudioManager::PlayUI},
    {"PlayUIBGM", &AudioManager::PlayUIBGM},
    {"StopUIBGM", &AudioManager::StopUIBGM},
    {"PlayOneShot", &AudioManager::PlayOneShot},
    {"Pause", &AudioManager::Pause},
    {"init3dSource", &AudioManager::init3dSource},
    {"Play3DOneShot", &AudioManager::Play3DOneShot},
    {"Play3D", &AudioManager::Play3D},
    {"ChangeBgmVolume", &AudioManager::ChangeBgmVolume},
    {"ChangeOneShotVolume", &AudioManager::ChangeOneShotVolume},
    {"ChangeCanPlayBack", method([](AudioManager&) {})},  // no effect, kept for scripts: the volumes decide
    {"ChangeCanPlayOneShot", method([](AudioManager&) {})},
    {"Clear", &AudioManager::Clear},
    {"AddController", &AudioManager::AddController},
    {"RemoveController", &AudioManager::RemoveController},
});

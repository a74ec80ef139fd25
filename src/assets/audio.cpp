/*
 * Plays sounds by id: selectClip finds the row and the clip and puts the clip into the audio
 * source, and the play methods start it. AudioBack adds a fade around this, driven by update, and
 * Audio3D a countdown that tells its owner when the sound has ended. mPlayAudioId links the calls,
 * since a sound that is already selected is not loaded again, and Stop resets it. AudioController
 * stands apart and only starts and stops a source of its own.
 */
#include "assets/audio.h"

#include <fmt/format.h>

#include "assets/audio_manager.h"
#include "assets/pool_mgr.h"
#include "config/tables/resources.h"
#include "platform/class_binding.h"
#include "platform/log.h"

// ------------------------------------------------------------------ sounds on one source

void AudioBase::setLoop(bool loop) {
    // The value is kept even without a source; onStart applies it again.
    mLoop = loop;
    if (AudioSource* source = mSource.get()) source->loops = loop;
}

bool AudioBase::selectClip(int32_t audioId) {
    AudioSource* const source = mSource.get();
    // Without a source this is false. If the clip is already selected it is true, and nothing is
    // loaded.
    if (!source || audioId == mPlayAudioId) return source;
    const auto row = AudioConfig::GetInstance().GetConfigItem(audioId);
    // Ids of 0 and below fail without a warning.
    if (!row && audioId > 0) logWarning(fmt::format("there is no sound {} in AudioConfig", audioId));
    const auto clip = row ? PoolMgr::GetInstance().LoadAudioClip(row->modelId) : nullptr;
    if (!clip) return false;
    mPlayAudioId = audioId;
    source->clip = clip;
    return true;
}

void AudioBase::Play() {
    if (mSource) mSource->Play();
}

void AudioBase::Stop() {
    if (mSource) mSource->Stop();
    // Without this reset, Play with the same id would do nothing after a stop.
    mPlayAudioId = -1;
}

void AudioBase::SetVolume(float volume) {
    mVolume = volume;
    if (mSource) mSource->volume = volume;
}

void AudioBase::Pause() {
    if (mSource) mSource->Pause();
}

void AudioBase::Resume() {
    if (mSource) mSource->UnPause();
}

void AudioBase::Play(int32_t audioId, std::shared_ptr<AudioClip> clip) {
    // The caller provides the clip, so AudioConfig is not asked. The id is still recorded, and
    // Play(audioId) then ignores the same sound.
    mPlayAudioId = audioId;
    if (!mSource) return;
    mSource->clip = std::move(clip);
    mSource->Play();
}

void AudioBase::Play(int32_t audioId) {
    if (audioId != mPlayAudioId && selectClip(audioId)) mSource->Play();
}

void AudioBase::PlayOneShort(int32_t audioId, float volume) {
    // An earlier PlayShortByTime may have left the source looping.
    if (mLoop) setLoop(false);
    if (!selectClip(audioId)) return;
    // Changes only the source; mVolume keeps its value.
    mSource->volume = volume;
    mSource->PlayOneShot(mSource->clip);
}

float AudioBase::PlayOneShort(int32_t audioId, Vec3 pos) {
    if (mLoop) setLoop(false);
    transform().setPosition(pos);
    if (!selectClip(audioId)) return 0;
    mSource->PlayOneShot(mSource->clip);
    return mSource->clip ? mSource->clip->length : 0;
}

void AudioBase::PlayShortByTime(int32_t audioId, Vec3 pos, float) {
    if (!mLoop) setLoop(true);
    transform().setPosition(pos);
    if (selectClip(audioId)) mSource->Play();
}

// ------------------------------------------------------------------ music

void AudioBack::fadeIn() {
    mState = FadingIn;
    mTime = 0;
    // Silent from the start, so that nothing is heard at the old volume before the first update.
    if (mSource) mSource->volume = 0;
}

void AudioBack::Play() {
    if (mState == Playing) return;
    fadeIn();
    AudioBase::Play();
}

void AudioBack::Play(int32_t audioId, std::shared_ptr<AudioClip> clip) {
    if (mState == Playing) return;
    fadeIn();
    AudioBase::Play(audioId, std::move(clip));
}

void AudioBack::Play(int32_t audioId) {
    // Music at full volume has to be stopped before another piece can start on this source. While
    // it fades out, a new start is accepted.
    if (mState == Playing || audioId == mPlayAudioId) return;
    fadeIn();
    AudioBase::Play(audioId);
}

/// Starts the fade-out; `update` stops the source at its end.
void AudioBack::Stop() {
    // A second call during the fade-out does not start it anew.
    if (!CheckInPlay()) return;
    mState = FadingOut;
    mTime = 0;
    // Reset at once, not at the end of the fade, so that the same music can be started again
    // meanwhile.
    mPlayAudioId = -1;
}

void AudioBack::StopImmediate() {
    mState = Stopped;
    AudioBase::Stop();
}

void AudioBack::update() {
    if (mState == Playing || mState == Stopped) return;
    const bool in = mState == FadingIn;
    const Curve& curve = in ? mPlayCurve : mStopCurve;
    const float end = in ? mPlayCurve.lastTime() : FadeOutTime;
    mTime += loop().time().dt;
    if (mTime >= end) {
        // The last step is cut to the end of the curve: with 1.9 s passed and a frame of 0.2 s,
        // the fade-out is evaluated at 2, not at 2.1.
        mTime = end;
        mState = in ? Playing : Stopped;
        if (!in && mSource) mSource->Stop();
    }
    // The curve is a factor: 0.5 with a volume of 0.8 gives 0.4. During a fade this replaces what
    // SetVolume wrote to the source, but uses its new mVolume.
    if (mSource) mSource->volume = curve.evaluate(mTime) * mVolume;
}

// ------------------------------------------------------------------ 3D sounds

float Audio3D::PlayOneShort(int32_t audioId, Vec3 pos) { return mTime = AudioBase::PlayOneShort(audioId, pos); }

void Audio3D::PlayShortByTime(int32_t audioId, Vec3 pos, float time) {
    mTime = time;
    AudioBase::PlayShortByTime(audioId, pos, time);
}

bool Audio3D::onUpdate(float dt) {
    // A sound of 1 s with frames of 0.4 s leaves 0.6, 0.2 and -0.2, so the third call returns
    // true. A one-shot without a clip has length 0 and ends at the first call.
    mTime -= dt;
    if (mTime > 0) return false;
    // A loop does not end by itself, unlike a one-shot sound.
    if (mLoop && mSource) mSource->Stop();
    return true;
}

void AudioController::Stop() {
    if (mSource) mSource->Stop();
}
void AudioController::Resume() {
    // Starts from the beginning, because Stop ended the sound and did not pause it.
    if (mSource) mSource->Play();
}
void AudioController::onStart() { AudioManager::GetInstance().AddController(this); }
void AudioController::onEnable() {
    if (AudioManager::GetInstance().mCanPlayOneShot) Resume();
}
void AudioController::onDestroy() {
    // TryGetInstance can return null, in which case there is no list to leave.
    if (AudioManager* manager = AudioManager::TryGetInstance()) manager->RemoveController(this);
}

// The overloads share one script name. The methods are virtual, so a call on an AudioBack or
// Audio3D object runs its override, and the bindings below list only what these classes add.
static ClassBinding<AudioBase, Component> audioBase("Audio.AudioBase", {
    {"mSource", &AudioBase::mSource},
    {"mLoop", &AudioBase::mLoop},
    {"mVolume", &AudioBase::mVolume},
    {"mPlayAudioId", &AudioBase::mPlayAudioId},
    {"Play", overload<>(&AudioBase::Play)},
    {"Play", overload<int32_t>(&AudioBase::Play)},
    {"Play", overload<int32_t, std::shared_ptr<AudioClip>>(&AudioBase::Play)},
    {"Stop", &AudioBase::Stop},
    {"SetVolume", &AudioBase::SetVolume},
    {"Pause", &AudioBase::Pause},
    {"Resume", &AudioBase::Resume},
    {"PlayOneShort", overload<int32_t, float>(&AudioBase::PlayOneShort)},
    {"PlayOneShort", overload<int32_t, Vec3>(&AudioBase::PlayOneShort)},
    {"PlayShortByTime", &AudioBase::PlayShortByTime},
});
static ClassBinding<AudioBack, AudioBase> audioBack("Audio.AudioBack", {
    {"mPlayCurve", &AudioBack::mPlayCurve},
    {"mStopCurve", &AudioBack::mStopCurve},
    {"CheckInPlay", &AudioBack::CheckInPlay},
    {"StopImmediate", &AudioBack::StopImmediate},
});
static ClassBinding<Audio3D, AudioBase> audio3D("Audio.Audio3D", {});
static ClassBinding<AudioController, Component> audioController("Audio.AudioController", {
    {"mSource", &AudioController::mSource},
});

#include "platform/media/audio_source.h"

#include <algorithm>

#include "platform/class_binding.h"
#include "platform/loop.h"

// ------------------------------------------------------------------ listener

static std::vector<AudioListener*>& listeners() {
    static std::vector<AudioListener*> running;
    return running;
}
const AudioListener* AudioListener::current() { return listeners().empty() ? nullptr : listeners().back(); }
void AudioListener::onEnable() { listeners().push_back(this); }
void AudioListener::onDisable() { std::erase(listeners(), this); }

AudioSource::StereoVolume AudioSource::stereoVolume() const {
    const AudioListener* const listener = placed ? AudioListener::current() : nullptr;
    const float fullVolume = std::clamp(volume, 0.0f, 1.0f);
    if (!listener) return {fullVolume, fullVolume};
    constexpr float MaxPan = 0.8f;  // the opposite side never falls silent
    const Vec3 offset = transform().position() - listener->transform().position();
    const float distance = length(offset);
    const float attenuation = std::clamp((distance - near) / std::max(far - near, 0.01f), 0.0f, 1.0f);
    const Vec3 right = listener->transform().rotation() * Vec3{1, 0, 0};
    const float pan = dot(offset, right) / std::max({distance, near, 0.01f}) * MaxPan;
    const float attenuated = fullVolume * (1 - attenuation) * (1 - attenuation);
    return {attenuated * std::min(1 - pan, 1.0f), attenuated * std::min(1 + pan, 1.0f)};
}

// ------------------------------------------------------------------ sources

static std::vector<AudioSource*>& sources() {
    static std::vector<AudioSource*> running;
    return running;
}
const std::vector<AudioSource*>& AudioSource::all() { return sources(); }
void AudioSource::onEnable() { sources().push_back(this); }
void AudioSource::onDisable() {
    Stop();
    std::erase(sources(), this);
}

double AudioSource::now() const { return paused() ? mPausedAt : loop().time().now; }

bool AudioSource::isAudible(const Voice& voice) const {
    return (loops && !voice.isOneShot) || now() - voice.startTime + Time::Tolerance < voice.clip->length;
}

void AudioSource::addVoice(std::shared_ptr<AudioClip> newClip, bool isOneShot) {
    static uint64_t lastId = 0;
    std::erase_if(mVoices, [this](const Voice& voice) { return !isAudible(voice); });
    if (newClip && enabled() && object().activeInHierarchy()) mVoices.push_back({std::move(newClip), isOneShot, now(), ++lastId});
}

void AudioSource::Play() {
    UnPause();
    std::erase_if(mVoices, [](const Voice& voice) { return !voice.isOneShot; });
    addVoice(clip, false);
}
void AudioSource::PlayOneShot(std::shared_ptr<AudioClip> oneShot) { addVoice(std::move(oneShot), true); }

void AudioSource::Stop() {
    mVoices.clear();
    mPausedAt = -1;
}

void AudioSource::StopOneShot(const AudioClip& oneShot) {
    std::erase_if(mVoices, [&](const Voice& voice) { return voice.isOneShot && voice.clip.get() == &oneShot; });
}

void AudioSource::Pause() {
    if (!paused()) mPausedAt = loop().time().now;
}

void AudioSource::UnPause() {
    if (!paused()) return;
    const double pauseLength = loop().time().now - std::exchange(mPausedAt, -1);
    for (Voice& voice : mVoices) voice.startTime += pauseLength;
}

bool AudioSource::isPlaying() const {
    return !paused() && std::ranges::any_of(mVoices, [this](const Voice& voice) { return isAudible(voice); });
}

/// Reads the length from the first metadata block of a FLAC file: 20 bits of sample rate, 8 bits of channels and sample
/// size, 36 bits of sample count.
static std::shared_ptr<Asset> loadAudioClip(const std::string& bytes, const std::string& name) {
    if (!bytes.starts_with("fLaC") || bytes.size() < 26) throw FormatError(name + " is no FLAC file");
    uint64_t bits = 0;
    for (size_t at = 18; at < 26; ++at) bits = bits << 8 | static_cast<uint8_t>(bytes[at]);
    const uint64_t rate = bits >> 44, samples = bits & 0xFFFFFFFFFull;
    if (rate == 0) throw FormatError(name + " has no sample rate");
    const auto clip = makeRecord<AudioClip>();
    clip->bytes = bytes;
    clip->length = static_cast<float>(static_cast<double>(samples) / static_cast<double>(rate));
    return clip;
}

[[maybe_unused]] static const bool isRegistered = (registerAssetLoader("sound", loadAudioClip), true);
static ClassBinding<AudioClip, Asset> audioClip("AudioClip", {{"length", &AudioClip::length}});
static ClassBinding<AudioListener, Component> audioListener("AudioListener", {});
static ClassBinding<AudioSource, Component> audioSource("AudioSource", {
    {"clip", &AudioSource::clip},
    {"volume", &AudioSource::volume},
    {"loop", &AudioSource::loops},
    {"placed", &AudioSource::placed},
    {"near", &AudioSource::near},
    {"far", &AudioSource::far},
    {"isPlaying", property(&AudioSource::isPlaying)},
    {"Play", &AudioSource::Play},
    {"PlayOneShot", &AudioSource::PlayOneShot},
    {"Stop", &AudioSource::Stop},
    {"Pause", &AudioSource::Pause},
    {"UnPause", &AudioSource::UnPause},
});

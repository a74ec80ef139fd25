#include "platform/files/media.h"

#include <algorithm>

#include "platform/class_table.h"
#include "platform/files/json.h"
#include "platform/loop.h"

// ------------------------------------------------------------------ sounds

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

bool AudioSource::sounds(const Voice& voice) const {
    return (loops && !voice.once) || now() - voice.began + Time::Early < voice.clip->length;
}

void AudioSource::begin(std::shared_ptr<AudioClip> what, bool once) {
    static uint64_t voices = 0;
    std::erase_if(mVoices, [this](const Voice& voice) { return !sounds(voice); });
    if (what && enabled() && object().activeInTree()) mVoices.push_back({std::move(what), once, now(), ++voices});
}

void AudioSource::Play() {
    UnPause();
    std::erase_if(mVoices, [](const Voice& voice) { return !voice.once; });
    begin(clip, false);
}
void AudioSource::PlayOneShot(std::shared_ptr<AudioClip> once) { begin(std::move(once), true); }

void AudioSource::Stop() {
    mVoices.clear();
    mPausedAt = -1;
}

void AudioSource::Pause() {
    if (!paused()) mPausedAt = loop().time().now;
}

void AudioSource::UnPause() {
    if (!paused()) return;
    const double lost = loop().time().now - std::exchange(mPausedAt, -1);
    for (Voice& voice : mVoices) voice.began += lost;
}

bool AudioSource::isPlaying() const {
    return !paused() && std::ranges::any_of(mVoices, [this](const Voice& voice) { return sounds(voice); });
}

/// The length stands in a FLAC file's first block: 20 bits of samples a second, 8 of other things, 36 of samples.
static std::shared_ptr<Asset> makeClip(const std::string& bytes, const std::string& name) {
    if (!bytes.starts_with("fLaC") || bytes.size() < 26) throw FormatError(name + " is no FLAC file");
    uint64_t bits = 0;
    for (size_t at = 18; at < 26; ++at) bits = bits << 8 | static_cast<uint8_t>(bytes[at]);
    const uint64_t rate = bits >> 44, samples = bits & 0xFFFFFFFFFull;
    if (rate == 0) throw FormatError(name + " has no sample rate");
    const auto made = std::make_shared<AudioClip>();
    made->bytes = bytes;
    made->length = static_cast<float>(static_cast<double>(samples) / static_cast<double>(rate));
    return made;
}

// ------------------------------------------------------------------ videos

static std::shared_ptr<Asset> makeVideo(const std::string& bytes, const std::string& name) {
    const Value all = parseJson(bytes, name);
    const auto made = std::make_shared<VideoClip>();
    made->length = static_cast<float>(numberOf(memberOf(all, "length")));
    for (const Value& picture : listOf(memberOf(all, "pictures"))) made->pictures.push_back(textOf(picture));
    if (const std::string sound = textOf(memberOf(all, "sound")); !sound.empty())
        made->sound = std::dynamic_pointer_cast<AudioClip>(findAsset(sound));
    return made;
}

void VideoPlayer::Play() {
    if (!clip || !running()) return;
    mBegan = loop().time().now;
    if (AudioSource* speaker = audio.get(); speaker && clip->sound) speaker->PlayOneShot(clip->sound);
}

void VideoPlayer::Stop() { mBegan = -1; }

std::string VideoPlayer::picture() const {
    if (!isPlaying() || clip->pictures.empty()) return {};
    const double part = (loop().time().now - mBegan) / std::max(clip->length, 0.001f);
    const auto count = static_cast<double>(clip->pictures.size());
    return clip->pictures[static_cast<size_t>(std::clamp(part * count, 0.0, count - 1))];
}

void VideoPlayer::update() {
    if (!isPlaying() || loop().time().now - mBegan + Time::Early < clip->length) return;
    Stop();
    if (onEnd) onEnd();
}

static const bool sKinds = [] {
    defineAssetKind("sound", makeClip);
    defineAssetKind("video", makeVideo);
    return true;
}();

static Define<AudioClip, Asset> audioClip("AudioClip", {{"length", &AudioClip::length}});
static Define<AudioSource, Component> audioSource("AudioSource", {
    {"clip", &AudioSource::clip},
    {"volume", &AudioSource::volume},
    {"loop", &AudioSource::loops},
    {"isPlaying", getter(&AudioSource::isPlaying)},
    {"Play", &AudioSource::Play},
    {"PlayOneShot", &AudioSource::PlayOneShot},
    {"Stop", &AudioSource::Stop},
    {"Pause", &AudioSource::Pause},
    {"UnPause", &AudioSource::UnPause},
});
static Define<VideoClip, Asset> videoClip("VideoClip", {{"length", &VideoClip::length}});
static Define<VideoPlayer, Component> videoPlayer("VideoPlayer", {
    {"clip", &VideoPlayer::clip},
    {"isPlaying", getter(&VideoPlayer::isPlaying)},
    {"Play", &VideoPlayer::Play},
    {"Stop", &VideoPlayer::Stop},
});

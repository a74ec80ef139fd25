#include "platform/files/media.h"

#include <algorithm>

#include "platform/class_table.h"
#include "platform/files/json.h"
#include "platform/files/showing.h"
#include "platform/log.h"
#include "platform/loop.h"

// ------------------------------------------------------------------ who listens

static std::vector<AudioListener*>& listeners() {
    static std::vector<AudioListener*> running;
    return running;
}
const AudioListener* AudioListener::current() { return listeners().empty() ? nullptr : listeners().back(); }
void AudioListener::onEnable() { listeners().push_back(this); }
void AudioListener::onDisable() { std::erase(listeners(), this); }

AudioSource::Loudness AudioSource::loudness() const {
    const AudioListener* const listener = placed ? AudioListener::current() : nullptr;
    const float loud = std::clamp(volume, 0.0f, 1.0f);
    if (!listener) return {loud, loud};
    constexpr float Widest = 0.8f;  // the other ear still hears a little
    const Vec3 way = transform().position() - listener->transform().position();
    const float distance = length(way), away = std::clamp((distance - near) / std::max(far - near, 0.01f), 0.0f, 1.0f);
    const float side = dot(way, listener->transform().rotation() * Vec3{1, 0, 0}) / std::max({distance, near, 0.01f}) * Widest;
    const float heard = loud * (1 - away) * (1 - away);
    return {heard * std::min(1 - side, 1.0f), heard * std::min(1 + side, 1.0f)};
}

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

void AudioSource::StopOneShot(const AudioClip& once) {
    std::erase_if(mVoices, [&](const Voice& voice) { return voice.once && voice.clip.get() == &once; });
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

static void readList(VideoClip& into, const std::string& bytes, const std::string& name) {
    const Value all = parseJson(bytes, name);
    into.length = numberOf(memberOf(all, "length"));
    for (const Value& picture : listOf(memberOf(all, "pictures"))) into.pictures.push_back(textOf(picture));
    if (const std::string sound = textOf(memberOf(all, "sound")); !sound.empty())
        into.sound = std::dynamic_pointer_cast<AudioClip>(findAsset(sound));
}

/// What is wrong with it is told when somebody wants to see it: whoever waits for its end gets one all the same.
static std::shared_ptr<Asset> makeVideo(const std::string& bytes, const std::string& name) {
    const auto made = std::make_shared<VideoClip>();
    if (const size_t begin = bytes.find_first_not_of(" \t\r\n"); begin != bytes.npos && (bytes[begin] == '{' || bytes[begin] == '/')) {
        try {
            readList(*made, bytes, name);
        } catch (const std::exception& error) {
            made->fault = error.what();
        }
        return made;
    }
    const MediaInfo info = readMediaInfo(bytes);
    made->begin = info.begin;
    made->length = info.length;
    if (!info.fault.empty()) made->fault = name + ": " + info.fault;
    if (made->length > 0) made->bytes = bytes;
    return made;
}

void VideoPlayer::Play() {
    Stop();
    if (!running()) return;
    mBegan = loop().time().now;
    if (!clip) return;
    if (!clip->fault.empty()) logError(clip->fault);
    if (audio && clip->sound) audio->PlayOneShot(clip->sound);
    if (clip->bytes.empty()) return;
    mScreen = std::make_shared<Screen>();
    mShowing = std::make_shared<Showing>(clip);
    if (!audio) return;
    audio->film = mShowing;
    audio->filmVolume = volume;
}

void VideoPlayer::Stop() {
    mBegan = -1;
    if (audio && clip && clip->sound) audio->StopOneShot(*clip->sound);
    if (audio && audio->film == mShowing) audio->film = nullptr;
    if (mShowing) mShowing->stop();
    mShowing = nullptr;
    mScreen = nullptr;
}

std::string VideoPlayer::picture() const {
    if (!isPlaying() || !clip || clip->pictures.empty()) return {};
    const double part = (loop().time().now - mBegan) / std::max(clip->length, 0.001);
    const auto count = static_cast<double>(clip->pictures.size());
    return clip->pictures[static_cast<size_t>(std::clamp(part * count, 0.0, count - 1))];
}

std::shared_ptr<Texture> VideoPlayer::screen() const { return mScreen; }

void VideoPlayer::update() {
    if (!isPlaying()) return;
    const double seconds = loop().time().now - mBegan;
    if (mShowing) {
        mShowing->goOn(seconds, *mScreen);
        if (const std::string fault = mShowing->takeFault(); !fault.empty() && clip->fault.empty())
            logError(clip->name + ": " + fault);
    }
    if (clip && seconds + Time::Early < clip->length) return;
    Stop();
    if (onEnd) onEnd();
}

static const bool sKinds = [] {
    defineAssetKind("sound", makeClip);
    defineAssetKind("video", makeVideo);
    return true;
}();

static Define<AudioClip, Asset> audioClip("AudioClip", {{"length", &AudioClip::length}});
static Define<AudioListener, Component> audioListener("AudioListener", {});
static Define<AudioSource, Component> audioSource("AudioSource", {
    {"clip", &AudioSource::clip},
    {"volume", &AudioSource::volume},
    {"loop", &AudioSource::loops},
    {"placed", &AudioSource::placed},
    {"near", &AudioSource::near},
    {"far", &AudioSource::far},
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
    {"volume", &VideoPlayer::volume},
    {"isPlaying", getter(&VideoPlayer::isPlaying)},
    {"Play", &VideoPlayer::Play},
    {"Stop", &VideoPlayer::Stop},
});

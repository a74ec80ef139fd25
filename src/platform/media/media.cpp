/*
 * Keeps sounds and videos as start times on the loop's clock, so whether one is over follows from
 * the time alone, without any output. A source holds a list of voices, which starting, pausing and
 * stopping merely edit. A video player starts its clip's sound as a one-shot on its source, or
 * lends the source a film's playback as a stream, and its `update` ends the clip when its time is
 * up. Enabled sources and listeners stand in two static lists.
 */
#include "platform/media/media.h"

#include <algorithm>

#include "platform/class_binding.h"
#include "platform/files/json.h"
#include "platform/media/video_playback.h"
#include "platform/log.h"
#include "platform/loop.h"

// ------------------------------------------------------------------ who listens

static std::vector<AudioListener*>& listeners() {
    // In the order of enabling: when the last one is disabled, the one enabled before it takes
    // over.
    static std::vector<AudioListener*> running;
    return running;
}
const AudioListener* AudioListener::current() { return listeners().empty() ? nullptr : listeners().back(); }
void AudioListener::onEnable() { listeners().push_back(this); }
void AudioListener::onDisable() { std::erase(listeners(), this); }

AudioSource::StereoVolume AudioSource::stereoVolume() const {
    const AudioListener* const listener = placed ? AudioListener::current() : nullptr;
    const float loud = std::clamp(volume, 0.0f, 1.0f);
    if (!listener) return {loud, loud};
    constexpr float MaxPan = 0.8f;  // the other ear still hears a little
    const Vec3 way = transform().position() - listener->transform().position();
    // With `near` 3 and `far` 30, a distance of 16.5 gives 0.5, which the square below turns into
    // a quarter of the volume. The lower limit avoids a division by zero if both are equal.
    const float distance = length(way), away = std::clamp((distance - near) / std::max(far - near, 0.01f), 0.0f, 1.0f);
    // A source 10 metres to the right gives 0.8, so the left side gets 0.2 of the volume and the
    // right side all of it. Closer than `near` the shift shrinks with the distance, so a source
    // passing through the listener doesn't jump from side to side.
    const float side = dot(way, listener->transform().rotation() * Vec3{1, 0, 0}) / std::max({distance, near, 0.01f}) * MaxPan;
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

// Stands still during a pause, so the voices keep their progress.
double AudioSource::now() const { return paused() ? mPausedAt : loop().time().now; }

bool AudioSource::isAudible(const Voice& voice) const {
    // The tolerance lets a voice end on time although the sum of many time steps is slightly too
    // small.
    return (loops && !voice.isOneShot) || now() - voice.startTime + Time::Tolerance < voice.clip->length;
}

void AudioSource::begin(std::shared_ptr<AudioClip> what, bool once) {
    static uint64_t voices = 0;
    // Ended voices are removed only when another starts or the source stops, so readers of the
    // list must test `isAudible`.
    std::erase_if(mVoices, [this](const Voice& voice) { return !isAudible(voice); });
    // On a paused source the voice starts at the moment of the pause, and `UnPause` moves it to
    // the moment of resuming. The ids start at 1.
    if (what && enabled() && object().activeInHierarchy()) mVoices.push_back({std::move(what), once, now(), ++voices});
}

void AudioSource::Play() {
    // Must come before `begin`, which would otherwise take the time of the pause as the start.
    UnPause();
    std::erase_if(mVoices, [](const Voice& voice) { return !voice.isOneShot; });
    begin(clip, false);
}
void AudioSource::PlayOneShot(std::shared_ptr<AudioClip> once) { begin(std::move(once), true); }

void AudioSource::Stop() {
    mVoices.clear();
    mPausedAt = -1;
}

void AudioSource::StopOneShot(const AudioClip& once) {
    // Compares the clip object, so every one-shot of this clip ends, whoever started it.
    std::erase_if(mVoices, [&](const Voice& voice) { return voice.isOneShot && voice.clip.get() == &once; });
}

void AudioSource::Pause() {
    // A second call keeps the first moment; otherwise the time between the two would count as
    // played.
    if (!paused()) mPausedAt = loop().time().now;
}

void AudioSource::UnPause() {
    if (!paused()) return;
    // Paused at 10 and resumed at 14, a voice that began at 7 now begins at 11 and has still
    // played 3 seconds.
    const double lost = loop().time().now - std::exchange(mPausedAt, -1);
    for (Voice& voice : mVoices) voice.startTime += lost;
}

bool AudioSource::isPlaying() const {
    return !paused() && std::ranges::any_of(mVoices, [this](const Voice& voice) { return isAudible(voice); });
}

/// The length stands in a FLAC file's first block: 20 bits of samples a second, 8 of other things, 36 of samples.
static std::shared_ptr<Asset> loadAudioClip(const std::string& bytes, const std::string& name) {
    if (!bytes.starts_with("fLaC") || bytes.size() < 26) throw FormatError(name + " is no FLAC file");
    uint64_t bits = 0;
    // The eight bytes are stored with the highest first. Casting to unsigned keeps a byte above
    // 127 from filling the upper bits with ones.
    for (size_t at = 18; at < 26; ++at) bits = bits << 8 | static_cast<uint8_t>(bytes[at]);
    // A rate of 44100 with 88200 samples gives 2 seconds. A count of 0 gives length 0, and such a
    // clip is over at once unless it loops.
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
    // Read before the rest, so that a list with an error further on keeps its length and lasts as
    // long as it says.
    into.length = numberOf(memberOf(all, "length"));
    for (const Value& picture : listOf(memberOf(all, "pictures"))) into.pictures.push_back(textOf(picture));
    if (const std::string sound = textOf(memberOf(all, "sound")); !sound.empty())
        into.sound = std::dynamic_pointer_cast<AudioClip>(findAsset(sound));
}

/// What is wrong with it is told when somebody wants to see it: whoever waits for its end gets one all the same.
static std::shared_ptr<Asset> loadVideoClip(const std::string& bytes, const std::string& name) {
    const auto made = std::make_shared<VideoClip>();
    // Text that starts with one of these two characters is read as a list, everything else as a
    // film, including a file of nothing but white space.
    if (const size_t begin = bytes.find_first_not_of(" \t\r\n"); begin != bytes.npos && (bytes[begin] == '{' || bytes[begin] == '/')) {
        try {
            readList(*made, bytes, name);
        } catch (const std::exception& error) {
            made->fault = error.what();
        }
        return made;
    }
    const MediaInfo info = readMediaInfo(bytes);
    made->begin = info.startTime;
    made->length = info.length;
    if (!info.error.empty()) made->fault = name + ": " + info.error;
    // A truncated film keeps its bytes and plays as far as it goes. Without bytes, `Play` starts
    // no playback.
    if (made->length > 0) made->bytes = bytes;
    return made;
}

void VideoPlayer::Play() {
    Stop();
    if (!isRunning()) return;
    // Set before the clip is examined: even without a clip the player counts as playing until the
    // next `update` ends it and calls `onEnd`.
    mStartTime = loop().time().now;
    if (!clip) return;
    if (!clip->fault.empty()) logError(clip->fault);
    if (audio && clip->sound) audio->PlayOneShot(clip->sound);
    if (clip->bytes.empty()) return;
    mTexture = std::make_shared<VideoTexture>();
    mPlayback = std::make_shared<VideoPlayback>(clip);
    if (!audio) return;
    audio->videoSound = mPlayback;
    // Copied once, so a later change of `volume` is heard only after the next `Play`.
    audio->videoVolume = volume;
}

void VideoPlayer::Stop() {
    mStartTime = -1;
    if (audio && clip && clip->sound) audio->StopOneShot(*clip->sound);
    // Takes back only its own stream, as another player may have lent the source a new one. This
    // needs `mPlayback`, which is cleared further down.
    if (audio && audio->videoSound == mPlayback) audio->videoSound = nullptr;
    if (mPlayback) mPlayback->stop();
    mPlayback = nullptr;
    mTexture = nullptr;
}

std::string VideoPlayer::imageUrl() const {
    if (!isPlaying() || !clip || clip->pictures.empty()) return {};
    // Of 4 pictures in 8 seconds, second 5 shows number 2, counted from 0: 0.625 * 4 = 2.5. The
    // upper limit below keeps the last picture when the time has run out.
    const double part = (loop().time().now - mStartTime) / std::max(clip->length, 0.001);
    const auto count = static_cast<double>(clip->pictures.size());
    return clip->pictures[static_cast<size_t>(std::clamp(part * count, 0.0, count - 1))];
}

std::shared_ptr<Texture> VideoPlayer::texture() const { return mTexture; }

void VideoPlayer::update() {
    if (!isPlaying()) return;
    const double seconds = loop().time().now - mStartTime;
    if (mPlayback) {
        mPlayback->update(seconds, *mTexture);
        // A clip whose fault `Play` has already logged gets no second message.
        if (const std::string fault = mPlayback->takeError(); !fault.empty() && clip->fault.empty())
            logError(clip->name + ": " + fault);
    }
    if (clip && seconds + Time::Tolerance < clip->length) return;
    // Comes before the callback, so that `onEnd` finds the player stopped and can start it again.
    // A call of `Stop` from elsewhere doesn't reach `onEnd`.
    Stop();
    if (onEnd) onEnd();
}

// Exists for its initialiser, which registers both loaders during static initialisation.
static const bool sKinds = [] {
    registerAssetLoader("sound", loadAudioClip);
    registerAssetLoader("video", loadVideoClip);
    return true;
}();

static ClassBinding<AudioClip, Asset> audioClip("AudioClip", {{"length", &AudioClip::length}});
static ClassBinding<AudioListener, Component> audioListener("AudioListener", {});
// The member `loops` is bound under the name `loop`.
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
static ClassBinding<VideoClip, Asset> videoClip("VideoClip", {{"length", &VideoClip::length}});
static ClassBinding<VideoPlayer, Component> videoPlayer("VideoPlayer", {
    {"clip", &VideoPlayer::clip},
    {"volume", &VideoPlayer::volume},
    {"isPlaying", property(&VideoPlayer::isPlaying)},
    {"Play", &VideoPlayer::Play},
    {"Stop", &VideoPlayer::Stop},
});

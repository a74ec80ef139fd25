#include "platform/media/video_player.h"

#include <algorithm>

#include "platform/class_binding.h"
#include "platform/files/json.h"
#include "platform/log.h"
#include "platform/loop.h"
#include "platform/media/video_playback.h"

static void readSlideShow(VideoClip& clip, const std::string& bytes, const std::string& name) {
    const Value root = parseJson(bytes, name);
    clip.length = numberOf(memberOf(root, "length"));
    for (const Value& picture : listOf(memberOf(root, "pictures"))) clip.pictures.push_back(textOf(picture));
    if (const std::string sound = textOf(memberOf(root, "sound")); !sound.empty())
        clip.sound = std::dynamic_pointer_cast<AudioClip>(findAsset(sound));
}

/// Creates a clip from a video file or a slide show. An invalid file does not throw but returns a clip with an `error`:
/// the game can play the clip and receives its `onEnd`. Text that begins with a brace or a comment is a slide show.
static std::shared_ptr<Asset> loadVideoClip(const std::string& bytes, const std::string& name) {
    const auto clip = makeRecord<VideoClip>();
    const size_t begin = bytes.find_first_not_of(" \t\r\n");
    if (begin != bytes.npos && (bytes[begin] == '{' || bytes[begin] == '/')) {
        try {
            readSlideShow(*clip, bytes, name);
        } catch (const std::exception& error) {
            clip->error = error.what();
        }
        return clip;
    }
    const MediaInfo info = readMediaInfo(bytes);
    clip->startTime = info.startTime;
    clip->length = info.length;
    if (!info.error.empty()) clip->error = name + ": " + info.error;
    if (clip->length > 0) clip->bytes = bytes;
    return clip;
}

void VideoPlayer::Play() {
    Stop();
    if (!isRunning()) return;
    mStartTime = loop().time().now;
    mPlayingClip = clip;
    if (!clip) return;
    if (!clip->error.empty()) logError(clip->error);
    if (audio && clip->sound) audio->PlayOneShot(clip->sound);
    if (clip->bytes.empty()) return;
    mTexture = std::make_shared<VideoTexture>();
    mPlayback = std::make_shared<VideoPlayback>(clip);
    if (!audio) return;
    audio->videoSound = mPlayback;
    audio->videoVolume = volume;
}

void VideoPlayer::Stop() {
    mStartTime = -1;
    if (audio && mPlayingClip && mPlayingClip->sound) audio->StopOneShot(*mPlayingClip->sound);
    if (audio && audio->videoSound == mPlayback) audio->videoSound = nullptr;
    if (mPlayback) mPlayback->stop();
    mPlayback = nullptr;
    mPlayingClip = nullptr;
    mTexture = nullptr;
}

std::string VideoPlayer::imageUrl() const {
    if (!mPlayingClip || mPlayingClip->pictures.empty()) return {};
    const double progress = (loop().time().now - mStartTime) / std::max(mPlayingClip->length, 0.001);
    const auto count = static_cast<double>(mPlayingClip->pictures.size());
    return mPlayingClip->pictures[static_cast<size_t>(std::clamp(progress * count, 0.0, count - 1))];
}

std::shared_ptr<Texture> VideoPlayer::texture() const { return mTexture; }

void VideoPlayer::update() {
    if (!isPlaying()) return;
    const double seconds = loop().time().now - mStartTime;
    if (mPlayback) {
        mPlayback->update(seconds, *mTexture);
        if (const std::string error = mPlayback->takeError(); !error.empty() && mPlayingClip->error.empty())
            logError(mPlayingClip->name + ": " + error);
    }
    if (mPlayingClip && seconds + Time::Tolerance < mPlayingClip->length) return;
    Stop();
    if (const auto callback = onEnd) callback();  // a copy, because the callback may replace `onEnd`
}

[[maybe_unused]] static const bool isRegistered = (registerAssetLoader("video", loadVideoClip), true);
static ClassBinding<VideoClip, Asset> videoClip("VideoClip", {{"length", &VideoClip::length}});
static ClassBinding<VideoPlayer, Component> videoPlayer("VideoPlayer", {
    {"clip", &VideoPlayer::clip},
    {"volume", &VideoPlayer::volume},
    {"isPlaying", property(&VideoPlayer::isPlaying)},
    {"Play", &VideoPlayer::Play},
    {"Stop", &VideoPlayer::Stop},
});

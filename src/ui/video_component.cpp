#include "ui/video_component.h"

#include "assets/audio_manager.h"
#include "assets/bundle_mgr.h"
#include "config/tables/resources.h"
#include "foundation/notify_mgr.h"
#include "platform/class_binding.h"
#include "platform/files/storage.h"
#include "platform/system/device.h"

VideoComponent* VideoComponent::CreateVideo(ui::Group* obj, int32_t id) {
    const auto row = VideoConfig::GetInstance().GetConfigItem(id);
    if (!row) {
        Log::e("视频资源为空 id=", id);
        return nullptr;
    }
    if (!obj) throw ArgumentNullError("the UI element must not be null");
    SceneObject& holder = obj->sceneObject();
    VideoComponent* video = holder.get<VideoComponent>();
    if (!video) video = &holder.add<VideoComponent>();
    video->mParent = obj;
    video->mLoaderVideoTexture = dynamic_cast<ui::Loader*>(obj->child("video"));
    video->mVideoPlayer = &holder.add<VideoPlayer>();
    if (video->mLoaderVideoTexture) video->mLoaderVideoTexture->fit = static_cast<ui::Fit>(row->aspecttype);
    const std::string url = row->url.value_or("");
    switch (row->type) {
        case 1: video->StartVideo(url); break;
        case 2: video->StartVideo(row->resid); break;
        case 3: video->StartVideoByResource(url); break;
        case 4: video->startPackaged(url); break;
    }
    return video;
}

void VideoComponent::onAwake() {
    if (const AudioManager* sounds = AudioManager::TryGetInstance()) mAudioSource = sounds->GetCurrentSource();
}

// ------------------------------------------------------------------ video sources

void VideoComponent::StartVideo(int32_t id) {
    const auto row = ModelConfig::GetInstance().GetConfigItem(id);
    if (!row) Log::e("ModelConfig has no row ", id, " for a video");
    startClip(row ? BundleMgr::GetInstance().LoadVideoClip(row->bundle.value_or(""), row->asset.value_or("")) : nullptr);
}

void VideoComponent::StartVideoByResource(const std::string& res) {
    Log::d("StartVideoByResource res=", res);
    auto clip = std::dynamic_pointer_cast<VideoClip>(loadResource(res));
    if (!clip) Log::e("there is no video ", res);
    startClip(std::move(clip));
}

void VideoComponent::startClip(std::shared_ptr<VideoClip> clip) {
    const std::string name = clip ? clip->name : "";
    start(std::move(clip));
    Log::d("视频开发播放  clip=", name);
}

void VideoComponent::startPackaged(const std::string& file) {
    if (!isSafePath(file)) {
        Log::e("the video ", file, " is outside of the program folder");
        return start(nullptr);
    }
    fetch(WebRequest::fromFile(device().packagedFolder + file), file);
}

/// Adds a random number to the URL, so that caches do not return an old version.
void VideoComponent::StartVideo(const std::string& url) {
    const char* separator = url.find('?') == url.npos ? "?" : "&";
    fetch(WebRequest::get(url + separator + std::to_string(gameRandom().between(1, 99999))), url);
}

void VideoComponent::fetch(std::shared_ptr<WebRequest> request, const std::string& name) {
    if (mParent) mParent->setVisible(true);
    mPendingRequest = request;
    startCoroutine(*this, playWhenLoaded(std::move(request), name));
}

Coroutine VideoComponent::playWhenLoaded(std::shared_ptr<WebRequest> request, std::string name) {
    co_yield Until(request);
    if (request != mPendingRequest) co_return;  // stopped, or another video was started while this one was loading
    if (request->result() != WebRequest::Result::Success) {
        Log::e("video ", name, ": ", request->error());
        start(nullptr);
        co_return;
    }
    start(std::dynamic_pointer_cast<VideoClip>(makeAsset("video", request->bytes, name)));
    NotifyMgr::GetInstance().SendMsg(GameEvent::VideoLoadFinish);
}

// ------------------------------------------------------------------ playback

void VideoComponent::start(std::shared_ptr<VideoClip> clip) {
    mPendingRequest = nullptr;
    if (mParent) mParent->setVisible(true);
    if (!mVideoPlayer) return;
    mVideoPlayer->clip = std::move(clip);
    mVideoPlayer->audio = mAudioSource;
    if (const AudioManager* sounds = AudioManager::TryGetInstance())
        mVideoPlayer->volume = sounds->mCanPlayBack ? sounds->mBgmVolume : 0;
    // Keeps the previous callback, because scripts receive one `VideoOver` for each video that was started in this player.
    mVideoPlayer->onEnd = [previous = mVideoPlayer->onEnd, player = mVideoPlayer] {
        if (previous) previous();
        if (player) player->Stop();
        NotifyMgr::GetInstance().SendMsg(GameEvent::VideoOver);
    };
    mVideoPlayer->Play();
}

void VideoComponent::update() {
    if (!mLoaderVideoTexture || !mVideoPlayer || !mVideoPlayer->isPlaying()) return;
    if (const auto texture = mVideoPlayer->texture(); !texture)
        mLoaderVideoTexture->setUrl(mVideoPlayer->imageUrl());
    else if (texture != mLoaderVideoTexture->texture())
        mLoaderVideoTexture->setTexture(texture);
}

void VideoComponent::StopVideo() {
    mPendingRequest = nullptr;
    if (mVideoPlayer) mVideoPlayer->Stop();
}

void VideoComponent::onDisable() {
    mPendingRequest = nullptr;
    if (mVideoPlayer) mVideoPlayer->destroy();
    mVideoPlayer = nullptr;
}

static ClassBinding<VideoComponent, Component> videoComponent("VideoComponent", {
    {"CreateVideo", &VideoComponent::CreateVideo},
    {"StartVideo", overload<int32_t>(&VideoComponent::StartVideo)},
    {"StartVideo", overload<const std::string&>(&VideoComponent::StartVideo)},
    {"StartVideoByResource", &VideoComponent::StartVideoByResource},
    {"StopVideo", &VideoComponent::StopVideo},
    {"mParent", &VideoComponent::mParent},
    {"mLoaderVideoTexture", &VideoComponent::mLoaderVideoTexture},
    {"mVideoPlayer", &VideoComponent::mVideoPlayer},
    {"mAudioSource", &VideoComponent::mAudioSource},
});

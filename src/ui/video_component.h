#pragma once
#include "platform/media/media.h"
#include "platform/ui/ui.h"
#include "platform/system/web_request.h"
#include "platform/coroutine.h"

/// Plays a video in a component of the interface: its child "video" shows the pictures, the sound goes where the music
/// is. `VideoLoadFinish` tells that a video from outside begins, `VideoOver` that it has ended, or that there is none.
class VideoComponent : public Component {
   public:
    /// Plays a row of the video table. Null, with a log line, without such a row.
    static VideoComponent* CreateVideo(ui::Group* obj, int32_t id);
    void StartVideo(int32_t id);                  ///< the clip of a model
    void StartVideo(const std::string& url);      ///< from the web
    void StartVideoByResource(const std::string& res);
    void StopVideo();

    Ref<ui::Group> mParent;
    Ref<ui::Loader> mLoaderVideoTexture;
    Ref<VideoPlayer> mVideoPlayer;
    Ref<AudioSource> mAudioSource;

    void onAwake() override;
    void update() override;
    void onDisable() override;

   private:
    void startPackaged(const std::string& file);
    void startClip(std::shared_ptr<VideoClip> clip);
    void start(std::shared_ptr<VideoClip> clip);
    void fetch(std::shared_ptr<WebRequest> request, const std::string& name);
    Coroutine playWhenLoaded(std::shared_ptr<WebRequest> request, std::string name);
    std::shared_ptr<WebRequest> mPendingRequest;  // the video that is to be played next
};

#pragma once
#include "platform/media/video_player.h"
#include "platform/ui/ui.h"
#include "platform/system/web_request.h"
#include "platform/coroutine.h"

/// Plays a video in a UI element: its child "video" shows the frames, the current music source plays the sound.
/// Raises `VideoLoadFinish` when a file has been loaded from the web or the program folder, even if it is no video, and
/// `VideoOver` when a video ends or cannot be played.
class VideoComponent : public Component {
   public:
    /// Plays a video of `VideoConfig` in `obj`. Returns null, with an error in the log, if there is no such row.
    static VideoComponent* CreateVideo(ui::Group* obj, int32_t id);
    void StartVideo(int32_t id);                        ///< from a bundle, by the id in `ModelConfig`
    void StartVideo(const std::string& url);            ///< from the web
    void StartVideoByResource(const std::string& res);  ///< from the resources that come with the program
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
    std::shared_ptr<WebRequest> mPendingRequest;  // null unless a video is being loaded
};

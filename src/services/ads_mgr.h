#pragma once
#include <functional>

#include "foundation/singleton.h"

/// Shows video advertisements that reward the player for watching them to the end.
class AdsMgr : public SingletonScriptBehaviour<AdsMgr> {
   public:
    enum Result { Watched = 1, NoVideo = 2, NotShown = 3, ClosedEarly = 4 };

    std::string appKey;  ///< from the build settings, unless a scene sets it
    void InitData() {}   ///< does nothing: creating the instance starts the service
    /// Shows a video and calls `callback` with a `Result`. Another call before its end replaces the callback.
    void ShowRewardVideo(std::function<void(int32_t result)> callback);

   protected:
    void onAwake() override;
    void onStart() override;
    void onDestroy() override;

   private:
    void onAppPause(bool paused) override;
    void handle(const std::string& event, const std::string& detail, const std::string& info);
    void finish(Result result);
    std::function<void(int32_t)> mCallBack;
    bool mVideoRewarded = false;
};

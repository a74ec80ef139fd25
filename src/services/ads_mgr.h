#pragma once
#include <functional>

#include "foundation/singleton.h"

/// Videos that are rewarded when they are watched to the end.
class AdsMgr : public SingletonScriptBehaviour<AdsMgr> {
   public:
    enum Result { Watched = 1, NoVideo = 2, NotShown = 3, ClosedEarly = 4 };

    std::string appKey;  ///< a scene may bring its own
    void InitData() {}   ///< asking for the instance starts the service
    /// Calls back with a `Result`. A newer request takes the place of one that waits.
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

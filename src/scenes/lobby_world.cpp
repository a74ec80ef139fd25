#include "scenes/lobby_world.h"

#include "assets/bundle_mgr.h"
#include "config/tables/resources.h"
#include "flow/loading_helper.h"

static constexpr int32_t LobbyWorldModelId = 10000;

bool loadLobbyWorld(std::function<void()> next) {
    const auto row = ModelConfig::GetInstance().GetConfigItem(LobbyWorldModelId);
    if (!row) {
        Log::e("ModelConfig has no row ", LobbyWorldModelId, " for the lobby");
        return false;
    }
    const auto finish = [next = std::move(next)] { LoadingHelper::GetInstance().CloseLoading(next); };
    if (!BundleMgr::GetInstance().LoadSceneAsync(row->bundle.value_or(""), row->asset.value_or(""), finish)) {
        Log::e("the lobby's scene cannot be loaded");  // the screens work without it
        Loop::get().destroyScene();
        Loop::get().post(finish);  // in the next frame, like with a scene: callers open the loading screen after this function
    }
    return true;
}

#include "scenes/lobby_world.h"

#include "assets/bundle_mgr.h"
#include "config/tables/resources.h"
#include "flow/loading_helper.h"
#include "platform/system/device.h"

static constexpr int32_t LobbyWorldModelId = 10000;

bool loadLobbyWorld(std::function<void()> next) {
    const auto row = ModelConfig::GetInstance().GetConfigItem(LobbyWorldModelId);
    if (!row) {
        Log::e("ModelConfig has no row ", LobbyWorldModelId, " for the lobby");
        return false;
    }
    const std::string bundle = row->bundle.value_or("");
    const auto finish = [next = std::move(next)] {
        ++device().assetUnloads;
        LoadingHelper::GetInstance().CloseLoading(next);
    };
    if (BundleMgr::GetInstance().PreLoadBundle(bundle)) {
        BundleMgr::GetInstance().LoadSceneAsync(bundle, row->asset.value_or(""), finish);
    } else {  // the download was deleted while the game is running: the screens work without the scene
        Loop::get().destroyScene();
        finish();
    }
    return true;
}

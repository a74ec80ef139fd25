#pragma once
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "foundation/game_event.h"
#include "platform/scene/object.h"
#include "platform/value.h"

enum class EUITYPE { LOAD, LOBBY, BuildSelect, BATTLE };
enum class EUILAYER { MAIN, TOOL, NOTICE };

/// How a kind of view is made and where it stands.
struct SViewCfg : Object {
    EUITYPE type = EUITYPE::LOAD;
    std::string bundle, assetPath;
    int32_t modelId = 0;  ///< whose template the pool gives
    bool pool = false;    ///< a closed one waits for its next use
    EUILAYER layer = EUILAYER::MAIN;
};
struct UIConfigs : Object {
    static std::vector<std::shared_ptr<SViewCfg>>& Configs();
    static std::shared_ptr<SViewCfg> GetUIConfig(EUITYPE type);  ///< null without one
};

/// One screen of the view stack. Events that it registered end with it.
class ViewBase : public Component {
   public:
    std::shared_ptr<SViewCfg> uiCfg;

    virtual void Open(const Args& datas);
    virtual void Close();
    virtual void OnUIEnable();  ///< it is the current one again: to the top
    virtual void OnUIDisable() {}
    virtual void bindComponents() { regNotifies(); }
    virtual void regNotifies() {}
    virtual void unRegNotifies();
    virtual void regNotify(GameEvent msgId, std::function<void(const Args&)> callback);
    void Hide();

    void onAwake() override { bindComponents(); }
    void onDestroy() override { unRegNotifies(); }

   private:
    std::vector<GameEvent> mEvents;
};

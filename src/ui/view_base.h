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

/// How views of one type are created, and in which layer.
struct SViewCfg : Object {
    EUITYPE type = EUITYPE::LOAD;
    std::string bundle, assetPath;  ///< unused by the C++ code, accessed by scripts
    int32_t modelId = 0;            ///< id of the template in `ModelConfig`; 0 until a script sets it
    bool pool = false;              ///< returns a closed view to its pool instead of destroying it
    EUILAYER layer = EUILAYER::MAIN;
};
struct UIConfigs : Object {
    static std::vector<std::shared_ptr<SViewCfg>>& Configs();
    static std::shared_ptr<SViewCfg> GetUIConfig(EUITYPE type);  ///< the first of this type, or null
};

/// A screen in the stack of `UIManager`. Destroying the view removes the listeners that it added by `regNotify`.
class ViewBase : public Component {
   public:
    std::shared_ptr<SViewCfg> uiCfg;

    virtual void Open(const Args& datas);
    virtual void Close();
    virtual void OnUIEnable();  ///< runs when the view becomes current again; draws it on top
    virtual void OnUIDisable() {}
    virtual void bindComponents() { regNotifies(); }
    virtual void regNotifies() {}
    virtual void unRegNotifies();
    virtual void regNotify(GameEvent msgId, std::function<void(const Args&)> callback);
    void Hide();

    void onAwake() override { bindComponents(); }
    void onDestroy() override { unRegNotifies(); }
};

#include "scenes/load_scene.h"

#include "assets/bundle_mgr.h"
#include "config/config_mgr.h"
#include "config/language_utils.h"
#include "flow/scene_mgr.h"
#include "foundation/file_path_mgr.h"
#include "foundation/res_config.h"
#include "net/request.h"
#include "platform/class_binding.h"
#include "platform/files/json.h"
#include "platform/files/storage.h"
#include "platform/system/web_request.h"
#include "scenes/lobby_world.h"
#include "startup/hot_update_mgr.h"
#include "startup/launch_app.h"
#include "ui/lua_machine.h"
#include "ui/ui_manager.h"

void LoadScene::onEnable(const Args& body) {
    mView = &SceneObject::create().add<LaunchView>();
    mView->initData(LaunchApp::sInstance ? LaunchApp::sInstance->mUIPannel.get() : nullptr);
    SignInScene::onEnable(body);
    if (settings().number("privacy") != 0)
        HotUpdateMgr::GetInstance().BeginHotUpdate();
    else
        mView->OpenPrivacyPage();
}

void LoadScene::onDisable() {
    SignInScene::onDisable();
    if (mView) mView->Release();
    HotUpdateMgr::DoDestroyInstance();
}

void LoadScene::regNotifies() {
    SignInScene::regNotifies();
    regNotify(GameEvent::HotUpdateOver, [this](const Args&) { onHotUpdateOver(); });
    regNotify(GameEvent::HotUpdateFail, [](const Args&) { Log::d("热更新步骤失败"); });
    regNotify(GameEvent::DownLoadApp, [](const Args&) { Log::d("热更新步骤失败 直接进入AppLoad"); });
}

static Coroutine preLoadBundles() {
    const std::vector<std::string> names = ResConfig::sPreLoadBundles();
    Log::d("preload Bundles  length=", names.size());
    for (const std::string& name : names) {
        BundleMgr::GetInstance().PreLoadBundle(name);
        co_yield Seconds(0.05f);
    }
}

/// Loads tables, texts and scripts from the updated files.
void LoadScene::onHotUpdateOver() {
    Log::d("热更新步骤完成");
    Log::d("Init File Root");
    FilePathMgr& files = FilePathMgr::GetInstance();
    files.PushRootPath(ResConfig::internalResDir());
    files.PushRootPath(ResConfig::externalResDir());
    files.PushSearchPathes("Lua");
    files.PushSearchPathes("Configs");
    UIManager& host = UIManager::GetInstance();
    ConfigMgr::GetInstance().initConfigs(host, [&host] {
        startCoroutine(host, preLoadBundles());
        LanguageUtils::LoadLanguageConfig(false);
        Lua::LuaMachine::GetInstance();
        LaunchApp::Destroy();
    });
}

/// Returns the reply of the announcement service as {state, text}, or {3} if there is none or it is invalid. The service
/// defines the states; a reply without one means state 1.
static Args parseAnnouncement(const WebRequest& request) {
    if (request.result() != WebRequest::Result::Success) return {3};
    try {
        const Value reply = parseJson(request.bytes, "the announcement");
        const Value& data = memberOf(reply, "data");
        if (data.isNull()) return {3};
        const Value& state = memberOf(data, "state");
        if (state.isNull()) return {1, ""};
        return {toInt(numberOf(state)), textOf(memberOf(data, "announce"))};
    } catch (const std::exception& error) {
        Log::w(error.what());
        return {3};
    }
}

static std::string resultText(const WebRequest& request) {
    static constexpr const char* names[] = {"InProgress", "Success", "ConnectionError", "ProtocolError",
                                            "DataProcessingError"};
    const std::string name = names[static_cast<size_t>(request.result())];
    return request.error().empty() ? name : name + " (" + request.error() + ")";
}

static Coroutine requestAnnouncement(std::string url) {
    const std::string requestBody = Log::join("{\"language\":", LanguageUtils::GetLanguageType(), "}");
    const std::shared_ptr<WebRequest> request = WebRequest::postJson(url, requestBody);
    co_yield Until(request);
    Log::d("消息回复。。。。result=", resultText(*request), " msg=", request->bytes);
    NotifyMgr::GetInstance().SendMsg(GameEvent::RequestDataCenter, parseAnnouncement(*request));
}

void LoadScene::onEvent(ESceneEvent id, const Args& body) {
    if (id == ESceneEvent::BeginHotUpdate) return HotUpdateMgr::GetInstance().BeginHotUpdate();
    if (id != ESceneEvent::RequestDataCenter) return SignInScene::onEvent(id, body);
    startCoroutine(UIManager::GetInstance(), requestAnnouncement(textArgument(body, 0)));
}

void LoadScene::EnterLobby() {
    loadLobbyWorld([] {
        raiseEvent(GameEvent::CloseLoadingUI);
        raiseEvent(GameEvent::OpenLobbyUI, {1});  // 1: from the load scene
        SceneMgr::GetInstance().SendMsg(ESceneEvent::EnterLobby);
    });
}

void LoadScene::saveExternalAccount(const std::string& userId) {
    protectedSettings().set("playerName", userId);
    protectedSettings().set("playerKey", userId);
    protectedSettings().save();
}

void LoadScene::reportMilestone(const char* analytics, const char* attribution) {
    raiseEvent(GameEvent::SendBuringPointEvent, {analytics});
    raiseEvent(GameEvent::SendAppflyerPointEvent, {attribution});
}

static ClassBinding<LoadScene, SignInScene> loadScene("LoadScene", {});

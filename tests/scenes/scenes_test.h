#pragma once
#include <google/protobuf/message.h>

#include "config/tables.h"
#include "flow/loading_helper.h"
#include "flow/scene_mgr.h"
#include "foundation/build_settings.h"
#include "foundation/res_config.h"
#include "lobby/good_data_mgr.h"
#include "lobby/lobby_message_mgr.h"
#include "lobby/mail_mgr.h"
#include "lobby/player_data_mgr.h"
#include "net/network_test.h"
#include "net/request.h"
#include "net/router.h"
#include "platform/files/storage.h"
#include "platform/files/zip.h"
#include "platform/system/device.h"
#include "platform/system/web_request.h"
#include "scenes/lobby_requests.h"
#include "scenes/reply_handlers.h"
#include "server/set_server_time.h"

/// Base of tests that run the scenes with a real game server and the sample game's tables. There is no launch screen
/// and no resource update.
class ScenesTest : public NetworkTest {
   protected:
    ScenesTest() {
        device().dataFolder = device().packagedFolder = folder.string() + "/";
        settings().open(path("settings.json"));
        protectedSettings().open(path("secrets.json"), true);
        ConfigRes::CreateConfigRes();
        for (const auto& [name, table] : ConfigRes::configRes())
            if (const auto text = readFile("content/tables/" + name + ".txt")) table->load(*text);
        createLobbyBundle();
        setToNoon(server);
        BuildSettings::get().set("gameUrl", "tcp://127.0.0.1:" + std::to_string(server.port()));
        BuildSettings::get().set("gameHost", "127.0.0.1");
        BuildSettings::get().set("gamePort", std::to_string(server.port()));
        for (const auto& [name, number] : enumTypeOf<GameEvent>().members)
            NotifyMgr::GetInstance().OnMsg(static_cast<GameEvent>(number), [this, event = GameEvent(number)](const Args& args) {
                events.emplace_back(event, args);
            }, nullptr);
        scenes().InitData();
    }
    /// Creates an empty bundle for the 3D scene behind the sign-in and lobby screens.
    void createLobbyBundle() {
        if (!ModelConfig::GetInstance().GetConfigItem(10000))
            ModelConfig::GetInstance().load("id\tbundle\tasset\tpreload\n\n\n10000\tworld\tscenes/world.json\t0\n");
        const std::string bundles = ResConfig::externalResDir();
        const auto row = ModelConfig::GetInstance().GetConfigItem(10000);
        writeFile(bundles + "AssetBundle", makeZip({
            {"index.json", R"({"assets": {"AssetBundleManifest": {"kind": "text", "file": "0"}}, "scenes": []})"},
            {"0", R"({")" + *row->bundle + R"(.ab": []})"},
        }));
        writeFile(bundles + *row->bundle + ".ab", makeZip({
            {"index.json", R"({"assets": {"scenes/world.json": {"kind": "template", "file": "0"}},
                               "scenes": ["scenes/world.json"]})"},
            {"0", R"({"name": "world"})"},
        }));
    }

    void serveRequests() override {
        WebRequest::waitForActivity();
        server.processPending();
    }

    static SceneMgr& scenes() { return SceneMgr::GetInstance(); }
    static PlayerDataMgr& player() { return PlayerDataMgr::GetInstance(); }
    static void send(ESceneEvent event, const Args& args = {}) { scenes().SendMsg(event, args); }
    testing::AssertionResult waitForEvent(GameEvent event) {
        auto result = waitUntil([&] { return findEvent(event) != nullptr; });
        if (!result) result << ": " << enumText(event);
        return result;
    }
    /// Returns the arguments of the first such event since the last `clearEvents`, or null.
    const Args* findEvent(GameEvent event) const {
        const auto found = std::ranges::find(events, event, [](const auto& entry) { return entry.first; });
        return found == events.end() ? nullptr : &found->second;
    }
    void clearEvents() { events.clear(); }

    /// Signs in, registers a new account if necessary, and waits until the lobby is open and filled.
    void enterLobby(const std::string& code) {
        clearEvents();
        hasLists = false;
        Router::GetInstance().OnMsg(messageID::SsuitRaffle, [this](const std::string&) { hasLists = true; }, nullptr);
        send(ESceneEvent::EnsureLogin1, {code});
        ASSERT_TRUE(waitUntil([&] { return findEvent(GameEvent::NickNameOpen) || findEvent(GameEvent::RequestPlayerMsg); }));
        if (findEvent(GameEvent::NickNameOpen)) send(ESceneEvent::CreateName, {"Hero" + std::to_string(code.size())});
        ASSERT_TRUE(waitForEvent(GameEvent::RequestPlayerMsg));
        ASSERT_TRUE(waitUntil([&] { return hasLists; }));
        send(ESceneEvent::OpenLobbyScene);
        ASSERT_TRUE(waitUntil([] { return scenes().mCurState == ESCENESTATE::LOBBY; }));
    }

    bool hasLists = false;
    GameServer server{"content/tables", path("accounts")};
    std::vector<std::pair<GameEvent, Args>> events;
};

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
#include "net/online_test.h"
#include "net/request.h"
#include "net/router.h"
#include "platform/files/storage.h"
#include "platform/files/zip.h"
#include "platform/machine/device.h"
#include "platform/machine/web.h"
#include "scenes/lobby_requests.h"
#include "scenes/replies.h"
#include "server/noon.h"

/// The scenes against a real server, with the game's own tables. Consent was given long ago, and there is nothing to
/// update.
class ScenesTest : public OnlineTest {
   protected:
    ScenesTest() {
        device().dataFolder = device().packagedFolder = folder.string() + "/";
        settings().open(path("settings.json"));
        secrets().open(path("secrets.json"), true);
        ConfigRes::CreateConfigRes();
        for (const auto& [name, table] : ConfigRes::configRes())
            if (const auto text = readFile("content/tables/" + name + ".txt")) table->load(*text);
        makeWorld();
        setToNoon(server);
        BuildSettings::get().set("gameUrl", "tcp://127.0.0.1:" + std::to_string(server.port()));
        BuildSettings::get().set("gameHost", "127.0.0.1");
        BuildSettings::get().set("gamePort", std::to_string(server.port()));
        for (int event = 0; event < 220; ++event)
            NotifyMgr::GetInstance().OnMsg(static_cast<GameEvent>(event), [this, event](const Args& args) {
                events.emplace_back(static_cast<GameEvent>(event), args);
            }, nullptr);
        scenes().InitData();
    }
    /// The scene behind login and lobby, as a bundle with nothing in it.
    void makeWorld() {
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

    void answer() override {
        WebRequest::waitForServers();
        server.catchUp();
    }

    static SceneMgr& scenes() { return SceneMgr::GetInstance(); }
    static PlayerDataMgr& player() { return PlayerDataMgr::GetInstance(); }
    static void ask(ESceneEvent event, const Args& args = {}) { scenes().SendMsg(event, args); }
    testing::AssertionResult hears(GameEvent event) {
        auto result = comes([&] { return said(event) != nullptr; });
        if (!result) result << ": " << enumText(event);
        return result;
    }
    /// The arguments of the event since the last `forget`.
    const Args* said(GameEvent event) const {
        const auto found = std::ranges::find(events, event, [](const auto& entry) { return entry.first; });
        return found == events.end() ? nullptr : &found->second;
    }
    void forget() { events.clear(); }

    /// A player who is known already, up to the lobby.
    void enterLobby(const std::string& code) {
        forget();
        hasLists = false;
        Router::GetInstance().OnMsg(messageID::SsuitRaffle, [this](const std::string&) { hasLists = true; }, nullptr);
        ask(ESceneEvent::EnsureLogin1, {code});
        ASSERT_TRUE(comes([&] { return said(GameEvent::NickNameOpen) || said(GameEvent::RequestPlayerMsg); }));
        if (said(GameEvent::NickNameOpen)) ask(ESceneEvent::CreateName, {"Hero" + std::to_string(code.size())});
        ASSERT_TRUE(hears(GameEvent::RequestPlayerMsg));
        ASSERT_TRUE(comes([&] { return hasLists; }));
        ask(ESceneEvent::OpenLobbyScene);
        ASSERT_TRUE(comes([] { return scenes().mCurState == ESCENESTATE::LOBBY; }));
    }

    bool hasLists = false;
    GameServer server{"content/tables", path("accounts")};
    std::vector<std::pair<GameEvent, Args>> events;
};

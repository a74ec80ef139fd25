#pragma once
#include <optional>

#include "foundation/build_settings.h"
#include "net/network_test.h"
#include "pack/content_builder.h"
#include "platform/files/storage.h"
#include "platform/system/device.h"
#include "platform/system/web_request.h"
#include "resources/resource_server.h"
#include "server/set_server_time.h"
#include "startup/launch_view.h"
#include "startup/game_startup.h"
#include "ui/lua_machine.h"

/// The whole sample game as a player starts it, with servers of its own: packed, updated, up to its running scripts.
class FullGameTest : public NetworkTest {
   protected:
    FullGameTest() {
        BuildSettings::get().load(path("settings.json"), true);
        EXPECT_EQ(buildContent("content", path("packed")).errors, std::vector<std::string>());
        resources = std::make_unique<ResourceServer>(path("packed/resources"));
        startServer();
        auto& build = BuildSettings::get();
        build.set("resourceUrl", resources->address());
        build.set("gameUrl", "tcp://127.0.0.1:" + std::to_string(server->port()));
        build.set("gameHost", "127.0.0.1");
        build.set("gamePort", std::to_string(server->port()));
        device().packagedFolder = path("packed/package/");
        device().dataFolder = path("data/");
        settings().open(path("data/settings.json"));
        protectedSettings().open(path("data/secrets.json"), true);
        WebRequest::allowPlainHttp(true);
        LaunchView::sAutoAccept = false;
        gameRandom().seed(1);
    }
    ~FullGameTest() override {
        LaunchView::sAutoAccept = false;
        WebRequest::allowPlainHttp(false);
        device() = {};
    }

    void serveRequests() override {
        WebRequest::waitForActivity();
        if (server && !isServerBlocked) server->processPending();
    }
    /// Port 0 takes a free one.
    void startServer(uint16_t port = 0) {
        server = std::make_unique<GameServer>("content/tables", path("accounts"),
                                              GameServer::Options{.port = port, .testCommands = true, .requestBurst = 1e9});
        setToNoon(*server);
    }
    /// Up to the question whether the player agrees.
    void startGame() { mStart.emplace(); }
    testing::AssertionResult waitForScripts() {
        return waitUntil([this] { return mStart->isFinished(); });
    }
    /// Goes a way that a script describes which lies beside the tests, to its end.
    void runScenario(const std::string& file, const std::string& way) {
        const Args ways = Lua::LuaMachine::GetInstance().engine().run(*readFile(file), file);
        const Value found = getField(std::get<ScriptValue>(ways.at(0).data), way);
        const ScriptValue steps = asCoroutine(std::get<ScriptValue>(found.data));
        ASSERT_TRUE(waitUntil([&] {
            const Args said = callFunction(steps, {});
            if (!said.empty() && std::holds_alternative<std::string>(said[0].data)) onScenarioYield(said[0].as<std::string>());
            return said.empty();
        })) << way;
    }
    virtual void onScenarioYield(const std::string& /*text*/) {}  ///< that such a way yields

    std::unique_ptr<ResourceServer> resources;
    std::unique_ptr<GameServer> server;
    bool isServerBlocked = false;  ///< on purpose: nobody waits for him

   private:
    std::optional<GameStartup> mStart;
};

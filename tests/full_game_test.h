#pragma once
#include <sys/file.h>

#include <filesystem>
#include <future>
#include <optional>

#include "config/language_utils.h"
#include "content_builder/content_builder.h"
#include "foundation/build_settings.h"
#include "net/network_test.h"
#include "platform/files/storage.h"
#include "platform/system/device.h"
#include "platform/system/web_request.h"
#include "resource_server/resource_server.h"
#include "server/account.pb.h"
#include "server/set_server_time.h"
#include "startup/game_startup.h"
#include "startup/launch_view.h"
#include "ui/lua_machine.h"

/// Returns a folder that all tests share. `./test` creates one for its processes; any other program has its own.
inline const std::string& sharedTestFolder() {
    static const struct Folder {
        const char* const given = std::getenv("SHARED_TEST_FOLDER");
        const std::string path =
            given ? given : std::filesystem::temp_directory_path() / ("shared_test_folder_" + std::to_string(getpid()));
        ~Folder() {
            if (!given) std::filesystem::remove_all(path);
        }
    } folder;
    return folder.path;
}

/// Returns a folder with the built sample game in `built`, and the build settings that belong to it in `settings.json`.
/// The first test that needs it builds it, for all processes of this run of `./test`.
inline std::string builtGameFolder() {
    const std::string& folder = sharedTestFolder();
    std::filesystem::create_directories(folder);
    const std::unique_ptr<FILE, int (*)(FILE*)> lock(std::fopen((folder + "/lock").c_str(), "w"), std::fclose);
    flock(fileno(lock.get()), LOCK_EX);
    BuildSettings::get().load(folder + "/settings.json", true);
    if (!std::filesystem::exists(folder + "/built")) {
        EXPECT_EQ(buildContent("content", folder + "/unfinished").errors, std::vector<std::string>());
        if (!testing::Test::HasFailure()) std::filesystem::rename(folder + "/unfinished", folder + "/built");
    }
    return folder;
}

/// Base of tests that run the whole sample game as a player starts it: starts a resource server and a game server of its
/// own, updates, and runs the scripts.
class FullGameTest : public NetworkTest {
   protected:
    FullGameTest() {
        const std::string built = builtGameFolder() + "/built/";
        resources = std::make_unique<ResourceServer>(built + "resources");
        startServer();
        auto& build = BuildSettings::get();
        build.set("resourceUrl", resources->address());
        build.set("gameUrl", "tcp://127.0.0.1:" + std::to_string(server->port()));
        build.set("gameHost", "127.0.0.1");
        build.set("gamePort", std::to_string(server->port()));
        device().packagedFolder = built + "package/";
        device().dataFolder = path("data/");
        settings().open(path("data/settings.json"));
        protectedSettings().open(path("data/secrets.json"), true);
        WebRequest::allowPlainHttp(true);
        gameRandom().seed(1);
    }
    ~FullGameTest() override {
        mStart.reset();
        restart();  // before the device is reset, because the last script is read from the data folder
        LaunchView::sAutoAccept = false;
        WebRequest::allowPlainHttp(false);
        LanguageUtils::LanguageType = 0;
        device() = {};
    }

    void serveRequests() override {
        WebRequest::waitForActivity();
        if (server && !mIsServerBlocked) server->processPending();
    }
    /// Starts the game server. Port 0 takes a free port.
    void startServer(uint16_t port = 0) {
        server = std::make_unique<GameServer>("content/tables", path("accounts"),
                                              GameServer::Options{.port = port, .testCommands = true});
        setToNoon(*server);
    }
    /// Blocks the server in the middle of a request: it still accepts requests, but replies to none.
    void blockServer() {
        std::promise<void> isBlocked;
        mUnblock = {};
        mBlocked = std::async(std::launch::async, [&] {
            server->editAccount("nobody", [&](server::Account&) {
                isBlocked.set_value();
                mUnblock.get_future().wait();
            });
        });
        isBlocked.get_future().wait();
        mIsServerBlocked = true;
    }
    void unblockServer() {
        mUnblock.set_value();
        mBlocked.get();
        mIsServerBlocked = false;
    }
    /// Starts the client. It waits for the player's consent unless `LaunchView::sAutoAccept` is set.
    void startGame() { mStart.emplace(); }
    testing::AssertionResult waitForScripts() {
        return waitUntil([this] { return mStart->isFinished(); });
    }
    /// Runs a scenario to its end: a function in the table that a Lua file beside the tests returns. Each frame resumes
    /// it as a coroutine.
    void runScenario(const std::string& file, const std::string& name) {
        const Args module = Lua::LuaMachine::GetInstance().engine().run(*readFile(file), file);
        const Value scenario = getField(std::get<ScriptValue>(module.at(0).data), name);
        const ScriptValue coroutine = asCoroutine(std::get<ScriptValue>(scenario.data));
        ASSERT_TRUE(waitUntil([&] {
            const Args yielded = callFunction(coroutine, {});
            if (!yielded.empty() && std::holds_alternative<std::string>(yielded[0].data))
                onScenarioYield(yielded[0].as<std::string>());
            return yielded.empty();
        })) << name;
    }
    virtual void onScenarioYield(const std::string& /*text*/) {}  ///< receives each text that a scenario yields

    std::unique_ptr<ResourceServer> resources;
    std::unique_ptr<GameServer> server;

   private:
    std::optional<GameStartup> mStart;
    bool mIsServerBlocked = false;
    std::promise<void> mUnblock;
    std::future<void> mBlocked;
};

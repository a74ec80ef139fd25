#include <sys/wait.h>

#include <chrono>
#include <csignal>
#include <filesystem>
#include <map>
#include <thread>

#include "foundation/build_settings.h"
#include "game_test.h"
#include "platform/files/storage.h"
#include "platform/system/device.h"
#include "platform/system/process.h"
#include "platform/system/web_request.h"
#include "resource_server/resource_server.h"
#include "startup/game_startup.h"
#include "startup/launch_view.h"
#include "ui/lua_machine.h"

namespace fs = std::filesystem;
using testing::HasSubstr;
using testing::Not;

using Strings = std::vector<std::string>;

/// Runs the client itself with a tiny game. Its script prints the release of its bundles, scripts and tables.
class ProgramTest : public GameTest {
   protected:
    ProgramTest() {
        write("old");
        write("new");
    }
    ~ProgramTest() override {
        if (HasFailure()) std::fputs(readFile(path("log")).value_or("").c_str(), stderr);
        restart();
        device() = {};
        BuildSettings::get().set("aesKey", "");
        BuildSettings::get().set("resourceUrl", "");
        LaunchView::sAutoAccept = false;
    }

    void write(const std::string& release) {
        const std::map<std::string, std::string> files = {
            {"version.json", R"({"AppVersion": "1.0.0", "ResVersion": "1.0.0"})"},
            {"bundles.json", R"({"Resources": {"files": ["scenes"]}, "kept": {"files": ["notes/kept"], "shipped": true},
                                 "changed": {"files": ["notes/changed"], "shipped": true},
                                 ")" + release + R"(": {"files": ["notes/changed"], "shipped": true}})"},
            {"desktop/game.desktop", "[Desktop Entry]\nName=Notes\nExec=/usr/games/@name@\n"},
            {"desktop/icon.svg", "<svg/>"},
            {"scenes/first.json", R"({"name": "first", "objects": [
                {"name": "ObjectMgr", "components": [{"class": "ObjectMgr"}]},
                {"name": "LaunchApp", "components": [{"class": "LaunchApp"}]}]})"},
            {"notes/kept", "kept"},
            {"notes/changed", release},
            {"texts/ui.json", "{}"},
            {"ui/none.json", R"({"components": {}})"},
            {"tables/LanguageConfig.txt", "id\tcn\ten\ttw\nint\tstring\tstring\tstring\n\n1\t\t" + release + "\t\n"},
            {"scripts/release.lua", "return '" + release + "'"},
            {"scripts/core/dispose.lua", "print 'the end'"},
            {"scripts/logic/main.lua", R"(
                local function note(bundle, name) return BundleMgr.GetInstance:LoadPrefab(bundle, name).bytes end
                said = table.concat({note("kept", "notes/kept"), require "release", LanguageUtils.GetStr(1),
                                     note("changed", "notes/changed")}, " ")
                print(said))"},
        };
        for (const auto& [file, bytes] : files) writeFile(path(release + "/" + file), bytes);
    }

    /// Returns the folder with the built content of a game.
    std::string contentFolder(const std::string& name) {
        for (const auto& game : fs::directory_iterator(path("build/packed")))
            if (game.path().filename().string().starts_with(name + "-")) return game.path();
        return "";
    }

    static constexpr int Never = 1 << 30;
    /// Starts the client with its log in a file, through the launcher unless the options name a package. It is killed after this
    /// many changes to its data folder.
    Process start(const Strings& options, int changes = Never) {
        const bool isClient = std::ranges::find(options, "--package") != options.end();
        // No leak check for a client that will be killed: it would take longer than the test.
        const std::string sanitizer = std::string("verify_asan_link_order=0:detect_leaks=") + (changes == Never ? "1" : "0");
        Strings command = {"/bin/sh", "-c", "exec \"$@\" 2>>'" + path("log") + "'", "sh", "env",
                         "LD_PRELOAD=" + fs::relative(pathBesideProgram("libkill_on_write.so")).string(),
                         "KILL_FOLDER=" + path("data"), "KILL_AFTER=" + std::to_string(changes),
                         "ASAN_OPTIONS=" + sanitizer, "LC_ALL=C",
                         pathBesideProgram(isClient ? "client" : "launcher"), "--headless", "--speed", "1000",
                         "--data", path("data")};
        if (!isClient) command.insert(command.end(), {"--build", path("build")});
        command.insert(command.end(), options.begin(), options.end());
        if (std::ranges::find(options, "--game") == options.end()) command.insert(command.end(), {"--game", "127.0.0.1:1"});
        return Process(command);
    }
    /// Starts the game with the data folder `copy` in this process: this is ten times as fast. Returns what its script prints.
    std::string startInProcess(const std::string& resources) {
        restart();
        BuildSettings::get().load(path("build/settings.json"));
        BuildSettings::get().set("resourceUrl", resources);
        device().packagedFolder = contentFolder("old") + "/package/";
        device().dataFolder = path("copy/");
        LaunchView::sAutoAccept = true;
        GameStartup start;
        const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(20);
        while (!start.isFinished() && std::chrono::steady_clock::now() < end) {
            loop().runFrame(1.0f / 60);
            WebRequest::waitForActivity();
        }
        return start.isFinished() ? arg<std::string>(Lua::LuaMachine::GetInstance().engine().run("return said", "test"), 0) : "";
    }
    /// Returns the first line printed by the script and skips the client's own messages.
    static std::string firstScriptLine(Process& program) {
        std::string line;
        do line = program.readLine();
        while (!line.empty() && !line.starts_with("kept "));
        return line;
    }
    struct Result {
        int status;
        std::string output, log;
    };
    /// Runs the client until its script has printed a line, or until it ends by itself.
    Result run(const Strings& options) {
        removeFiles(path("log"));
        Process program = start(options);
        std::string output = firstScriptLine(program);
        if (!output.empty()) kill(program.id(), SIGTERM);
        for (std::string line; !(line = program.readLine()).empty();) output += "\n" + line;
        const int status = program.wait();
        return {status, output, readFile(path("log")).value()};
    }
};

TEST_F(ProgramTest, StartsUpdatesAndEnds) {
    const Result first = run({"--content", path("old")});
    EXPECT_EQ(first.status, 0);
    EXPECT_EQ(first.output, "kept old old old\nthe end");
    EXPECT_THAT(first.log, Not(HasSubstr("error")));
    // The data folder has the old release. The new package has the same version and does not replace it, so the update comes from
    // the resource server.
    EXPECT_EQ(run({"--content", path("new") + "/"}).output, "kept new new new\nthe end");
}

/// Installs the game into a folder, by the rules of the package for players, and starts it there.
TEST_F(ProgramTest, PlaysAfterItsInstallation) {
    run({"--content", path("old")});  // builds the content and creates the build settings
    BuildSettings::get().load(path("build/settings.json"));
    const auto cmake = [](Strings arguments) {
        arguments.insert(arguments.begin(), "/usr/bin/cmake");
        Process program(arguments);
        while (!program.readLine().empty()) {
        }
        return program.wait();
    };
    writeFile(path("settings.json"), R"({"aesKey": ")" + BuildSettings::get().text("aesKey") + R"(", "packageId": "Notes", )"
                                     R"("resourceUrl": "", "gameHost": "127.0.0.1", "gamePort": "1"})");
    ASSERT_EQ(cmake({"-S", "tools/package", "-B", path("cmake"), "-DGAME=" + contentFolder("old"), "-DCONTENT=" + path("old"),
                     "-DSETTINGS=" + path("settings.json"), "-DPROGRAMS=" + pathBesideProgram("")}), 0);
    ASSERT_EQ(cmake({"--install", path("cmake"), "--prefix", path("usr")}), 0);
    for (const char* source : {"build", "old"}) removeFiles(path(source));
    Process game({"/bin/sh", "-c", "exec \"$@\" 2>>'" + path("log") + "'", "sh", "env", "XDG_DATA_HOME=" + path("home"),
                  path("usr/games/notes"), "--headless", "--speed", "1000"});
    EXPECT_EQ(firstScriptLine(game), "kept old old old");
    EXPECT_TRUE(fileExists(path("home/Notes/log.txt")));
}

TEST_F(ProgramTest, LocksItsDataFolder) {
    Process first = start({"--content", path("old")});
    EXPECT_EQ(firstScriptLine(first), "kept old old old");
    const Result second = run({"--content", path("old")});
    EXPECT_EQ(second.status, 1);
    EXPECT_THAT(second.log, HasSubstr("The game is already running."));

    kill(first.id(), SIGKILL);  // the log is complete up to the kill, and the next start keeps it as log-before.txt
    first.wait();
    const std::string log = readFile(path("data/log.txt")).value_or("");
    EXPECT_THAT(log, HasSubstr("完成热更模块"));
    run({"--content", path("old")});
    EXPECT_EQ(readFile(path("data/log-before.txt")), log);
}

TEST_F(ProgramTest, TheSecondSignalEndsAScriptThatNeverReturns) {
    writeFile(path("old/scripts/logic/main.lua"), "print 'kept waiting' while true do end");
    Process program = start({"--content", path("old")});
    EXPECT_EQ(firstScriptLine(program), "kept waiting");
    const auto isRunning = [&] {
        siginfo_t ended{};
        return waitid(P_PID, static_cast<id_t>(program.id()), &ended, WEXITED | WNOHANG | WNOWAIT) == 0 && ended.si_pid == 0;
    };
    // Repeated, because two signals that arrive at the same time count as one.
    for (int i = 0; i < 600 && isRunning(); ++i) {
        kill(program.id(), SIGTERM);
        std::this_thread::sleep_for(std::chrono::milliseconds(100));
    }
    EXPECT_FALSE(isRunning());
    kill(program.id(), SIGKILL);
}

TEST_F(ProgramTest, PrintsStartErrors) {
    const auto broken = [&](const char* name, const std::string& bytes) {
        const std::string content = path("broken");
        fs::remove_all(content);
        fs::copy(path("old"), content, fs::copy_options::recursive);
        writeFile(content + "/" + name, bytes);
        return run({"--content", content});
    };
    const Result unused = broken("scripts/unused.lua", "\nlocal x = = 1");
    EXPECT_THAT(unused.log, HasSubstr("scripts/unused.lua:2: unexpected symbol"));
    EXPECT_EQ(unused.output, "kept old old old\nthe end") << "an unused broken script does not stop the game";
    const std::pair<Result, const char*> cases[] = {
        {run({"--nonsense"}), "The following argument was not expected: --nonsense\n"},
        {run({"--seconds", "soon"}), "--seconds: soon is not a number above 0\n"},
        {run({"--content", path("nowhere")}), "nowhere/ is not a content folder\n"},
        {run({"--game", "here"}), "--game: here is not HOST:PORT\n"},
        {run({"--resources", "here"}), "--resources: here is not a URL\n"},
        {run({"--size", "0x720"}), "--size: 0x720 is not WIDTHxHEIGHT\n"},
        {run({"--size", "720"}), "--size: 720 is not WIDTHxHEIGHT\n"},
        {run({"--game", "127.0.0.1:1", "--seed"}), "--seed needs a value"},
        {run({"--content", path("old"), "--resources", "http://127.0.0.1:1/", "--seconds", "1"}), "Failed to connect"},
        {broken("scenes/first.json", "{\"name\": }"), "scenes/first.json"},
        {broken("scenes/first.json", R"({"name": "first", "objects": [{"name": "x"}]})"), "scenes/first.json has no LaunchApp"},
        {broken("tables/LanguageConfig.txt", "id\tcn\nint\tstring\n\nx\ty\n"), "LanguageConfig"},
        {broken("scripts/logic/main.lua", "print(1)\nerror 'no'"), "the game cannot start: "},
        {broken("scripts/logic/main.lua", "print(1)\nerror 'no'"), "logic/main.lua:2: no"},
    };
    for (const auto& [result, reason] : cases) {
        EXPECT_NE(result.status, 0) << reason;
        const std::string last = result.log.substr(result.log.rfind('\n', result.log.size() - 2) + 1);
        EXPECT_THAT(last, HasSubstr(reason));
    }
}

constexpr int InterruptedUpdateTests = 6;  // several tests run in parallel
class InterruptedUpdateTest : public ProgramTest, public testing::WithParamInterface<int> {};
INSTANTIATE_TEST_SUITE_P(, InterruptedUpdateTest, testing::Range(0, InterruptedUpdateTests));

/// Kills an update before each of its file changes. Then the game must start with a complete release: with the server,
/// without it, and with a server that sends invalid files.
TEST_P(InterruptedUpdateTest, LeavesOneCompleteRelease) {
    const std::string old = "kept old old old", updated = "kept new new new";
    for (const char* release : {"old", "new"}) run({"--content", path(release)});  // builds the release
    const std::string resources = contentFolder("new") + "/resources";
    ResourceServer server(resources), damaged(resources);
    for (const char* file : {"Configs.bin", "Lua.bin", "changed.ab", "new.ab"}) damaged.setResponse(file, "<html>sign in</html>");

    std::string offline = old;  // the release that starts without an update
    for (int changes = GetParam();; changes += InterruptedUpdateTests) {
        SCOPED_TRACE(fmt::format("killed before change {}", changes));
        removeFiles(path("data"));
        std::string firstLine;
        {
            Process interrupted = start({"--package", contentFolder("old") + "/package", "--resources", server.address(),
                                         "--settings", path("build/settings.json")}, changes);
            firstLine = firstScriptLine(interrupted);
        }
        if (firstLine == updated) {
            EXPECT_GT(changes, 30);
            EXPECT_EQ(offline, updated);
            return;
        }
        const auto startCopy = [&](const std::string& address) {
            removeFiles(path("copy"));
            if (fs::exists(path("data"))) fs::copy(path("data"), path("copy"), fs::copy_options::recursive);
            return startInProcess(address);
        };
        ASSERT_EQ(startCopy(server.address()), updated);
        const std::string line = startCopy("http://127.0.0.1:1/");
        ASSERT_TRUE(line == offline || line == updated) << line;
        offline = line;  // once the new release is installed, it stays
        ASSERT_EQ(startCopy(damaged.address()), offline);
    }
}

#include "startup/hot_update_mgr.h"

#include <sys/resource.h>

#include <chrono>
#include <csignal>
#include <map>

#include "assets/bundle_mgr.h"
#include "foundation/build_settings.h"
#include "foundation/script_paths.h"
#include "foundation/notify_mgr.h"
#include "game_test.h"
#include "content_builder/content_builder.h"
#include "platform/files/storage.h"
#include "platform/files/zip.h"
#include "platform/system/device.h"
#include "platform/system/web_request.h"
#include "resource_server/resource_server.h"

namespace fs = std::filesystem;
using namespace std::string_literals;
using testing::ElementsAre;
using testing::HasSubstr;

/// Tests resource updates with a real server, package and downloads folder. Frames run as fast as the machine can.
class HotUpdateTest : public GameTest {
   protected:
    HotUpdateTest() {
        BuildSettings::get().set("aesKey", "0123456789abcdef");
        device().packagedFolder = path("old/package/");
        device().dataFolder = path("data/");
        pack("old", {{"tables/A.txt", "one"}, {"tables/B.txt", "two"}, {"scripts/logic/main.lua", "return 1"},
                     {"templates/kept.json", "{}"}, {"templates/changed.json", "{}"}, {"templates/dropped.json", "{}"}});
        pack("new", {{"tables/A.txt", "uno"}, {"tables/B.txt", "due"}, {"scripts/logic/main.lua", "return 2"},
                     {"templates/kept.json", "{}"}, {"templates/changed.json", "{\"name\": \"new\"}"},
                     {"templates/added.json", "{}"}});
        serve("old");
        for (int event = int(GameEvent::HotUpdateExtractLocal); event <= int(GameEvent::DownLoadApp); ++event)
            NotifyMgr::GetInstance().OnMsg(GameEvent(event), [this, event](const Args& args) {
                events.push_back(GameEvent(event));
                lastArgs = args;
            }, Value("test"));
    }
    ~HotUpdateTest() override {
        AppConfig::Channel = mChannel;
        device() = {};
        BuildSettings::get().set("resourceUrl", "");
        BuildSettings::get().set("aesKey", "");
    }

    /// Builds a release with one bundle for each template. Only "kept" is part of the package.
    void pack(const std::string& name, const std::map<std::string, std::string>& files, const char* resVersion = "1.0.0",
              const char* appVersion = "1.0.0") {
        const std::string content = path(name + "/content/");
        std::string bundles;
        for (const auto& [file, bytes] : files) {
            writeFile(content + file, bytes);
            if (file.starts_with("templates/"))
                bundles += (bundles.empty() ? "" : ", ") + ("\"" + fs::path(file).stem().string()) +
                           "\": {\"files\": [\"" + file + "\"], \"shipped\": " +
                           (file == "templates/kept.json" ? "true}" : "false}");
        }
        writeFile(content + "bundles.json", "{" + bundles + "}");
        writeFile(content + "texts/ui.json", "{}");
        writeFile(content + "ui/empty.json", "{\"components\": {}}");
        constexpr const char* Version =
            R"({{"AppVersion": "{}", "ResVersion": "{}", "AppUrl": "https://a.b/c", "Channel": "shop"}})";
        writeFile(content + "version.json", fmt::format(Version, appVersion, resVersion));
        buildContent(path(name + "/content"), path(name));
    }
    ResourceServer& serve(const std::string& name) {
        if (!mServers.count(name)) mServers[name] = std::make_unique<ResourceServer>(path(name + "/resources"));
        BuildSettings::get().set("resourceUrl", mServers[name]->address());
        return *mServers[name];
    }

    bool wasRaised(GameEvent event) const { return std::ranges::find(events, event) != events.end(); }
    /// Runs frames until the event is raised. Returns false after 20 seconds.
    bool runUntil(GameEvent event) {
        const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(20);
        while (!wasRaised(event) && std::chrono::steady_clock::now() < end) {
            frames(1);
            WebRequest::waitForActivity();
        }
        return wasRaised(event);
    }
    bool update(GameEvent until = GameEvent::HotUpdateOver) {
        events.clear();
        HotUpdateMgr::GetInstance().BeginHotUpdate();
        return runUntil(until);
    }
    /// Ends the update like a killed program.
    void kill() {
        HotUpdateMgr::DoDestroyInstance();
        frames(1);
    }

    /// Returns the content of all downloaded files by path.
    std::map<std::string, std::string> downloads() const {
        std::map<std::string, std::string> files;
        const fs::path root = path("data/AssetBundle");
        if (fs::exists(root))
            for (const auto& entry : fs::recursive_directory_iterator(root))
                if (entry.is_regular_file()) files[fs::relative(entry.path(), root)] = *readFile(entry.path());
        return files;
    }
    std::map<std::string, std::string> downloadsAfter(const std::string& server) {
        removeFiles(path("data"));
        serve(server);
        EXPECT_TRUE(update());
        return downloads();
    }

    std::vector<GameEvent> events;
    Args lastArgs;

   private:
    const std::string mChannel = AppConfig::Channel;
    std::map<std::string, std::unique_ptr<ResourceServer>> mServers;
};

TEST_F(HotUpdateTest, CopiesThePackageThenDownloadsTheRest) {
    ASSERT_TRUE(update());
    EXPECT_THAT(events, ElementsAre(GameEvent::HotUpdateExtractLocal, GameEvent::HotUpdateLocalOver,
                                    GameEvent::HotUpdateRemoteTotal, GameEvent::HotUpdateRemote,
                                    GameEvent::HotUpdateRemote, GameEvent::HotUpdateOver));
    EXPECT_THAT(serve("old").takeRequestedFiles(), ElementsAre("Header.bin", "Md5Config.txt", "changed.ab", "dropped.ab"));
    const auto files = downloads();
    EXPECT_TRUE(files.count("Configs/A.txt") && files.count("kept.ab") && files.count("AssetBundle"));
    EXPECT_EQ(files.at("changed.ab"), readFile(path("old/resources/changed.ab")));
    EXPECT_TRUE(problems.empty()) << problems[0];
    EXPECT_EQ(AppConfig::Channel, "shop") << "already set at the first start";

    kill();
    ASSERT_TRUE(update());
    EXPECT_THAT(serve("old").takeRequestedFiles(), ElementsAre("Header.bin"));
    EXPECT_EQ(downloads(), files);
}

TEST_F(HotUpdateTest, FetchesWhatChanged) {
    ASSERT_TRUE(update());
    ResourceServer& server = serve("new");
    ASSERT_TRUE(update());
    EXPECT_THAT(server.takeRequestedFiles(), ElementsAre("Header.bin", "Configs.bin", "Lua.bin", "Md5Config.txt", "added.ab",
                                            "changed.ab", "AssetBundle"));
    EXPECT_FALSE(downloads().count("dropped.ab"));

    const std::string header = *readFile(path("new/resources/Header.bin")) + "ResUrl\t\t" + server.address() + "\r\n";
    server.setResponse("Header.bin", header);
    ASSERT_TRUE(update());
    EXPECT_THAT(server.takeRequestedFiles(), ElementsAre("Header.bin"));
    EXPECT_THAT(downloads().at("Header.bin"), HasSubstr(header)) << "installed although nothing else has changed";
}

/// An invalid response is never stored: the game starts with the current release. The update succeeds when the server
/// works again.
TEST_F(HotUpdateTest, RejectsInvalidResponsesAndRetries) {
    const auto old = downloadsAfter("old");
    const std::string page = "<html>\n\t\t<body>sign in to this network</body></html>";
    const std::string evilZip = makeZip({{"../../evil.lua", "x"}});
    std::string damaged = *readFile(path("new/resources/Configs.bin"));
    damaged[damaged.size() / 3] ^= 1;
    const struct {
        const char* file;
        std::string answer;
        int status;
        const char* reason;
    } cases[] = {
        {"Header.bin", page, 500, "the server answers 500"},
        {"Header.bin", page, 200, "unknown key"},
        {"Header.bin", "<html>welcome</html>", 200, "header has no version"},
        {"Header.bin", "", 200, "empty"},
        {"Configs.bin", damaged, 200, "Configs.bin"},
        {"Configs.bin", page, 200, "is no archive"},
        {"Configs.bin", evilZip, 200, "a file may not be named \"../../evil.lua\""},
        {"Configs.bin", "cut", 0, "transfer closed"},
        {"Md5Config.txt", "../x.ab\t\tabc\t\t1\n", 200, "a bundle may not be named \"../x.ab\""},
        {"Md5Config.txt", "Header.bin\t\tabc\t\t1\n", 200, "a bundle may not be named \"Header.bin\""},
        {"Md5Config.txt", "x.ab\t\tabc\n", 200, "without name, digest and size"},
        {"added.ab", page, 200, "is no archive"},
        {"added.ab", std::string("PK\x05\x06", 4) + std::string(18, '\0'), 200, "added.ab has no files"},
        {"added.ab", "cut", 0, "transfer closed"},
    };
    ResourceServer& server = serve("new");
    const auto fresh = downloadsAfter("new");
    for (const auto& bad : cases) {
        SCOPED_TRACE(std::string(bad.file) + ": " + bad.reason);
        ASSERT_EQ(downloadsAfter("old"), old);
        serve("new");
        if (bad.status)
            server.setResponse(bad.file, bad.answer, bad.status);
        else
            server.truncateResponse(bad.file);
        problems.clear();
        ASSERT_TRUE(update(GameEvent::HotUpdateConnectError));
        EXPECT_THAT(problems, ElementsAre(HasSubstr(bad.reason)));
        frames(90);  // 1.8 s
        EXPECT_TRUE(HotUpdateMgr::GetInstance().mPause);
        ASSERT_TRUE(runUntil(GameEvent::HotUpdateOver));
        EXPECT_EQ(downloads(), old);

        ASSERT_TRUE(update(GameEvent::HotUpdateConnectError));
        server.clearFaults();
        ASSERT_TRUE(runUntil(GameEvent::HotUpdateOver));
        EXPECT_EQ(downloads(), fresh);
    }
}

/// If the package lacks bundles, the first start has to wait for the server.
TEST_F(HotUpdateTest, WaitsForAnUnreachableServer) {
    BuildSettings::get().set("resourceUrl", "http://127.0.0.1:1/");
    ASSERT_TRUE(update(GameEvent::HotUpdateConnectError));
    events.clear();
    ASSERT_TRUE(runUntil(GameEvent::HotUpdateConnectError));
    EXPECT_FALSE(wasRaised(GameEvent::HotUpdateOver));
    serve("old");
    EXPECT_TRUE(runUntil(GameEvent::HotUpdateOver));

    BuildSettings::get().set("resourceUrl", "http://127.0.0.1:1/");
    EXPECT_TRUE(update());
}

/// Downloaded files are kept after an interruption, unless the server has a different release by then.
TEST_F(HotUpdateTest, ResumesAfterAnInterruption) {
    downloadsAfter("old");
    ResourceServer& server = serve("new");
    ASSERT_TRUE(update(GameEvent::HotUpdateRemote));
    kill();
    server.takeRequestedFiles();
    ASSERT_TRUE(update());
    EXPECT_THAT(server.takeRequestedFiles(), testing::Not(testing::Contains("added.ab")));
    const auto files = downloads();
    EXPECT_EQ(files, downloadsAfter("new"));

    const auto old = downloadsAfter("old");
    serve("new");
    ASSERT_TRUE(update(GameEvent::HotUpdateRemote));
    kill();
    serve("old");
    ASSERT_TRUE(update());
    EXPECT_EQ(downloads(), old);
    EXPECT_FALSE(fs::exists(path("data/Update")));
}

TEST_F(HotUpdateTest, ComparesVersions) {
    pack("older", {{"tables/A.txt", "old"}, {"templates/kept.json", "{}"}}, "0.9.9");
    pack("newer", {{"templates/kept.json", "{}"}}, "1.0.0", "1.0.1");
    const auto files = downloadsAfter("old");
    ResourceServer& older = serve("older");
    ASSERT_TRUE(update());
    EXPECT_THAT(older.takeRequestedFiles(), ElementsAre("Header.bin"));
    EXPECT_EQ(downloads(), files);

    serve("newer");
    ASSERT_TRUE(update(GameEvent::DownLoadApp));
    EXPECT_EQ(arg<std::string>(lastArgs, 0), "https://a.b/c");
    frames(50);
    EXPECT_FALSE(wasRaised(GameEvent::HotUpdateOver));
    EXPECT_EQ(downloads(), files);
}

/// A new version of the program is installed, whose package contains only some of the bundles.
TEST_F(HotUpdateTest, KeepsBundlesForANewerProgram) {
    const std::map<std::string, std::string> files = {
        {"scripts/logic/main.lua", "return 3"}, {"templates/kept.json", "{}"}, {"templates/more.json", "{}"}};
    pack("release", files, "1.0.1");
    pack("program", files, "1.0.1", "1.1.0");
    downloadsAfter("release");
    device().packagedFolder = path("program/package/");
    ResourceServer& server = serve("release");  // still the release for older programs
    server.takeRequestedFiles();
    ASSERT_TRUE(update());
    EXPECT_THAT(server.takeRequestedFiles(), ElementsAre("Header.bin", "Md5Config.txt"));
    EXPECT_TRUE(downloads().count("more.ab"));
    pack("program", {{"scripts/logic/main.lua", "return 4"}}, "1.0.1", "1.1.0");
    serve("program");
    ASSERT_TRUE(update());
    EXPECT_THAT(downloads().at("Header.bin"), HasSubstr("AppVersion\t\t1.1.0"));

    const auto installed = downloads();
    device().packagedFolder = path("release/package/");  // the player returns to the older program, also without a connection
    BuildSettings::get().set("resourceUrl", "http://127.0.0.1:1/");
    ASSERT_TRUE(update());
    EXPECT_EQ(downloads(), installed);
}

TEST_F(HotUpdateTest, AsksBeforeItUsesMobileData) {
    device().onMobileData = true;
    ASSERT_TRUE(update(GameEvent::HotUpdateRemoteDataNetwork));
    EXPECT_EQ(events[events.size() - 2], GameEvent::HotUpdateRemoteTotal);
    frames(2000);  // 40 s
    EXPECT_FALSE(wasRaised(GameEvent::HotUpdateRemote));
    HotUpdateMgr::GetInstance().Resume();
    EXPECT_TRUE(runUntil(GameEvent::HotUpdateOver));
}

/// Damaged and missing files on the device are restored by the next update.
TEST_F(HotUpdateTest, RepairsDamagedDownloads) {
    const auto complete = downloadsAfter("old");
    const std::string script = "Lua/" + scriptPath("logic.main");
    ASSERT_TRUE(complete.contains(script));
    for (const std::string& file : {"AssetBundle/Header.bin"s, "AssetBundle/changed.ab"s, "AssetBundle/Configs/B.txt"s,
                                    "AssetBundle/" + script, "Update/Header.bin"s})
        for (const size_t left : {0, 300}) {  // after a power failure, unsaved files are empty or contain zeros
            writeFile(path("data/") + file, std::string(left, '\0'));
            EXPECT_TRUE(update());
            EXPECT_EQ(downloads(), complete) << file << " " << left;
        }
    removeFiles(path("data/AssetBundle/") + script);
    // A link to itself, which cannot be read.
    fs::create_symlink(fs::path(script).filename(), path("data/AssetBundle/") + script);
    EXPECT_TRUE(update());
    EXPECT_EQ(downloads(), complete);
    for (const std::vector<std::string>& missing : {std::vector{"Lua"s}, {"Configs"}, {script}, {"Configs/B.txt"},
                                                    {"Lua", "Lua.txt"}}) {
        for (const std::string& file : missing) removeFiles(path("data/AssetBundle/") + file);
        EXPECT_TRUE(update());
        EXPECT_EQ(downloads(), complete) << missing[0];
    }
    // A wrong byte inside a bundle is noticed only when the game reads the file there. Only this bundle is downloaded again.
    std::string bundle = complete.at("changed.ab");
    bundle[bundle.find("index.json") + sizeof "index.json"] ^= 1;
    writeFile(path("data/AssetBundle/changed.ab"), bundle);
    EXPECT_FALSE(BundleMgr::GetInstance().PreLoadBundle("changed"));
    serve("old").takeRequestedFiles();
    EXPECT_TRUE(update());
    EXPECT_THAT(serve("old").takeRequestedFiles(), ElementsAre("Header.bin", "Md5Config.txt", "changed.ab"));
    EXPECT_EQ(downloads(), complete);

    const std::string packagedHeader = path("old/package/AssetBundle/Header.bin"), header = readRequiredFile(packagedHeader);
    writeFile(packagedHeader, std::string(header.size(), '\0'));
    EXPECT_TRUE(update()) << "the installed release is still complete";
    EXPECT_EQ(downloads(), complete);
    writeFile(packagedHeader, header);

    writeFile(path("data/AssetBundle/Lua/notes"), "");  // files that belong to no release are kept
    writeFile(path("data/AssetBundle/Lua/saved"), "42");
    EXPECT_TRUE(update());
    EXPECT_EQ(downloads().at("Lua/saved"), "42");
    for (const char* file : {"notes", "saved"}) removeFiles(path("data/AssetBundle/Lua/") + file);

    // A folder in place of a new file is replaced, and a missing folder is restored.
    serve("new");
    writeFile(path("data/AssetBundle/added.ab/old"), "");
    removeFiles(path("data/AssetBundle/Lua"));
    EXPECT_TRUE(update());
    EXPECT_EQ(downloads(), downloadsAfter("new"));
    ASSERT_EQ(downloadsAfter("old"), complete);
    serve("new");
    writeFile(path("data/AssetBundle/Md5Config.txt"), "cut\t\t");
    EXPECT_TRUE(update());
    EXPECT_EQ(downloads().at("added.ab"), readFile(path("new/resources/added.ab")));

    removeFiles(path("data"));
    for (const char* file : {"Lua.bin", "Md5Config.txt"}) removeFiles(path("old/package/AssetBundle/") + file);
    serve("old");
    EXPECT_TRUE(update());
    EXPECT_EQ(downloads(), complete);

    for (const char* name : {"data/AssetBundle", "data/Update"}) {
        removeFiles(path(name));
        writeFile(path(name), "a file in place of the folder");
        EXPECT_TRUE(update());
        EXPECT_EQ(downloads(), complete) << name;
    }
}

TEST_F(HotUpdateTest, KeepsTheReleaseWhenTheDiskIsFull) {
    const auto old = downloadsAfter("old");
    serve("new");
    rlimit before;
    getrlimit(RLIMIT_FSIZE, &before);
    const rlimit full{0, before.rlim_max};
    const auto handler = std::signal(SIGXFSZ, SIG_IGN);  // writing fails instead
    setrlimit(RLIMIT_FSIZE, &full);
    EXPECT_TRUE(update(GameEvent::HotUpdateFail));
    EXPECT_TRUE(runUntil(GameEvent::HotUpdateOver));
    setrlimit(RLIMIT_FSIZE, &before);
    std::signal(SIGXFSZ, handler);
    EXPECT_EQ(downloads(), old);

    ResourceServer& server = serve("new");
    server.setResponse("Md5Config.txt", "added.ab\t\tabc\t\t1e11\n");  // 100 TB
    server.takeRequestedFiles();
    ASSERT_TRUE(update());
    EXPECT_TRUE(wasRaised(GameEvent::HotUpdateFail));
    EXPECT_THAT(server.takeRequestedFiles(), testing::Not(testing::Contains("added.ab")));
    EXPECT_EQ(downloads(), old);
    EXPECT_FALSE(fs::exists(path("data/Update"))) << "it would take space from the player's settings";
}

/// Without its stored id the device would be another player at the next start.
TEST_F(HotUpdateTest, WaitsUntilTheDeviceIdIsStored) {
    writeFile(path("home"), "a file in place of the folder");
    protectedSettings().open(path("home/secrets.json"));
    protectedSettings().set("deviceId", "1");
    ASSERT_TRUE(update(GameEvent::HotUpdateFail));
    removeFiles(path("home"));
    EXPECT_TRUE(runUntil(GameEvent::HotUpdateOver));
    EXPECT_TRUE(fileExists(path("home/secrets.json")));
    protectedSettings().open("");
}

TEST(UpdateFilesTest, ReadsAndOrdersVersions) {
    EXPECT_TRUE(isNewerVersion("2.0.0", "1.2.0"));
    EXPECT_TRUE(isNewerVersion("1.10", "1.9.9"));
    EXPECT_FALSE(isNewerVersion("1.0", "1.0.0"));
    const std::tuple<const char*, const char*, int> cases[] = {
        {"AppVersion\t\t1.2.3\t\tnote\r\nAppVersion\t\t9\r\nAppVersion\tx\n", "1.2.3", 2002},
        {"\xEF\xBB\xBF/* AppVersion */\n\n  AppVersion\t\t\t\t 1.02.3 ", "1.02.3", 2002},
        {"ResVersion\t\t1.0.0", "0.0.0", 0},
    };
    for (const auto& [text, version, code] : cases) {
        AppHeader header;
        header.LoadFromBytes(text);
        EXPECT_EQ(header.appVersion, version);
        EXPECT_EQ(header.mAppVersion, code);
    }
    for (const char* bad : {"AppVersion \t\t1", "AppVersion\t\t", "AppVersion\t\t1.x", ""})
        EXPECT_THROW(AppHeader().LoadFromBytes(bad), FormatError) << bad;
}

// Measures how long a player waits for the start and for an update. Starts the client from the benchmark's own build
// folder.
#include <filesystem>
#include <fstream>
#include <random>

#include "benchmark.h"
#include "config/tables.h"
#include "foundation/build_settings.h"
#include "foundation/notify_mgr.h"
#include "platform/files/cipher.h"
#include "platform/files/storage.h"
#include "platform/files/zip.h"
#include "platform/system/device.h"
#include "platform/system/process.h"
#include "resource_server/resource_server.h"
#include "startup/hot_update_mgr.h"
#include "startup/staged_release.h"

namespace {
namespace fs = std::filesystem;
// The process id keeps benchmark runs at the same time out of each other's folders.
const std::string sFolder = fs::temp_directory_path() / ("start_bench_" + std::to_string(getpid()));
// Declared after sFolder and so destroyed before it, while the path is still valid.
struct Cleaner {
    ~Cleaner() { fs::remove_all(sFolder); }
} sCleaner;

// ------------------------------------------------------------------ startup

Process startProgram() {
    // The shell only discards the error output. `exec` then replaces it with the client, so the
    // process id is that of the client, which peakMemory() needs. The argument "sh" fills $0, and
    // "$@" begins with the launcher.
    return Process({"/bin/sh", "-c", "exec \"$@\" 2>/dev/null", "sh", pathBesideProgram("launcher"), "--headless",
                    "--content", "content", "--build", sFolder, "--data", sFolder + "/data"});
}

/// Reads the output of the client up to the first line of the scripts.
void waitForScripts(Process& program) {
    std::string line;
    // An empty line counts as the end of the output, so the client must not print a blank one
    // before its scripts start.
    do line = program.readLine();
    while (!line.empty() && line != "scripts started");
    if (line.empty()) throw InvalidOperation("the client ended before its scripts started");
}

// VmHWM is the largest resident size so far, in kB: a line with 61440 kB gives 60. The result is 0
// if the process has no such line.
double peakMegabytes(int process) {
    std::ifstream status("/proc/" + std::to_string(process) + "/status");
    for (std::string line; std::getline(status, line);)
        if (line.starts_with("VmHWM:")) return std::stod(line.substr(6)) / 1024;
    return 0;
}

/// Returns the time until the scripts run. The first run also fills the downloads folder, so it is never the fastest.
double start() {
    return smallestOf([] {
        const Stopwatch watch(CLOCK_MONOTONIC);
        Process program = startProgram();
        waitForScripts(program);
        // The time is taken before `program` is destroyed, so ending the client is not part of it.
        return watch.seconds();
    });
}
double peakMemory() {
    Process program = startProgram();
    waitForScripts(program);
    return peakMegabytes(program.id());
}
/// Returns the part of the start that no optimisation shortens: the client loads one table in each frame.
double tableLoadingTime() {
    // With 90 tables, for example, this gives 1.5 s at 60 frames per second.
    ConfigRes::CreateConfigRes();
    return static_cast<double>(ConfigRes::configRes().size()) / 60;
}

// ------------------------------------------------------------------ resource update

constexpr int Bundles = 200;

/// Serves a release with 200 bundles of 100 KB. The package of the client has none of them.
ResourceServer& serveRelease() {
    // Built on first use and shared by update() and fetchByCurl(), so both download the same
    // files. The server is never deleted and runs until the program ends.
    static ResourceServer& server = []() -> ResourceServer& {
        // The default seed gives the same bytes in every run, and random bytes hardly shrink in
        // the zip, so a bundle stays near 100 KB.
        std::mt19937 random;
        const std::string folder = sFolder + "/release/";
        AssetMd5Mgr list;
        for (int i = 0; i < Bundles; ++i) {
            std::string bytes(100 * 1024, 0);
            for (char& byte : bytes) byte = static_cast<char>(random());
            const std::string name = std::to_string(i) + ".ab", bundle = makeZip({{"a", bytes}});
            writeFile(folder + name, bundle);
            list.mAssetDict[name] = {name, md5Hex(bundle), static_cast<double>(bundle.size()) / 1024};
        }
        // The client's headers lack the AssetBundle line of the release but agree on Configs and
        // Lua, so only the bundles are new.
        const std::string header = "AppVersion\t\t1.0.0\nResVersion\t\t1.0.0\nConfigs\t\tsame\nLua\t\tsame\n";
        writeFile(folder + "Md5Config.txt", list.text());
        writeFile(folder + "Header.bin", header + "AssetBundle\t\tnew\n");
        for (const std::string place : {"/package", "/downloads"}) writeFile(sFolder + place + "/AssetBundle/Header.bin", header);
        for (const std::string archive : {"Configs", "Lua"})
            writeFile(sFolder + "/downloads/AssetBundle/" + checksumListPath(archive), "");
        return *new ResourceServer(sFolder + "/release");
    }();
    return server;
}

double update() {
    BuildSettings::get().set("resourceUrl", serveRelease().address());
    device().packagedFolder = sFolder + "/package/";
    device().dataFolder = sFolder + "/data/";
    const double seconds = smallestOf([] {
        // Each run starts again from the prepared folder. Otherwise the second run would find the
        // bundles of the first, and smallestOf would pick a run without downloads.
        fs::remove_all(sFolder + "/data");
        fs::copy(sFolder + "/downloads", sFolder + "/data", fs::copy_options::recursive);
        auto loop = std::make_unique<Loop>();
        bool isFinished = false;
        // The listener refers to a local variable, so it must not be called after this lambda
        // returns.
        NotifyMgr::GetInstance().OnMsg(GameEvent::HotUpdateOver, [&](const Args&) { isFinished = true; }, Value("bench"));
        const Stopwatch watch(CLOCK_MONOTONIC);
        HotUpdateMgr::GetInstance().BeginHotUpdate();
        while (!isFinished) loop->runFrame(1.0f / 60);
        const double took = watch.seconds();
        // Checks the last bundle, number Bundles - 1. The name has to change together with that
        // constant.
        if (!fileExists(sFolder + "/data/AssetBundle/199.ab")) throw InvalidOperation("no bundle was downloaded");
        loop.reset();
        destroyInstances();
        return took;
    });
    // Undoes the folders set above, so that later benchmarks do not use them.
    device() = {};
    return seconds;
}
double fetchByCurl() {
    // curl expands the range itself, so a single process fetches all bundles, and "#1" in the
    // output name becomes the current number.
    const std::string address = serveRelease().address() + "[0-" + std::to_string(Bundles - 1) + "].ab";
    return smallestOf([&] {
        fs::remove_all(sFolder + "/data");
        // curl does not create missing folders for its output unless told to.
        fs::create_directories(sFolder + "/data");
        const Stopwatch watch(CLOCK_MONOTONIC);
        if (Process({"/usr/bin/curl", "-s", address, "-o", sFolder + "/data/#1.ab"}).wait() != 0) throw IoError("curl failed");
        return watch.seconds();
    });
}

const BenchmarkGroup rows({
    {"startup, until the scripts run", start, "one frame per table", tableLoadingTime, ms(1630)},
    {"startup, peak memory", peakMemory, "", {}, {60}, "MB"},
    {"startup, downloading 200 bundles", update, "curl", fetchByCurl, times(2)},
});
}  // namespace

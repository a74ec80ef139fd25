// How long a player waits. Where a program is measured it is the one that was built beside this one.
#include <benchmark/benchmark.h>

#include <chrono>
#include <filesystem>
#include <fstream>
#include <random>
#include <thread>

#include "foundation/build_settings.h"
#include "foundation/notify_mgr.h"
#include "platform/files/cipher.h"
#include "platform/files/storage.h"
#include "platform/files/zip.h"
#include "platform/machine/device.h"
#include "platform/machine/process.h"
#include "resources/resource_server.h"
#include "startup/hot_update_mgr.h"

namespace {
namespace fs = std::filesystem;
const std::string sFolder = fs::temp_directory_path() / ("start_bench_" + std::to_string(getpid()));
struct Cleaner {
    ~Cleaner() { fs::remove_all(sFolder); }
} sCleaner;

// ------------------------------------------------------------------ a start

Process startProgram() {
    return Process({"/bin/sh", "-c", "exec \"$@\" 2>/dev/null", "sh", besideMe("client"), "--headless",
                    "--content", "content", "--settings", sFolder + "/settings.json", "--data", sFolder + "/data"});
}

double peakMegabytes(int process) {
    std::ifstream status("/proc/" + std::to_string(process) + "/status");
    for (std::string line; std::getline(status, line);)
        if (line.starts_with("VmHWM:")) return std::stod(line.substr(6)) / 1024;
    return 0;
}

/// From the process's start to the first line of the scripts, everything downloaded before.
void Startup_ToScripts(benchmark::State& state) {
    startProgram().readLine();
    for (auto _ : state) {
        const auto began = std::chrono::steady_clock::now();
        Process program = startProgram();
        if (program.readLine().empty()) state.SkipWithError("the scripts never ran");
        state.SetIterationTime(std::chrono::duration<double>(std::chrono::steady_clock::now() - began).count());
        state.counters["megabytes"] = peakMegabytes(program.id());  // below 60
    }
}
void Startup_ToScripts_TableFrames(benchmark::State& state) {  // the other may take half a second more
    for (auto _ : state) {
        const auto began = std::chrono::steady_clock::now();
        std::this_thread::sleep_until(began + std::chrono::duration<double>(68 / 60.0));
        state.SetIterationTime(std::chrono::duration<double>(std::chrono::steady_clock::now() - began).count());
    }
}

// ------------------------------------------------------------------ an update

constexpr int Bundles = 200;

/// A release of 200 bundles of 100 KB, and a package without any.
ResourceServer& serveRelease() {
    static ResourceServer& server = []() -> ResourceServer& {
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
        const std::string header = "AppVersion\t\t1.0.0\nResVersion\t\t1.0.0\nConfigs\t\tsame\nLua\t\tsame\n";
        writeFile(folder + "Md5Config.txt", list.text());
        writeFile(folder + "Header.bin", header + "AssetBundle\t\tnew\n");
        writeFile(sFolder + "/downloads/AssetBundle/Header.bin", header);
        return *new ResourceServer(sFolder + "/release");
    }();
    return server;
}

void Startup_Update(benchmark::State& state) {
    BuildSettings::get().set("resourceUrl", serveRelease().address());
    device().packagedFolder = sFolder + "/package/";
    device().dataFolder = sFolder + "/data/";
    for (auto _ : state) {
        state.PauseTiming();
        fs::remove_all(sFolder + "/data");
        fs::copy(sFolder + "/downloads", sFolder + "/data", fs::copy_options::recursive);
        auto loop = std::make_unique<Loop>();
        bool over = false;
        NotifyMgr::GetInstance().OnMsg(GameEvent::HotUpdateOver, [&](const Args&) { over = true; }, Value("bench"));
        state.ResumeTiming();
        HotUpdateMgr::GetInstance().BeginHotUpdate();
        while (!over) loop->frame(1.0f / 60);
        state.PauseTiming();
        if (!fileExists(sFolder + "/data/AssetBundle/199.ab")) state.SkipWithError("nothing was fetched");
        loop.reset();
        dropInstances();
        state.ResumeTiming();
    }
    device() = {};
}
void Startup_Update_Curl(benchmark::State& state) {  // the other may take twice as long
    const std::string address = serveRelease().address() + "[0-" + std::to_string(Bundles - 1) + "].ab";
    for (auto _ : state) {
        state.PauseTiming();
        fs::remove_all(sFolder + "/data");
        fs::create_directories(sFolder + "/data");
        state.ResumeTiming();
        if (Process({"/usr/bin/curl", "-s", address, "-o", sFolder + "/data/#1.ab"}).wait() != 0)
            state.SkipWithError("curl failed");
    }
}
}  // namespace

BENCHMARK(Startup_ToScripts)->UseManualTime()->Iterations(3)->Unit(benchmark::kMillisecond);
BENCHMARK(Startup_ToScripts_TableFrames)->UseManualTime()->Iterations(1)->Unit(benchmark::kMillisecond);
BENCHMARK(Startup_Update)->UseRealTime()->Iterations(5)->Unit(benchmark::kMillisecond);
BENCHMARK(Startup_Update_Curl)->UseRealTime()->Iterations(5)->Unit(benchmark::kMillisecond);

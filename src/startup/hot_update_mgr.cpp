#include "startup/hot_update_mgr.h"

#include <algorithm>
#include <cmath>
#include <random>

#include "foundation/build_settings.h"
#include "foundation/tell.h"
#include "platform/class_binding.h"
#include "platform/files/storage.h"
#include "platform/files/zip.h"
#include "platform/system/device.h"
#include "startup/staged_release.h"

using Task = HotUpdateMgr::UpdateTask;
static EnumBinding<Task> updateTasks("HotUpdateMgr.UpdateTask", {
    {"None", 0}, {"CheckLocalHeadRes", 1}, {"ClearLocalResource", 2}, {"ExtractLocalConfig", 3},
    {"ExtractLocalLuaCode", 4}, {"ExtractBundleMd5Res", 5}, {"ExtractLocalBundle", 6}, {"ComplateLocalResources", 7},
    {"CheckRemoteHeadRes", 8}, {"CheckAppVer", 9}, {"LoadRemoteLua", 10}, {"LoadRemoteConfig", 11},
    {"CheckRemoteBundleConfig", 12}, {"DeleteBundle", 13}, {"UpdateBundle", 14}, {"HotUpdateComplate", 15},
});

struct HotUpdateMgr::Step {
    enum Source { None, Package, Server } from = None;
    const char* file = nullptr;  // none: the next one of `bundles`
    void (HotUpdateMgr::*handler)(const Step&, std::string bytes) = nullptr;
    std::string AppHeader::*versionField = nullptr;  // which stands for the file in the header
    std::deque<AssetMd5Cfg> HotUpdateMgr::*bundleQueue = nullptr;  // the task comes back until they are done
};

const HotUpdateMgr::Step& HotUpdateMgr::stepOf(UpdateTask task) {
    using Mgr = HotUpdateMgr;
    using Header = AppHeader;
    static const Step steps[] = {
        {},
        {Step::Package, "Header.bin", &Mgr::compareWithPackage},
        {Step::None, nullptr, &Mgr::clearFolder},
        {Step::Package, "Configs.bin", &Mgr::unpack, &Header::configVersion},
        {Step::Package, "Lua.bin", &Mgr::unpack, &Header::luaCodeVersion},
        {Step::Package, "Md5Config.txt", &Mgr::readPackagedBundleList, &Header::assetBundleVersion},
        {Step::Package, nullptr, &Mgr::saveBundle, &Header::assetBundleVersion, &Mgr::mLocalBundleLst},
        {Step::None, nullptr, &Mgr::endLocalPhase},
        {Step::Server, "Header.bin", &Mgr::compareWithServer},
        {},  // the header's comparison is all that the program's own version needs
        {Step::Server, "Lua.bin", &Mgr::unpack, &Header::luaCodeVersion},
        {Step::Server, "Configs.bin", &Mgr::unpack, &Header::configVersion},
        {Step::Server, "Md5Config.txt", &Mgr::compareBundles, &Header::assetBundleVersion},
        {},  // old bundles go when the new release takes their place
        {Step::Server, nullptr, &Mgr::saveBundle, &Header::assetBundleVersion, &Mgr::mUpdateBundleLst},
        {Step::None, nullptr, &Mgr::endUpdate},
    };
    return steps[size_t(task)];
}

namespace {
constexpr int MaxFailures = 3;  // so many failures in a row, and the game starts with the release it has

std::string installedHeaderPath() { return installedPath(AppHeader::ResHdrFileName); }

/// Everything in an archive, with its checksums tested, before the first file is written.
std::vector<std::pair<std::string, std::string>> readArchive(std::string bytes, const std::string& name) {
    std::vector<std::pair<std::string, std::string>> files;
    try {
        const ZipReader archive(std::move(bytes), name);
        for (const std::string& file : archive.names()) {
            if (file.ends_with('/')) continue;
            if (!isSafePath(file)) throw FormatError(name + ": a file may not be named \"" + file + "\"");
            files.emplace_back(file, archive.read(file).value_or(""));
        }
    } catch (const IoError& error) {
        throw FormatError(error.what());  // the fault of whoever sent it, not of this device's disk
    }
    return files;
}

/// What a listener throws is his affair; the update goes on.
void raiseUpdateEvent(GameEvent event, const Args& args = {}) {
    tryRun("hot update", [&] { raiseEvent(event, args); });
}
}  // namespace

// ------------------------------------------------------------------ the machine

void HotUpdateMgr::BeginHotUpdate() {
    Resume();
    mFailures = 0;
    mTaskQueue.Clear();
    mRemoteHeader = {};
    mRemoteMgr = mLocalMgr = {};
    mLocalBundleLst.clear();
    mUpdateBundleLst.clear();
    mTaskQueue.AppendTasks({Task::CheckLocalHeadRes, Task::ComplateLocalResources});
}

void HotUpdateMgr::AddRemoteTasks() {
    mTaskQueue.AppendTasks({Task::CheckRemoteHeadRes, Task::HotUpdateComplate});
}

void HotUpdateMgr::Pause() {
    mPause = true;
    mSecondsUntilResume = 0;
    mRequest = nullptr;
}

void HotUpdateMgr::Resume() {
    mPause = false;
    mSecondsUntilResume = 0;
    mRequest = nullptr;
}

void HotUpdateMgr::update() {
    if (mPause) {
        if (mSecondsUntilResume <= 0 || (mSecondsUntilResume -= loop().time().unscaledDt) > 0) return;
        Resume();
    }
    if (mRequest) {
        if (!mRequest->done()) return;
        finishRequest();
    }
    if (!mPause) beginTask();  // in the same frame, so that a bundle costs only one
}

void HotUpdateMgr::beginTask() {
    const Task task = mTaskQueue.currentTask();
    if (task == Task::None) return;
    const Step& step = stepOf(task);
    if (step.bundleQueue && (this->*step.bundleQueue).empty()) return mTaskQueue.DoneCurrentTask();
    if (step.from == Step::None) return runTask({});
    const std::string file = step.file ? step.file : (this->*step.bundleQueue).front().mAssetName;
    if (step.from == Step::Package) {
        mRequestUrl = ResConfig::internalResDir() + file;
        Log::d("UpdateManager Begin RequestLocalData srcPath=", mRequestUrl);
        mRequest = WebRequest::fromFile(mRequestUrl);
    } else {
        // The number keeps caches on the way from answering with an older file, so it is new in every run.
        mRequestUrl = serverBaseUrl() + percentEncodePath(file) + "?" + std::to_string(std::random_device()() >> 1);
        Log::d("UpdateManager Begin RequestRemoteWithPath srcPath=", mRequestUrl);
        mRequest = WebRequest::get(mRequestUrl);
    }
}

/// The first header comes from where the build or the package says, everything else from where the server's header says,
/// if it does.
std::string HotUpdateMgr::serverBaseUrl() const {
    const std::string setting = BuildSettings::get().text("resourceUrl");
    std::string folder = setting.empty() ? mLocalHeader.resourceBaseUrl : setting;
    if (mTaskQueue.currentTask() != Task::CheckRemoteHeadRes && !mRemoteHeader.resourceBaseUrl.empty())
        folder = mRemoteHeader.resourceBaseUrl;
    if (!folder.ends_with('/')) folder += '/';
    return folder;
}

static void logFailure(const char* kind, Task task, const std::string& reason, const std::string& from) {
    Log::e(fmt::format("UpdateManager:RequestLocalData {}, curTask={}, error={}, srcPath={}, destPath={}", kind,
                       enumText(task), reason, from, ResConfig::externalResDir()));
}

/// For support: packaged files have their own two numbers.
static const char* failureName(WebRequest::Result failure, bool fromServer) {
    switch (failure) {
        case WebRequest::Result::ProtocolError: return fromServer ? "ProtocolError" : "2";
        case WebRequest::Result::DataError: return fromServer ? "DataProcessingError" : "1";
        default: return fromServer ? "ConnectionError" : "1";
    }
}

void HotUpdateMgr::finishRequest() {
    const auto request = std::exchange(mRequest, nullptr);
    const bool fromServer = stepOf(mTaskQueue.currentTask()).from == Step::Server;
    if (request->result() == WebRequest::Result::Success) {
        Log::d("UpdateManager WebRequest ", fromServer ? "Remote " : "", "Sucess srcPath=", mRequestUrl);
        return runTask(std::move(request->bytes));
    }
    logFailure(failureName(request->result(), fromServer), mTaskQueue.currentTask(), request->error(), mRequestUrl);
    if (request->timedOut()) mFailures = MaxFailures;  // that was long enough to wait for
    if (fromServer) return retryLater(GameEvent::HotUpdateConnectError);
    runTask({});  // a packaged file that is missing counts as empty
}

/// The task leaves the queue first, because what it does may queue others or begin all over. It comes back when it fails.
void HotUpdateMgr::runTask(std::string bytes) {
    const Task task = mTaskQueue.currentTask();
    const Step& step = stepOf(task);
    mTaskQueue.DoneCurrentTask();
    try {
        (this->*step.handler)(step, std::move(bytes));
        mFailures = 0;
    } catch (const IoError& error) {
        logFailure("disk", task, error.what(), mRequestUrl);
        mTaskQueue.InsertTasksAtFront({task});
        return retryLater(GameEvent::HotUpdateFail);
    } catch (const std::exception& error) {
        logFailure("DataProcessingError", task, error.what(), mRequestUrl);
        if (step.from == Step::Server) {
            mTaskQueue.InsertTasksAtFront({task});
            return retryLater(GameEvent::HotUpdateConnectError);
        }
        skipStep(step);
    }
    if (step.bundleQueue && !(this->*step.bundleQueue).empty()) mTaskQueue.InsertTasksAtFront({task});
}

/// What the package lacks is then fetched from the server.
void HotUpdateMgr::skipStep(const Step& step) {
    if (step.versionField) (mLocalHeader.*step.versionField).clear();
    mLocalHeader.mData.clear();  // it says too much now
    if (!step.bundleQueue) return;
    mLocalMgr.mAssetDict.erase((this->*step.bundleQueue).front().mAssetName);
    (this->*step.bundleQueue).pop_front();
}

/// Later, or at the next start: an update that does not come through keeps nobody out who has a whole release.
void HotUpdateMgr::retryLater(GameEvent event) {
    ++mFailures;
    raiseUpdateEvent(event);
    const bool canStartWithInstalled = mTaskQueue.currentTask() >= Task::CheckRemoteHeadRes && mLocalHeader.hasAllContent() &&
                         !StagedRelease::isComplete();
    if (canStartWithInstalled && mFailures >= MaxFailures) {
        Log::w("the update is put off until the next start");
        mTaskQueue.Clear();
        return raiseUpdateEvent(GameEvent::HotUpdateOver);
    }
    mPause = true;
    mSecondsUntilResume = std::min(30.0, std::ldexp(1, mFailures));  // seconds: 2, 4, 8, 16, 30, 30
}

// ------------------------------------------------------------------ from the package

/// Players tidy up, and disks fail. Bundles are large: of these only the end is read, which says what is in them.
static bool isDamaged(const AppHeader& header) {
    const auto list = readReleaseManifest<AssetMd5Mgr>(installedPath(AssetMd5Mgr::FileName));
    return std::ranges::any_of(list.mAssetDict, [](const auto& bundle) { return !isArchive(installedPath(bundle.first)); }) ||
           (!header.configVersion.empty() && !isIntact("Configs")) || (!header.luaCodeVersion.empty() && !isIntact("Lua"));
}

static void logVersion(const char* where, const AppHeader& header) {
    Log::d(where, " resVersion=", header.mResVersion, " appVersion=", header.mAppVersion);
}

void HotUpdateMgr::compareWithPackage(const Step&, std::string header) {
    raiseUpdateEvent(GameEvent::HotUpdateExtractLocal, {int32_t{0}});
    StagedRelease::install();  // where the last run was cut off in it
    mLocalHeader = mStreamHeader = {};
    if (fileExists(installedHeaderPath())) {
        mLocalHeader = readReleaseManifest<AppHeader>(installedHeaderPath());
        logVersion("LocalHeader", mLocalHeader);
        if (isDamaged(mLocalHeader)) {
            Log::w("a part of the downloads is missing or damaged: they are made anew");
            mLocalHeader = {};
        }
    }
    if (!header.empty()) {
        mStreamHeader.LoadFromBytes(header);
        logVersion("StreamHeader", mStreamHeader);
    }
    // Nothing old fits a newer program. Otherwise a whole release is not given up for a part of the next one.
    const bool mayReplaceInstalled = mStreamHeader.hasAllContent() || !mLocalHeader.hasAllContent();
    if (isNewerVersion(mStreamHeader.appVersion, mLocalHeader.appVersion) ||
        (mayReplaceInstalled && isNewerVersion(mStreamHeader.resVsersion, mLocalHeader.resVsersion))) {
        Log::d("New StreamHeader Version 全量更新本地资源");
        mLocalHeader = mStreamHeader;
        mTaskQueue.InsertTasksAtFront({Task::ClearLocalResource, Task::ExtractLocalConfig, Task::ExtractLocalLuaCode,
                                       Task::ExtractBundleMd5Res});
    } else {
        Log::d("UpdateTask.CheckLocalHeadRes Over 本地资源检查完毕");
    }
    if (!mLocalHeader.channel.empty()) AppConfig::Channel = mLocalHeader.channel;  // a new player's first sign-in names it
}

/// The header goes first: without it nobody takes what is left for a whole folder.
void HotUpdateMgr::clearFolder(const Step&, std::string) {
    removeFiles(installedHeaderPath());
    removeFiles(ResConfig::externalResDir());
    StagedRelease::begin(false);
}

void HotUpdateMgr::readPackagedBundleList(const Step&, std::string list) {
    mLocalMgr.LoadFromBytes(list);
    for (const auto& [name, bundle] : mLocalMgr.mAssetDict) mLocalBundleLst.push_back(bundle);
    if (!mLocalBundleLst.empty()) mTaskQueue.InsertTasksAtFront({Task::ExtractLocalBundle});
}

void HotUpdateMgr::endLocalPhase(const Step&, std::string) {
    if (!fileExists(installedHeaderPath())) {
        writeReleaseManifest(installedPath(AssetMd5Mgr::FileName), mLocalMgr.text());
        syncFolder(ResConfig::externalResDir());  // the header says that all of it is there
        mLocalHeader.WriteToFile(installedHeaderPath());
    }
    AddRemoteTasks();
    Log::d("完成本地检查");
    raiseUpdateEvent(GameEvent::HotUpdateLocalOver);
}

// ------------------------------------------------------------------ from the server

void HotUpdateMgr::compareWithServer(const Step&, std::string header) {
    AppHeader remote;
    remote.LoadFromBytes(header);
    if (!isNewerVersion(remote.appVersion, "0")) throw FormatError("the server's header names no version");
    Log::d("热更检查：本地app版本:", mLocalHeader.mAppVersion, " 资源版本:", mLocalHeader.mResVersion,
           "远程app版本:", remote.mAppVersion, " 资源版本:", remote.mResVersion);

    if (isNewerVersion(remote.appVersion, mLocalHeader.appVersion)) {
        const std::string address = remote.appUrl.empty() ? mLocalHeader.appUrl : remote.appUrl;
        Log::e("the server asks for version ", remote.appVersion, " of the program, this is ", mLocalHeader.appVersion);
        mTaskQueue.Clear();
        mLocalHeader = mRemoteHeader = {};
        return raiseUpdateEvent(GameEvent::DownLoadApp, {address});
    }
    // A package that lacks a part is no release of its own: it takes the server's, older or not.
    if (mLocalHeader.hasAllContent() && (isNewerVersion(mLocalHeader.appVersion, remote.appVersion) ||
                                   isNewerVersion(mLocalHeader.resVsersion, remote.resVsersion))) {
        mRemoteHeader = mLocalHeader;
        return Log::d("本地版本比外网资源更大 removeVersion=", mRemoteHeader.mAppVersion,
                      " resVersion=", mRemoteHeader.mResVersion);
    }
    mRemoteHeader = remote;
    StagedRelease::begin(mLocalHeader.assetBundleVersion != remote.assetBundleVersion);
    const std::pair<std::string AppHeader::*, Task> kinds[] = {
        {&AppHeader::assetBundleVersion, Task::CheckRemoteBundleConfig},
        {&AppHeader::luaCodeVersion, Task::LoadRemoteLua},
        {&AppHeader::configVersion, Task::LoadRemoteConfig},
    };
    for (const auto& [label, task] : kinds)
        if (mLocalHeader.*label != remote.*label) mTaskQueue.InsertTasksAtFront({task});
}

/// Where a step's files go: the package fills an empty folder, the server's come beside what is in use.
std::string HotUpdateMgr::targetPath(const Step& step, std::string_view file) {
    return step.from == Step::Package ? installedPath(file) : StagedRelease::path(file);
}

/// "Lua.bin" becomes the folder "Lua", and a list of what belongs there.
void HotUpdateMgr::unpack(const Step& step, std::string archive) {
    const auto files = readArchive(std::move(archive), step.file);
    const std::string folder = targetPath(step, std::string_view(step.file).substr(0, std::string_view(step.file).find('.')));
    removeFiles(folder);  // from a try that failed
    std::string list;
    for (const auto& [name, bytes] : files) {
        writeFile(folder + "/" + name, bytes);
        list += checksumLine(name, bytes) + "\n";
    }
    writeFile(checksumListPath(folder), list);
}

void HotUpdateMgr::compareBundles(const Step&, std::string list) {
    mRemoteMgr.LoadFromBytes(list);
    mLocalMgr = readReleaseManifest<AssetMd5Mgr>(installedPath(AssetMd5Mgr::FileName));
    if (mLocalMgr.mAssetDict.empty()) Log::d("不存在本地Md5文件");
    Log::d("检查需要下载的资源");
    const auto missing = StagedRelease::prepareDownloads(mRemoteMgr, mRemoteMgr.GetDifferentList(mLocalMgr));
    if (missing.empty()) return;

    mUpdateBundleLst.assign(missing.begin(), missing.end());
    mTaskQueue.InsertTasksAtFront({Task::UpdateBundle});
    totalSize = curSizeProgress = 0;
    for (const AssetMd5Cfg& bundle : missing) {
        Log::d("检查到需要更新的ab包=", bundle.ToString());
        totalSize += bundle.length;
    }
    Log::d("需要更新ab资源包  size=", totalSize, " bundlecount=", missing.size());
    raiseUpdateEvent(GameEvent::HotUpdateRemoteTotal, {totalSize});
    if (!device().onMobileData) return;
    Pause();
    raiseUpdateEvent(GameEvent::HotUpdateRemoteDataNetwork);
}

void HotUpdateMgr::saveBundle(const Step& step, std::string bytes) {
    auto& waiting = this->*step.bundleQueue;
    const AssetMd5Cfg bundle = waiting.front();
    readArchive(bytes, bundle.mAssetName);
    writeFile(targetPath(step, bundle.mAssetName), bytes);
    waiting.pop_front();
    if (step.from == Step::Package) return;
    curSizeProgress += bundle.length;
    raiseUpdateEvent(GameEvent::HotUpdateRemote, {curSizeProgress, totalSize});
}

/// The same text means that nothing was fetched.
void HotUpdateMgr::endUpdate(const Step&, std::string) {
    if (mRemoteHeader.mData != mLocalHeader.mData) {
        StagedRelease::markComplete(mRemoteHeader);
        if (!StagedRelease::install()) {
            BeginHotUpdate();
            mPause = true;
            mSecondsUntilResume = 2;
            return;
        }
    }
    Log::d("完成热更模块 ");
    raiseUpdateEvent(GameEvent::HotUpdateOver);
}

static ClassBinding<HotUpdateMgr, Component> hotUpdateMgr("HotUpdateMgr", {
    {"GetInstance", property(&HotUpdateMgr::GetInstance)},
    {"BeginHotUpdate", &HotUpdateMgr::BeginHotUpdate},
    {"AddRemoteTasks", &HotUpdateMgr::AddRemoteTasks},
    {"Pause", &HotUpdateMgr::Pause},
    {"Resume", &HotUpdateMgr::Resume},
});

#include "startup/hot_update_mgr.h"

#include <algorithm>
#include <cmath>
#include <random>

#include "foundation/build_settings.h"
#include "foundation/notify_mgr.h"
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

struct HotUpdateMgr::TaskRow {
    enum Source { None, Package, Server } from = None;
    const char* file = nullptr;  // null: the next of `mBundles`
    void (HotUpdateMgr::*handler)(const TaskRow&, std::string bytes) = nullptr;
    std::string AppHeader::*versionField = nullptr;  // the version of a packaged file in the header
};

const HotUpdateMgr::TaskRow& HotUpdateMgr::rowOf(UpdateTask task) {
    using Mgr = HotUpdateMgr;
    using Header = AppHeader;
    static const TaskRow rows[] = {  // in the order of `UpdateTask`
        {},
        {TaskRow::Package, "Header.bin", &Mgr::compareWithPackage},
        {TaskRow::None, nullptr, &Mgr::beginPackage},
        {TaskRow::Package, "Configs.bin", &Mgr::unpack, &Header::configVersion},
        {TaskRow::Package, "Lua.bin", &Mgr::unpack, &Header::luaCodeVersion},
        {TaskRow::Package, "Md5Config.txt", &Mgr::readPackagedBundleList, &Header::assetBundleVersion},
        {TaskRow::Package, nullptr, &Mgr::saveBundle, &Header::assetBundleVersion},
        {TaskRow::None, nullptr, &Mgr::endLocalPhase},
        {TaskRow::Server, "Header.bin", &Mgr::compareWithServer},
        {},  // CheckAppVer: `compareWithServer` does this
        {TaskRow::Server, "Lua.bin", &Mgr::unpack},
        {TaskRow::Server, "Configs.bin", &Mgr::unpack},
        {TaskRow::Server, "Md5Config.txt", &Mgr::compareBundles},
        {},  // DeleteBundle: `StagedRelease::addBundles` does this
        {TaskRow::Server, nullptr, &Mgr::saveBundle},
        {TaskRow::None, nullptr, &Mgr::endUpdate},
    };
    return rows[size_t(task)];
}

namespace {
constexpr int MaxFailures = 3;  // in a row; then the game starts with the installed release

/// Returns names and contents of all files in an archive. Throws if one is damaged, so that nothing of it is written.
std::vector<std::pair<std::string, std::string>> readArchive(std::string bytes, const std::string& name) {
    std::vector<std::pair<std::string, std::string>> files;
    const ZipReader archive(std::move(bytes), name);
    for (const std::string& file : archive.names()) {
        if (file.ends_with('/')) continue;
        if (!isSafePath(file)) throw FormatError(name + ": a file may not be named \"" + file + "\"");
        files.emplace_back(file, archive.read(file).value_or(""));
    }
    return files;
}

/// Raises an event. An exception from a listener is logged, and the update continues.
void raiseUpdateEvent(GameEvent event, const Args& args = {}) {
    tryRun("hot update", [&] { raiseEvent(event, args); });
}
}  // namespace

// ------------------------------------------------------------------ task queue

void HotUpdateMgr::BeginHotUpdate() {
    Resume();
    mFailures = 0;
    mTaskQueue.Clear();
    mModify = false;
    mRemoteHeader = {};
    mBundles.clear();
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
    if (!mPause) beginTask();  // in the same frame, so that each bundle takes only one frame
}

void HotUpdateMgr::beginTask() {
    const Task task = mTaskQueue.currentTask();
    if (task == Task::None) return;
    const TaskRow& row = rowOf(task);
    if (row.from == TaskRow::None) return runTask({});
    const std::string file = row.file ? row.file : mBundles.front().mAssetName;
    if (row.from == TaskRow::Package) {
        mRequestUrl = ResConfig::internalResDir() + file;
        Log::d("UpdateManager Begin RequestLocalData srcPath=", mRequestUrl);
        mRequest = WebRequest::fromFile(mRequestUrl);
    } else {
        // A random number in each URL keeps caches from answering with an older file.
        mRequestUrl = serverBaseUrl() + percentEncodePath(file) + "?" + std::to_string(std::random_device()() >> 1);
        Log::d("UpdateManager Begin RequestRemoteWithPath srcPath=", mRequestUrl);
        mRequest = WebRequest::get(mRequestUrl);
    }
}

/// Returns the URL of the release's folder. The header is requested from the URL in the build settings, or else in the
/// installed header; all other files from the URL in the server's header, if that has one.
std::string HotUpdateMgr::serverBaseUrl() const {
    std::string url = BuildSettings::get().text("resourceUrl");
    if (url.empty()) url = mLocalHeader.resourceBaseUrl;
    if (mTaskQueue.currentTask() != Task::CheckRemoteHeadRes && !mRemoteHeader.resourceBaseUrl.empty())
        url = mRemoteHeader.resourceBaseUrl;
    if (!url.ends_with('/')) url += '/';
    return url;
}

double HotUpdateMgr::arrivedKilobytes() const {
    const bool isArriving = mRequest && mRequest->result() == WebRequest::Result::Running;
    return isArriving ? static_cast<double>(mRequest->bytes.size()) / 1024 : 0;
}

static void logFailure(const char* name, Task task, const std::string& reason, const std::string& source) {
    Log::e(fmt::format("UpdateManager:RequestLocalData {}, curTask={}, error={}, srcPath={}, destPath={}", name,
                       enumText(task), reason, source, ResConfig::externalResDir()));
}

/// Returns the name of a failure in the log, which is a number for packaged files.
static const char* failureName(WebRequest::Result failure, bool fromServer) {
    switch (failure) {
        case WebRequest::Result::ProtocolError: return fromServer ? "ProtocolError" : "2";
        case WebRequest::Result::DataError: return fromServer ? "DataProcessingError" : "1";
        default: return fromServer ? "ConnectionError" : "1";
    }
}

void HotUpdateMgr::finishRequest() {
    const auto request = std::exchange(mRequest, nullptr);
    const bool fromServer = rowOf(mTaskQueue.currentTask()).from == TaskRow::Server;
    if (request->result() == WebRequest::Result::Success) {
        Log::d("UpdateManager WebRequest ", fromServer ? "Remote " : "", "Sucess srcPath=", mRequestUrl);
        return runTask(std::move(request->bytes));
    }
    logFailure(failureName(request->result(), fromServer), mTaskQueue.currentTask(), request->error(), mRequestUrl);
    if (request->timedOut()) mFailures = MaxFailures;  // no further attempts if the game can start without the update
    if (fromServer) return retryLater(GameEvent::HotUpdateConnectError);
    runTask({});  // a missing packaged file is treated as empty
}

/// Runs the current task with the bytes of its file. Removes it from the queue first, because its handler may queue other
/// tasks or restart the update; a task that fails is queued again.
void HotUpdateMgr::runTask(std::string bytes) {
    const Task task = mTaskQueue.currentTask();
    const TaskRow& row = rowOf(task);
    mTaskQueue.DoneCurrentTask();
    try {
        (this->*row.handler)(row, std::move(bytes));
        mFailures = 0;
    } catch (const std::exception& error) {
        const bool isDiskError = dynamic_cast<const IoError*>(&error);
        logFailure(isDiskError ? "disk" : "DataProcessingError", task, error.what(), mRequestUrl);
        if (isDiskError || row.from == TaskRow::Server) {
            mTaskQueue.InsertTasksAtFront({task});
            return retryLater(isDiskError ? GameEvent::HotUpdateFail : GameEvent::HotUpdateConnectError);
        }
        // A packaged file is missing or damaged: without its version, it is downloaded.
        if (row.versionField) (mLocalHeader.*row.versionField).clear();
        mLocalHeader.mData.clear();  // differs from the server's text now, so that `endUpdate` installs the server's release
        mBundles.clear();
    }
}

/// Retries the task after a delay that doubles up to 30 s. After `MaxFailures` failures in a row the game starts with the
/// installed release, if that is complete, and leaves the update for the next start.
void HotUpdateMgr::retryLater(GameEvent event) {
    ++mFailures;
    raiseUpdateEvent(event);
    const bool isLocalPhase = mTaskQueue.currentTask() < Task::CheckRemoteHeadRes;
    // If a complete staged release could not be installed, parts of the installed one may be deleted already.
    if (mFailures < MaxFailures || isLocalPhase || !mLocalHeader.hasAllContent() || StagedRelease::isComplete()) {
        mPause = true;
        mSecondsUntilResume = std::min(30.0, std::ldexp(1, mFailures));  // seconds: 2, 4, 8, 16, 30, 30
        return;
    }
    Log::w("update postponed until the next start");
    if (event == GameEvent::HotUpdateFail)  // frees disk space for the player's settings
        tryRun("hot update", [] { StagedRelease::begin(false); });
    mTaskQueue.Clear();
    raiseUpdateEvent(GameEvent::HotUpdateOver);
}

// ------------------------------------------------------------------ tasks without the server

/// Returns whether files of the installed release are missing or damaged. Of a bundle only the archive's directory is
/// read, because bundles are large.
static bool isDamaged(const AppHeader& header) {
    const auto bundles = readReleaseManifest<AssetMd5Mgr>(installedPath(AssetMd5Mgr::FileName)).mAssetDict;
    return (!header.assetBundleVersion.empty() && bundles.empty()) ||
           std::ranges::any_of(bundles, [](const auto& bundle) { return !isArchive(installedPath(bundle.first)); }) ||
           (!header.configVersion.empty() && !isIntact("Configs")) || (!header.luaCodeVersion.empty() && !isIntact("Lua"));
}

/// Reads the header of a package or of the server.
static AppHeader parseHeader(const std::string& bytes) {
    AppHeader header;
    header.LoadFromBytes(bytes);
    if (!isNewerVersion(header.appVersion, "0")) throw FormatError("the release's header has no version");
    return header;
}

static void logVersion(const char* where, const AppHeader& header) {
    Log::d(where, " resVersion=", header.mResVersion, " appVersion=", header.mAppVersion);
}

void HotUpdateMgr::compareWithPackage(const TaskRow&, std::string header) {
    raiseUpdateEvent(GameEvent::HotUpdateExtractLocal, {int32_t{0}});
    if (!protectedSettings().save()) throw IoError("the data folder cannot be written");  // the player would lose a new account
    StagedRelease::install();  // finishes an installation that was interrupted
    mLocalHeader = readReleaseManifest<AppHeader>(installedPath(AppHeader::ResHdrFileName));
    logVersion("LocalHeader", mLocalHeader);
    if (isDamaged(mLocalHeader)) {
        Log::w("downloaded files are missing or damaged: restoring them");
        mLocalHeader = {};
    }
    AppHeader packaged;
    if (tryRun("the packaged release", [&] { packaged = parseHeader(header); })) logVersion("StreamHeader", packaged);
    if (isNewerVersion(packaged.appVersion, mLocalHeader.appVersion) ||
        isNewerVersion(packaged.resVsersion, mLocalHeader.resVsersion)) {
        Log::d("New StreamHeader Version 全量更新本地资源");
        mLocalHeader = packaged;
        mTaskQueue.InsertTasksAtFront({Task::ClearLocalResource, Task::ExtractLocalConfig, Task::ExtractLocalLuaCode,
                                       Task::ExtractBundleMd5Res});
    } else {
        Log::d("UpdateTask.CheckLocalHeadRes Over 本地资源检查完毕");
    }
    if (!mLocalHeader.channel.empty()) AppConfig::Channel = mLocalHeader.channel;  // sent with each sign-in
}

void HotUpdateMgr::beginPackage(const TaskRow&, std::string) {
    StagedRelease::begin(false);
    mModify = true;
}

void HotUpdateMgr::readPackagedBundleList(const TaskRow&, std::string text) {
    AssetMd5Mgr list;
    list.LoadFromBytes(text);
    if (mLocalHeader.assetBundleVersion.empty()) {
        // The package lacks bundles. The server's release may still have those of the installed one.
        for (const auto& [name, bundle] : readReleaseManifest<AssetMd5Mgr>(installedPath(AssetMd5Mgr::FileName)).mAssetDict)
            if (!list.mAssetDict.contains(name) && isArchive(installedPath(name))) list.mAssetDict[name] = bundle;
        list.mData = list.text();
    }
    const auto missing = StagedRelease::addBundles(list);
    mBundles.assign(missing.begin(), missing.end());
    if (!missing.empty()) mTaskQueue.InsertTasksAtFront({Task::ExtractLocalBundle});
}

void HotUpdateMgr::endLocalPhase(const TaskRow&, std::string) {
    if (mModify) {
        mLocalHeader.WriteToFile(StagedRelease::path(AppHeader::ResHdrFileName));
        StagedRelease::install();
        mModify = false;
    }
    AddRemoteTasks();
    Log::d("完成本地检查");
    raiseUpdateEvent(GameEvent::HotUpdateLocalOver);
}

// ------------------------------------------------------------------ tasks that need the server

void HotUpdateMgr::compareWithServer(const TaskRow&, std::string header) {
    const AppHeader remote = parseHeader(header);
    Log::d("热更检查：本地app版本:", mLocalHeader.mAppVersion, " 资源版本:", mLocalHeader.mResVersion,
           "远程app版本:", remote.mAppVersion, " 资源版本:", remote.mResVersion);

    if (isNewerVersion(remote.appVersion, mLocalHeader.appVersion)) {
        const std::string address = remote.appUrl.empty() ? mLocalHeader.appUrl : remote.appUrl;
        Log::e("the server requires version ", remote.appVersion, " of the program, this is ", mLocalHeader.appVersion);
        mTaskQueue.Clear();
        mLocalHeader = mRemoteHeader = {};
        return raiseUpdateEvent(GameEvent::DownLoadApp, {address});
    }
    // A newer installed release stays. One that lacks content is replaced even by an older release.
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
    for (const auto& [version, task] : kinds)
        if (mLocalHeader.*version != remote.*version) mTaskQueue.InsertTasksAtFront({task});
}

/// Unpacks an archive, "Lua.bin" into the folder "Lua", and writes the checksum list of its files beside that.
void HotUpdateMgr::unpack(const TaskRow& row, std::string archive) {
    const auto files = readArchive(std::move(archive), row.file);
    const std::string folder = StagedRelease::path(std::string_view(row.file).substr(0, std::string_view(row.file).find('.')));
    removeFiles(folder);  // of a failed attempt
    std::string list;
    for (const auto& [name, bytes] : files) {
        writeFile(folder + "/" + name, bytes);
        list += checksumLine(name, bytes) + "\n";
    }
    writeFile(checksumListPath(folder), list);
}

void HotUpdateMgr::compareBundles(const TaskRow&, std::string text) {
    AssetMd5Mgr list;
    list.LoadFromBytes(text);
    const auto missing = StagedRelease::addBundles(list);
    if (missing.empty()) return;

    totalSize = curSizeProgress = 0;
    for (const AssetMd5Cfg& bundle : missing) {
        Log::d("检查到需要更新的ab包=", bundle.ToString());
        totalSize += bundle.length;
    }
    Log::d("需要更新ab资源包  size=", totalSize, " bundlecount=", missing.size());
    if (totalSize * 1024 > static_cast<double>(freeSpace(device().dataFolder)))
        throw IoError("the disk has no space for " + std::to_string(std::llround(totalSize)) + " KB of bundles");
    mBundles.assign(missing.begin(), missing.end());
    mTaskQueue.InsertTasksAtFront({Task::UpdateBundle});
    raiseUpdateEvent(GameEvent::HotUpdateRemoteTotal, {totalSize});
    if (!device().onMobileData) return;
    Pause();
    raiseUpdateEvent(GameEvent::HotUpdateRemoteDataNetwork);
}

void HotUpdateMgr::saveBundle(const TaskRow& row, std::string bytes) {
    const AssetMd5Cfg bundle = mBundles.front();
    readArchive(bytes, bundle.mAssetName);  // throws if the bundle is damaged
    writeFile(StagedRelease::path(bundle.mAssetName), bytes);
    mBundles.pop_front();
    const bool isPackaged = row.from == TaskRow::Package;
    if (!mBundles.empty()) mTaskQueue.InsertTasksAtFront({isPackaged ? Task::ExtractLocalBundle : Task::UpdateBundle});
    if (isPackaged) return;
    curSizeProgress += bundle.length;
    raiseUpdateEvent(GameEvent::HotUpdateRemote, {curSizeProgress, totalSize});
}

/// Installs the server's release, unless its header equals the installed one, which means that nothing has changed.
void HotUpdateMgr::endUpdate(const TaskRow&, std::string) {
    if (mRemoteHeader.mData == mLocalHeader.mData) {
        StagedRelease::begin(false);  // deletes what an abandoned update has left
    } else {
        StagedRelease::addInstalledFiles();
        writeReleaseManifest(StagedRelease::path(AppHeader::ResHdrFileName), mRemoteHeader.mData);
        StagedRelease::install();
    }
    Log::d("完成热更模块 ");
    Log::d("release ", mRemoteHeader.resVsersion, " for program version ", mRemoteHeader.appVersion);
    raiseUpdateEvent(GameEvent::HotUpdateOver);
}

static ClassBinding<HotUpdateMgr, Component> hotUpdateMgr("HotUpdateMgr", {
    {"GetInstance", property(&HotUpdateMgr::GetInstance)},
    {"BeginHotUpdate", &HotUpdateMgr::BeginHotUpdate},
    {"AddRemoteTasks", &HotUpdateMgr::AddRemoteTasks},
    {"Pause", &HotUpdateMgr::Pause},
    {"Resume", &HotUpdateMgr::Resume},
});

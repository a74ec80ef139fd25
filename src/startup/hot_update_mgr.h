#pragma once
#include <deque>
#include <memory>

#include "foundation/game_event.h"
#include "foundation/singleton.h"
#include "foundation/task_queue.h"
#include "platform/system/web_request.h"
#include "startup/release_manifest.h"

/// Updates the download folder before anything reads it: first from the package that comes with the program, then from
/// the resource server. Works through a queue of tasks and raises `HotUpdateOver` at the end.
///
/// The program may be interrupted at any moment, and the server may be away or send damaged files. So an update is
/// downloaded into a staging folder and installed as a whole, see `StagedRelease`. If that fails, the game starts with
/// the installed release.
class HotUpdateMgr : public SingletonScriptBehaviour<HotUpdateMgr> {
   public:
    /// The tasks up to `ComplateLocalResources` work without the server.
    enum class UpdateTask : int32_t {
        None,
        CheckLocalHeadRes,
        ClearLocalResource,
        ExtractLocalConfig,
        ExtractLocalLuaCode,
        ExtractBundleMd5Res,
        ExtractLocalBundle,
        ComplateLocalResources,
        CheckRemoteHeadRes,
        CheckAppVer,
        LoadRemoteLua,
        LoadRemoteConfig,
        CheckRemoteBundleConfig,
        DeleteBundle,
        UpdateBundle,
        HotUpdateComplate,
    };

    void BeginHotUpdate();  ///< starts the update, or restarts a running one
    void AddRemoteTasks();  ///< queues the tasks that need the server
    void Pause();           ///< cancels the running request
    void Resume();          ///< repeats the cancelled request
    void update() override;

    const std::string& version() const { return mLocalHeader.resVsersion; }  ///< of the installed release
    double totalSize = 0, curSizeProgress = 0;  ///< kilobytes of bundles to download, and downloaded so far
    double arrivedKilobytes() const;            ///< of the file that is being downloaded, which `curSizeProgress` does not count
    bool mPause = false;

   private:
    /// A task of the update: which file it needs from where, and the function that handles the file.
    struct TaskRow;
    static const TaskRow& rowOf(UpdateTask task);

    void beginTask();
    void finishRequest();
    void runTask(std::string bytes);
    void retryLater(GameEvent event);
    std::string serverBaseUrl() const;

    void compareWithPackage(const TaskRow&, std::string header);
    void beginPackage(const TaskRow&, std::string);
    void unpack(const TaskRow& row, std::string archive);
    void readPackagedBundleList(const TaskRow&, std::string list);
    void endLocalPhase(const TaskRow&, std::string);
    void compareWithServer(const TaskRow&, std::string header);
    void compareBundles(const TaskRow&, std::string list);
    void saveBundle(const TaskRow& row, std::string bytes);
    void endUpdate(const TaskRow&, std::string);

    TaskQueue<UpdateTask> mTaskQueue;
    std::shared_ptr<WebRequest> mRequest;
    std::string mRequestUrl;
    AppHeader mLocalHeader, mRemoteHeader;  // of the installed release, the server's release
    bool mModify = false;                   // the package replaces the installed release
    std::deque<AssetMd5Cfg> mBundles;       // still to copy from the package, or to download
    int mFailures = 0;                      // in a row
    double mSecondsUntilResume = 0;         // 0: the pause lasts until `Resume` is called
};

#pragma once
#include <deque>
#include <memory>

#include "foundation/game_event.h"
#include "foundation/singleton.h"
#include "foundation/task_queue.h"
#include "platform/web.h"
#include "startup/update_files.h"

/// Brings the downloaded resource folder up to date before anything reads it: first from the package that the program
/// came with, then from the resource server. `HotUpdateOver` on the event bus says that it is done.
///
/// The program may be cut off at any moment. So the folder's header and list never promise more than there is: a label
/// or a digest leaves them before its files change, and comes back after. The next start fetches what is missing.
class HotUpdateMgr : public SingletonScriptBehaviour<HotUpdateMgr> {
   public:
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

    void BeginHotUpdate();  ///< also over again, whatever runs
    void AddRemoteTasks();
    void Pause();   ///< gives up the running request
    void Resume();  ///< asks for it again
    void update() override;

    UpdateTask currentTask() const { return mTaskQueue.currentTask(); }
    double totalSize = 0, curSizeProgress = 0;  ///< kilobytes of bundles in this run
    bool mPause = false;

   private:
    /// One row for each task: a file from somewhere, and what is done with it.
    struct Step;
    static const Step& stepOf(UpdateTask task);

    void begin();
    void finishRequest();
    void run(std::string bytes);
    void goOnWithout(const Step& step);
    void tryAgainLater(GameEvent event);
    std::string serverFolder() const;

    void compareWithPackage(const Step&, std::string header);
    void clearFolder(const Step&, std::string);
    void unpack(const Step& step, std::string archive);
    void readPackagedList(const Step&, std::string list);
    void endLocalPhase(const Step&, std::string);
    void compareWithServer(const Step&, std::string header);
    void compareBundles(const Step& step, std::string list);
    void deleteBundle(const Step&, std::string);
    void saveBundle(const Step& step, std::string bytes);
    void endUpdate(const Step&, std::string);
    void withdraw(std::string AppHeader::*label);

    TaskQueue<UpdateTask> mTaskQueue;
    std::shared_ptr<WebRequest> mRequest;
    std::string mAddress;  // of the request
    AppHeader mStreamHeader, mLocalHeader, mRemoteHeader;
    AssetMd5Mgr mLocalMgr, mRemoteMgr;
    std::deque<AssetMd5Cfg> mLocalBundleLst, mDeleteBundleLst, mUpdateBundleLst;
    int mFailures = 0;     // in a row
    double mResumeIn = 0;  // seconds; 0: only the player ends this pause
};

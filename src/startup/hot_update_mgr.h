#pragma once
#include <deque>
#include <memory>

#include "foundation/game_event.h"
#include "foundation/singleton.h"
#include "foundation/task_queue.h"
#include "platform/system/web_request.h"
#include "startup/release_manifest.h"

/// Brings the downloaded resource folder up to date before anything reads it: first from the package that the program
/// came with, then from the resource server. `HotUpdateOver` on the event bus says that it is done.
///
/// The program may be cut off at any moment, and the server may be away or send nonsense. So the next release is fetched
/// beside the one in use, see `StagedRelease`, and where no update comes through the game starts with the one it has.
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

    bool isRetrying() const { return mFailures > 0; }  ///< what failed is tried again by itself
    const std::string& version() const { return mLocalHeader.resVsersion; }  ///< of the release in use
    double totalSize = 0, curSizeProgress = 0;  ///< kilobytes of bundles in this run
    bool mPause = false;

   private:
    /// One row for each task: a file from somewhere, and what is done with it.
    struct Step;
    static const Step& stepOf(UpdateTask task);

    void beginTask();
    void finishRequest();
    void runTask(std::string bytes);
    void skipStep(const Step& step);
    void retryLater(GameEvent event);
    std::string serverBaseUrl() const;
    static std::string targetPath(const Step& step, std::string_view file);

    void compareWithPackage(const Step&, std::string header);
    void clearFolder(const Step&, std::string);
    void unpack(const Step& step, std::string archive);
    void readPackagedBundleList(const Step&, std::string list);
    void endLocalPhase(const Step&, std::string);
    void compareWithServer(const Step&, std::string header);
    void compareBundles(const Step&, std::string list);
    void saveBundle(const Step& step, std::string bytes);
    void endUpdate(const Step&, std::string);

    TaskQueue<UpdateTask> mTaskQueue;
    std::shared_ptr<WebRequest> mRequest;
    std::string mRequestUrl;  // of the request
    AppHeader mStreamHeader, mLocalHeader, mRemoteHeader;
    AssetMd5Mgr mLocalMgr, mRemoteMgr;
    std::deque<AssetMd5Cfg> mLocalBundleLst, mUpdateBundleLst;  // still to be copied, still to be fetched
    int mFailures = 0;                                          // in a row
    double mSecondsUntilResume = 0;                                       // seconds; 0: only the player ends this pause
};

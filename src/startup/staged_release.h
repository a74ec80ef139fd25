#pragma once
#include <string>
#include <string_view>
#include <vector>

#include "foundation/log.h"
#include "platform/files/storage.h"
#include "startup/release_manifest.h"

/// The release that an update fetches. It lies beside the one in use until all of it is there, and then takes its place by
/// moving its files. A cut in the middle of that is made good by the next start, which needs no server for it. So the game
/// always finds one whole release.
struct StagedRelease {
    static std::string path(std::string_view file);
    /// Forgets what an update that was cut off had fetched, but for bundles that this one may want.
    static void begin(bool keepBundles);
    /// Gives those of the changed bundles that are still to be fetched. Those that are there in another form go.
    static std::vector<AssetMd5Cfg> prepareDownloads(const AssetMd5Mgr& list, std::vector<AssetMd5Cfg> changed);
    static void markComplete(const AppHeader& header);
    static bool isComplete();
    /// Does nothing before the release is complete. False when it cannot take its place: then it is gone, and the folder
    /// is to be filled anew.
    static bool install();

   private:
    static void moveFiles();
};

/// A file of the release in use.
std::string installedPath(std::string_view file);
/// Names the files that an archive brought into a folder, each with its digest; it lies beside that.
inline std::string checksumListPath(const std::string& folder) { return folder + ".txt"; }
std::string checksumLine(const std::string& file, std::string_view bytes);
/// False when one of these is gone from the release in use, be it the whole folder, or is not what came.
bool isIntact(const std::string& folder);

/// Reads one of a release's two texts. A damaged one counts as absent, so that what it describes is fetched anew.
template <class File>
File readReleaseManifest(const std::string& path) {
    File file;
    try {
        if (fileExists(path)) file.LoadFromFile(path);
        return file;
    } catch (const std::exception& error) {
        Log::w(path, " counts as absent: ", error.what());
        return {};
    }
}
/// Writes one as it came from the server.
void writeReleaseManifest(const std::string& path, const std::string& text);

#pragma once
#include <string>
#include <string_view>
#include <vector>

#include "foundation/log.h"
#include "platform/files/storage.h"
#include "startup/release_manifest.h"

/// The staging folder of an update, `Update/` in the data folder. When the release in it is complete, its files are
/// moved into the download folder. If that is interrupted, the next start finishes it without the server. So the game
/// always has one complete release. Bundles in the staging folder that the server's release still has are not downloaded again.
struct StagedRelease {
    static std::string path(std::string_view file);  ///< of a file in the staging folder
    /// Clears the staging folder. `keepBundles` keeps its bundles, which the next release may still need.
    static void begin(bool keepBundles);
    /// Moves the undamaged bundles of the installed release into the staging folder, before the release is deleted.
    static void keepInstalledBundles();
    /// Returns those of the `changed` bundles that are still to be downloaded. Deletes staged bundles that differ from
    /// `list`.
    static std::vector<AssetMd5Cfg> prepareDownloads(const AssetMd5Mgr& list, std::vector<AssetMd5Cfg> changed);
    static void markComplete(const AppHeader& header);
    static bool isComplete();
    /// Replaces the installed release if the staged one is complete. Returns false if that fails: then the staged
    /// release is deleted, the installed one is incomplete, and the download folder has to be filled again.
    static bool install();

   private:
    static void moveFiles();
};

/// Returns the path of a file of the installed release.
std::string installedPath(std::string_view file);
/// Returns the path of the list with a checksum for each file that was unpacked into `folder`.
inline std::string checksumListPath(const std::string& folder) { return folder + ".txt"; }
std::string checksumLine(const std::string& file, std::string_view bytes);
/// Returns false if a file in the folder's checksum list is missing or changed in the installed release.
bool isIntact(const std::string& folder);

/// Loads a manifest. A damaged one is treated as missing, so that its content is downloaded again.
template <class File>
File readReleaseManifest(const std::string& path) {
    File file;
    try {
        if (fileExists(path)) file.LoadFromFile(path);
        return file;
    } catch (const std::exception& error) {
        Log::w("ignoring ", path, ": ", error.what());
        return {};
    }
}
/// Writes the text of a manifest after a byte-order mark.
void writeReleaseManifest(const std::string& path, const std::string& text);

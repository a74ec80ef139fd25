#pragma once
#include <string>
#include <string_view>
#include <vector>

#include "foundation/log.h"
#include "platform/files/storage.h"
#include "startup/release_manifest.h"

/// The staging folder `Update/` in the data folder. Each new release, from the package or the server, is put together here, while
/// the installed one stays as it is; files that both have are links. The header comes last: a release with a header is complete.
struct StagedRelease {
    static std::string path(std::string_view file);  ///< of a file in the staging folder
    /// Clears the staging folder. `keepBundles` keeps the bundles of an interrupted update for `addBundles`.
    static void begin(bool keepBundles);
    /// Saves the list of bundles and adds those that are installed. Returns the bundles that are still missing.
    static std::vector<AssetMd5Cfg> addBundles(const AssetMd5Mgr& list);
    /// Adds all installed files that the staged release lacks; bundles only if it has no list of its own.
    static void addInstalledFiles();
    static bool isComplete();
    /// Replaces the installed release if the staged one is complete. After an interruption the next start calls it again.
    static void install();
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
        if (const auto bytes = readFile(path)) file.LoadFromBytes(*bytes);
        return file;
    } catch (const std::exception& error) {
        Log::w("ignoring ", path, ": ", error.what());
        return {};
    }
}
/// Writes the text of a manifest after a byte-order mark.
void writeReleaseManifest(const std::string& path, const std::string& text);

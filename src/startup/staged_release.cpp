#include "startup/staged_release.h"

#include <algorithm>
#include <filesystem>
#include <ranges>

#include "foundation/res_config.h"
#include "platform/files/cipher.h"
#include "platform/files/zip.h"
#include "platform/system/device.h"

static constexpr const char *Header = AppHeader::ResHdrFileName, *List = AssetMd5Mgr::FileName;

std::string installedPath(std::string_view file) { return ResConfig::externalResDir() + std::string(file); }

static constexpr size_t DigestLength = 32;
std::string checksumLine(const std::string& file, std::string_view bytes) { return md5Hex(bytes) + " " + file; }

bool isIntact(const std::string& folder) {
    const auto list = readFile(installedPath(checksumListPath(folder)));
    if (!list) return !listFiles(installedPath(folder)).empty();  // installed by a version without checksum lists
    return std::ranges::all_of(*list | std::views::split('\n'), [&](const auto& range) {
        const std::string_view line(range.begin(), range.end());
        if (line.empty()) return true;
        const std::string file(line.substr(std::min(line.size(), DigestLength + 1)));
        try {
            const auto bytes = readFile(installedPath(folder + "/" + file));
            return bytes && checksumLine(file, *bytes) == line;
        } catch (const IoError&) {  // disk error or missing permission
            return false;
        }
    });
}

void writeReleaseManifest(const std::string& path, const std::string& text) { writeFile(path, "\xEF\xBB\xBF" + text); }

std::string StagedRelease::path(std::string_view file) { return device().dataFolder + "Update/" + std::string(file); }

void StagedRelease::begin(bool keepBundles) {
    if (!keepBundles || readReleaseManifest<AssetMd5Mgr>(path(List)).mAssetDict.empty()) return removeFiles(path(""));
    for (const std::string folder : {"Configs", "Lua"}) {
        removeFiles(path(folder));
        removeFiles(path(checksumListPath(folder)));
    }
}

/// A staged bundle counts as downloaded if it is an archive. So the list is saved before the bundles of its release arrive.
void StagedRelease::keepInstalledBundles() {
    begin(true);
    AssetMd5Mgr staged = readReleaseManifest<AssetMd5Mgr>(path(List));
    std::vector<std::string> kept;
    for (const auto& [name, bundle] : readReleaseManifest<AssetMd5Mgr>(installedPath(List)).mAssetDict) {
        if (isArchive(path(name)) || !isArchive(installedPath(name))) continue;
        staged.mAssetDict[name] = bundle;
        kept.push_back(name);
    }
    if (kept.empty()) return;
    writeReleaseManifest(path(List), staged.text());
    for (const std::string& name : kept) moveFile(installedPath(name), path(name));
}

/// Deletes the bundles that differ from the new list before the list is saved.
std::vector<AssetMd5Cfg> StagedRelease::prepareDownloads(const AssetMd5Mgr& list, std::vector<AssetMd5Cfg> changed) {
    for (const AssetMd5Cfg& bundle : readReleaseManifest<AssetMd5Mgr>(path(List)).GetDifferentList(list))
        removeFiles(path(bundle.mAssetName));
    writeReleaseManifest(path(List), list.mData);
    std::erase_if(changed, [](const AssetMd5Cfg& bundle) { return isArchive(path(bundle.mAssetName)); });
    return changed;
}

/// Writes the header last, when all other files are on the disk: a release with a header is complete.
void StagedRelease::markComplete(const AppHeader& header) {
    if (std::filesystem::exists(path(""))) syncFolder(path(""));  // missing if only the header has changed
    writeReleaseManifest(path(Header), header.mData);
    syncFolder(path(""));
}
bool StagedRelease::isComplete() { return isNewerVersion(readReleaseManifest<AppHeader>(path(Header)).appVersion, "0"); }

bool StagedRelease::install() {
    if (!isComplete()) return true;
    if (tryRun("cannot install the new release", moveFiles)) return true;
    for (const char* manifest : {Header, List}) removeFiles(installedPath(manifest));  // some of their files may be replaced
    removeFiles(path(""));
    return false;
}

/// Moves the staged files into the download folder. After an interruption it can run again: files that were moved
/// already are skipped. Old bundles are deleted first to free disk space.
void StagedRelease::moveFiles() {
    const auto move = [](const std::string& file) {
        if (fileExists(path(file))) moveFile(path(file), installedPath(file));
    };
    if (fileExists(path(List))) {
        Log::d("检查需要删除的资源");
        const auto now = readReleaseManifest<AssetMd5Mgr>(path(List));
        const auto before = readReleaseManifest<AssetMd5Mgr>(installedPath(List));
        for (const auto& [name, bundle] : before.mAssetDict)
            if (!now.mAssetDict.contains(name)) removeFiles(installedPath(name));
        for (const auto& [name, bundle] : now.mAssetDict) move(name);
    }
    for (const std::string folder : {"Configs", "Lua"}) {  // installed files that the new archive lacks stay
        for (const std::string& file : listFiles(path(folder))) move(folder + "/" + file);
        move(checksumListPath(folder));
    }
    move(List);
    move(Header);
    removeFiles(path(""));
}

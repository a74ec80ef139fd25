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
    return list && std::ranges::all_of(*list | std::views::split('\n'), [&](const auto& range) {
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

/// Adds an installed file that the staged release lacks, without a copy where the file system has links.
static void addInstalledFile(const std::string& file) {
    namespace fs = std::filesystem;
    const fs::path from = installedPath(file), to = StagedRelease::path(file);
    std::error_code reason;
    if (!fileExists(from) || fileExists(to)) return;
    fs::create_directories(to.parent_path(), reason);
    fs::create_hard_link(from, to, reason);
    if (reason && !fs::copy_file(from, to, reason)) throw IoError(to.string() + " cannot be written: " + reason.message());
}

/// Saves the list before the bundles of its release arrive: each staged bundle is always the one in the list.
std::vector<AssetMd5Cfg> StagedRelease::addBundles(const AssetMd5Mgr& list) {
    Log::d("检查需要删除的资源");
    for (const AssetMd5Cfg& bundle : readReleaseManifest<AssetMd5Mgr>(path(List)).GetDifferentList(list))
        removeFiles(path(bundle.mAssetName));
    writeReleaseManifest(path(List), list.mData);
    auto installed = readReleaseManifest<AssetMd5Mgr>(installedPath(List));
    if (installed.mAssetDict.empty()) Log::d("不存在本地Md5文件");
    for (const AssetMd5Cfg& bundle : installed.GetDifferentList(list)) installed.mAssetDict.erase(bundle.mAssetName);
    for (const auto& [name, bundle] : installed.mAssetDict) addInstalledFile(name);

    Log::d("检查需要下载的资源");
    std::vector<AssetMd5Cfg> missing;
    for (const auto& [name, bundle] : list.mAssetDict)
        if (!isArchive(path(name))) missing.push_back(bundle);
    return missing;
}

void StagedRelease::addInstalledFiles() {
    const auto installed = readReleaseManifest<AssetMd5Mgr>(installedPath(List));
    if (!fileExists(path(List))) addBundles(installed);
    for (const std::string& file : listFiles(installedPath("")))
        if (file != Header && !installed.mAssetDict.contains(file)) addInstalledFile(file);
}

bool StagedRelease::isComplete() { return isNewerVersion(readReleaseManifest<AppHeader>(path(Header)).appVersion, "0"); }

void StagedRelease::install() {
    if (!isComplete()) return;
    syncFolder(path(""));
    removeFiles(ResConfig::externalResDir());
    moveFile(path(""), ResConfig::externalResDir());
}

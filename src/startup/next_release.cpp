#include "startup/next_release.h"

#include <algorithm>
#include <ranges>

#include "foundation/res_config.h"
#include "platform/files/cipher.h"
#include "platform/machine/device.h"

static constexpr const char *Header = AppHeader::ResHdrFileName, *List = AssetMd5Mgr::FileName;

std::string stored(std::string_view file) { return ResConfig::externalResDir() + std::string(file); }

static constexpr size_t DigestLength = 32;
std::string lineFor(const std::string& file, std::string_view bytes) { return md5Hex(bytes) + " " + file; }

bool isUnharmed(const std::string& folder) {
    const auto list = readFile(stored(listOf(folder)));
    if (!list) return !filesBelow(stored(folder)).empty();  // filled before such lists were kept
    return std::ranges::all_of(*list | std::views::split('\n'), [&](const auto& range) {
        const std::string_view line(range.begin(), range.end());
        if (line.empty()) return true;
        const std::string file(line.substr(std::min(line.size(), DigestLength + 1)));
        try {
            const auto bytes = readFile(stored(folder + "/" + file));
            return bytes && lineFor(file, *bytes) == line;
        } catch (const IoError&) {  // the disk fails there, or somebody took the right to read it
            return false;
        }
    });
}

/// Behind one byte-order mark, as these files always had it.
void saveText(const std::string& path, const std::string& text) { writeFile(path, "\xEF\xBB\xBF" + text); }

std::string NextRelease::path(std::string_view file) { return device().dataFolder + "Update/" + std::string(file); }

void NextRelease::begin(bool wantsBundles) {
    if (!wantsBundles || readText<AssetMd5Mgr>(path(List)).mAssetDict.empty()) return removeFiles(path(""));
    for (const std::string folder : {"Configs", "Lua"}) {
        removeFiles(path(folder));
        removeFiles(path(listOf(folder)));
    }
}

/// A file counts as one of the list's once it stands there under its own name: it is written beside and renamed. So the
/// list comes after the last file that it does not mean, and before the first that it does.
std::vector<AssetMd5Cfg> NextRelease::missing(const AssetMd5Mgr& list, std::vector<AssetMd5Cfg> changed) {
    for (const AssetMd5Cfg& bundle : readText<AssetMd5Mgr>(path(List)).GetDifferentList(list))
        removeFiles(path(bundle.mAssetName));
    saveText(path(List), list.mData);
    std::erase_if(changed, [](const AssetMd5Cfg& bundle) { return fileSize(path(bundle.mAssetName)) > 0; });
    return changed;
}

/// The header comes last, when everything else has reached the disk: with it the release is complete.
void NextRelease::complete(const AppHeader& header) {
    flushFiles(path(""));
    saveText(path(Header), header.mData);
    flushFiles(path(""));
}
bool NextRelease::isComplete() { return isNewerVersion(readText<AppHeader>(path(Header)).appVersion, "0"); }

bool NextRelease::takeOver() {
    if (!isComplete()) return true;
    if (guarded("the new release cannot take its place", moveIn)) return true;
    removeFiles(path(""));
    removeFiles(stored(Header));  // nobody knows what is left of the old one
    return false;
}

/// Whatever was done before a cut is found done and left out. Removing comes first, so that a full disk has room again.
void NextRelease::moveIn() {
    const auto move = [](const std::string& file) {
        if (fileExists(path(file))) moveFile(path(file), stored(file));
    };
    if (fileExists(path(List))) {
        Log::d("检查需要删除的资源");
        const auto now = readText<AssetMd5Mgr>(path(List)), before = readText<AssetMd5Mgr>(stored(List));
        for (const auto& [name, bundle] : before.mAssetDict)
            if (!now.mAssetDict.contains(name)) removeFiles(stored(name));
        for (const auto& [name, bundle] : now.mAssetDict) move(name);
    }
    for (const std::string folder : {"Configs", "Lua"}) {  // files that the archive did not name stay
        for (const std::string& file : filesBelow(path(folder))) move(folder + "/" + file);
        move(listOf(folder));
    }
    move(List);
    move(Header);
    removeFiles(path(""));
}

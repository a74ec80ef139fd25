/*
 * Turns file names into full paths by trying registered folders. Both push methods store their
 * folder through `PushPath`, and `GetFullPathName` walks the unique lists backwards, testing the
 * disk on each call. A folder therefore counts only for lookups made after it was pushed.
 */
#include "foundation/file_path_mgr.h"

#include <algorithm>

#include "platform/class_binding.h"
#include "platform/files/storage.h"

// An empty path must not get as far as `PushPath`, which would turn it into "/", the root of the
// file system.
static void checkName(const std::string& name, const char* what) {
    if (name.empty()) throw ArgumentNullError(std::string(what) + " is empty");
}

void FilePathMgr::PushPath(const std::string& path, std::vector<std::string>& allPaths,
                           std::vector<std::string>& uniquePaths) {
    std::string unified = path;
    if (!path.starts_with('/')) std::ranges::replace(unified, '\\', '/');  // an absolute path may have it in a folder's name
    if (!unified.ends_with('/')) unified += '/';
    allPaths.push_back(unified);
    // Pushing a known folder again moves it to the end, where it is tried first: a, b, a leaves b,
    // a.
    std::erase(uniquePaths, unified);
    uniquePaths.push_back(unified);
}

void FilePathMgr::PushRootPath(const std::string& path) {
    Log::d(path);
    checkName(path, "the root path");
    PushPath(path, mRootAllPath, mRootUniquePaths);
}

void FilePathMgr::PushSearchPathes(const std::string& path) {
    checkName(path, "the search path");
    PushPath(path, mSearchAllPaths, mSearchUniquePaths);
}

std::optional<std::string> FilePathMgr::GetFullPathName(const std::string& fileName) {
    checkName(fileName, "the file name");
    if (fileName.starts_with('/')) {
        if (!fileExists(fileName))
            Log::w("FilePathManager:GetFullPathName, Found fullPath=", fileName, ", but itn't exists");
        return fileName;
    }
    const auto inRoots = [&](const std::string& name) -> std::optional<std::string> {
        for (auto root = mRootUniquePaths.rbegin(); root != mRootUniquePaths.rend(); ++root)
            if (fileExists(*root + name)) return *root + name;
        return std::nullopt;
    };
    if (isSafePath(fileName)) {
        for (auto search = mSearchUniquePaths.rbegin(); search != mSearchUniquePaths.rend(); ++search) {
            const std::string name = *search + fileName;
            // An absolute search path stands alone; a relative one is tried below each root. With
            // roots R1, R2 and relative search paths S1, S2 the order is R2/S2, R1/S2, R2/S1,
            // R1/S1, then R2, R1.
            if (name.starts_with('/')) {
                if (fileExists(name)) return name;
            } else if (auto found = inRoots(name)) {
                return found;
            }
        }
        if (auto found = inRoots(fileName)) return found;
    }
    Log::w("FilePathManager:GetFullPathName, can not find full path for ", fileName);
    return std::nullopt;
}

static ClassBinding<FilePathMgr> filePathMgr("FilePathMgr", {
    {"GetInstance", property(&FilePathMgr::GetInstance)},
    {"PushRootPath", &FilePathMgr::PushRootPath},
    {"PushSearchPathes", &FilePathMgr::PushSearchPathes},
    {"GetFullPathName", &FilePathMgr::GetFullPathName},
});

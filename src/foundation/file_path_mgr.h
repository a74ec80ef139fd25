#pragma once
#include <optional>
#include <string>
#include <vector>

#include "foundation/res_config.h"
#include "foundation/singleton.h"

/// Finds data files by relative names. Tries each search path below each root, then the roots themselves, always the
/// last registered first. Results are not cached, so that files of an update are found at once.
class FilePathMgr : public SingletonBase<FilePathMgr> {
   public:
    void PushRootPath(const std::string& path);
    void PushSearchPathes(const std::string& path);
    /// Returns the full path of an existing file, or nothing. Returns an absolute path unchanged; a relative one that
    /// contains ".." is never found.
    std::optional<std::string> GetFullPathName(const std::string& fileName);

    // All registered paths in order. Only the `Unique` lists are searched; the others also keep repeated paths.
    std::vector<std::string> mRootAllPath, mRootUniquePaths, mSearchAllPaths, mSearchUniquePaths;
    static void PushPath(const std::string& path, std::vector<std::string>& allPaths,
                         std::vector<std::string>& uniquePaths);
};

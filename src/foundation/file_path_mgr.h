#pragma once
#include <optional>
#include <string>
#include <vector>

#include "foundation/res_config.h"
#include "foundation/singleton.h"

/// Finds data files by their short names: each search path below each root, then the roots themselves, the last
/// registered first. Nothing is remembered, so a file that an update writes is found at once.
class FilePathMgr : public SingletonBase<FilePathMgr> {
   public:
    void PushRootPath(const std::string& path);
    void PushSearchPathes(const std::string& path);
    /// The full path of an existing file, nothing without one. Absolute names come back as they are; relative ones with
    /// ".." are refused.
    std::optional<std::string> GetFullPathName(const std::string& fileName);

    std::vector<std::string> mRootAllPath, mRootUniquePaths, mSearchAllPaths, mSearchUniquePaths;
    static void PushPath(const std::string& path, std::vector<std::string>& allPaths,
                         std::vector<std::string>& uniquePaths);
};

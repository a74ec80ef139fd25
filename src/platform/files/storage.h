#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/value.h"

/// The whole file; nothing when it is not there. What is there and cannot be read throws an IoError.
std::optional<std::string> readFile(const std::string& path);
/// Written beside and renamed, so that a cut leaves the old content; missing folders are made. Throws an IoError.
void writeFile(const std::string& path, std::string_view bytes);
/// The same for a file that is not there yet; false when somebody else has made it meanwhile.
bool createFile(const std::string& path, std::string_view bytes);
/// Returns when all that was written below a folder has reached the disk, so that a cut of the power leaves it whole.
void syncFolder(const std::string& folder);
bool fileExists(const std::string& path);  ///< a regular file
uint64_t fileSize(const std::string& path);  ///< 0 for one that is not there
/// True for a relative path that stays inside its folder: no "..", no root, drive, backslash, colon or NUL.
bool isSafePath(std::string_view path);
/// The file, or the folder with all below it; nothing there is fine. Throws an IoError.
void removeFiles(const std::string& path);
/// Takes the place of what is there, be it a folder; missing folders are made. Throws an IoError.
void moveFile(const std::string& from, const std::string& to);
/// Every file below a folder by its path within it, in the order of the names; none where there is no folder.
std::vector<std::string> listFiles(const std::string& folder);

/// Keeps a folder for one program at a time, until it ends. Throws an IoError when another one has it.
class FolderLock {
   public:
    explicit FolderLock(const std::string& folder);
    FolderLock(const FolderLock&) = delete;
    ~FolderLock();

   private:
    int mFile;
};

/// Small values by name that outlast the program: the player's choices, in one JSON file. A damaged file counts as
/// empty, with a log line. The protected store is such a file that only its owner may read and whose values are never
/// logged.
class Settings {
   public:
    void open(std::string path, bool isProtected = false);
    bool has(std::string_view name) const;
    int64_t number(std::string_view name, int64_t otherwise = 0) const;
    double real(std::string_view name, double otherwise = 0) const;
    std::string text(std::string_view name, std::string_view otherwise = {}) const;
    void set(const std::string& name, Value value);  ///< int64, double or text; null removes it
    /// False, with a log line, when the file cannot be written; the values hold until the program ends.
    bool save();

   private:
    std::string mPath;
    bool mProtected = false;
    ValueMap mValues;
};
Settings& settings();
Settings& protectedSettings();

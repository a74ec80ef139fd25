#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/value.h"

// Functions that write create missing parent folders. If the system reports an error, all functions throw an IoError,
// except `fileExists`.

/// Returns a whole file, or nullopt if it does not exist.
std::optional<std::string> readFile(const std::string& path);
std::string readRequiredFile(const std::string& path);  ///< throws an IoError if the file does not exist
/// Writes a file atomically: to a temporary file that is renamed. An interruption leaves the old content.
void writeFile(const std::string& path, std::string_view bytes);
/// Waits until all files below a folder are on the disk, so that a power failure cannot damage them.
void syncFolder(const std::string& folder);
uint64_t freeSpace(const std::string& folder);  ///< bytes that can still be written to the folder's disk
bool fileExists(const std::string& path);  ///< true for a regular file, false for a folder
/// True for a relative path that cannot leave its folder: without "..", leading slash, backslash, colon or NUL.
bool isSafePath(std::string_view path);
/// Removes a file, or a folder with its content. Does nothing if there is neither.
void removeFiles(const std::string& path);
/// Moves a file. Replaces what exists at `to`, also a folder with its content.
void moveFile(const std::string& from, const std::string& to);
/// Adds ".damaged" to a file's name, with a number if there is such a file already. Returns the new path.
std::string renameDamaged(const std::string& path);
/// Returns the relative paths of all files below a folder, sorted; empty if there is no such folder.
std::vector<std::string> listFiles(const std::string& folder);

/// Returns the folder in which programs keep data of this user: $XDG_DATA_HOME or ~/.local/share.
std::string userDataFolder();

/// Reserves a folder for this process until the lock is destroyed, and removes interrupted writes there. Throws an IoError if
/// another process has reserved it. A folder that cannot be written needs no reservation: this is only logged.
class FolderLock {
   public:
    explicit FolderLock(const std::string& folder);
    FolderLock(const FolderLock&) = delete;
    ~FolderLock();

   private:
    int mFile;
};

/// Named values in a JSON file, such as the player's options. An invalid file counts as empty, and is kept, see
/// `renameDamaged`. A protected file is readable by its owner only, for passwords and the like.
class Settings {
   public:
    void open(std::string path, bool isProtected = false);
    bool has(std::string_view name) const;
    // These return `fallback` if the value is missing or has another type.
    int64_t number(std::string_view name, int64_t fallback = 0) const;
    double real(std::string_view name, double fallback = 0) const;
    std::string text(std::string_view name, std::string_view fallback = {}) const;
    void set(const std::string& name, Value value);  ///< int64, double or string; null removes the value
    /// Writes the file if values have changed. Returns false and logs the reason if that fails; the values stay valid until the
    /// program ends.
    bool save();

   private:
    std::string mPath;
    bool mProtected = false, mIsSaved = true;
    ValueMap mValues;
};
Settings& settings();           ///< the player's options
Settings& protectedSettings();  ///< account data; never log its values

/*
 * Files are read and written whole through system calls, and failures become an IoError with the
 * system's text. Writing goes through a temporary file beside the target and a rename, so a reader
 * finds either the old content or the new. `FolderLock` keeps other processes out of a folder and
 * then clears away temporary files whose writers are dead. `Settings` holds its values in memory:
 * `open` loads them, `set` marks them as changed, and `save` writes them by the same rename.
 */
#include "platform/files/storage.h"

#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <filesystem>

#include "platform/files/json.h"
#include "platform/log.h"
#include "platform/system/device.h"

namespace fs = std::filesystem;

namespace {
// Closes the handle at the end of the scope, also when `fail` throws. A negative handle means that
// opening failed.
struct File {
    int handle;
    ~File() {
        if (handle >= 0) ::close(handle);
    }
};

/// Throws an IoError with the text for `errno`. `action` is a participle: "written".
[[noreturn]] void fail(const std::string& path, const char* action) {
    throw IoError(path + " cannot be " + action + ": " + std::strerror(errno));
}

/// Removes a temporary file and keeps `errno`, which may hold the reason of a failure.
void removeTemporaryFile(const std::string& temporary) {
    const int reason = errno;
    ::unlink(temporary.c_str());
    errno = reason;
}

/// Returns the error if that fails. Then the file cannot be written, either, and this is the reason.
std::error_code createParentFolder(const std::string& path) {
    std::error_code error;
    if (const auto folder = fs::path(path).parent_path(); !folder.empty()) fs::create_directories(folder, error);
    return error;
}

/// Opens a file for writing and creates its folder. Returns a negative number and sets `errno` if that fails.
int openForWriting(const std::string& path, int flags, mode_t mode) {
    const std::error_code folderError = createParentFolder(path);
    const int handle = ::open(path.c_str(), flags | O_CREAT | O_CLOEXEC, mode);
    // Without the folder, `open` would only say that something does not exist. The earlier error
    // tells why, such as a missing permission.
    if (handle < 0 && folderError) errno = folderError.value();
    return handle;
}

/// Writes a temporary file next to `path` and returns its path. The name contains the process id, because two processes
/// may write the same file.
std::string writeTemporaryFile(const std::string& path, std::string_view bytes, mode_t mode) {
    std::string temporary = path + "." + std::to_string(::getpid()) + ".new";
    ::unlink(temporary.c_str());  // a leftover of an interrupted write would keep its permissions
    // `O_EXCL` insists on a new file, so `mode` applies from the first byte on.
    const File file{openForWriting(temporary, O_WRONLY | O_EXCL, mode)};
    if (file.handle < 0) fail(path, "written");
    while (!bytes.empty()) {
        // The system may take fewer bytes than offered, so the loop goes on with the rest. A
        // signal that interrupts the call before anything is written is no failure.
        const ssize_t written = ::write(file.handle, bytes.data(), bytes.size());
        if (written < 0 && errno == EINTR) continue;
        if (written < 0) {
            removeTemporaryFile(temporary);
            fail(path, "written");
        }
        bytes.remove_prefix(static_cast<size_t>(written));
    }
    return temporary;
}

void writeFileAs(const std::string& path, std::string_view bytes, mode_t mode) {
    const std::string temporary = writeTemporaryFile(path, bytes, mode);
    // Both names are in the same folder and so normally on one file system, where a rename
    // replaces the target in one step. The new file has the permissions from `mode`, not those of
    // the file it replaces.
    if (::rename(temporary.c_str(), path.c_str()) == 0) return;
    removeTemporaryFile(temporary);
    fail(path, "written");
}
}  // namespace

std::optional<std::string> readFile(const std::string& path) {
    const File file{::open(path.c_str(), O_RDONLY | O_CLOEXEC)};
    // ENOTDIR means that a part of the path is a file, so nothing can exist below it.
    if (file.handle < 0 && (errno == ENOENT || errno == ENOTDIR)) return std::nullopt;
    struct stat about {};
    if (file.handle < 0 || ::fstat(file.handle, &about) != 0) fail(path, "read");
    if (S_ISDIR(about.st_mode)) return std::nullopt;
    // The size is only what the file had at this moment. If it shrinks meanwhile, `read` returns 0
    // and the string is cut to what came; what is added later is not read.
    std::string bytes(static_cast<size_t>(about.st_size), '\0');
    size_t size = 0;
    while (size < bytes.size()) {
        const ssize_t count = ::read(file.handle, bytes.data() + size, bytes.size() - size);
        if (count < 0 && errno == EINTR) continue;
        if (count < 0) fail(path, "read");
        if (count == 0) break;
        size += static_cast<size_t>(count);
    }
    bytes.resize(size);
    return bytes;
}

std::string readRequiredFile(const std::string& path) {
    auto bytes = readFile(path);
    if (!bytes) throw IoError(path + " is missing");
    return std::move(*bytes);
}

void writeFile(const std::string& path, std::string_view bytes) { writeFileAs(path, bytes, 0644); }

/// Removes the temporary files of `writeFile` that killed processes have left in a folder.
static void removeInterruptedWrites(const std::string& folder) {
    std::error_code missing;
    for (const auto& file : fs::directory_iterator(folder, missing)) {
        const fs::path path = file.path();
        int writer = 0;
        // For "a.json.4711.new" the stem is "a.json.4711", and its extension ".4711" gives the
        // process 4711. Zero and negative numbers are excluded because `kill` would take them for
        // groups of processes.
        const bool isTemporary =
            path.extension() == ".new" && std::sscanf(path.stem().extension().c_str(), ".%d", &writer) == 1 && writer > 0;
        // Signal 0 is not delivered and only tests whether the process exists. Another error than
        // ESRCH, such as a missing permission, means that it may still be writing.
        if (isTemporary && ::kill(writer, 0) != 0 && errno == ESRCH) removeFiles(path);
    }
}

void syncFolder(const std::string& folder) {
    const auto sync = [](const std::string& path) {
        const File file{::open(path.c_str(), O_RDONLY | O_CLOEXEC)};
        if (file.handle < 0 || ::fsync(file.handle) != 0) fail(path, "written");
    };
    // Not `syncfs`, which would also wait for everything that other programs are writing.
    std::error_code reason;
    // Folders are synced as well, since they hold the names of their files. Symbolic links are
    // left out because `open` would follow them, perhaps out of the folder.
    for (fs::recursive_directory_iterator at(folder, reason), end; !reason && at != end; at.increment(reason))
        if (!at->is_symlink()) sync(at->path());
    if (reason) throw IoError(folder + " cannot be read: " + reason.message());
    // The iterator does not visit the folder it starts from.
    sync(folder);
}

uint64_t freeSpace(const std::string& folder) {
    std::error_code reason;
    const fs::space_info disk = fs::space(folder, reason);
    if (reason) throw IoError(folder + " cannot be read: " + reason.message());
    return disk.available;
}

bool isSafePath(std::string_view path) {
    // The length 3 is needed to include the NUL, where a plain C string would end.
    if (path.empty() || path.front() == '/' || path.find_first_of(std::string_view("\\:\0", 3)) != path.npos) return false;
    // Checks each part between slashes: "a/../b" fails at its second part, while "a..b" is one
    // part and passes. After the last part `at` is beyond the size, which ends the loop.
    for (size_t at = 0; at <= path.size();) {
        const size_t slash = std::min(path.find('/', at), path.size());
        if (path.substr(at, slash - at) == "..") return false;
        at = slash + 1;
    }
    return true;
}

bool fileExists(const std::string& path) {
    std::error_code ignored;
    return fs::is_regular_file(path, ignored);
}

void removeFiles(const std::string& path) {
    const fs::path target(path);
    std::error_code reason;
    fs::remove_all(target.has_filename() ? target : target.parent_path(), reason);  // "a/" would not remove a file "a"
    // If a part of the path before the last is a file, there is nothing to remove.
    if (reason && reason != std::errc::not_a_directory) throw IoError(path + " cannot be removed: " + reason.message());
}

void moveFile(const std::string& from, const std::string& to) {
    // Its error is not needed here: without the folder the rename fails and reports a reason.
    createParentFolder(to);
    if (::rename(from.c_str(), to.c_str()) == 0) return;
    // EISDIR means that a file is to replace a folder, which `rename` refuses. The folder is
    // removed first, so for a moment there is nothing at `to`.
    if (errno != EISDIR) fail(from, "moved");
    removeFiles(to);
    if (::rename(from.c_str(), to.c_str()) != 0) fail(from, "moved");
}

std::string renameDamaged(const std::string& path) {
    std::string newPath = path + ".damaged";
    // The names tried are "a.damaged", "a.damaged2", "a.damaged3" and so on, so that no earlier
    // copy is replaced.
    for (int number = 2; fs::exists(newPath); ++number) newPath = path + ".damaged" + std::to_string(number);
    moveFile(path, newPath);
    return newPath;
}

std::vector<std::string> listFiles(const std::string& folder) {
    std::vector<std::string> files;
    std::error_code reason;
    // Only a folder that is surely missing counts as empty. If its state cannot be determined, the
    // iterator below meets the error and it is thrown.
    if (!fs::exists(folder, reason) && !reason) return files;
    for (fs::recursive_directory_iterator at(folder, reason), end; !reason && at != end; at.increment(reason))
        if (at->is_regular_file()) files.push_back(at->path().lexically_relative(folder).generic_string());
    if (reason) throw IoError(folder + " cannot be read: " + reason.message());
    // The system lists files in no particular order.
    std::ranges::sort(files);
    return files;
}

std::string userDataFolder() {
    const char *data = std::getenv("XDG_DATA_HOME"), *home = std::getenv("HOME");
    if (data && *data == '/') return data;  // relative paths are invalid there
    if (home && *home) return std::string(home) + "/.local/share";
    throw IoError("neither XDG_DATA_HOME nor HOME is set");
}

/// Returns the message for a player who starts the game twice, in the language of the system.
static const char* alreadyRunningText() {
    switch (systemLanguage()) {
        case 40: return "游戏已在运行中。";
        case 41: return "遊戲已在執行中。";
        default: return "The game is already running.";
    }
}

// The lock belongs to the open file and not to the existence of "lock", which stays in the folder.
// If the process dies, the system closes the file and frees the folder.
FolderLock::FolderLock(const std::string& folder) {
    const std::string path = folder + "/lock";
    mFile = openForWriting(path, O_RDONLY, 0644);
    if (mFile < 0) {
        logError(path + " cannot be written: " + std::strerror(errno));
        return;
    }
    // `LOCK_NB` makes this fail at once instead of waiting for the other process. The handle is
    // closed by hand, because a destructor does not run after its constructor has thrown.
    if (::flock(mFile, LOCK_EX | LOCK_NB) != 0) {
        ::close(mFile);
        logInfo(folder + " is in use by another process");
        throw IoError(alreadyRunningText());
    }
    removeInterruptedWrites(folder);
}
FolderLock::~FolderLock() {
    if (mFile >= 0) ::close(mFile);
}

void Settings::open(std::string path, bool isProtected) {
    mPath = std::move(path);
    mProtected = isProtected;
    // The old values go first, so a file that cannot be read leaves the settings empty. They count
    // as saved, and `save` writes nothing until `set` is called.
    mValues.clear();
    mIsSaved = true;
    const bool isReadable = tryRun("stored settings are ignored", [&] {
        if (fs::exists(mPath)) mValues = *parseJson(readRequiredFile(mPath), mPath).as<Value::Map>();  // throws for a folder
    });
    if (isReadable) return;
    tryRun("damaged settings cannot be kept", [&] { renameDamaged(mPath); });  // `save` would replace the file
}

bool Settings::has(std::string_view name) const { return mValues.count(std::string(name)) > 0; }

// A stored double is not rounded but gives the fallback, whereas `real` accepts an integer too: a
// stored 2 is read as 2.0.
int64_t Settings::number(std::string_view name, int64_t fallback) const {
    const auto found = mValues.find(std::string(name));
    const auto* number = found == mValues.end() ? nullptr : std::get_if<int64_t>(&found->second.data);
    return number ? *number : fallback;
}
double Settings::real(std::string_view name, double fallback) const {
    const auto found = mValues.find(std::string(name));
    if (found == mValues.end()) return fallback;
    if (const auto* real = std::get_if<double>(&found->second.data)) return *real;
    const auto* integer = std::get_if<int64_t>(&found->second.data);
    return integer ? static_cast<double>(*integer) : fallback;
}
std::string Settings::text(std::string_view name, std::string_view fallback) const {
    const auto found = mValues.find(std::string(name));
    const auto* text = found == mValues.end() ? nullptr : std::get_if<std::string>(&found->second.data);
    return std::string(text ? *text : fallback);
}

void Settings::set(const std::string& name, Value value) {
    // This holds even if the value is the same as before, so the next `save` writes the file.
    mIsSaved = false;
    if (value.isNull())
        mValues.erase(name);
    else
        mValues[name] = std::move(value);
}

bool Settings::save() {
    if (mPath.empty()) return true;  // never opened, as in tests
    // Unchanged values are not written again. After a failure `mIsSaved` stays false, and the next
    // call tries once more.
    return mIsSaved = mIsSaved || tryRun("settings cannot be saved", [this] {
        writeFileAs(mPath, toJson(std::make_shared<ValueMap>(mValues), 1), mProtected ? 0600 : 0644);
    });
}

// Created at the first call. The two functions have separate instances, each with a path and
// values of its own, so each needs its own `open`.
Settings& settings() {
    static Settings instance;
    return instance;
}
Settings& protectedSettings() {
    static Settings instance;
    return instance;
}

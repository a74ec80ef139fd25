/*
 * Wraps a C stream around a POSIX descriptor that is locked for as long as it is open. The
 * constructor opens, checks, locks and only then truncates. The other methods reach the stream
 * through `requireOpen`, which throws once `Close` was called. Written bytes are buffered, so a
 * full disk may show only in `Flush`, `Length` or `Close`.
 */
#include "foundation/file_stream.h"

#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <filesystem>

#include "platform/class_binding.h"

// Reads errno, so call it directly after the call that failed.
void FileStream::fail(const char* what) const {
    throw IoError(mPath + " cannot be " + what + ": " + std::strerror(errno));
}

FileStream::FileStream(const std::string& path, FileMode mode, FileAccess access, FileShare share) : mPath(path) {
    // Both flag tables and the stream modes are indexed by the enum values and must keep their
    // order. `Create` has no O_TRUNC here because the file is emptied after locking.
    constexpr int ModeFlags[] = {0, O_CREAT, O_CREAT, O_CREAT | O_APPEND};
    constexpr int AccessFlags[] = {O_RDONLY, O_WRONLY, O_RDWR};
    constexpr const char* StreamModes[] = {"r", "w", "r+"};
    // Scripts can pass any number for an enum.
    if (size_t(mode) >= std::size(ModeFlags) || size_t(access) >= std::size(AccessFlags))
        throw ArgumentError("invalid file mode or access");
    if (access == FileAccess::Read && (mode == FileMode::Create || mode == FileMode::Append))
        throw ArgumentError("this file mode needs write access");
    std::error_code ignored;
    // An error is ignored here because opening the file then fails and reports it.
    if (mode != FileMode::Open) std::filesystem::create_directories(std::filesystem::path(path).parent_path(), ignored);
    // O_NONBLOCK keeps a named pipe from blocking the open until its other end appears; the check
    // for a regular file then rejects it.
    const int file = ::open(path.c_str(), ModeFlags[int(mode)] | AccessFlags[int(access)] | O_CLOEXEC | O_NONBLOCK, 0644);
    if (file < 0) fail("opened");
    // From here `mFile` owns the descriptor, so a throw below closes it and drops the lock. Unlike
    // fopen, fdopen does not truncate for "w".
    mFile.reset(::fdopen(file, mode == FileMode::Append ? "a" : StreamModes[int(access)]));
    struct stat fileInfo {};
    if (!mFile || ::fstat(file, &fileInfo) != 0) fail("opened");
    if (!S_ISREG(fileInfo.st_mode)) throw IoError(mPath + " is not a regular file");
    // Fails at once instead of waiting. The lock belongs to this opening, so even a second stream
    // in the same process conflicts if either of them uses `None`.
    if (::flock(file, (share == FileShare::None ? LOCK_EX : LOCK_SH) | LOCK_NB) != 0) fail("opened");
    if (mode == FileMode::Create && ::ftruncate(file, 0) != 0) fail("opened");  // only now: another program may have locked it
}

FILE* FileStream::requireOpen() { return mFile ? mFile.get() : throw InvalidOperation(mPath + " is closed"); }

int64_t FileStream::Length() {
    struct stat fileInfo {};
    // Otherwise bytes still in the buffer would be missing from the size.
    Flush();
    if (::fstat(::fileno(requireOpen()), &fileInfo) != 0) fail("read");
    return fileInfo.st_size;
}

std::string FileStream::Read(int64_t count) {
    const int64_t left = Length() - std::ftell(requireOpen());
    // Limits the buffer to what is left, which lets `ReadToEnd` pass INT64_MAX. At position 7 of
    // 10 bytes, a count of 5 gives 3; a negative count gives an empty string.
    std::string bytes(static_cast<size_t>(std::clamp<int64_t>(count, 0, std::max<int64_t>(left, 0))), '\0');
    bytes.resize(std::fread(bytes.data(), 1, bytes.size(), requireOpen()));
    if (std::ferror(requireOpen())) fail("read");
    return bytes;
}

std::string FileStream::ReadToEnd() { return Read(INT64_MAX); }

std::optional<std::string> FileStream::ReadLine() {
    std::string line;
    int character = 0;
    while ((character = std::fgetc(requireOpen())) != EOF && character != '\n') line += static_cast<char>(character);
    if (std::ferror(requireOpen())) fail("read");
    // An empty line is not the end: "a\r\n\nb" gives "a", "", "b" and then nothing.
    if (character == EOF && line.empty()) return std::nullopt;
    if (line.ends_with('\r')) line.pop_back();
    return line;
}

void FileStream::Write(const std::string& bytes) {
    if (std::fwrite(bytes.data(), 1, bytes.size(), requireOpen()) != bytes.size()) fail("written");
}

void FileStream::Flush() {
    if (std::fflush(requireOpen()) != 0) fail("written");
}

void FileStream::Close() {
    // Released first, because fclose invalidates the stream even when it fails and the deleter
    // must not close it again. A second `Close` does nothing.
    if (mFile && std::fclose(mFile.release()) != 0) fail("written");
}

void FileStream::skipByteOrderMark() {
    // Goes back to the start of the file, also when it has fewer than three bytes.
    if (Read(3) != "\xEF\xBB\xBF") std::rewind(requireOpen());
}

// These numbers must match the enumerators, which the constructor uses as table indexes.
static EnumBinding<FileMode> modes("FileMode", {{"Open", 0}, {"OpenOrCreate", 1}, {"Create", 2}, {"Append", 3}});
static EnumBinding<FileAccess> accesses("FileAccess", {{"Read", 0}, {"Write", 1}, {"ReadWrite", 2}});
static EnumBinding<FileShare> shares("FileShare", {{"None", 0}, {"Read", 1}, {"ReadWrite", 2}});
static ClassBinding<FileStream> stream("FileStream", {
    {"Length", property(&FileStream::Length)},
    {"Read", &FileStream::Read},
    {"ReadToEnd", &FileStream::ReadToEnd},
    {"ReadLine", &FileStream::ReadLine},
    {"Write", &FileStream::Write},
    {"WriteLine", &FileStream::WriteLine},
    {"Flush", &FileStream::Flush},
    {"Close", &FileStream::Close},
});

/*
 * Opens files on behalf of scripts and confines them to permitted folders. The readers, writers
 * and config loaders all go through `OpenFileStream`, which resolves the name, has `checkAccess`
 * approve the path and turns a failure to open into a log entry and null. `EnsureFileExists` does
 * its own check and lets errors through. The bindings at the end add shorter call forms with fixed
 * modes.
 */
#include "foundation/file_util.h"

#include <filesystem>

#include "foundation/aes_utils.h"
#include "foundation/file_path_mgr.h"
#include "foundation/string_utils.h"
#include "platform/class_binding.h"
#include "platform/files/storage.h"

namespace {
void checkName(const std::string& file) {
    if (file.empty()) throw ArgumentError("file name is empty");
}

/// Returns the path. Throws if it is outside of the folders that scripts may access, after following symbolic links.
const std::string& checkAccess(const std::string& path, bool forWriting) {
    namespace fs = std::filesystem;
    // The operating system would use only the part before the NUL.
    if (path.find('\0') != path.npos) throw IoError("a file name must not contain NUL");
    // weakly_canonical also accepts a path whose last parts do not exist yet, so new files can be
    // checked. For the folder /data/own, the target /data/own/a gives "a" and is inside,
    // /data/ownx/a gives "../ownx/a" and is not, and the folder itself gives "." and is refused
    // too. A plain comparison of prefixes would let /data/ownx pass.
    const auto isInside = [target = fs::weakly_canonical(path)](const std::string& folder) {
        const fs::path inside = target.lexically_relative(fs::weakly_canonical(folder));
        return !inside.empty() && *inside.begin() != ".." && *inside.begin() != ".";
    };
    if (isInside(ResConfig::scriptFilesDir())) return path;
    if (!forWriting && (isInside(ResConfig::externalResDir()) || isInside(ResConfig::internalResDir()))) return path;
    throw IoError(path + " is outside of the folders that scripts may " + (forWriting ? "write" : "read"));
}

/// Returns the path of a script's own file. Empty for a relative path with "..".
std::string ownFilePath(const std::string& file) {
    if (file.starts_with('/')) return file;
    // The empty result needs no check by the callers, since `checkAccess` throws for it.
    return isSafePath(file) ? ResConfig::scriptFilesDir() + file : "";
}
}  // namespace

std::shared_ptr<FileStream> FileUtil::OpenFileStream(const std::string& file, FileMode mode, FileAccess access,
                                                     FileShare share) {
    // Outside the try block, so an empty name throws instead of returning null.
    checkName(file);
    const bool isAbsolute = file.starts_with('/');
    // A file that `FilePathMgr` finds hides one of the same name in the scripts' own folder. If it
    // lies in a resource folder, opening it for writing gives null and does not fall back to the
    // own folder.
    const std::string found = isAbsolute ? file : FilePathMgr::GetInstance().GetFullPathName(file).value_or("");
    try {
        const std::string path = found.empty() ? ownFilePath(file) : found;
        // The mode counts too: `OpenOrCreate` can create a file even with `Read` access.
        const bool forWriting = access != FileAccess::Read || mode != FileMode::Open;
        // No record, which would keep the file open and locked until the end of the frame.
        return std::shared_ptr<FileStream>(new FileStream(checkAccess(path, forWriting), mode, access, share));
    } catch (const std::exception& error) {
        Log::d(error.what());
    }
    if (isAbsolute)
        Log::w("Open with", mode, access, share, file, " failed!");
    else
        Log::e(StringUtils::Format("FileUtil.OpenFileStream, opening \"{0}\"(\"{1}\") failed!", {found, file}));
    return nullptr;
}

std::shared_ptr<FileStream> FileUtil::OpenTextReader(const std::string& file, FileMode mode, FileAccess access,
                                                     FileShare share) {
    auto stream = OpenFileStream(file, mode, access, share);
    // Must stay directly after opening, as the skip may rewind to the start.
    if (stream) stream->skipByteOrderMark();
    return stream;
}

void FileUtil::EnsureFileExists(const std::string& file) {
    checkName(file);
    const std::string path = ownFilePath(file);
    const bool isNew = !fileExists(path);
    // Has to come before the stream is made, because its constructor creates missing folders. An
    // existing file needs only read access, so one in a resource folder passes.
    checkAccess(path, isNew);
    // The temporary closes at the end of the statement and gives up its lock. `OpenOrCreate` keeps
    // the content if the file has appeared since the test.
    if (isNew) FileStream(path, FileMode::OpenOrCreate, FileAccess::Write, FileShare::ReadWrite);
}

std::optional<std::string> FileUtil::readResource(const std::string& file) {
    const auto path = FilePathMgr::GetInstance().GetFullPathName(file);
    // A relative name that was not found ends here; given to `OpenFileStream`, it would also be
    // looked up in the scripts' own folder.
    const auto stream = path ? OpenFileStream(*path, FileMode::Open, FileAccess::Read, FileShare::Read) : nullptr;
    return stream ? std::optional(stream->ReadToEnd()) : std::nullopt;
}

// The return type lets a caller log and return nothing in one statement.
static std::nullopt_t reportMissing(const std::string& file) {
    Log::e("读取配置失败......fileName=", file);
    return std::nullopt;
}

std::optional<std::string> FileUtil::loadProtoConfig(const std::string& fileName) {
    const std::string file = fileName + ".proto";
    // Opened as bytes, not with `OpenTextReader`: the content is encrypted, and its first three
    // bytes must reach the decryption whatever they are.
    const auto stream = OpenFileStream(file, FileMode::Open, FileAccess::Read, FileShare::Read);
    if (!stream) return reportMissing(file);
    return Util::AESUtils::AESDecrypt(stream->ReadToEnd());
}

// An empty result can also mean an empty file; only the log tells them apart.
std::string FileUtil::loadMapConfig(const std::string& fileName) {
    const auto stream = OpenTextReader(fileName);
    if (stream) return stream->ReadToEnd();
    reportMissing(fileName);
    return {};
}

// ------------------------------------------------------------------ script bindings

/// Scripts pass an encoding to some functions, which ignore it: all text files are UTF-8.
enum class FileEncoding { UTF8 };
static EnumBinding<FileEncoding> encodings("FileEncoding", {{"UTF8", 0}});

using Stream = std::shared_ptr<FileStream>;
static Stream openReader(const std::string& file) {
    return FileUtil::OpenFileStream(file, FileMode::Open, FileAccess::Read, FileShare::Read);
}
// Adds to the end of an existing file. The exclusive lock makes this return null while another
// stream has the file open.
static Stream openWriter(const std::string& file) {
    return FileUtil::OpenFileStream(file, FileMode::Append, FileAccess::Write, FileShare::None);
}
static Stream openWithMode(const std::string& file, FileMode mode, FileAccess access, FileShare share, FileEncoding) {
    return FileUtil::OpenFileStream(file, mode, access, share);
}
/// Returns the stream and the length of its file, or `previous` as the length if the stream is null.
static std::pair<Stream, int64_t> withLength(Stream stream, int64_t previous) {
    // Taken before the stream is moved into the pair.
    const int64_t length = stream ? stream->Length() : previous;
    return {std::move(stream), length};
}

// Entries with the same name are overloads and differ in their parameters. The lambda for
// `OpenTextReader` with one argument is needed because a function pointer does not carry default
// arguments.
static ClassBinding<FileUtil> fileUtil("FileUtil", {
    {"OpenFileStream", &FileUtil::OpenFileStream},
    {"OpenBinaryReader", &openReader},
    {"OpenBinaryReader", +[](const std::string& file, int64_t length) { return withLength(openReader(file), length); }},
    {"OpenBinaryReader", &openWithMode},
    {"OpenBinaryReader", +[](const std::string& file, int64_t length, FileMode mode, FileAccess access, FileShare share,
                             FileEncoding encoding) {
         return withLength(openWithMode(file, mode, access, share, encoding), length);
     }},
    {"OpenBinaryWriter", &openWriter},
    {"OpenBinaryWriter", &openWithMode},
    {"OpenTextReader", +[](const std::string& file) { return FileUtil::OpenTextReader(file); }},
    {"OpenTextReader", +[](const std::string& file, FileMode mode, FileAccess access, FileShare share, FileEncoding) {
         return FileUtil::OpenTextReader(file, mode, access, share);
     }},
    {"OpenTextWriter", &openWriter},
    {"OpenTextWriter", &openWithMode},
    {"EnsureFileExists", &FileUtil::EnsureFileExists},
    {"loadProtoConfig", &FileUtil::loadProtoConfig},
    {"loadMapConfig", &FileUtil::loadMapConfig},
});

#pragma once
#include <memory>
#include <optional>
#include <string>

#include "foundation/file_stream.h"

/// Opens files for scripts. They read the two resource folders (see `ResConfig`) and a folder of their own, and write only to the
/// latter, because updates replace the installed release. Relative names are those that `FilePathMgr` finds, then files in the
/// scripts' own folder.
struct FileUtil : Object {
    /// Returns null and logs the reason if the file cannot be opened.
    static std::shared_ptr<FileStream> OpenFileStream(const std::string& file, FileMode mode, FileAccess access,
                                                      FileShare share);
    /// Like `OpenFileStream`, but skips a UTF-8 byte order mark.
    static std::shared_ptr<FileStream> OpenTextReader(const std::string& file, FileMode mode = FileMode::Open,
                                                      FileAccess access = FileAccess::Read,
                                                      FileShare share = FileShare::Read);
    /// Returns a file that `FilePathMgr` finds, or nothing if it is missing or outside of the resource folders. For files whose
    /// name or search folder can come from a script.
    static std::optional<std::string> readResource(const std::string& file);
    /// Creates an empty file unless it exists. Throws an IoError on failure.
    static void EnsureFileExists(const std::string& file);
    /// Returns the decrypted text of the file `fileName`.proto, or nothing if it is missing.
    static std::optional<std::string> loadProtoConfig(const std::string& fileName);
    /// Returns the text of an unencrypted file, or an empty string if it is missing.
    static std::string loadMapConfig(const std::string& fileName);
};

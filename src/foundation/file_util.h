#pragma once
#include <memory>
#include <optional>
#include <string>

#include "foundation/file_stream.h"

/// Opens files for scripts. Scripts are downloaded, so they reach the folders of resources alone: those that came with
/// the program for reading, those that updates write for both. A short name is looked for as everywhere; a new file of
/// such a name begins in the folder that updates write.
struct FileUtil : Object {
    /// Null with a log line when the file cannot be opened.
    static std::shared_ptr<FileStream> OpenFileStream(const std::string& file, FileMode mode, FileAccess access,
                                                      FileShare share);
    /// The same, behind the mark that some editors put before a text.
    static std::shared_ptr<FileStream> OpenTextReader(const std::string& file, FileMode mode = FileMode::Open,
                                                      FileAccess access = FileAccess::Read,
                                                      FileShare share = FileShare::Read);
    /// Makes an empty file where there is none. Throws an IoError when that fails.
    static void EnsureFileExists(const std::string& file);
    /// The text of an encrypted file whose name ends in ".proto"; nothing without one.
    static std::optional<std::string> loadProtoConfig(const std::string& fileName);
    /// The text of a plain file; empty without one.
    static std::string loadMapConfig(const std::string& fileName);
};

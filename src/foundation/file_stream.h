#pragma once
#include <cstdint>
#include <cstdio>
#include <memory>
#include <optional>
#include <string>

#include "platform/ref.h"

enum class FileMode { Open, OpenOrCreate, Create, Append };  ///< `Create` truncates an existing file, after locking it
enum class FileAccess { Read, Write, ReadWrite };
enum class FileShare { None, Read, ReadWrite };  ///< `None` locks the file exclusively, the others share the lock

/// An open file for scripts, read or written as bytes or as lines of text. Closes when the last reference is released.
/// Failures throw an IoError.
class FileStream : public Object {
   public:
    /// Throws an IoError if the file cannot be opened or locked. Creates missing folders, except in mode `Open`. The modes
    /// `Create` and `Append` need write access.
    FileStream(const std::string& path, FileMode mode, FileAccess access, FileShare share);

    int64_t Length();
    std::string Read(int64_t count);        ///< returns fewer bytes at the end of the file
    std::string ReadToEnd();
    std::optional<std::string> ReadLine();  ///< without the line break; nothing at the end of the file
    void Write(const std::string& bytes);
    void WriteLine(const std::string& line) { Write(line + "\n"); }
    void Flush();
    void Close();
    /// Skips the UTF-8 byte order mark, if the file has one. Must be called before anything else is read.
    void skipByteOrderMark();

   private:
    FILE* requireOpen();
    [[noreturn]] void fail(const char* what) const;
    struct Closer {
        void operator()(FILE* file) const { std::fclose(file); }
    };
    std::string mPath;
    std::unique_ptr<FILE, Closer> mFile;
};

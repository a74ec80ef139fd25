#pragma once
#include <cstdint>
#include <cstdio>
#include <memory>
#include <optional>
#include <string>

#include "platform/ref.h"

enum class FileMode { Open, OpenOrCreate, Create, Append };  ///< `Create` empties a file that is there
enum class FileAccess { Read, Write, ReadWrite };
enum class FileShare { None, Read, ReadWrite };  ///< what others may do meanwhile: with `None` nobody else has it open

/// An open file for scripts, read or written as bytes or as lines of text. It closes when nobody holds it any more; what
/// the disk refuses throws an IoError.
class FileStream : public Object {
   public:
    /// Throws an IoError. Missing folders are made together with a new file.
    FileStream(const std::string& path, FileMode mode, FileAccess access, FileShare share);

    int64_t Length();
    std::string Read(int64_t count);        ///< fewer bytes at the end
    std::string ReadToEnd();
    std::optional<std::string> ReadLine();  ///< without its end; nothing after the last one
    void Write(const std::string& bytes);
    void WriteLine(const std::string& line) { Write(line + "\n"); }
    void Flush();
    void Close();
    /// Goes on behind the byte-order mark, where the file begins with one.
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

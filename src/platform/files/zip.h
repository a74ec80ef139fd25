#pragma once
#include <optional>
#include <string>
#include <utility>
#include <vector>

/// Reads a ZIP archive from memory. Throws a FormatError with the archive's name for invalid or damaged data, checked by
/// checksums, and for archives without files.
class ZipReader {
   public:
    ZipReader(std::string bytes, std::string name);
    ~ZipReader();
    ZipReader(const ZipReader&) = delete;
    ZipReader& operator=(const ZipReader&) = delete;
    const std::vector<std::string>& names() const { return mNames; }  ///< in the archive's order
    std::optional<std::string> read(const std::string& name) const;  ///< nullopt if there is no such file

   private:
    std::string mBytes, mName;
    void* mArchive = nullptr;
    std::vector<std::string> mNames;
};
/// True if a file is a ZIP archive that is not empty. Reads only the
/// archive's directory, so that it is fast for large files.
bool isArchive(const std::string& path);
/// Creates an archive from pairs of name and content. The result is reproducible: it contains no current time.
std::string makeZip(const std::vector<std::pair<std::string, std::string>>& files);

#pragma once
#include <optional>
#include <string>
#include <utility>
#include <vector>

/// An archive that is read from memory. Checksums are checked; a damaged one throws an IoError that names it.
class ZipReader {
   public:
    ZipReader(std::string bytes, std::string name);
    ~ZipReader();
    ZipReader(const ZipReader&) = delete;
    ZipReader& operator=(const ZipReader&) = delete;
    const std::vector<std::string>& names() const { return mNames; }  ///< in the archive's order
    std::optional<std::string> read(const std::string& name) const;

   private:
    std::string mBytes, mName;
    void* mArchive = nullptr;
    std::vector<std::string> mNames;
};
/// Whether a file opens as an archive that is not empty. What is in it is not read, however large it is.
bool isArchive(const std::string& path);
/// The same files give the same bytes.
std::string makeZip(const std::vector<std::pair<std::string, std::string>>& files);

#pragma once
#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

// Bytes are std::string throughout.

/// AES-128 in CBC mode with PKCS7 padding. Wrong lengths or paddings throw a CryptoError.
std::string aesEncrypt(std::string_view bytes, std::string_view key16, std::string_view iv16);
std::string aesDecrypt(std::string_view bytes, std::string_view key16, std::string_view iv16);

std::string toBase64(std::string_view bytes);
std::string fromBase64(std::string_view text);  ///< throws a FormatError
std::string md5Hex(std::string_view bytes);     ///< 32 small hexadecimal digits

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
/// The same files give the same bytes.
std::string makeZip(const std::vector<std::pair<std::string, std::string>>& files);

struct XmlElement {
    std::string name, text;
    std::map<std::string, std::string> attributes;
};
/// The children of the document's root. Throws a FormatError with `file` and the place.
std::vector<XmlElement> readXml(std::string_view text, const std::string& file);

/// True for a relative path that stays inside its folder: no "..", no root, drive, backslash, colon or NUL.
bool isSafePath(std::string_view path);

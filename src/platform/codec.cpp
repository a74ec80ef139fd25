/*
 * Converts byte strings in memory: encrypts and decrypts them, writes and reads Base64, hashes
 * them, packs and unpacks zip archives, splits XML into elements and judges paths. The free
 * functions keep no state between calls; a ZipReader holds an open archive that goes on reading
 * from the bytes it was given. Input that cannot be processed ends in a CryptoError, FormatError
 * or IoError, while a name that an archive lacks is an ordinary result.
 */
#include "platform/codec.h"

#include <openssl/evp.h>
#include <tinyxml2.h>
#include <zip.h>

#include <memory>

#include "platform/error.h"

namespace {
// That makes 268435456 bytes; a file of exactly this size still passes.
constexpr size_t FileLimit = size_t{256} << 20;  // of one file in an archive: what claims more is refused

std::string runCipher(std::string_view bytes, std::string_view key, std::string_view iv, bool encrypt) {
    const std::unique_ptr<EVP_CIPHER_CTX, decltype(&EVP_CIPHER_CTX_free)> cipher(EVP_CIPHER_CTX_new(),
                                                                                  &EVP_CIPHER_CTX_free);
    // EVP gets bare pointers and reads 16 bytes from each, so the lengths must be checked before
    // the call.
    if (key.size() != 16 || iv.size() != 16) throw CryptoError("a key and its start value have 16 bytes");
    const auto raw = [](const auto& text) { return reinterpret_cast<const unsigned char*>(text.data()); };
    // Padding adds 1 to 16 bytes, so 16 spare ones are enough. Encrypting 20 bytes writes 16 in
    // the update and 16 in the final step, and the string shrinks from 36 to 32.
    std::string result(bytes.size() + 16, '\0');
    auto* into = reinterpret_cast<unsigned char*>(result.data());
    int size = 0, last = 0;
    // When decrypting, the update holds back the last block; the final step checks and removes its
    // padding, which is where a wrong key usually shows.
    if (!EVP_CipherInit_ex(cipher.get(), EVP_aes_128_cbc(), nullptr, raw(key), raw(iv), encrypt) ||
        !EVP_CipherUpdate(cipher.get(), into, &size, raw(bytes), static_cast<int>(bytes.size())) ||
        !EVP_CipherFinal_ex(cipher.get(), into + size, &last))
        throw CryptoError("the bytes cannot be decrypted with this key");
    result.resize(static_cast<size_t>(size + last));
    return result;
}
}  // namespace

std::string aesEncrypt(std::string_view bytes, std::string_view key, std::string_view iv) {
    return runCipher(bytes, key, iv, true);
}
std::string aesDecrypt(std::string_view bytes, std::string_view key, std::string_view iv) {
    // Padding fills even an empty text up to a whole block, so ciphertext is never empty.
    if (bytes.empty() || bytes.size() % 16) throw CryptoError("encrypted bytes come in blocks of 16");
    return runCipher(bytes, key, iv, false);
}

std::string toBase64(std::string_view bytes) {
    // Four characters for each started group of three bytes, plus the NUL that EVP_EncodeBlock
    // appends: 5 bytes need 2 * 4 + 1 = 9, and the resize to 8 drops the NUL.
    std::string text((bytes.size() + 2) / 3 * 4 + 1, '\0');
    const int size = EVP_EncodeBlock(reinterpret_cast<unsigned char*>(text.data()),
                                     reinterpret_cast<const unsigned char*>(bytes.data()), int(bytes.size()));
    text.resize(static_cast<size_t>(size));
    return text;
}

std::string fromBase64(std::string_view text) {
    std::string bytes(text.size() / 4 * 3, '\0');
    const int size = text.size() % 4 ? -1
                                     : EVP_DecodeBlock(reinterpret_cast<unsigned char*>(bytes.data()),
                                                       reinterpret_cast<const unsigned char*>(text.data()),
                                                       static_cast<int>(text.size()));
    if (size < 0) throw FormatError("this is no Base64 text");
    // EVP_DecodeBlock counts padding as zero bytes. "aGVsbG8=" decodes to 6 bytes, and removing
    // one for its "=" leaves the 5 of "hello".
    if (text.ends_with('=')) bytes.pop_back();
    if (text.ends_with("==")) bytes.pop_back();
    return bytes;
}

std::string md5Hex(std::string_view bytes) {
    unsigned char digest[EVP_MAX_MD_SIZE];
    unsigned size = 0;
    if (!EVP_Digest(bytes.data(), bytes.size(), digest, &size, EVP_md5(), nullptr)) throw CryptoError("no MD5 here");
    std::string text;
    for (unsigned i = 0; i < size; ++i) {
        text += "0123456789abcdef"[digest[i] >> 4];
        text += "0123456789abcdef"[digest[i] & 15];
    }
    return text;
}

ZipReader::ZipReader(std::string bytes, std::string name) : mBytes(std::move(bytes)), mName(std::move(name)) {
    if (mBytes.empty()) throw IoError(mName + " is no archive: it is empty");  // the library would take it for a new one
    zip_error_t error;
    zip_error_init(&error);
    // The 0 leaves the buffer with mBytes, which the archive reads from until it is discarded. So
    // mBytes must not change, and the destructor's body closes the archive before the members go.
    zip_source_t* source = zip_source_buffer_create(mBytes.data(), mBytes.size(), 0, &error);
    zip_t* archive = source ? zip_open_from_source(source, ZIP_RDONLY | ZIP_CHECKCONS, &error) : nullptr;
    if (!archive) {
        // The text belongs to the error, so it is copied before zip_error_fini().
        const std::string reason = zip_error_strerror(&error);
        // The archive takes over the source only when opening succeeds; after a failure it must be
        // freed here.
        zip_source_free(source);
        zip_error_fini(&error);
        throw IoError(mName + " is no archive: " + reason);
    }
    zip_error_fini(&error);
    mArchive = archive;
    for (zip_int64_t i = 0, count = zip_get_num_entries(archive, 0); i < count; ++i) {
        const char* entry = zip_get_name(archive, static_cast<zip_uint64_t>(i), 0);
        if (entry) mNames.emplace_back(entry);
    }
}
ZipReader::~ZipReader() { zip_discard(static_cast<zip_t*>(mArchive)); }

// Gives nullopt only for a name that cannot be found; a file that is present but too large or
// damaged throws.
std::optional<std::string> ZipReader::read(const std::string& name) const {
    auto* archive = static_cast<zip_t*>(mArchive);
    zip_stat_t stat;
    if (zip_stat(archive, name.c_str(), 0, &stat) != 0) return std::nullopt;
    // The size is what the archive claims, so it is checked before that much memory is allocated.
    if (stat.size > FileLimit) throw IoError(mName + ": " + name + " is too large");
    const std::unique_ptr<zip_file_t, decltype(&zip_fclose)> file(zip_fopen(archive, name.c_str(), 0), &zip_fclose);
    std::string bytes(stat.size, '\0');
    // Reading past the end is what makes the library check the checksum.
    char beyond = 0;
    if (!file || zip_fread(file.get(), bytes.data(), bytes.size()) != static_cast<zip_int64_t>(bytes.size()) ||
        zip_fread(file.get(), &beyond, 1) != 0)
        throw IoError(mName + ": " + name + " is damaged");
    return bytes;
}

std::string makeZip(const std::vector<std::pair<std::string, std::string>>& files) {
    zip_error_t error;
    zip_error_init(&error);
    zip_source_t* target = zip_source_buffer_create(nullptr, 0, 0, &error);
    // Closing the archive drops its reference to the target. This extra one keeps the target alive
    // until the result has been read from it.
    zip_source_keep(target);
    zip_t* archive = zip_open_from_source(target, ZIP_TRUNCATE, &error);
    for (const auto& [name, bytes] : files) {
        // Borrows the bytes from `files`, which are read only in zip_close(). A name that occurs
        // twice is refused and throws.
        const auto entry = zip_file_add(archive, name.c_str(), zip_source_buffer(archive, bytes.data(), bytes.size(), 0),
                                        ZIP_FL_ENC_UTF_8);
        if (entry < 0) throw IoError(name + " cannot be put into an archive");
        // A fixed date, because the library would otherwise store the current time and equal files
        // would give different archives.
        zip_file_set_dostime(archive, static_cast<zip_uint64_t>(entry), 0, 0x21, 0);  // 1980-01-01
    }
    if (zip_close(archive) != 0) throw IoError("an archive cannot be written");
    zip_stat_t stat;
    zip_source_stat(target, &stat);
    std::string result(stat.size, '\0');
    zip_source_open(target);
    zip_source_read(target, result.data(), result.size());
    zip_source_close(target);
    zip_source_free(target);
    return result;
}

std::vector<XmlElement> readXml(std::string_view text, const std::string& file) {
    tinyxml2::XMLDocument document;
    if (document.Parse(text.data(), text.size()) != tinyxml2::XML_SUCCESS)
        throw FormatError(file + ": " + document.ErrorStr());
    const auto* root = document.RootElement();
    if (!root) throw FormatError(file + ": there is no element");
    std::vector<XmlElement> all;
    // Visits direct children only; deeper elements are not returned. Everything is copied into
    // strings, because the document's pointers end with it.
    for (const auto* element = root->FirstChildElement(); element; element = element->NextSiblingElement()) {
        XmlElement& read = all.emplace_back();
        read.name = element->Name();
        if (element->GetText()) read.text = element->GetText();
        for (const auto* at = element->FirstAttribute(); at; at = at->Next()) read.attributes[at->Name()] = at->Value();
    }
    return all;
}

bool isSafePath(std::string_view path) {
    // The explicit length 3 keeps the NUL in the set, where a plain literal would end before it.
    if (path.empty() || path.front() == '/' || path.find_first_of(std::string_view("\\:\0", 3)) != path.npos) return false;
    // Compares whole segments: "a/.." is refused for its second one, while "a/..b" passes. With
    // `<=`, the empty segment after a final slash is visited too.
    for (size_t at = 0; at <= path.size();) {
        const size_t slash = std::min(path.find('/', at), path.size());
        if (path.substr(at, slash - at) == "..") return false;
        at = slash + 1;
    }
    return true;
}

#include "platform/files/cipher.h"

#include <openssl/evp.h>

#include <memory>

#include "platform/error.h"

namespace {
std::string runCipher(std::string_view bytes, std::string_view key, std::string_view iv, bool encrypt) {
    const std::unique_ptr<EVP_CIPHER_CTX, decltype(&EVP_CIPHER_CTX_free)> cipher(EVP_CIPHER_CTX_new(), &EVP_CIPHER_CTX_free);
    if (key.size() != 16 || iv.size() != 16) throw CryptoError("key and initialisation vector must have 16 bytes");
    const auto raw = [](const auto& text) { return reinterpret_cast<const unsigned char*>(text.data()); };
    std::string result(bytes.size() + 16, '\0');
    auto* into = reinterpret_cast<unsigned char*>(result.data());
    int size = 0, last = 0;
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
    if (bytes.empty() || bytes.size() % 16) throw CryptoError("the size of encrypted data must be a multiple of 16 bytes");
    return runCipher(bytes, key, iv, false);
}

std::string toBase64(std::string_view bytes) {
    std::string text((bytes.size() + 2) / 3 * 4 + 1, '\0');
    const int size = EVP_EncodeBlock(reinterpret_cast<unsigned char*>(text.data()),
                                     reinterpret_cast<const unsigned char*>(bytes.data()), int(bytes.size()));
    text.resize(static_cast<size_t>(size));
    return text;
}

std::string fromBase64(std::string_view text) {
    size_t padding = text.ends_with("==") ? 2 : text.ends_with('=') ? 1 : 0;
    std::string bytes(text.size() / 4 * 3, '\0');
    // Checks what the library does not: it also accepts spaces around the text, hyphens at its end and "=" anywhere.
    if (text.size() % 4 || text.substr(0, text.size() - padding).find_first_of("=- \t\r\n") != text.npos ||
        EVP_DecodeBlock(reinterpret_cast<unsigned char*>(bytes.data()),
                        reinterpret_cast<const unsigned char*>(text.data()), static_cast<int>(text.size())) < 0)
        throw FormatError("invalid Base64 text");
    while (padding-- > 0) bytes.pop_back();
    return bytes;
}

std::string md5Hex(std::string_view bytes) {
    unsigned char digest[EVP_MAX_MD_SIZE];
    unsigned size = 0;
    if (!EVP_Digest(bytes.data(), bytes.size(), digest, &size, EVP_md5(), nullptr)) throw CryptoError("MD5 is not available");
    std::string text;
    for (unsigned i = 0; i < size; ++i) {
        text += "0123456789abcdef"[digest[i] >> 4];
        text += "0123456789abcdef"[digest[i] & 15];
    }
    return text;
}

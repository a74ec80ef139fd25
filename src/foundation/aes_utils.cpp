#include "foundation/aes_utils.h"

#include "foundation/build_settings.h"
#include "platform/files/cipher.h"

namespace Util {
static std::string key() {
    std::string bytes = BuildSettings::get().text("aesKey");
    bytes.resize(16, '\0');
    return bytes;
}
// Constant, so that equal files give equal bytes: updates compare the hashes of the encrypted files.
static const std::string InitVector(16, '\0');

std::string AESUtils::AESDecrypt(std::string_view bytes) { return aesDecrypt(bytes, key(), InitVector); }
std::string AESUtils::AESEncrypt(std::string_view bytes) { return aesEncrypt(bytes, key(), InitVector); }
std::string AESUtils::AESDecryptText(std::string_view base64) { return AESDecrypt(fromBase64(base64)); }
std::string AESUtils::AESEncryptText(std::string_view text) { return toBase64(AESEncrypt(text)); }
}  // namespace Util

#pragma once
#include <string>
#include <string_view>

/// AES encryption of the data files: tables, texts, forbidden words and scripts. The key is a build setting.
namespace Util {
struct AESUtils {
    static std::string AESDecrypt(std::string_view bytes);
    static std::string AESEncrypt(std::string_view bytes);
    static std::string AESDecryptText(std::string_view base64);
    static std::string AESEncryptText(std::string_view text);
};
}  // namespace Util

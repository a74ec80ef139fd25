#pragma once
#include <string>
#include <string_view>

/// The cipher of all data files: tables, texts, word list, scripts. Its key is a setting of the build.
namespace Util {
struct AESUtils {
    static std::string AESDecrypt(std::string_view bytes);
    static std::string AESEncrypt(std::string_view bytes);
    static std::string AESDecryptText(std::string_view base64);
    static std::string AESEncryptText(std::string_view text);
};
}  // namespace Util

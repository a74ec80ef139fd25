#pragma once
#include <string>
#include <string_view>

// Bytes are std::string throughout.

/// AES-128 in CBC mode with PKCS7 padding. Wrong lengths or paddings throw a CryptoError.
std::string aesEncrypt(std::string_view bytes, std::string_view key16, std::string_view iv16);
std::string aesDecrypt(std::string_view bytes, std::string_view key16, std::string_view iv16);

std::string toBase64(std::string_view bytes);
std::string fromBase64(std::string_view text);  ///< throws a FormatError
std::string md5Hex(std::string_view bytes);     ///< 32 small hexadecimal digits

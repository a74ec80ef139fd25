#pragma once
#include <string>
#include <string_view>

// Encryption, Base64 and checksums. Binary data is passed as strings.

/// AES-128 in CBC mode with PKCS7 padding. Key and initialisation vector have 16 bytes. Throws a CryptoError for
/// invalid lengths or padding, which is what a wrong key usually causes.
std::string aesEncrypt(std::string_view bytes, std::string_view key16, std::string_view iv16);
std::string aesDecrypt(std::string_view bytes, std::string_view key16, std::string_view iv16);

std::string toBase64(std::string_view bytes);
std::string fromBase64(std::string_view text);  ///< throws a FormatError
std::string md5Hex(std::string_view bytes);     ///< 32 lower-case hexadecimal digits

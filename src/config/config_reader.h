#pragma once
#include <optional>
#include <string>

/// Returns the decrypted text of a data file such as "ItemConfig.txt", found by `FilePathMgr`. If the file is missing,
/// logs an error and returns nothing. Throws a CryptoError if it is damaged.
std::optional<std::string> readConfigFile(const std::string& fileName);

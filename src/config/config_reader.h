#pragma once
#include <optional>
#include <string>

/// The text of an encrypted data file ("ItemConfig.txt"), found through the search paths; nothing, with an error line,
/// when it is not there.
std::optional<std::string> readConfigFile(const std::string& fileName);

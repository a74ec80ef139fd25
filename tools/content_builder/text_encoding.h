#pragma once
#include <string_view>

/// Returns what is wrong with the encoding in which an editor has saved a table or script, for an error that begins with the
/// file's name. Empty for plain UTF-8.
std::string_view findEncodingError(std::string_view text);

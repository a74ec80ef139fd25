#pragma once
#include <string>

/// Whether a file opens as an archive that is not empty. What is in it is not read, however large it is.
bool isArchive(const std::string& path);

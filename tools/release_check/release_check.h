#pragma once
#include <string>
#include <vector>

/// Compares a built release with the one that players get from the resource server now. Returns a line for each mistake that
/// would keep players from getting the new release, or from playing it. `resources` is the folder for the resource server.
std::vector<std::string> findReleaseErrors(const std::string& resources);

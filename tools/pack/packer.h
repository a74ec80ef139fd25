#pragma once
#include <string>
#include <vector>

/// Turns a folder of content in its source form into
///     OUT/package    what the program is shipped with
///     OUT/resources  what the resource server serves
/// with the key of the build settings. The same content gives the same bytes, and only what changed is made again.
/// Gives the names of the files it made; throws at the first fault, with file and reason.
std::vector<std::string> packContent(const std::string& content, const std::string& out);

/// Where a bundle of this name lies in `resources`.
std::string bundleFile(std::string name);

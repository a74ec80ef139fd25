#pragma once
#include <string>
#include <vector>

struct BuildReport {
    std::vector<std::string> writtenFiles;    ///< names of files
    std::vector<std::string> errors;  ///< one line each: what the game will have to do without
};
/// Turns a folder of content in its source form into
///     OUT/package    what the program is shipped with
///     OUT/resources  what the resource server serves
/// with the key of the build settings. The same content gives the same bytes, and only what changed is made again.
/// Throws where no game can come of it.
BuildReport buildContent(const std::string& content, const std::string& out);

/// Where a bundle of this name lies in `resources`.
std::string bundleFile(std::string name);

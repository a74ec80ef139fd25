#pragma once
#include <string>
#include <vector>

/// The exit status of the program. With `BuildHasErrors` the game can start, but lacks something.
enum BuildStatus { BuildComplete = 0, BuildFailed = 1, BuildHasErrors = 2 };

struct BuildReport {
    std::vector<std::string> writtenFiles;  ///< archives by name, other files by their path below the output folder
    std::vector<std::string> errors;        ///< a line for each file that the game cannot use
};
/// Builds a folder of content into
///     OUT/package    files that are shipped with the program
///     OUT/resources  files for the resource server
/// Archives of tables and scripts are encrypted with the key of the build settings. The same content gives the same bytes, and
/// only changed archives are written. Throws if the game could not start with the result.
BuildReport buildContent(const std::string& content, const std::string& out);

/// Returns the file name of a bundle in `resources`.
std::string bundleFile(std::string name);

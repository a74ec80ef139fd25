#include "content_builder/content_build_stamp.h"

#include <fmt/format.h>
#include <sys/stat.h>

#include <filesystem>

#include "platform/files/json.h"
#include "platform/files/storage.h"
#include "platform/system/process.h"

static constexpr const char* StampFile = "build-stamp.txt";

/// Returns a line with path, size and time for each file.
static std::string describeFiles(const std::filesystem::path& folder, const std::vector<std::string>& files) {
    std::string lines;
    for (const std::string& file : files) {
        struct stat fileInfo {};
        ::stat((folder / file).c_str(), &fileInfo);
        lines += fmt::format("{} {} {} {}\n", file, fileInfo.st_size, fileInfo.st_mtim.tv_sec, fileInfo.st_mtim.tv_nsec);
    }
    return lines;
}

/// Returns the files of the content folder, and the absolute paths of files of this machine that bundles contain.
static std::vector<std::string> sourceFiles(const std::string& content) {
    std::vector<std::string> files = listFiles(content);
    try {
        const Value bundles = parseJson(readFile(content + "/bundles.json").value_or(""), "");
        for (const auto& [name, bundle] : mapOf(bundles))
            for (const auto& [asset, path] : mapOf(memberOf(bundle, "installed"))) files.push_back(path.as<std::string>());
    } catch (const std::exception&) {  // the content builder reports the error
    }
    return files;
}

/// The sources include the build settings and the content builder itself: a change of either requires a new build.
ContentBuildStamp::ContentBuildStamp(const std::string& content, std::string output, const std::string& settings)
    : mOutput(std::move(output)),
      mSources(describeFiles(content, sourceFiles(content)) +
               describeFiles("", {settings, pathBesideProgram("content_builder")})) {}

std::string ContentBuildStamp::state() const {
    std::vector<std::string> builtFiles = listFiles(mOutput);
    std::erase(builtFiles, StampFile);
    return mSources + describeFiles(mOutput, builtFiles);
}

bool ContentBuildStamp::isUpToDate() const { return readFile(mOutput + "/" + StampFile) == state(); }
void ContentBuildStamp::write() const { writeFile(mOutput + "/" + StampFile, state()); }

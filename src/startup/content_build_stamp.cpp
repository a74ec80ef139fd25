#include "startup/content_build_stamp.h"

#include <fmt/format.h>
#include <sys/stat.h>

#include <filesystem>

#include "platform/files/json.h"
#include "platform/files/storage.h"
#include "platform/system/process.h"

static constexpr const char* Name = "fine.txt";

static std::string describeFiles(const std::filesystem::path& folder, const std::vector<std::string>& files) {
    std::string all;
    for (const std::string& file : files) {
        struct stat about {};
        ::stat((folder / file).c_str(), &about);
        all += fmt::format("{} {} {} {}\n", file, about.st_size, about.st_mtim.tv_sec, about.st_mtim.tv_nsec);
    }
    return all;
}

/// Those of the folder, and by their whole paths those of this machine that bundles take.
static std::vector<std::string> sourceFiles(const std::string& content) {
    std::vector<std::string> files = listFiles(content);
    try {
        const Value bundles = parseJson(readFile(content + "/bundles.json").value_or(""), "");
        for (const auto& [name, bundle] : mapOf(bundles))
            for (const auto& [asset, path] : mapOf(memberOf(bundle, "installed"))) files.push_back(path.as<std::string>());
    } catch (const std::exception&) {  // the packer says what is wrong with it
    }
    return files;
}

/// Another packer may know other classes.
ContentBuildStamp::ContentBuildStamp(const std::string& content, std::string packed, const std::string& settings)
    : mOutput(std::move(packed)), mSources(describeFiles(content, sourceFiles(content)) + describeFiles("", {settings, pathBesideProgram("pack")})) {}

std::string ContentBuildStamp::state() const {
    std::vector<std::string> made = listFiles(mOutput);
    std::erase(made, Name);
    return mSources + describeFiles(mOutput, made);
}

bool ContentBuildStamp::isUpToDate() const { return readFile(mOutput + "/" + Name) == state(); }
void ContentBuildStamp::write() const { writeFile(mOutput + "/" + Name, state()); }

/*
 * Tells whether a packed folder still belongs to its sources, by comparing names, sizes and change
 * times instead of contents. The constructor records the sources, `put` stores that record
 * together with the state of the packed files, and `holds` compares it with the present. Construct
 * it before packing: a source that changes meanwhile then makes the next comparison fail.
 */
#include "startup/packing_stamp.h"

#include <fmt/format.h>
#include <sys/stat.h>

#include <filesystem>

#include "platform/files/json.h"
#include "platform/files/storage.h"
#include "platform/machine/process.h"

static constexpr const char* Name = "fine.txt";

static std::string stateOf(const std::filesystem::path& folder, const std::vector<std::string>& files) {
    std::string all;
    for (const std::string& file : files) {
        // Starts as zeros, so a file that does not exist gets a line of zeros, and its later
        // arrival changes the text.
        struct stat about {};
        ::stat((folder / file).c_str(), &about);
        all += fmt::format("{} {} {} {}\n", file, about.st_size, about.st_mtim.tv_sec, about.st_mtim.tv_nsec);
    }
    return all;
}

/// Those of the folder, and by their whole paths those of this machine that bundles take.
static std::vector<std::string> sourcesIn(const std::string& content) {
    std::vector<std::string> files = filesBelow(content);
    try {
        const Value bundles = parseJson(readFile(content + "/bundles.json").value_or(""), "");
        for (const auto& [name, bundle] : mapOf(bundles))
            for (const auto& [asset, path] : mapOf(memberOf(bundle, "installed"))) files.push_back(path.as<std::string>());
    } catch (const std::exception&) {  // the packer says what is wrong with it
    }
    // Whatever was gathered before a failure still counts.
    return files;
}

/// Another packer may know other classes.
PackingStamp::PackingStamp(const std::string& content, std::string packed, const std::string& settings)
    : mPacked(std::move(packed)), mSources(stateOf(content, sourcesIn(content)) + stateOf("", {settings, besideMe("pack")})) {}

std::string PackingStamp::state() const {
    std::vector<std::string> made = filesBelow(mPacked);
    // The stamp lies in the folder it describes; counted in, writing it would change the state it
    // records.
    std::erase(made, Name);
    return mSources + stateOf(mPacked, made);
}

// Without a stamp `readFile` gives no value, which equals no text.
bool PackingStamp::holds() const { return readFile(mPacked + "/" + Name) == state(); }
void PackingStamp::put() const { writeFile(mPacked + "/" + Name, state()); }

/*
 * Holds the header of a freshly built release against the one on the resource server, then checks
 * that the published files match their own header and can be read with the current build settings.
 * Faults of the release become lines in the result, while a failed connection is thrown, so the
 * caller can tell the two apart. Nothing is compared when the server has no header yet.
 */
#include "release_check/release_check.h"

#include <fmt/format.h>

#include <algorithm>
#include <optional>
#include <random>

#include "foundation/aes_utils.h"
#include "foundation/build_settings.h"
#include "foundation/script_paths.h"
#include "platform/files/cipher.h"
#include "platform/files/zip.h"
#include "platform/system/web_request.h"
#include "startup/release_manifest.h"

/// Returns a file of the resource server, or nullopt if it has none of this name.
static std::optional<std::string> download(const std::string& file) {
    const std::string folder = BuildSettings::get().text("resourceUrl");
    const std::string url = folder + (folder.ends_with('/') ? "" : "/") + file;
    const auto request = WebRequest::get(url + "?" + std::to_string(std::random_device()()));  // not from a cache
    while (!request->done()) WebRequest::waitForActivity();
    // Only this result means that the file is absent. Other failures must throw, or an unreachable
    // server would look like one without a release.
    if (request->result() == WebRequest::Result::ProtocolError) return std::nullopt;
    if (request->result() != WebRequest::Result::Success) throw IoError(url + ": " + request->error());
    return request->bytes;
}

/// Returns whether a program with the current build settings can read the archives of tables and scripts.
static bool isReadable(const std::string& tables, const std::string& scripts) {
    const ZipReader tableArchive(tables, "Configs.bin"), scriptArchive(scripts, "Lua.bin");
    const auto isDecrypted = [&](const std::string& name) {
        // Only a CryptoError counts as a wrong key; other exceptions go on to the caller.
        try {
            Util::AESUtils::AESDecrypt(tableArchive.read(name).value());
            return true;
        } catch (const CryptoError&) {
            return false;
        }
    };
    // The scripts are not decrypted: their archive passes if it holds an entry under the path that
    // scriptPath gives for the main module.
    const auto& modules = scriptArchive.names();
    return std::ranges::all_of(tableArchive.names(), isDecrypted) &&
           std::ranges::find(modules, scriptPath("logic.main")) != modules.end();
}

std::vector<std::string> findReleaseErrors(const std::string& resources) {
    AppHeader built, published;
    built.LoadFromFile(resources + "/" + AppHeader::ResHdrFileName);
    const auto header = download(AppHeader::ResHdrFileName);
    if (!header) return {};  // this is the first release
    published.LoadFromBytes(*header);

    std::vector<std::string> errors;
    const auto compare = [&](const char* name, const std::string& now, const std::string& before) {
        // The published version comes first: with 1.3.0 published and 1.2.0 built, the published
        // one is newer and a line is added.
        if (isNewerVersion(before, now))
            errors.push_back(fmt::format("{} {} is lower than the published {}: players keep what they have", name, now, before));
    };
    compare("AppVersion", built.appVersion, published.appVersion);
    compare("ResVersion", built.resVsersion, published.resVsersion);
    const bool needsNewProgram = isNewerVersion(built.appVersion, published.appVersion);
    if (needsNewProgram && built.appUrl.empty())
        errors.push_back("AppUrl is missing: players of AppVersion " + published.appVersion + " cannot find the new program");

    // A file that the server lacks becomes empty text and is then judged by its checksum like a
    // wrong one.
    const std::string tables = download("Configs.bin").value_or(""), scripts = download("Lua.bin").value_or("");
    const std::string bundles = download(AssetMd5Mgr::FileName).value_or("");
    // The checksums come first, so archives are opened only when they match the header. With a
    // higher AppVersion the keys may differ, because players need a new program anyway.
    if (md5Hex(tables) != published.configVersion || md5Hex(scripts) != published.luaCodeVersion ||
        md5Hex(bundles) != published.assetBundleVersion)
        errors.push_back("the files on the resource server do not belong together: copy all of them again, Header.bin last");
    else if (!needsNewProgram && !isReadable(tables, scripts))
        errors.push_back("the published release has other keys, so the programs of the players cannot read this one: "
                         "use the same build settings, or raise AppVersion");
    return errors;
}

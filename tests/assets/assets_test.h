#pragma once
#include "game_test.h"
#include "platform/files/storage.h"
#include "platform/files/zip.h"
#include "platform/system/device.h"

/// Base of tests that load bundles from a downloads folder.
class AssetsTest : public GameTest {
   protected:
    AssetsTest() { device().dataFolder = path(""); }
    ~AssetsTest() override { device() = {}; }

    /// Creates a bundle with an asset for each name. All have the same kind and the same content.
    void bundle(const std::string& key, const std::string& kind, const std::vector<std::string>& names,
                const std::string& bytes, const std::string& scenes = "[]") {
        std::string assets;
        for (const std::string& name : names)
            assets += fmt::format("{}\"{}\": {{\"kind\": \"{}\", \"file\": \"a\"}}", assets.empty() ? "" : ", ", name, kind);
        writeFile(path("AssetBundle/" + key),
                  makeZip({{"index.json", "{\"assets\": {" + assets + "}, \"scenes\": " + scenes + "}"}, {"a", bytes}}));
    }
    /// Writes the manifest, which lists the dependencies of each bundle.
    void manifest(const std::string& json) { bundle("AssetBundle", "text", {"AssetBundleManifest"}, json); }
};

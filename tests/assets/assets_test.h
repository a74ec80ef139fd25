#pragma once
#include "game_test.h"
#include "platform/files/storage.h"
#include "platform/files/zip.h"
#include "platform/system/device.h"

/// A folder of downloads with bundles in it.
class AssetsTest : public GameTest {
   protected:
    AssetsTest() { device().dataFolder = path(""); }
    ~AssetsTest() override { device() = {}; }

    /// One asset for each name, of the given kind.
    void bundle(const std::string& key, const std::string& kind, const std::vector<std::string>& names,
                const std::string& bytes, const std::string& scenes = "[]") {
        std::string assets;
        for (const std::string& name : names)
            assets += fmt::format("{}\"{}\": {{\"kind\": \"{}\", \"file\": \"a\"}}", assets.empty() ? "" : ", ", name, kind);
        writeFile(path("AssetBundle/" + key),
                  makeZip({{"index.json", "{\"assets\": {" + assets + "}, \"scenes\": " + scenes + "}"}, {"a", bytes}}));
    }
    /// Which bundle needs which.
    void manifest(const std::string& json) { bundle("AssetBundle", "text", {"AssetBundleManifest"}, json); }
};

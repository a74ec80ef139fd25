#pragma once
#include <string>
#include <vector>

#include "platform/value.h"

/// The resource folders of the running program, the bundles that are loaded first, and the atlases by their key.
struct ResConfig {
    static constexpr const char* resoucesDirName = "AssetBundle/";
    static std::string internalResDir();  ///< installed with the program, read-only
    static std::string externalResDir();  ///< the installed release, written by updates only
    static std::string scriptFilesDir();  ///< written by scripts

    /// Names of the bundles to load before scripts open their first screen.
    static std::vector<std::string>& sPreLoadBundles();

    struct ResAtlas {
        std::string bundleName, atlasName;
    };
    static OrderedMap<std::string, ResAtlas>& sAtlasDict();
    static void CreateAtlasRes();  ///< fills `sAtlasDict`
};

/// The folder of the bundles and the names of its files.
struct AssetBundleConfig {
    static constexpr const char* SUFFIX = ".ab";
    static constexpr const char* ASSET_FILENAME = "AssetBundle";  ///< the manifest: all bundles and their dependencies
    static constexpr const char* AssetMd5Config = "Md5Config.txt";
    static std::string AssetBundle_PATH() { return ResConfig::externalResDir(); }
};

struct AppConfig {
    static inline std::string Channel = "google";  ///< distribution channel; replaced by that of the installed release
};

#pragma once
#include <string>
#include <vector>

#include "platform/value.h"

/// Where the resources of the running program lie, and which of them are asked for by a key.
struct ResConfig {
    static constexpr const char* resoucesDirName = "AssetBundle/";
    static std::string internalResDir();  ///< came with the program
    static std::string externalResDir();  ///< written by updates

    /// Bundles that are loaded before the first screen of the scripts.
    static std::vector<std::string>& sPreLoadBundles();

    struct ResAtlas {
        std::string bundleName, atlasName;
    };
    static OrderedMap<std::string, ResAtlas>& sAtlasDict();
    static void CreateAtlasRes();
};

/// How the files of bundles are named.
struct AssetBundleConfig {
    static constexpr const char* SUFFIX = ".ab";
    static constexpr const char* ASSET_FILENAME = "AssetBundle";  ///< lists every bundle and what it needs
    static constexpr const char* AssetMd5Config = "Md5Config.txt";
    static std::string AssetBundle_PATH() { return ResConfig::externalResDir(); }
};

struct AppConfig {
    static inline std::string Channel = "google";  ///< who distributes the game; the version header replaces it
};

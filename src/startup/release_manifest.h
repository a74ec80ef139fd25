#pragma once
#include <string>
#include <string_view>
#include <vector>

#include "foundation/res_config.h"
#include "platform/value.h"

// The two small texts that describe a folder of resources, on the server, in the package and on the device.

/// True when version `a` comes after `b`, field by field: 1.10 is newer than 1.9.
bool isNewerVersion(std::string_view a, std::string_view b);

/// "Header.bin": which version the folder holds, and one label for each kind of content that changes with it. Reading
/// throws a FormatError and leaves members that the text does not name as they are.
struct AppHeader {
    static constexpr const char* ResHdrFileName = "Header.bin";

    std::string appVersion = "0.0.0", resVsersion = "0.0.0";
    int32_t mAppVersion = 0, mResVersion = 0;  ///< one number for log lines; it does not order versions
    std::string appUrl;                        ///< where a newer application is to be had
    std::string resourceBaseUrl;               ///< the folder on the server
    std::string channel;
    std::string assetBundleVersion, configVersion, luaCodeVersion;  ///< the labels
    std::string mData;                                              ///< the text that was read last

    /// Every kind of content is there.
    bool hasAllContent() const { return !assetBundleVersion.empty() && !configVersion.empty() && !luaCodeVersion.empty(); }
    void LoadFromFile(const std::string& path);
    void LoadFromBytes(const std::string& bytes);
    void SetValue(const std::string& key, const std::string& value);
    void WriteToFile(const std::string& path) const;
    std::string text(const std::string& writtenAt) const;
};

/// One bundle in a list.
struct AssetMd5Cfg {
    std::string mAssetName;  ///< its path in the folder
    std::string mMd5;
    double length = 0;  ///< kilobytes
    std::string ToString() const;
};

/// "Md5Config.txt": the bundles of a folder, walked from the text's end to its beginning. Bundles are the same when
/// their digests have the same text.
struct AssetMd5Mgr {
    static constexpr const char* FileName = AssetBundleConfig::AssetMd5Config;

    OrderedMap<std::string, AssetMd5Cfg> mAssetDict;
    std::string mData;  ///< the text that was read last

    void LoadFromFile(const std::string& path);
    /// Takes the place of what was there. Throws a FormatError, also for a name that no bundle may have, and then
    /// changes nothing.
    void LoadFromBytes(const std::string& bytes);
    std::string text() const;
    /// What `target` lacks or has in another form.
    std::vector<AssetMd5Cfg> GetDifferentList(const AssetMd5Mgr& target) const;
};

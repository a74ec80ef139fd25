#pragma once
#include <string>
#include <string_view>
#include <vector>

#include "foundation/res_config.h"
#include "platform/value.h"

// The two manifests of a release, which is a folder of resources on the server, in the package or on the device.

/// Returns whether version `a` is newer than `b`, field by field: 1.10 is newer than 1.9.
bool isNewerVersion(std::string_view a, std::string_view b);

/// The manifest "Header.bin": the version of the release, and a version for each kind of content. Loading throws a
/// FormatError for invalid text, and keeps the values of members that the text does not contain.
struct AppHeader {
    static constexpr const char* ResHdrFileName = "Header.bin";

    std::string appVersion = "0.0.0", resVsersion = "0.0.0";
    int32_t mAppVersion = 0, mResVersion = 0;  ///< the versions as numbers for the log; never compare these
    std::string appUrl;                        ///< download page of a newer program
    std::string resourceBaseUrl;               ///< URL of the release's folder on the server
    std::string channel;
    std::string assetBundleVersion, configVersion, luaCodeVersion;  ///< empty: the release lacks this content
    std::string mData;                                              ///< the text that was loaded last

    bool hasAllContent() const { return !assetBundleVersion.empty() && !configVersion.empty() && !luaCodeVersion.empty(); }
    void LoadFromBytes(const std::string& bytes);
    void SetValue(const std::string& key, const std::string& value);
    void WriteToFile(const std::string& path) const;
    std::string text(const std::string& writtenAt) const;
};

/// An entry of the bundle list.
struct AssetMd5Cfg {
    std::string mAssetName;  ///< path in the release's folder
    std::string mMd5;
    double length = 0;  ///< kilobytes
    std::string ToString() const;
};

/// The manifest "Md5Config.txt": the bundles of a release with their digests. The last line of the text is the first
/// entry.
struct AssetMd5Mgr {
    static constexpr const char* FileName = AssetBundleConfig::AssetMd5Config;

    OrderedMap<std::string, AssetMd5Cfg> mAssetDict;
    std::string mData;  ///< the text that was loaded last

    /// Replaces all entries. Throws a FormatError for invalid text or bundle names, and then changes nothing.
    void LoadFromBytes(const std::string& bytes);
    std::string text() const;
    /// Returns the entries that `target` lacks or has with another digest.
    std::vector<AssetMd5Cfg> GetDifferentList(const AssetMd5Mgr& target) const;
};

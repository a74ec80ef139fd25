/*
 * Reads, checks and writes the two text manifests of a release, and compares versions and bundle
 * lists. Both loaders drop a byte-order mark, cut the text into lines and walk from the last line
 * to the first, so the upper of two lines for the same key or bundle wins. The header maps its
 * keys to members through one table that also serves writing; the bundle list checks each name and
 * size before it replaces its entries.
 */
#include "startup/release_manifest.h"

#include <fmt/format.h>

#include <charconv>
#include <ctime>

#include "foundation/log.h"
#include "foundation/string_utils.h"
#include "platform/files/storage.h"

namespace {
// As `split` drops empty parts, four tabs in a row separate two columns just as two tabs do.
constexpr std::string_view Delimiter = "\t\t";

/// Splits a text at each separator and leaves out empty parts.
std::vector<std::string_view> split(std::string_view text, std::string_view separator) {
    // The parts point into `text`, which has to outlive them.
    std::vector<std::string_view> parts;
    while (!text.empty()) {
        const size_t end = std::min(text.find(separator), text.size());
        if (end > 0) parts.push_back(text.substr(0, end));
        // The last part has no separator behind it, and removing more than is left would be
        // undefined, hence the minimum.
        text.remove_prefix(std::min(end + separator.size(), text.size()));
    }
    return parts;
}

std::vector<std::string_view> linesOf(std::string_view text) {
    auto lines = split(text, "\n");
    for (auto& line : lines)
        if (line.ends_with('\r')) line.remove_suffix(1);
    // Runs after the carriage returns are cut off, so that blank lines with Windows line ends
    // vanish too.
    std::erase(lines, "");
    return lines;
}

std::string_view trimmed(std::string_view text) {
    const size_t first = text.find_first_not_of(" \t\r\n\v\f");
    return first == text.npos ? "" : text.substr(first, text.find_last_not_of(" \t\r\n\v\f") - first + 1);
}

double readNumber(std::string_view text) {
    double number = 0;
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
    // The whole text must be a number: "12kb" stops at the "k" and is refused. "nan" and "inf"
    // pass, so callers have to check the range.
    if (error != std::errc() || end != text.data() + text.size())
        throw FormatError("\"" + std::string(text) + "\" is not a number");
    return number;
}

/// Returns a version as one number: the last field has the weight 1, each field before it 499 more than the next.
int32_t versionCode(std::string_view version) {
    const auto fields = StringUtils::ToVersionCodeArray(version);
    // The weights are 1, 500, 999 and so on: 1.2.3 becomes 3 + 2 * 500 + 999 = 2002. Different
    // versions can share a number, as 1.0.1 and 0.2.0 both give 1000. Unsigned arithmetic makes
    // large fields wrap around instead of overflowing.
    uint32_t code = 0, weight = 1;
    for (auto field = fields.rbegin(); field != fields.rend(); ++field, weight += 499)
        code += static_cast<uint32_t>(*field) * weight;
    return static_cast<int32_t>(code);
}

/// Checks a bundle name from the server, which becomes a path: it must not leave the folder or name another kind of file.
bool isBundleName(std::string_view name) {
    return isSafePath(name) && (name.ends_with(AssetBundleConfig::SUFFIX) || name == AssetBundleConfig::ASSET_FILENAME);
}

// The pointer to a member lets `SetValue` and `text` share one table, so a new key needs only a
// new row.
struct HeaderKey {
    const char* name;
    std::string AppHeader::*member;
    bool isContentVersion = false;
};
// The order is that of the written text. `SetValue` takes the first row whose name ends the key,
// so a new name must not end with an earlier one.
constexpr HeaderKey HeaderKeys[] = {
    {"AppVersion", &AppHeader::appVersion},
    {"AppUrl", &AppHeader::appUrl},
    {"ResVersion", &AppHeader::resVsersion},
    {"ResUrl", &AppHeader::resourceBaseUrl},
    {"Channel", &AppHeader::channel},
    {"AssetBundle", &AppHeader::assetBundleVersion, true},
    {"Configs", &AppHeader::configVersion, true},
    {"Lua", &AppHeader::luaCodeVersion, true},
};
}  // namespace

bool isNewerVersion(std::string_view a, std::string_view b) {
    auto left = StringUtils::ToVersionCodeArray(a), right = StringUtils::ToVersionCodeArray(b);
    const size_t count = std::max(left.size(), right.size());
    // Missing fields become 0, so 1.2 and 1.2.0 are equal; unpadded, the longer one would count as
    // newer. The vectors then compare field by field as numbers.
    left.resize(count);
    right.resize(count);
    return left > right;
}

void AppHeader::LoadFromFile(const std::string& path) { LoadFromBytes(readRequiredFile(path)); }

/// Reads the lines from last to first, so that the first of two lines with the same key wins.
void AppHeader::LoadFromBytes(const std::string& bytes) {
    constexpr size_t SizeLimit = 1 << 16;  // in bytes
    if (bytes.empty()) throw FormatError("the version header is empty");
    if (bytes.size() > SizeLimit) throw FormatError("the version header is too large");
    mData = StringUtils::RemoveUTF8BOM(bytes);
    // The lines point into `mData`, which must not change until the loop is over.
    auto lines = linesOf(mData);
    // Drops the comment lines that `text` writes, and silently whatever else has no delimiter.
    std::erase_if(lines, [](std::string_view line) { return line.find(Delimiter) == line.npos; });
    Log::d("Appheader  str=", fmt::to_string(fmt::join(lines, " ")));
    for (auto line = lines.rbegin(); line != lines.rend(); ++line) {
        const size_t at = line->find(Delimiter);
        SetValue(std::string(line->substr(0, at)), std::string(line->substr(at + Delimiter.size())));
    }
    // Comes after the loop, as the version lines may stand anywhere in the text.
    mAppVersion = versionCode(appVersion);
    mResVersion = versionCode(resVsersion);
}

void AppHeader::SetValue(const std::string& key, const std::string& value) {
    for (const HeaderKey& headerKey : HeaderKeys) {
        // Only the end of the key has to match: "MyAppUrl" also sets `appUrl`.
        if (!key.ends_with(headerKey.name)) continue;
        const auto parts = split(value, Delimiter);
        if (parts.empty()) throw FormatError("the version header has no value for " + key);
        // Further columns are ignored: of "1.2", two tabs and "note", only "1.2" is kept.
        this->*headerKey.member = trimmed(parts[0]);
        return;
    }
    // An unknown key fails the loading, so a header with a new key cannot be read by a program
    // that lacks its row.
    throw FormatError("the version header has an unknown key: " + key);
}

void AppHeader::WriteToFile(const std::string& path) const {
    Log::d("WriteTo File  path=", path);
    const std::time_t now = std::time(nullptr);
    std::tm local{};
    localtime_r(&now, &local);
    char written[32];
    std::strftime(written, sizeof written, "%Y-%m-%d %H:%M:%S", &local);
    // The time goes into a comment line only and is skipped when the header is loaded.
    writeFile(path, text(written));
}

/// Leaves out keys without a value, because loading them would fail.
std::string AppHeader::text(const std::string& writtenAt) const {
    std::string text =
        "/********** Generated by resource builder automatically **************/\r\n"
        "/********** !!! DO NOT MODIFY !!! **************/\r\n\r\n"
        "/********** " + writtenAt + " **************/\r\n\r\n";
    for (const HeaderKey& key : HeaderKeys) {
        if ((this->*key.member).empty()) continue;
        text += key.name + std::string(Delimiter) + this->*key.member + "\r\n";
        // The blank lines only group the text for readers, as loading drops them.
        if (!key.isContentVersion) text += "\r\n";
    }
    return text;
}

std::string AssetMd5Cfg::ToString() const { return Log::join("Name=", mAssetName, " md5=", mMd5, " len=", length); }

void AssetMd5Mgr::LoadFromFile(const std::string& path) { LoadFromBytes(readRequiredFile(path)); }

void AssetMd5Mgr::LoadFromBytes(const std::string& bytes) {
    if (bytes.empty()) throw FormatError("the list of bundles is empty");
    // Filled aside and moved in at the end, so an exception in the loop leaves the old entries and
    // `mData` as they were.
    OrderedMap<std::string, AssetMd5Cfg> entries;
    const std::string_view text = StringUtils::RemoveUTF8BOM(bytes);
    const auto lines = linesOf(text);
    for (auto line = lines.rbegin(); line != lines.rend(); ++line) {
        const auto parts = split(*line, Delimiter);
        if (parts.size() < 3) throw FormatError("the list of bundles has a line without name, digest and size");
        if (!isBundleName(parts[0])) throw FormatError("a bundle may not be named \"" + std::string(parts[0]) + "\"");
        const std::string name(parts[0]);
        const auto length = readNumber(parts[2]);
        // Phrased as a negation because comparisons with "nan" are false, so the plain opposite
        // would let it through.
        if (!(length >= 0 && length < 1e12)) throw FormatError("the bundle " + name + " has no size");  // also "nan"
        entries[name] = {name, std::string(parts[1]), length};
    }
    mAssetDict = std::move(entries);
    mData = text;
}

std::string AssetMd5Mgr::text() const {
    std::string text;
    // Writes the last entry first, which is the order that `LoadFromBytes` turns round again. The
    // test comes before the decrement, so the unsigned index ends properly and an empty list gives
    // an empty text.
    for (size_t i = mAssetDict.size(); i-- > 0;) {
        const AssetMd5Cfg& bundle = mAssetDict.nth(i)->second;
        text += Log::join(bundle.mAssetName, Delimiter, bundle.mMd5, Delimiter, bundle.length, "\n");
    }
    return text;
}

std::vector<AssetMd5Cfg> AssetMd5Mgr::GetDifferentList(const AssetMd5Mgr& target) const {
    std::vector<AssetMd5Cfg> different;
    for (const auto& [name, bundle] : mAssetDict) {
        const auto found = target.mAssetDict.find(name);
        // The digest alone decides; a different size is not looked at. Entries that only `target`
        // has are not reported, so which list is asked matters: the old one gives what is
        // outdated, the new one what has to be fetched.
        if (found != target.mAssetDict.end() && found->second.mMd5 == bundle.mMd5) continue;
        if (found != target.mAssetDict.end())
            Log::d("目标文件没有对齐的  targetAsset=", found->second.ToString(), " oldAsset=", bundle.ToString());
        else
            Log::d("目标文件没有的  oldAsset=", bundle.ToString());
        different.push_back(bundle);
    }
    return different;
}

#include "server/accounts.h"

#include <fmt/format.h>
#include <google/protobuf/util/json_util.h>
#include <openssl/evp.h>
#include <openssl/rand.h>
#include <sys/file.h>
#include <sys/stat.h>

#include <array>
#include <filesystem>

#include "platform/error.h"
#include "platform/files/storage.h"
#include "platform/log.h"

namespace fs = std::filesystem;
namespace json = google::protobuf::util;

namespace server {

using Digest = std::array<uint8_t, 16>;

static bool isSalt(std::string_view text) {
    return text.size() == 2 * sizeof(Digest) && text.find_first_not_of("0123456789abcdef") == text.npos;
}

AccountFiles::AccountFiles(std::string folder) : mFolder(std::move(folder)) {
    removeInterruptedWrites(mFolder);
    readSalt();
    mLockFile.reset(std::fopen((mFolder + "/lock").c_str(), "we"));
}

/// Reads the folder's salt, or creates one in a new folder.
void AccountFiles::readSalt() {
    const std::string path = mFolder + "/salt";
    const auto stored = readFile(path);
    if (stored && isSalt(*stored)) {
        mSalt = *stored;
        return;
    }
    if (!names().empty()) throw IoError(path + " is missing or damaged: account files cannot be found without it");
    if (stored) removeFiles(path);
    Digest bytes;
    if (RAND_bytes(bytes.data(), static_cast<int>(bytes.size())) != 1) throw CryptoError("no random bytes");
    mSalt = fmt::format("{:02x}", fmt::join(bytes, ""));
    if (!createFile(path, mSalt)) mSalt = readFile(path).value();  // another server has created it at the same time
}

std::string AccountFiles::nameFor(std::string_view code) const {
    // Slow on purpose: login codes are short and could otherwise be guessed from the file names.
    constexpr int Rounds = 10'000;
    Digest bytes;
    if (PKCS5_PBKDF2_HMAC(code.data(), static_cast<int>(code.size()), reinterpret_cast<const uint8_t*>(mSalt.data()),
                          static_cast<int>(mSalt.size()), Rounds, EVP_sha256(), static_cast<int>(bytes.size()),
                          bytes.data()) != 1)
        throw CryptoError("a login code has no digest");
    return fmt::format("{:02x}", fmt::join(bytes, ""));
}

std::vector<std::string> AccountFiles::names() const {
    std::vector<std::string> names;
    std::error_code missing;  // the folder is created with the first file
    for (const auto& file : fs::directory_iterator(mFolder, missing))
        if (file.path().extension() == ".json") names.push_back(file.path().stem());
    return names;
}

AccountFiles::Lock::Lock(const AccountFiles& files) : mFile(files.mLockFile ? ::fileno(files.mLockFile.get()) : -1) {
    ::flock(mFile, LOCK_EX);
}
AccountFiles::Lock::~Lock() { ::flock(mFile, LOCK_UN); }

AccountFiles::Version AccountFiles::versionOf(const std::string& name) const {
    struct stat about {};
    if (::stat(pathOf(name).c_str(), &about) != 0) return {};
    return {about.st_mtim.tv_sec, about.st_mtim.tv_nsec, about.st_ino};
}

bool AccountFiles::has(const std::string& name) const { return fileExists(pathOf(name)); }

std::optional<Account> AccountFiles::readChanged(const std::string& name) {
    const std::string path = pathOf(name);
    const Version version = versionOf(name);
    if (version.inode == 0 || version == mVersions[name]) return std::nullopt;
    mVersions[name] = version;
    const std::string text = readFile(path).value_or("");
    Account account;
    auto status = json::JsonStringToMessage(text, &account);
    if (status.ok() && account.id() > 0) return account;
    const std::string error = status.ToString();  // the first line is the reason, the others quote the text
    const std::string reason = status.ok() ? "it has no id" : error.substr(0, error.find('\n'));

    json::JsonParseOptions options;
    options.ignore_unknown_fields = true;  // of a newer server, or misspelt by hand
    account.Clear();
    status = json::JsonStringToMessage(text, &account, options);
    if (status.ok() && account.id() > 0) {
        keepCopy(name, reason);
        return account;
    }
    logError(fmt::format("server: {} is damaged, renamed to {}: {}", path, renameDamaged(path), reason));
    return std::nullopt;
}

void AccountFiles::keepCopy(const std::string& name, const std::string& reason) const {
    const std::string path = pathOf(name), text = readFile(path).value_or("");
    std::string copy = path + ".before";
    for (int number = 2; !createFile(copy, text); ++number) {
        if (readFile(copy) == text) return;  // the account was not saved since the last start
        copy = fmt::format("{}.before{}", path, number);
    }
    logWarning(fmt::format("server: {} loses data, copied to {}: {}", path, copy, reason));
}

void AccountFiles::save(const std::string& name, const Account& account) {
    json::JsonPrintOptions options;
    options.add_whitespace = true;
    std::string text;
    const auto status = json::MessageToJsonString(account, &text, options);
    if (!status.ok()) throw FormatError(status.ToString());
    writeFile(pathOf(name), text);
    mVersions[name] = versionOf(name);
}

void AccountFiles::remove(const std::string& name) {
    fs::remove(pathOf(name));
    mVersions.erase(name);
}

}  // namespace server

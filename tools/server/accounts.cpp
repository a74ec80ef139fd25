#include "server/accounts.h"

#include <fmt/format.h>
#include <google/protobuf/util/json_util.h>
#include <openssl/evp.h>
#include <openssl/rand.h>

#include <array>
#include <filesystem>

#include "platform/error.h"
#include "platform/log.h"
#include "platform/storage.h"

namespace fs = std::filesystem;
namespace json = google::protobuf::util;

namespace server {

using Digest = std::array<uint8_t, 16>;

AccountFiles::AccountFiles(std::string folder) : mFolder(std::move(folder)) {
    const std::string path = mFolder + "/salt";
    if (const auto salt = readFile(path)) {
        mSalt = *salt;
        return;
    }
    Digest bytes;
    if (RAND_bytes(bytes.data(), static_cast<int>(bytes.size())) != 1) throw CryptoError("no random bytes");
    mSalt = fmt::format("{:02x}", fmt::join(bytes, ""));
    writeFile(path, mSalt);
}

std::string AccountFiles::nameFor(std::string_view code) const {
    // Slow on purpose: codes are short, and whoever has the files should not find them by trying.
    constexpr int Rounds = 10'000;
    Digest bytes;
    if (PKCS5_PBKDF2_HMAC(code.data(), static_cast<int>(code.size()), reinterpret_cast<const uint8_t*>(mSalt.data()),
                          static_cast<int>(mSalt.size()), Rounds, EVP_sha256(), static_cast<int>(bytes.size()),
                          bytes.data()) != 1)
        throw CryptoError("a login code has no digest");
    return fmt::format("{:02x}", fmt::join(bytes, ""));
}

std::map<std::string, Account> AccountFiles::load() const {
    std::map<std::string, Account> accounts;
    for (const auto& file : fs::directory_iterator(mFolder)) {
        if (file.path().extension() != ".json") continue;
        Account account;
        const auto status = json::JsonStringToMessage(readFile(file.path()).value_or(""), &account);
        if (status.ok()) {
            accounts.emplace(file.path().stem(), std::move(account));
        } else {
            logError("server: " + file.path().string() + " is damaged and put aside: " + status.ToString());
            fs::rename(file.path(), file.path().string() + ".damaged");
        }
    }
    return accounts;
}

void AccountFiles::save(const std::string& name, const Account& account) const {
    json::JsonPrintOptions options;
    options.add_whitespace = true;
    std::string text;
    const auto status = json::MessageToJsonString(account, &text, options);
    if (!status.ok()) throw FormatError(status.ToString());
    writeFile(pathOf(name), text);
}

void AccountFiles::remove(const std::string& name) const { fs::remove(pathOf(name)); }

}  // namespace server

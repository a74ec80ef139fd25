#include "server/accounts.h"

#include <fmt/format.h>
#include <google/protobuf/util/json_util.h>
#include <openssl/evp.h>
#include <openssl/rand.h>

#include <array>

#include "platform/error.h"
#include "platform/log.h"

namespace fs = std::filesystem;
namespace json = google::protobuf::util;

namespace server {

using Digest = std::array<uint8_t, 16>;

static bool isSalt(std::string_view text) {
    return text.size() == 2 * sizeof(Digest) && text.find_first_not_of("0123456789abcdef") == text.npos;
}

AccountFiles::AccountFiles(const std::string& folder) : mFolder(folder), mLock(folder) {
    const std::string path = mFolder + "/salt";
    mSalt = readFile(path).value_or("");
    if (isSalt(mSalt)) return;
    if (!names().empty()) throw IoError(path + " is missing or damaged: account files cannot be found without it");
    Digest bytes;
    if (RAND_bytes(bytes.data(), static_cast<int>(bytes.size())) != 1) throw CryptoError("no random bytes");
    mSalt = fmt::format("{:02x}", fmt::join(bytes, ""));
    writeFile(path, mSalt);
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
    std::error_code missing;  // the folder, if it could not be created
    for (const auto& file : fs::directory_iterator(mFolder, missing))
        if (file.path().extension() == ".json") names.push_back(file.path().stem());
    return names;
}

std::optional<Account> AccountFiles::readChanged(const std::string& name) {
    const std::string path = pathOf(name);
    std::error_code missing;
    const fs::file_time_type time = fs::last_write_time(path, missing);
    if (missing || time == mFileTimes[name]) return std::nullopt;
    mFileTimes[name] = time;
    Account account;
    json::JsonParseOptions options;
    options.ignore_unknown_fields = true;  // of other versions of the server
    const auto status = json::JsonStringToMessage(readFile(path).value_or(""), &account, options);
    if (status.ok() && account.id() > 0) return account;
    const std::string error = status.ToString();  // the first line is the reason, the others quote the text
    const std::string reason = status.ok() ? "it has no id" : error.substr(0, error.find('\n'));
    logError(fmt::format("server: {} is damaged, renamed to {}: {}", path, renameDamaged(path), reason));
    return std::nullopt;
}

void AccountFiles::save(const std::string& name, const Account& account) {
    json::JsonPrintOptions options;
    options.add_whitespace = true;
    std::string text;
    const auto status = json::MessageToJsonString(account, &text, options);
    if (!status.ok()) throw FormatError(status.ToString());
    if (readFile(pathOf(name)) == text) return;
    writeFile(pathOf(name), text);
    mFileTimes[name] = fs::last_write_time(pathOf(name));
}

void AccountFiles::remove(const std::string& name) {
    fs::remove(pathOf(name));
    mFileTimes.erase(name);
}

}  // namespace server

#include "config/config_reader.h"

#include "foundation/aes_utils.h"
#include "foundation/file_util.h"
#include "foundation/log.h"

std::optional<std::string> readConfigFile(const std::string& fileName) {
    const auto bytes = FileUtil::readResource(fileName);
    if (!bytes) {
        Log::e("读取配置失败......fileName=", fileName);
        return std::nullopt;
    }
    try {
        return Util::AESUtils::AESDecrypt(*bytes);
    } catch (const CryptoError& error) {
        throw CryptoError(fileName + ": " + error.what());
    }
}

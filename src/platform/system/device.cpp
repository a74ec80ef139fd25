#include "platform/system/device.h"

#include <fmt/format.h>

#include <cstdlib>
#include <random>
#include <string_view>

#include "platform/files/storage.h"

Device& device() {
    static Device instance;
    return instance;
}

std::string storedDeviceId() {
    std::string id = protectedSettings().text("deviceId");
    if (!id.empty()) return id;
    std::random_device source;
    id = fmt::format("{:08x}{:08x}{:08x}{:08x}", source(), source(), source(), source());
    protectedSettings().set("deviceId", id);
    protectedSettings().save();
    return id;
}

int systemLanguage() {
    for (const char* setting : {"LC_ALL", "LC_MESSAGES", "LANG"}) {  // each overrides the next
        const std::string_view language = std::getenv(setting) ? std::getenv(setting) : "";
        if (language.empty()) continue;
        for (const char* traditional : {"zh_TW", "zh_HK", "zh_MO"})
            if (language.starts_with(traditional)) return 41;
        return language.starts_with("zh") ? 40 : 10;
    }
    return 10;
}

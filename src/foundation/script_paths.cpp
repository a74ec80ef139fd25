#include "foundation/script_paths.h"

#include <algorithm>

#include "foundation/build_settings.h"

static std::string scrambledName(std::string_view name) {
    const int64_t shift = BuildSettings::get().number("scrambleShift");
    const int64_t limit = BuildSettings::get().number("scrambleLimit");
    std::string scrambled(name);
    for (char& byte : scrambled)
        byte = static_cast<char>(byte - shift - (static_cast<signed char>(byte) < limit ? 1 : 0));
    return scrambled;
}

/// Splits "logic.main" into the folder "logic/" and the name "main".
static std::pair<std::string, std::string_view> splitModule(std::string_view module) {
    const size_t name = module.rfind('.') + 1;  // 0 without a dot
    std::string folder(module.substr(0, name));
    std::ranges::replace(folder, '.', '/');
    return {std::move(folder), module.substr(name)};
}

std::string scriptPath(std::string_view module, std::string_view extension) {
    const auto [folder, name] = splitModule(module);
    return folder + scrambledName(name) + std::string(extension);
}

std::string scriptSourcePath(std::string_view module) {
    const auto [folder, name] = splitModule(module);
    return folder + std::string(name) + ".lua";
}

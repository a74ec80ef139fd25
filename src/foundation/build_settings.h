#pragma once
#include <cstdint>
#include <string>
#include <string_view>

/// What differs from build to build: keys, addresses, which outside services there are. `./run` makes the file on its
/// first run, in the build folder; client, packer and tests read the same one. An empty text leaves a service off.
/// Nothing of it is ever logged.
class BuildSettings {
   public:
    static BuildSettings& get();
    /// Reads the file; where there is none and `create` is set, makes it with a new key. Throws when it is no good.
    void load(const std::string& path, bool create = false);
    /// An unknown name throws: the names and their defaults stand in build_settings.cpp.
    std::string text(std::string_view name) const;
    int64_t number(std::string_view name) const;
    void set(const std::string& name, const std::string& value);  ///< for this run only
};

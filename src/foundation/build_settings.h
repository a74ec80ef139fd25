#pragma once
#include <cstdint>
#include <string>
#include <string_view>

/// Settings that differ between builds: keys, server addresses, external services (an empty string disables one).
/// `./run` creates the file in the build folder; client, content builder and tests read the same file. Contains
/// secrets: never log a value.
class BuildSettings {
   public:
    static BuildSettings& get();
    /// Reads the file. If it is missing or empty and `create` is set, creates it with a random key first. Throws if the
    /// file is missing or invalid.
    void load(const std::string& path, bool create = false);
    /// Throws for an unknown name. All names and their defaults are in build_settings.cpp.
    std::string text(std::string_view name) const;
    int64_t number(std::string_view name) const;
    void set(const std::string& name, const std::string& value);  ///< in memory only, not in the file
};

/// Returns the folder in which this game keeps files of this user: settings, downloads and the accounts of the local game server.
std::string gameDataFolder();

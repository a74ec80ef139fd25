#include "foundation/build_settings.h"

#include <charconv>
#include <map>
#include <random>

#include "platform/files/json.h"
#include "platform/files/storage.h"
#include "platform/system/web_request.h"

namespace {
std::map<std::string, Value, std::less<>> defaults() {
    return {
        {"aesKey", ""},                  // 16 characters, see aes_utils.h
        {"scrambleShift", int64_t{1}},   // for the file names of scripts, see script_paths.h
        {"scrambleLimit", int64_t{49}},
        {"resourceUrl", ""},             // URL of a folder on the resource server, ends with a slash
        {"allowPlainHttp", int64_t{0}},  // 1 allows http:// for other hosts than this machine, too
        {"gameUrl", ""},                 // game server for the sign-in with an account: tcp://host:port
        {"gameHost", ""},                // game server for all other sign-ins
        {"gamePort", ""},
        {"packageId", "game.client"},    // identifies this build at the game server
        {"termsUrl", ""},
        {"privacyUrl", ""},
        {"advertisingKey", ""},
        {"attributionKey", ""},
        {"googleClientId", ""},
        {"facebookAppId", ""},
        {"analyticsKey", ""},
    };
}
std::map<std::string, Value, std::less<>>& values() {
    static auto all = defaults();
    return all;
}
const Value& find(std::string_view name) {
    const auto found = values().find(name);
    if (found == values().end()) throw ArgumentError("unknown build setting " + std::string(name));
    return found->second;
}
std::string randomKey() {
    std::random_device source;
    std::string key;
    while (key.size() < 16) key += "abcdefghijklmnopqrstuvwxyz234567"[source() & 31];
    return key;
}
bool isPort(const std::string& text) {
    uint16_t port = 0;
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), port);
    return error == std::errc() && end == text.data() + text.size() && port > 0;
}

/// Returns what is wrong with the values, or an empty string. The program would start with them, but nobody could play.
std::string findInvalidValue() {
    const auto& settings = BuildSettings::get();
    const std::string id = settings.text("packageId"), url = settings.text("resourceUrl");
    if (settings.text("aesKey").empty()) return "aesKey is missing";
    if (!isSafePath(id) || id.find('/') != id.npos) return "packageId \"" + id + "\" is not a valid file name";
    if (!settings.text("gameHost").empty() && !isPort(settings.text("gamePort")))
        return "gamePort \"" + settings.text("gamePort") + "\" is not a number from 1 to 65535";
    const std::string error = url.empty() ? "" : urlError(url);
    return error.empty() ? "" : "resourceUrl \"" + url + "\": " + error;
}
}  // namespace

BuildSettings& BuildSettings::get() {
    static BuildSettings instance;
    return instance;
}

void BuildSettings::load(const std::string& path, bool create) {
    values() = defaults();
    auto text = readFile(path);
    if (create && text.value_or("").empty()) {  // missing, or empty after a power failure
        Settings initial;
        initial.open(path, true);  // readable by its owner only, because it contains keys
        for (const auto& [name, value] : values()) initial.set(name, value);
        initial.set("aesKey", randomKey());
        if (!initial.save()) throw IoError(path + " cannot be written");
        text = readFile(path);
    }
    if (!text) throw IoError(path + " is missing");
    const Value all = parseJson(*text, path);
    const auto* members = std::get_if<Value::Map>(&all.data);
    if (!members) throw FormatError(path + ": expected a JSON object");
    for (const auto& [name, value] : **members) {
        if (!values().count(name)) throw FormatError(path + ": unknown setting " + name);
        if (values()[name].data.index() != value.data.index())
            throw FormatError(path + ": " + name + ": " + typeNameOf(values()[name]) + " expected");
        values()[name] = value;
    }
    WebRequest::allowPlainHttp(number("allowPlainHttp"));
    if (const std::string error = findInvalidValue(); !error.empty()) throw FormatError(path + ": " + error);
}

std::string BuildSettings::text(std::string_view name) const { return find(name).as<std::string>(); }
int64_t BuildSettings::number(std::string_view name) const { return find(name).as<int64_t>(); }
void BuildSettings::set(const std::string& name, const std::string& value) {
    find(name);
    values()[name] = value;
}

std::string gameDataFolder() { return userDataFolder() + "/" + BuildSettings::get().text("packageId"); }

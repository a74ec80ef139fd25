#include "foundation/build_settings.h"

#include <map>
#include <random>

#include "platform/files/json.h"
#include "platform/files/storage.h"

namespace {
std::map<std::string, Value, std::less<>> defaults() {
    return {
        {"aesKey", ""},                // 16 letters, encrypts tables, texts and scripts
        {"scrambleShift", int64_t{1}}, // of the scripts' file names
        {"scrambleLimit", int64_t{49}},
        {"resourceUrl", ""},           // folder of the resource server, ends in a slash
        {"allowPlainHttp", int64_t{0}},// also for hosts other than this machine
        {"gameUrl", ""},               // the game server, for the sign-in with an account: tcp://host:port
        {"gameHost", ""},              // and for all others
        {"gamePort", ""},
        {"packageId", "game.client"},  // by which the game server knows this build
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
    if (found == values().end()) throw ArgumentError("there is no build setting " + std::string(name));
    return found->second;
}
std::string randomKey() {
    std::random_device source;
    std::string key;
    while (key.size() < 16) key += "abcdefghijklmnopqrstuvwxyz234567"[source() & 31];
    return key;
}
}  // namespace

BuildSettings& BuildSettings::get() {
    static BuildSettings only;
    return only;
}

void BuildSettings::load(const std::string& path, bool create) {
    values() = defaults();
    auto text = readFile(path);
    if (create && text.value_or("").empty()) {  // there is none, or the power went off
        ValueMap fresh;
        for (const auto& [name, value] : values()) fresh[name] = value;
        fresh["aesKey"] = randomKey();
        text = toJson(std::make_shared<ValueMap>(fresh), 1) + "\n";
        writeFile(path, *text);
    }
    if (!text) throw IoError(path + " is missing: the first ./run makes it");
    const Value all = parseJson(*text, path);
    const auto* members = std::get_if<Value::Map>(&all.data);
    if (!members) throw FormatError(path + ": settings are a map");
    for (const auto& [name, value] : **members) {
        if (!values().count(name)) throw FormatError(path + ": there is no setting " + name);
        if (values()[name].data.index() != value.data.index())
            throw FormatError(path + ": " + name + " is a " + typeNameOf(values()[name]));
        values()[name] = value;
    }
}

std::string BuildSettings::text(std::string_view name) const { return find(name).as<std::string>(); }
int64_t BuildSettings::number(std::string_view name) const { return find(name).as<int64_t>(); }
void BuildSettings::set(const std::string& name, const std::string& value) {
    find(name);
    values()[name] = value;
}

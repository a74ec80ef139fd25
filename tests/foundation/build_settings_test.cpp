#include "foundation/build_settings.h"

#include "game_test.h"
#include "platform/files/storage.h"

using testing::HasSubstr;

/// A studio learns of a wrong setting when it builds the package, not from its players.
TEST_F(GameTest, BuildSettingsRejectValuesWithWhichNobodyCouldPlay) {
    const std::string file = path("settings.json"), key = R"("aesKey": "0123456789abcdef")";
    const std::pair<std::string, const char*> cases[] = {
        {key, ""},
        {key + R"(, "gameHost": "play.studio.test", "gamePort": "7000", "resourceUrl": "https://studio.test/game")", ""},
        {key + R"(, "resourceUrl": "http://127.0.0.1:8080/")", ""},
        {key + R"(, "resourceUrl": "http://studio.test/", "allowPlainHttp": 1)", ""},
        {key + R"(, "resourceUrl": "http://studio.test/")", "resourceUrl \"http://studio.test/\": plain http"},
        {key + R"(, "resourceUrl": "studio.test")", "resourceUrl \"studio.test\": invalid URL"},
        {key + R"(, "gameHost": "play.studio.test", "gamePort": "http")", "gamePort \"http\""},
        {key + R"(, "gameHost": "play.studio.test", "gamePort": "70000")", "gamePort \"70000\""},
        {key + R"(, "gameHost": "play.studio.test")", "gamePort \"\""},
        {key + R"(, "packageId": "../other")", "packageId"},
        {key + R"(, "packageId": "")", "packageId"},
        {R"("packageId": "game")", "aesKey is missing"},
    };
    for (const auto& [settings, expected] : cases) {
        writeFile(file, "{" + settings + "}");
        std::string error;
        try {
            BuildSettings::get().load(file);
        } catch (const std::exception& thrown) {
            error = thrown.what();
        }
        EXPECT_THAT(error, HasSubstr(expected)) << settings;
        EXPECT_EQ(error.empty(), std::string(expected).empty()) << settings << error;
    }
    writeFile(file, "{" + key + "}");
    BuildSettings::get().load(file);
    BuildSettings::get().set("aesKey", "");
}

/*
 * Builds a first release, serves it from a local server, then builds a second one with other
 * versions or keys and compares the list of errors that findReleaseErrors() returns. Both builds
 * use the same content folder and differ in version.json and the key. The key and the server
 * address are passed through the global BuildSettings, so they must be set before they are used.
 */
#include "release_check/release_check.h"

#include "content_builder/content_builder.h"
#include "foundation/build_settings.h"
#include "game_test.h"
#include "platform/files/storage.h"
#include "resource_server/resource_server.h"

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

/// Publishes a release and checks the next one against it.
class ReleaseCheckTest : public GameTest {
   protected:
    ReleaseCheckTest() {
        for (const auto& [file, bytes] : std::initializer_list<std::pair<const char*, const char*>>{
                 {"bundles.json", "{}"}, {"texts/ui.json", "{}"}, {"tables/A.txt", "id\n"}, {"scripts/logic/main.lua", ""}})
            writeFile(path(std::string("content/") + file), bytes);
        build("published", "1.9.0", "1.9.0");
        BuildSettings::get().set("resourceUrl", server.address());
    }
    ~ReleaseCheckTest() override {
        // The settings outlive the fixture, so later tests would otherwise see this key and
        // address.
        for (const char* setting : {"aesKey", "resourceUrl"}) BuildSettings::get().set(setting, "");
    }
    // The text in more is inserted as it is after the ResVersion value, so it has to begin with a
    // comma.
    void build(const std::string& out, const std::string& program, const std::string& content, const std::string& key = "first",
               const std::string& more = "") {
        BuildSettings::get().set("aesKey", key);
        writeFile(path("content/version.json"),
                  R"({"AppVersion": ")" + program + R"(", "ResVersion": ")" + content + "\"" + more + "}");
        buildContent(path("content"), path(out));
    }
    std::vector<std::string> errorsOf(const std::string& program, const std::string& content, const std::string& key = "first",
                                      const std::string& more = "") {
        build("next", program, content, key, more);
        return findReleaseErrors(path("next/resources"));
    }

    // The comma expression writes a file first, so that the folder exists when the server is
    // constructed. The constructor body, which fills it with the release, runs only after this.
    ResourceServer server{(writeFile(path("published/resources/x"), ""), path("published/resources"))};
};

TEST_F(ReleaseCheckTest, FindsMistakesBeforePlayersDo) {
    EXPECT_THAT(errorsOf("1.9.0", "1.9.0"), IsEmpty());
    // Versions are compared number by number: 10 is higher than 9, though "1.10.0" sorts before
    // "1.9.0" as text.
    EXPECT_THAT(errorsOf("1.9.0", "1.10.0"), IsEmpty());
    EXPECT_THAT(errorsOf("1.9.0", "1.8.0"), ElementsAre(HasSubstr("ResVersion 1.8.0 is lower")));
    EXPECT_THAT(errorsOf("1.8.0", "1.9.0"), ElementsAre(HasSubstr("AppVersion 1.8.0 is lower")));
    EXPECT_THAT(errorsOf("1.9.0", "1.9.0", "second"), ElementsAre(HasSubstr("other keys")));
    // A new key is accepted with a higher AppVersion, but then AppUrl is required.
    EXPECT_THAT(errorsOf("1.10.0", "1.9.0", "second"), ElementsAre(HasSubstr("AppUrl is missing")));
    EXPECT_THAT(errorsOf("1.10.0", "1.9.0", "second", R"(, "AppUrl": "https://studio.test/")"), IsEmpty());

    // Only this file differs from the published release, so it no longer fits the served
    // Header.bin.
    server.setResponse("Lua.bin", "an older file");
    EXPECT_THAT(errorsOf("1.9.0", "1.9.0"), ElementsAre(HasSubstr("Header.bin last")));
    // Without a header there is nothing to compare with, so even 1.0.0 is not too low.
    server.setResponse("Header.bin", "", 404);
    EXPECT_THAT(errorsOf("1.0.0", "1.0.0"), IsEmpty()) << "nothing is published yet";
}

/*
 * Checks the content builder on a tiny game that the fixture writes anew for each test, and in one
 * test on a copy of the sample game. Tests call buildContent() in their own process to look at the
 * written files or the errors. The tests on repeated errors and on interruption also start the
 * builder as a separate program, since they need its printed output or have to kill it. Calls that
 * share an output folder start from what the earlier ones left there, so their order within a test
 * matters.
 */
#include "content_builder/content_builder.h"

#include <filesystem>
#include <map>

#include "content_builder/content_build_stamp.h"
#include "foundation/build_settings.h"
#include "game_test.h"
#include "platform/files/storage.h"
#include "platform/system/process.h"

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;

class ContentBuilderTest : public GameTest {
   protected:
    ContentBuilderTest() {
        BuildSettings::get().set("aesKey", "0123456789abcdef");
        // Bundle b needs a, and a alone is marked as shipped. The package in ui/a.json carries the
        // name "b", which raises no error while no bundle lists the ui folder; a case of
        // ReportsErrors lists it to get that message.
        const std::map<std::string, std::string> files = {
            {"version.json", R"({"AppVersion": "1.0.0"})"},
            {"bundles.json", R"({"Resources": {"files": ["scenes"]}, "a": {"files": ["templates/a.json"], "shipped": true},
                                 "b": {"files": ["templates/b.json"], "needs": ["a"]}})"},
            {"scenes/first.json", "{}"},
            {"templates/a.json", "{}"},
            {"templates/b.json", "{}"},
            {"texts/ui.json", R"({"hello": {"en": "Hello", "cn": "你好", "tw": "你好"}})"},
            {"ui/a.json", R"({"name": "b", "id": "a", "components": {"A": {"children": [
                                 {"id": "t", "name": "t", "fields": {"text": "hello"}}]}}})"},
            {"tables/A.txt", "id\n"},
            {"scripts/logic/main.lua", "return 1"},
        };
        for (const auto& [file, bytes] : files) writeFile(path("content/" + file), bytes);
    }
    // The settings belong to the whole process, so the key would otherwise stay set for the tests
    // that run afterwards.
    ~ContentBuilderTest() override { BuildSettings::get().set("aesKey", ""); }

    std::vector<std::string> build(const char* out = "out") { return buildContent(path("content"), path(out)).writtenFiles; }
    // Errors arrive in two ways, as a list in the result or as an exception. Both become a list,
    // an exception giving exactly one entry, so tests can compare them alike.
    std::vector<std::string> errors() {
        try {
            return buildContent(path("content"), path("out")).errors;
        } catch (const std::exception& error) {
            return {error.what()};
        }
    }
    void change(const std::string& file, const std::string& bytes) { writeFile(path("content/" + file), bytes); }
    /// Runs the content builder and returns its output. The process is killed after this many changes to its output
    /// folder.
    std::string run(const std::string& content, int changes = 1 << 30) {
        BuildSettings::get().load(path("settings.json"), true);
        // LD_PRELOAD separates its entries at spaces and colons and cannot escape them. A relative
        // path keeps the folders it shares with the working directory out of the value.
        const std::string library = std::filesystem::relative(pathBesideProgram("libkill_on_write.so"));
        // The shell merges the error output into the output that readLine() reads, then `exec`
        // replaces it. The second "sh" fills $0, so "$@" starts at `env`, which sets the variables
        // for the builder without preloading the library into the shell. AddressSanitizer refuses
        // to start when another library is loaded before its runtime, hence ASAN_OPTIONS.
        Process program({"/bin/sh", "-c", "exec \"$@\" 2>&1", "sh", "env", "LD_PRELOAD=" + library, "KILL_FOLDER=" + path("out"),
                         "KILL_AFTER=" + std::to_string(changes), "ASAN_OPTIONS=verify_asan_link_order=0",
                         pathBesideProgram("content_builder"), content, path("out"), path("settings.json")});
        std::string output;
        // The first empty line ends the reading, so nothing after a blank line would be returned.
        for (std::string line; !(line = program.readLine()).empty();) output += line + "\n";
        return output;
    }
    // The keys are relative to the folder, so the results for two different folders can be
    // compared directly.
    std::map<std::string, std::string> filesIn(const std::string& out) {
        std::map<std::string, std::string> files;
        for (const std::string& file : listFiles(path(out))) files[file] = *readFile(path(out) + "/" + file);
        return files;
    }
};

TEST_F(ContentBuilderTest, WritesOnlyWhatChanged) {
    EXPECT_THAT(build(), testing::IsSupersetOf({"Configs.bin", "Lua.bin", "a.ab", "b.ab", "AssetBundle"}));
    EXPECT_THAT(build(), IsEmpty());
    change("templates/b.json", "{\"name\": \"b\"}");
    EXPECT_THAT(build(), ElementsAre("b.ab", "resources/Md5Config.txt", "resources/Header.bin"));
    // This folder has no earlier output, so the comparison shows that a partial rebuild ends with
    // the same bytes as a full one.
    build("other");
    EXPECT_EQ(filesIn("out/resources"), filesIn("other/resources")) << "equal content gives equal files";
    EXPECT_FALSE(filesIn("out/package").count("AssetBundle/b.ab"));
    const auto complete = filesIn("out");
    // No source changes here, so the builder has to notice the damage in the output itself.
    for (const char* file : {"out/resources/a.ab", "out/resources/Lua.bin", "out/package/AssetBundle/Configs.bin"}) {
        writeFile(path(file), std::string(300, '\0'));  // simulates a damaged file
        build();
        EXPECT_EQ(filesIn("out"), complete) << file;
    }

    removeFiles(path("out/build-cache.json"));  // as an interrupted run leaves the folder
    // Bundle b is gone from the list and the cache is gone too, yet the stale b.ab must still be
    // removed.
    change("bundles.json", R"({"Resources": {"files": ["scenes"]}, "a": {"files": ["templates/a.json"]}})");
    build();
    EXPECT_FALSE(filesIn("out/resources").count("b.ab"));
}

TEST_F(ContentBuilderTest, ReportsErrors) {
    // Each case holds a file, its new content and a part of the expected message. In {"name":
    // "a",} the comma is character 13, so the message points to column 14, the closing brace after
    // it.
    const std::tuple<const char*, const char*, const char*> cases[] = {
        {"bundles.json", "{", "bundles.json"},
        {"bundles.json", R"({"a": {"files": ["templates/none.json"]}})", "templates/none.json is missing"},
        {"bundles.json", R"({"a": {"files": []}})", "a has no files"},
        {"bundles.json", R"({"a": {"files": ["templates/a.json"], "needs": ["c"]}})", "there is no bundle c, which a needs"},
        {"bundles.json", R"({"a": {"files": ["templates/a.json"], "needs": ["a"]}})", "a depends on itself"},
        {"bundles.json", R"({"a": {"installed": {"x.flac": "/none.flac"}}})", "/none.flac is missing"},
        {"templates/a.json", "{\"name\": }", "templates/a.json"},
        {"templates/a.json", R"({"name": "a",})", "line 1, column 14: there is a comma too many before this place"},
        {"templates/a.json", R"({"name": "a" "children": []})", "a comma is missing before this place"},
        {"templates/a.json", R"({"name": "a", "components": [{"class": "BoxFigur"}]})",
         "templates/a.json: /a: there is no component \"BoxFigur\""},
        {"templates/a.json", R"({"name": "a", "components": [{"class": "SphereCollider", "fields": {"radus": 1}}]})",
         "no field radus"},
        {"templates/a.json", R"({"children": [{"template": "templates/a.json"}]})", "template inheritance has a cycle"},
        {"texts/ui.json", R"({"hello": {"en": "Hello", "cn": "你好"}})", "\"hello\" has no tw"},
        {"bundles.json", R"({"Resources": {"files": ["scenes", "ui"]}})",
         "ui/a.json: a package is named after its file, not \"b\""},
        {"scripts/a.b.lua", "", "scripts/a.b.lua: a module name cannot contain a dot"},
        {"scripts/logic/a b.lua", "", "scripts/logic/a b.lua: this file name cannot be encoded"},
        {"scripts/a.lua", "-- require 'old'\nrequire('core.' .. x)\nrequire 'core.none'",
         "scripts/a.lua: there is no module core.none"},
        {"scripts/a.lua", "\uFEFFreturn 1", "scripts/a.lua begins with a byte order mark"},
        {"scripts/lib/strings.lua", "return {a = {en = 'A', cn = 'A'}}", "scripts/lib/strings.lua: \"a\" has no tw"},
        {"scripts/lib/strings.lua", "return {a = {en = '%s', cn = '%s', tw = '5%'}}", "\"a\" needs the same %s in all languages"},
        {"bundles.json", R"({"a": {"installed": {"sounds/a.flac": "README.md"}}})", "sounds/a.flac"},
        {"bundles.json", R"({"a": {"installed": {"ui/a.png": "README.md"}}})", "ui/a.png"},
        {"version.json", R"({"Version": "1"})", "unknown key: Version"},
    };
    for (const auto& [file, bytes, reason] : cases) {
        // Empty if the small game has no such file, as with scripts/a.lua. Such a file is just
        // removed after its case, while the others get their old bytes back.
        const auto before = readFile(path("content/") + file);
        change(file, bytes);
        // ElementsAre with one matcher demands exactly one error, so a mistake must not cause
        // further messages, and leftovers of an earlier case would show up here.
        EXPECT_THAT(errors(), ElementsAre(HasSubstr(reason)));
        removeFiles(path("content/") + file);
        if (before) change(file, *before);
    }
    EXPECT_THAT(errors(), IsEmpty());
}

TEST_F(ContentBuilderTest, AcceptsDeeplyNestedChildren) {
    std::string tree = R"({"template": "templates/b.json"})";
    // Puts the template reference 20 lists of children deep. Depth alone must not be taken for a
    // cycle.
    for (int level = 0; level < 20; ++level) tree = "{\"children\": [" + tree + "]}";
    change("templates/a.json", tree);
    EXPECT_THAT(errors(), IsEmpty());
}

TEST_F(ContentBuilderTest, ReportsAnErrorInATemplateOnce) {
    change("templates/a.json", R"({"template": "templates/b.json", "children": [{"template": "templates/b.json"}]})");
    change("templates/b.json", R"({"name": "b", "components": [{"class": "BoxFigur"}]})");
    for (const std::string& error : errors()) EXPECT_EQ(error, "templates/b.json: /b: there is no component \"BoxFigur\"");
    // The loop above passes on an empty list, so this makes sure that an error was reported.
    EXPECT_THAT(errors(), Not(IsEmpty()));
}

TEST_F(ContentBuilderTest, RepeatsErrorsUntilTheyAreFixed) {
    const std::string game = path("game");
    const std::string monster = game + "/templates/monsters/wisp.json", script = game + "/scripts/screens/bag.lua";
    std::filesystem::copy("content", game, std::filesystem::copy_options::recursive);
    // Creates a new stamp at each call, so the answer reflects the files as they are at that
    // moment.
    const auto isFine = [&] { return ContentBuildStamp(game, path("out"), path("settings.json")).isUpToDate(); };
    // The error messages have the form "file: reason", so output without ": " means that none was
    // printed.
    EXPECT_THAT(run(game), AllOf(HasSubstr("built res/monsters.ab\n"), Not(HasSubstr(": "))));
    EXPECT_TRUE(isFine());
    const auto before = filesIn("out/package");

    std::filesystem::rename(monster, path("monster"));
    std::filesystem::rename(script, path("script"));
    writeFile(monster, "{");
    writeFile(script, "x = = 1");
    // The second run finds the same broken files as the first and must report them again instead
    // of treating them as done.
    for (int start = 0; start < 2; ++start) {
        EXPECT_THAT(run(game), AllOf(HasSubstr("templates/monsters/wisp.json: parse error"),
                                     HasSubstr("bag.lua:1: unexpected symbol")));
        EXPECT_FALSE(isFine());
    }
    std::filesystem::rename(path("monster"), monster);  // the restored files keep their old modification times
    std::filesystem::rename(path("script"), script);
    EXPECT_FALSE(isFine()) << "the built files do not contain the restored ones";
    EXPECT_THAT(run(game), AllOf(HasSubstr("built res/monsters.ab\n"), Not(HasSubstr(": "))));
    EXPECT_EQ(filesIn("out/package"), before);
    EXPECT_TRUE(isFine());
}

/// Kills the content builder before each of its changes to the output folder. The next run must complete the build.
TEST_F(ContentBuilderTest, RecoversFromAnInterruptedBuild) {
    // This finished build becomes the starting point of every round below. The two changes then
    // give the builder a table and a template to update, and "new" holds the result of an update
    // without interruption.
    run(path("content"));
    std::filesystem::rename(path("out"), path("old"));
    change("tables/A.txt", "id\n1\n");
    change("templates/a.json", "{\"name\": \"a\"}");
    build("new");
    int changes = 0;
    do {
        SCOPED_TRACE(changes);
        removeFiles(path("out"));
        std::filesystem::copy(path("old"), path("out"), std::filesystem::copy_options::recursive);
        const std::string output = run(path("content"), changes);
        // Round 0 dies before its first change, round 1 after one change, and so on. The first run
        // that survives long enough to report a.ab ends the loop; after the others, a normal build
        // must repair the folder.
        if (output.find("built a.ab") != output.npos) break;
        build();
        ASSERT_EQ(filesIn("out/resources"), filesIn("new/resources"));
        ASSERT_EQ(filesIn("out/package"), filesIn("new/package"));
    } while (++changes < 100);
    // If the kills had no effect, round 0 would already report a.ab and leave the count at 0. A
    // count of 100 would mean that no run got that far.
    EXPECT_GT(changes, 5);
    EXPECT_LT(changes, 100);
}

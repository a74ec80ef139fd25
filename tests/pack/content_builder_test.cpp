#include "pack/content_builder.h"

#include <filesystem>
#include <map>

#include "foundation/build_settings.h"
#include "game_test.h"
#include "platform/files/storage.h"
#include "platform/system/process.h"
#include "startup/content_build_stamp.h"

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;

class PackerTest : public GameTest {
   protected:
    PackerTest() {
        BuildSettings::get().set("aesKey", "0123456789abcdef");
        const std::map<std::string, std::string> files = {
            {"version.json", R"({"AppVersion": "1.0.0"})"},
            {"bundles.json", R"({"Resources": {"files": ["scenes"]}, "a": {"files": ["templates/a.json"], "shipped": true},
                                 "b": {"files": ["templates/b.json"], "needs": ["a"]}})"},
            {"scenes/first.json", "{}"},
            {"templates/a.json", "{}"},
            {"templates/b.json", "{}"},
            {"texts/ui.json", R"({"hello": {"en": "Hello", "cn": "你好", "tw": "你好"}})"},
            {"ui/a.json", R"({"id": "a", "components": {"A": {"children": [{"id": "t", "name": "t", "fields": {"text": "hello"}}]}}})"},
            {"tables/A.txt", "id\n"},
            {"scripts/logic/main.lua", "return 1"},
        };
        for (const auto& [file, bytes] : files) writeFile(path("content/" + file), bytes);
    }
    ~PackerTest() override { BuildSettings::get().set("aesKey", ""); }

    std::vector<std::string> pack(const char* out = "out") { return buildContent(path("content"), path(out)).writtenFiles; }
    std::vector<std::string> faults() {
        try {
            return buildContent(path("content"), path("out")).errors;
        } catch (const std::exception& error) {
            return {error.what()};
        }
    }
    void change(const std::string& file, const std::string& bytes) { writeFile(path("content/" + file), bytes); }
    /// Gives what the program itself says. It is killed before so many changes of what it makes.
    std::string run(const std::string& content, int changes = 1 << 30) {
        BuildSettings::get().load(path("settings.json"), true);
        Process program({"/bin/sh", "-c", "exec \"$@\" 2>&1", "sh", "env",
                         "LD_PRELOAD=" + std::filesystem::relative(pathBesideProgram("libcut_off.so")).string(), "CUT_BELOW=" + path("out"),
                         "CUT_AFTER=" + std::to_string(changes), "ASAN_OPTIONS=verify_asan_link_order=0", pathBesideProgram("pack"),
                         content, path("out"), path("settings.json")});
        std::string said;
        for (std::string line; !(line = program.readLine()).empty();) said += line + "\n";
        return said;
    }
    std::map<std::string, std::string> packed(const std::string& out) {
        std::map<std::string, std::string> files;
        for (const std::string& file : listFiles(path(out))) files[file] = *readFile(path(out) + "/" + file);
        return files;
    }
};

TEST_F(PackerTest, MakesOnlyWhatChanged) {
    EXPECT_THAT(pack(), testing::IsSupersetOf({"Configs.bin", "Lua.bin", "a.ab", "b.ab", "AssetBundle"}));
    EXPECT_THAT(pack(), IsEmpty());
    change("templates/b.json", "{\"name\": \"b\"}");
    EXPECT_THAT(pack(), ElementsAre("b.ab", "resources/Md5Config.txt", "resources/Header.bin"));
    pack("other");
    EXPECT_EQ(packed("out/resources"), packed("other/resources")) << "the same content, the same bytes";
    EXPECT_FALSE(packed("out/package").count("AssetBundle/b.ab"));
    const auto whole = packed("out");
    for (const char* file : {"out/resources/a.ab", "out/resources/Lua.bin", "out/package/AssetBundle/Configs.bin"}) {
        writeFile(path(file), std::string(300, '\0'));  // the disk has spoilt it
        pack();
        EXPECT_EQ(packed("out"), whole) << file;
    }

    removeFiles(path("out/known.json"));  // as a run leaves it that is cut off
    change("bundles.json", R"({"Resources": {"files": ["scenes"]}, "a": {"files": ["templates/a.json"]}})");
    pack();
    EXPECT_FALSE(packed("out/resources").count("b.ab"));
}

TEST_F(PackerTest, NamesWhatIsWrong) {
    const std::tuple<const char*, const char*, const char*> cases[] = {
        {"bundles.json", "{", "bundles.json"},
        {"bundles.json", R"({"a": {"files": ["templates/none.json"]}})", "templates/none.json is missing"},
        {"bundles.json", R"({"a": {"files": []}})", "a has no files"},
        {"bundles.json", R"({"a": {"files": ["templates/a.json"], "needs": ["c"]}})", "there is no bundle c, which a needs"},
        {"bundles.json", R"({"a": {"files": ["templates/a.json"], "needs": ["a"]}})", "a needs itself"},
        {"bundles.json", R"({"a": {"installed": {"x.flac": "/none.flac"}}})", "/none.flac is missing"},
        {"templates/a.json", "{\"name\": }", "templates/a.json"},
        {"templates/a.json", R"({"name": "a", "components": [{"class": "BoxFigur"}]})", "templates/a.json: /a: there is no component \"BoxFigur\""},
        {"templates/a.json", R"({"name": "a", "components": [{"class": "SphereCollider", "fields": {"radus": 1}}]})", "no field radus"},
        {"texts/ui.json", R"({"hello": {"en": "Hello", "cn": "你好"}})", "\"hello\" has no tw"},
        {"scripts/a.b.lua", "", "scripts/a.b.lua: a module's name has no dot"},
        {"scripts/logic/a b.lua", "", "scripts/logic/a b.lua: this name cannot be scrambled"},
        {"version.json", R"({"Version": "1"})", "unknown key: Version"},
    };
    for (const auto& [file, bytes, reason] : cases) {
        const auto before = readFile(path("content/") + file);
        change(file, bytes);
        EXPECT_THAT(faults(), ElementsAre(HasSubstr(reason)));
        removeFiles(path("content/") + file);
        if (before) change(file, *before);
    }
    EXPECT_THAT(faults(), IsEmpty());
}

TEST_F(PackerTest, SaysWhatIsWrongUntilItIsMended) {
    const std::string game = path("game"), monster = game + "/templates/monsters/wisp.json", script = game + "/scripts/screens/bag.lua";
    std::filesystem::copy("content", game, std::filesystem::copy_options::recursive);
    const auto isFine = [&] { return ContentBuildStamp(game, path("out"), path("settings.json")).isUpToDate(); };
    EXPECT_THAT(run(game), AllOf(HasSubstr("packed res/monsters.ab\n"), Not(HasSubstr(": "))));
    EXPECT_TRUE(isFine());
    const auto before = packed("out/package");

    std::filesystem::rename(monster, path("monster"));
    std::filesystem::rename(script, path("script"));
    writeFile(monster, "{");
    writeFile(script, "x = = 1");
    for (int start = 0; start < 2; ++start) {
        EXPECT_THAT(run(game), AllOf(HasSubstr("templates/monsters/wisp.json: parse error"), HasSubstr("bag.lua:1: unexpected symbol")));
        EXPECT_FALSE(isFine());
    }
    std::filesystem::rename(path("monster"), monster);  // with their old times
    std::filesystem::rename(path("script"), script);
    EXPECT_FALSE(isFine()) << "the packed ones are others";
    EXPECT_THAT(run(game), AllOf(HasSubstr("packed res/monsters.ab\n"), Not(HasSubstr(": "))));
    EXPECT_EQ(packed("out/package"), before);
    EXPECT_TRUE(isFine());
}

/// Killed before each single change that an edit brings.
TEST_F(PackerTest, HealsWhatWasCutOff) {
    run(path("content"));
    std::filesystem::rename(path("out"), path("old"));
    change("tables/A.txt", "id\n1\n");
    change("templates/a.json", "{\"name\": \"a\"}");
    pack("new");
    int changes = 0;
    do {
        SCOPED_TRACE(changes);
        removeFiles(path("out"));
        std::filesystem::copy(path("old"), path("out"), std::filesystem::copy_options::recursive);
        const std::string said = run(path("content"), changes);
        if (said.find("packed a.ab") != said.npos) break;
        pack();
        ASSERT_EQ(packed("out/resources"), packed("new/resources"));
        ASSERT_EQ(packed("out/package"), packed("new/package"));
    } while (++changes < 100);
    EXPECT_GT(changes, 5);
    EXPECT_LT(changes, 100);
}

// Tests of the search for data files, their encryption, and the files that scripts can open.
#include "foundation/aes_utils.h"
#include "foundation/build_settings.h"
#include "foundation/file_path_mgr.h"
#include "foundation/file_util.h"
#include "game_test.h"
#include "platform/files/cipher.h"
#include "platform/files/storage.h"
#include "platform/system/device.h"
#include "platform/scripts/script.h"

class FilesTest : public GameTest {
   protected:
    void SetUp() override {
        device().packagedFolder = path("packed/");
        device().dataFolder = path("data/");
        paths().PushRootPath(ResConfig::internalResDir());
        paths().PushRootPath(ResConfig::externalResDir());
        paths().PushSearchPathes("Lua");
        paths().PushSearchPathes("Configs\\");
        BuildSettings::get().set("aesKey", "0123456789abcdef");
        problems.clear();
    }
    static FilePathMgr& paths() { return FilePathMgr::GetInstance(); }
};

TEST_F(FilesTest, SearchFoldersAreTriedInOrder) {
    const std::string packed = path("packed/AssetBundle/"), written = path("data/AssetBundle/");
    const std::string places[] = {packed + "a.txt",        written + "a.txt",         packed + "Lua/a.txt",
                                  written + "Lua/a.txt", packed + "Configs/a.txt", written + "Configs/a.txt"};
    EXPECT_EQ(paths().GetFullPathName("a.txt"), std::nullopt);
    for (const std::string& place : places) {  // each file takes precedence over those before it
        writeFile(place, "");
        EXPECT_EQ(paths().GetFullPathName("a.txt"), place);
    }
    paths().PushRootPath(ResConfig::internalResDir());  // adding a folder again makes it the first one
    EXPECT_EQ(paths().GetFullPathName("a.txt"), packed + "Configs/a.txt");
    EXPECT_EQ(paths().mRootAllPath.size(), 3u);
    EXPECT_EQ(paths().mRootUniquePaths.size(), 2u);
    EXPECT_EQ(paths().mSearchUniquePaths.back(), "Configs/");

    EXPECT_EQ(paths().GetFullPathName("/no/such"), "/no/such");
    EXPECT_EQ(paths().GetFullPathName("../Configs/a.txt"), std::nullopt);
    EXPECT_THROW(paths().GetFullPathName(""), ArgumentNullError);
    EXPECT_THROW(paths().PushSearchPathes(""), ArgumentNullError);
    EXPECT_THAT(problems, testing::ElementsAre(
        "FilePathManager:GetFullPathName, can not find full path for a.txt",
        "FilePathManager:GetFullPathName, Found fullPath=/no/such, but itn't exists",
        "FilePathManager:GetFullPathName, can not find full path for ../Configs/a.txt"));
}

TEST_F(FilesTest, AreEncryptedWithTheBuildKey) {
    using Util::AESUtils;
    const auto hex = [](std::string_view bytes) {
        std::string text;
        for (const char byte : bytes) text += fmt::format("{:02x}", static_cast<uint8_t>(byte));
        return text;
    };
    EXPECT_EQ(hex(AESUtils::AESEncrypt("")), "377222e061a924c591cd9c27ea163ed4");
    EXPECT_EQ(hex(AESUtils::AESEncrypt("id\tname\n")), "5c380ea676e98d59347a632035af7a9e");
    for (const size_t size : {0, 15, 16, 1000}) {
        const std::string plain(size, 'x');
        EXPECT_EQ(AESUtils::AESEncrypt(plain).size(), size / 16 * 16 + 16);
        EXPECT_EQ(AESUtils::AESDecrypt(AESUtils::AESEncrypt(plain)), plain);
        EXPECT_EQ(AESUtils::AESDecryptText(AESUtils::AESEncryptText(plain)), plain);
    }
    for (const size_t size : {0, 15, 17, 32}) EXPECT_THROW(AESUtils::AESDecrypt(std::string(size, 'x')), CryptoError) << size;
    for (const char* text : {"abc", "a=bc", "ab==ab==", " abc", "ab$d", "abcd----"})
        EXPECT_THROW(fromBase64(text), FormatError) << text;

    const std::string before = AESUtils::AESEncrypt("text");
    BuildSettings::get().set("aesKey", "0123456789abcdef and more");
    EXPECT_EQ(AESUtils::AESEncrypt("text"), before);
    BuildSettings::get().set("aesKey", "short");
    EXPECT_EQ(AESUtils::AESEncrypt("text"), aesEncrypt("text", std::string("short").append(11, '\0'), std::string(16, '\0')));
}

TEST_F(FilesTest, ScriptsCanOpenOnlyResourceFiles) {
    writeFile(path("packed/AssetBundle/Configs/map.txt"), "\xEF\xBB\xBFone\r\ntwo");
    writeFile(path("data/AssetBundle/secret.proto"), Util::AESUtils::AESEncrypt("plain"));
    writeFile(path("data/secrets.json"), "{}");
    std::filesystem::create_symlink(path("data/secrets.json"), path("data/AssetBundle/link"));
    ScriptEngine script;
    const auto run = [&](const std::string& code) {
        std::string line;
        for (const Value& value : script.run(code, "test.lua", {path("")})) line += toText(value) + ";";
        return line;
    };
    const std::pair<const char*, const char*> cases[] = {
        {"local f = FileUtil.OpenTextReader('map.txt') return f:ReadLine(), f:ReadLine(), f:ReadLine()", "one;two;;"},
        {"local f, size = FileUtil.OpenBinaryReader('map.txt', 0) return size, #f:ReadToEnd()", "11;11;"},
        {"local f, size = FileUtil.OpenBinaryReader('none', 7) return f, size", ";7;"},
        {"return FileUtil.loadMapConfig('map.txt'), FileUtil.loadMapConfig('none')", "one\r\ntwo;;"},
        {"return FileUtil.loadProtoConfig('secret'), FileUtil.loadProtoConfig('none')", "plain;;"},
        {"local f = FileUtil.OpenTextWriter('notes/new.txt') f:WriteLine('a') f:Close() "
         "f = FileUtil.OpenTextWriter('notes/new.txt') f:Write('b') f:Close() return FileUtil.loadMapConfig('notes/new.txt')",
         "a\nb;"},
        {"local f = FileUtil.OpenBinaryWriter('notes/new.txt') return FileUtil.OpenTextReader('notes/new.txt'),"
         "FileUtil.OpenFileStream('notes/new.txt', FileMode.Create, 'Write', FileShare.None)", ";;"},
        {"collectgarbage() return FileUtil.loadMapConfig('notes/new.txt')", "a\nb;"},  // the locked file was not truncated
        {"return FileUtil.OpenFileStream('notes/new.txt', FileMode.Create, 'ReadWrite', FileShare.None).Length", "0;"},
        {"FileUtil.EnsureFileExists('deep/er.txt') return FileUtil.loadMapConfig('deep/er.txt')", ";"},
        {"local data = (...) .. 'data/' return FileUtil.OpenTextReader(data .. 'secrets.json'),"
         "FileUtil.OpenTextReader(data .. 'AssetBundle/../secrets.json'), FileUtil.OpenTextReader('link'),"
         "FileUtil.OpenTextReader('../secrets.json'), FileUtil.OpenTextWriter((...) .. 'packed/AssetBundle/Configs/map.txt')",
         ";;;;;"},
        // Only updates change the installed release.
        {"return FileUtil.OpenTextWriter('secret.proto'),"
         "FileUtil.OpenTextWriter((...) .. 'data/AssetBundle/Lua/new.txt')", ";;"},
    };
    for (const auto& [code, expected] : cases) EXPECT_EQ(run(code), expected) << code;
    EXPECT_TRUE(fileExists(path("data/ScriptFiles/deep/er.txt")));
    for (const FileMode mode : {FileMode::Create, FileMode::Append})
        EXPECT_THROW(FileStream(path("data/read.txt"), mode, FileAccess::Read, FileShare::Read), ArgumentError);
    for (const char* file : {"data/other.txt", "data/secrets.json", "outside/\\0/../../data/AssetBundle/a.txt"})
        EXPECT_THROW(run("FileUtil.EnsureFileExists((...) .. '" + std::string(file) + "')"), ScriptError) << file;
    EXPECT_FALSE(std::filesystem::exists(path("outside")));
    EXPECT_THAT(problems, testing::IsSupersetOf(std::vector<std::string>{
                              "读取配置失败......fileName=none.proto", "FileUtil.OpenFileStream, opening \"\"(\"none\") failed!",
                              "Open withOpenReadRead" + path("data/secrets.json") + " failed!"}));
}

TEST_F(FilesTest, FilesAreReplacedAsAWhole) {
    writeFile(path("folder/old.txt"), "old");
    EXPECT_THROW(writeFile(path("folder"), "new"), IoError);
    EXPECT_THAT(listFiles(path("")), testing::ElementsAre("folder/old.txt")) << "no temporary file is left";
    writeFile(path("new.txt"), "new");
    moveFile(path("new.txt"), path("folder"));
    EXPECT_EQ(readRequiredFile(path("folder")), "new");
    EXPECT_THROW(readRequiredFile(path("new.txt")), IoError);
    EXPECT_THROW(listFiles(path(std::string(300, 'x'))), IoError);  // longer than the file system allows
}

TEST_F(FilesTest, InterruptedWritesAreRemoved) {
    const std::string running = "a.json." + std::to_string(getpid()) + ".new", killed = "a.json.999999999.new";
    for (const std::string& file : {running, killed, std::string("a.new")}) writeFile(path(file), "");
    const FolderLock lock(path(""));
    EXPECT_THAT(listFiles(path("")), testing::ElementsAre(running, "a.new", "lock"));
}

TEST_F(FilesTest, LocksExcludeOtherProcessesOnly) {
    const FolderLock lock(path("data"));
    EXPECT_THROW(FolderLock(path("data")), IoError);
    EXPECT_NO_THROW(FolderLock(path("data/lock/none"))) << "the launch screen tells players that the folder cannot be written";
}

TEST_F(FilesTest, SettingsPersistAndSecretsArePrivate) {
    const std::string file = path("secrets.json");
    writeFile(file + "." + std::to_string(getpid()) + ".new", "left by an interrupted write");
    Settings first;
    first.open(file, true);
    first.set("name", "Ann");
    first.set("volume", 0.5);
    first.set("count", int64_t{7});
    first.save();
    EXPECT_EQ(std::filesystem::status(file).permissions(), std::filesystem::perms(0600));
    Settings second;
    second.open(file, true);
    EXPECT_EQ(second.text("name"), "Ann");
    EXPECT_EQ(second.real("volume"), 0.5);
    EXPECT_EQ(second.real("count"), 7);
    EXPECT_EQ(second.real("name", 0.25), 0.25);
    EXPECT_EQ(second.number("none", 3), 3);
    writeFile(file, "{\"name\": \"Ann");
    second.open(file, true);
    EXPECT_FALSE(second.has("name"));
    EXPECT_THAT(problems, testing::ElementsAre(testing::AllOf(testing::StartsWith("stored settings are ignored: " + file),
                                                              testing::Not(testing::HasSubstr("Ann")))));
    EXPECT_EQ(readFile(file + ".damaged"), "{\"name\": \"Ann") << "kept, because saving replaces the settings";
    writeFile(file, "{");
    second.open(file);
    EXPECT_EQ(readFile(file + ".damaged2"), "{") << "does not replace the first one";
    writeFile(file + "/kept", "a folder in place of the file");
    second.open(file);
    second.set("name", "Ann");
    EXPECT_TRUE(second.save());
    EXPECT_TRUE(fileExists(file + ".damaged3/kept"));
}

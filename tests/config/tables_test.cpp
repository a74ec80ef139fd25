#include "config/tables.h"

#include "config/cell_parser.h"
#include "config/config_mgr.h"
#include "config/dfa_helper.h"
#include "config/language_utils.h"
#include "foundation/aes_utils.h"
#include "foundation/build_settings.h"
#include "foundation/file_path_mgr.h"
#include "foundation/notify_mgr.h"
#include "game_test.h"
#include "platform/files/json.h"
#include "platform/files/storage.h"
#include "platform/ui/localisation.h"
#include "platform/system/device.h"
#include "platform/scripts/script.h"

class TablesTest : public GameTest {
   protected:
    TablesTest() {
        BuildSettings::get().set("aesKey", "0123456789abcdef");
        device().dataFolder = path("");
        pushRoot();
        settings().open(path("settings.json"));
    }
    ~TablesTest() override { LanguageUtils::LanguageType = 0; }

    static void pushRoot() { FilePathMgr::GetInstance().PushRootPath(ResConfig::externalResDir()); }
    static void writeTable(const std::string& file, const std::string& text) {
        writeFile(ResConfig::externalResDir() + file, Util::AESUtils::AESEncrypt(text));
    }

    /// Starts loading all tables and runs this many frames. Returns whether loading has finished.
    bool load(int frameCount) {
        auto loaded = std::make_shared<int>(0);
        auto& host = SceneObject::create("host").add<Component>();
        ConfigMgr::GetInstance().initConfigs(host, [loaded] { ++*loaded; });
        frames(frameCount);
        EXPECT_LE(*loaded, 1);
        return *loaded == 1;
    }
};

/// Returns the parsed value of a cell, or the error.
template <class T>
static std::string read(const std::string& cell) {
    try {
        T value{};
        parseCell(cell, value);
        if constexpr (std::is_arithmetic_v<T>)
            return toText(Value(value));
        else if constexpr (std::is_same_v<T, column::Objects>)
            return toJson(value.list());
        else
            return fmt::format("{}", fmt::join(*value, " "));
    } catch (const FormatError& error) {
        return error.what();
    }
}

TEST_F(TablesTest, CellsAreParsedByColumnType) {
    const std::string notWhole = "is not an integer", no = "is not a number", range = "is out of range";
    const std::pair<std::string, std::string> wholes[] = {
        {"", "0"},     {" 12\t", "12"},   {"+7", "7"},         {"-3", "-3"},           {"007", "7"},      {" ", notWhole},
        {"1.0", notWhole}, {"1,000", notWhole}, {"0x10", notWhole}, {"12a", notWhole}, {"+-5", notWhole}, {"- 5", notWhole},
        {"2147483647", "2147483647"}, {"2147483648", range}, {"-2147483648", "-2147483648"}};
    for (const auto& [cell, expected] : wholes) EXPECT_EQ(read<column::Int>(cell), expected) << cell;
    EXPECT_EQ(read<column::Long>("9223372036854775807"), "9223372036854775807");

    const std::pair<std::string, std::string> reals[] = {
        {"", "0"}, {"1,000.5", "1000.5"}, {"2e3", "2000"}, {".5", "0.5"}, {" -2 ", "-2"}, {"+1E-3", "0.001"}, {"1e-50", "0"},
        {"1e50", range}, {"nan", no}, {"inf", no}, {"-inf", no}, {"1e", no}, {"0x10", no}, {".", no}, {",1", no}, {"1.5,0", no},
        {" ", no}};
    for (const auto& [cell, expected] : reals) EXPECT_EQ(read<column::Float>(cell), expected) << cell;

    for (const char* cell : {"0", "", "true", "TRUE", " 1", "11"}) EXPECT_EQ(read<column::Bool>(cell), "False") << cell;
    EXPECT_EQ(read<column::Bool>("1"), "True");

    const std::string noList = "is not a list", tooLarge = "contains a number out of range";
    const std::pair<std::string, std::string> lists[] = {
        {"[]", ""}, {"[1,-2,3]", "1 -2 3"}, {"[ 1 , 2 ]", "1 2"}, {"[1.5, 2.5, -1.5]", "2 2 -2"},
        {R"(["3", true, null])", "3 1 0"}, {"", noList}, {"5", noList}, {"{}", noList}, {"[1,2", noList}, {"[1,]", noList},
        {"[01x]", noList}, {std::string(5000, '['), noList}, {"[[1]]", "contains other values than numbers"},
        {R"([""])", "contains an empty string"}, {"[3e9]", tooLarge}, {"[9999999999]", tooLarge}};
    for (const auto& [cell, expected] : lists)
        EXPECT_EQ(read<column::Ints>(cell).substr(0, expected.empty() ? 1 : expected.size()), expected) << cell.substr(0, 20);
    EXPECT_EQ(read<column::Floats>("[0.5,1,\"2e1\"]"), "0.5 1 20");
    EXPECT_EQ(read<column::Objects>("[[5, 10], {\"id\": \"x\"}, 0.5]"), "[[5,10],{\"id\":\"x\"},0.5]");
}

TEST_F(TablesTest, RowsComeFromTheLinesOfAFile) {
    auto& table = AcupointConfig::GetInstance();
    table.load("id\tname\ttype\tname\n-\n-\n7\tbad\tarm\t12\n\n3\t5\n9\t1\t\t2\textra\n");
    EXPECT_EQ(table.GetConfigItem(7)->type, "arm");
    EXPECT_EQ(table.GetConfigItem(7)->name, 12) << "the later one of two columns with the same name applies";
    EXPECT_EQ(table.GetConfigItem(3)->name, 5) << "the earlier one applies if the row ends before the later one";
    EXPECT_FALSE(table.GetConfigItem(3)->type.has_value()) << "a missing text cell has no value";
    EXPECT_EQ(table.GetConfigItem(9)->type, "") << "an empty text cell is an empty text";
    EXPECT_FALSE(table.GetConfigItem(8));
    std::vector<int> order;
    for (const auto row : table.rows()) order.push_back(row->id);
    EXPECT_EQ(order, (std::vector{7, 3, 9}));
    EXPECT_EQ(table.GetConfigItem(7)->ToString(),
              "{ id:7 name:12 type:arm acupointType:0 unlockLevel:0 attrId:0 acupointIcon:0 bgDes:0}");
    table.Clear();
    EXPECT_NO_THROW(table.load("id\tnone\n-\n-\n4\n")) << "an unknown column is an error only if a row has a cell for it";
}

TEST_F(TablesTest, InvalidRowIsReportedAndEarlierRowsStay) {
    const std::string head = "id\texp\n-\n-\n1\t5\n", wide(100, '9');
    const std::pair<std::string, std::string> cases[] = {
        {head + "2\t5x\n3\t1\n", "ExpConfig, row 2, column exp: \"5x\" is not an integer"},
        {head + "2\t" + wide, "ExpConfig, row 2, column exp: \"" + std::string(60, '9') + "...\" is out of range"},
        {head + "1\t6\n3\t1\n", "ExpConfig, row 1, column id: a row with this id exists already"},
        {"\uFEFFid\texp\n-\n-\n1\t5\n", "ExpConfig, row without id, column \\uFEFFid: \"1\" is in an unknown column"},
        {"ID\texp\n-\n-\n1\t5\n", "ExpConfig, row without id, column ID: \"1\" is in an unknown column"},
        {"id\texp\r\n-\n-\n1\t5\r\n", "ExpConfig, row 1, column exp\\r: \"5\\r\" is in an unknown column"},
    };
    auto& table = ExpConfig::GetInstance();
    for (const auto& [text, expected] : cases) {
        table.Clear();
        try {
            table.load(text);
            ADD_FAILURE() << expected;
        } catch (const FormatError& error) {
            EXPECT_EQ(error.what(), expected);
        }
        EXPECT_EQ(table.mCfgDict.size(), text.starts_with(head) ? 1 : 0);
    }
}

TEST_F(TablesTest, ScriptsReachTablesAndRows) {
    ScriptEngine script;
    ItemConfig::GetInstance().load("id\ttitle\n-\n-\n5\t10005\n");
    LanguageConfig::GetInstance().load("id\ten\tcn\n-\n-\n10005\tStamina\t体力\n");
    const std::pair<const char*, const char*> cases[] = {
        {"return LanguageUtils.GetStr(ItemConfig.GetInstance:GetConfigItem(5).title)", "Stamina"},
        {"local t = ItemConfig() t:InitData({{id = '4', numMax = '9'}}) return t:GetConfigItem(4):ToString()",
         "{ id:4 title:0 type:0 numMax:9 iconSprite:0 desc:0 typeName:0 quality:0 equipSlot:0 attributeType:0}"},
        {"local t = ItemConfig() t.fileName = 'x' return t.fileName .. t.mCfgDict.Count", "ItemConfig0"},
        {"local t = ExpConfig() t:InitData({{id = '1', exp = 'x'}})",
         "test.lua:1: ConfigBase.InitData: ExpConfig, row 1, column exp: \"x\" is not an integer"},
        {"local t = ItemConfig() t.mCfgDict:Add(3, ItemCfgItem()) return t.mCfgDict[3].title", "0"},
        {"ItemConfig.GetInstance.mCfgDict:Add(3, HeroCfgItem())", "the row belongs to another table"},
        {"ItemConfig.GetInstance.mCfgDict[5] = nil", "the row belongs to another table"},
        {"ItemConfig.GetInstance.mCfgDict = {[3] = HeroCfgItem()}", "the row belongs to another table"},
        {"return SetsConfig.GetInstance:GetConfigItem(1) == nil, SetsCfgItem().equips == nil", "True"},
        {"local r = ItemConfig.GetInstance:GetConfigItem(5) return r == ItemConfig.GetInstance.mCfgDict[5]", "True"},
    };
    for (const auto& [code, expected] : cases) {
        std::string result;
        try {
            for (const Value& value : script.run(code, "test.lua")) result = toText(value);
        } catch (const ScriptError& error) {
            result = error.what();
        }
        EXPECT_THAT(result, testing::HasSubstr(expected)) << code;
    }
    EXPECT_EQ(ItemConfig::GetInstance().mCfgDict.size(), 1u);
}

// ------------------------------------------------------------------ loading at startup

TEST_F(TablesTest, LoadsOneTableAFrame) {
    ConfigRes::CreateConfigRes();
    const int tableCount = static_cast<int>(ConfigRes::configRes().size());
    for (const auto& [name, table] : ConfigRes::configRes()) {
        EXPECT_EQ(name, table->fileName());
        if (name != "HeroConfig") writeTable(name + ".txt", "id\n-\n-\n1\n");
    }
    writeTable("Sensitive.txt", "bad，worse");
    EXPECT_FALSE(load(0));
    EXPECT_TRUE(Dfa::DfaHelper::GetInstance().CheckBadWord("not bad"));
    EXPECT_EQ(ItemConfig::GetInstance().mCfgDict.size(), 1u) << "the first table is loaded at once";
    EXPECT_EQ(EffectConfig::GetInstance().mCfgDict.size(), 0u) << "the second one is loaded a frame later";
    frames(tableCount - 1);
    EXPECT_EQ(TalkDetailConfig::GetInstance().mCfgDict.size(), 1u);
    EXPECT_THAT(problems, testing::Contains("读取配置失败......fileName=HeroConfig.txt"));
    destroyInstances();
    pushRoot();
    EXPECT_FALSE(load(tableCount - 1));
    destroyInstances();
    pushRoot();
    EXPECT_TRUE(load(tableCount)) << "the callback runs a frame after the last table was loaded";
}

TEST_F(TablesTest, ABrokenTableEndsTheLoad) {
    writeTable("Sensitive.txt", "");
    writeTable("ItemConfig.txt", "id\n-\n-\n1\n");
    writeTable("EffectConfig.txt", "id\n-\n-\n1\nx\n3\n");
    writeTable("PayConfig.txt", "id\n-\n-\n1\n");
    EXPECT_FALSE(load(100));
    EXPECT_EQ(EffectConfig::GetInstance().mCfgDict.size(), 1u);
    EXPECT_EQ(PayConfig::GetInstance().mCfgDict.size(), 0u);
    EXPECT_THAT(problems, testing::ElementsAre(testing::HasSubstr("EffectConfig, row x, column id: \"x\" is not an integer")));
}

TEST_F(TablesTest, ABrokenWordListDoesNotStopTheTables) {
    writeFile(ResConfig::externalResDir() + "Sensitive.txt", "not encrypted");
    EXPECT_TRUE(load(100));
}

TEST_F(TablesTest, FindsForbiddenWords) {
    auto& filter = Dfa::DfaHelper::GetInstance();
    EXPECT_FALSE(filter.CheckBadWord("ab")) << "the list is not loaded yet";
    writeTable("Sensitive.txt", "abc，，ab，b-c，山川，aaz，last\n");
    filter.initData();
    const std::pair<const char*, bool> cases[] = {
        {"xabx", true}, {"AB", false}, {"xb-c", true}, {"b，c", false}, {"", false}, {"看山川", true}, {"山 川", false},
        {"aaaz", true}, {"last", false}, {"last\n", true}, {"a", false}};
    for (const auto& [text, bad] : cases) EXPECT_EQ(filter.CheckBadWord(text), bad) << text;
}

// ------------------------------------------------------------------ texts

TEST_F(TablesTest, TextsFollowTheLanguage) {
    LanguageConfig::GetInstance().load("id\ten\ttw\tcn\n-\n-\n7\thill\t\t山\n8\tsea\n");
    const std::tuple<int, int, std::optional<std::string>> cases[] = {
        {0, 7, "hill"}, {1, 7, ""}, {2, 7, "山"}, {2, 8, std::nullopt}, {3, 7, "7"}, {-1, 7, "7"}, {0, -12, "-12"}};
    for (const auto& [language, id, text] : cases) {
        LanguageUtils::LanguageType = language;
        EXPECT_EQ(LanguageUtils::GetStr(id), text) << language << " " << id;
    }
    const std::pair<int, int> devices[] = {{6, 2}, {40, 2}, {41, 1}, {10, 0}, {23, 0}};
    for (const auto& [device_, language] : devices) {
        device().language = device_;
        EXPECT_EQ(LanguageUtils::GetLanguageType(), language);
    }
    device() = {};
}

TEST_F(TablesTest, ScriptsReadOnlyResourceFiles) {
    writeTable("texts.xml", "text");
    writeFile(path("secrets.json"), Util::AESUtils::AESEncrypt("secret"));
    FilePathMgr::GetInstance().PushRootPath(path(""));
    EXPECT_EQ(LanguageUtils::loadXmlConfig("texts.xml"), "text");
    for (const std::string& file : {std::string("secrets.json"), path("secrets.json"), path("AssetBundle/../secrets.json")})
        EXPECT_EQ(LanguageUtils::loadXmlConfig(file), std::nullopt) << file;
}

TEST_F(TablesTest, LanguageChangeRaisesEventsInOrder) {
    writeTable("ui_tw.xml", R"(<r><string name="c1-n1-x">雲</string><other name="c1-n2">no</other>
                                  <string name="c1">no</string></r>)");
    std::vector<std::string> steps;
    const auto listen = [&](GameEvent event) {
        NotifyMgr::GetInstance().OnMsg(event, [&, event](const Args&) {
            steps.push_back(fmt::format("{} {} {}", enumText(event), ui::font(), settings().has("Language")));
        }, nullptr);
    };
    listen(GameEvent::ChangeLanguage);
    listen(GameEvent::LanguageChanged);
    ui::setFont("before");
    LanguageUtils::ChangeLanguage(0);
    LanguageUtils::ChangeLanguage(1);
    EXPECT_EQ(steps, (std::vector<std::string>{"ChangeLanguage before false", "LanguageChanged syht false"}));
    EXPECT_EQ(ui::translationsOf("c1"), (ui::Translations{{"n1-x", "雲"}}));
    EXPECT_EQ(settings().number("Language"), 1);

    LanguageUtils::ChangeLanguage(2);  // its text file is missing: the font changes, the texts stay
    EXPECT_EQ(steps.size(), 3u);
    EXPECT_EQ(ui::font(), "jxzk");
    EXPECT_EQ(ui::translationsOf("c1").size(), 1u);
    settings().open(path("settings.json"));
    EXPECT_EQ(LanguageUtils::GetLanguageType(), 2) << "the chosen language is kept for the next start";
}

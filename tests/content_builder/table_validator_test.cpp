/*
 * Checks the validation of the configuration tables. The tables are shared objects reached through
 * GetInstance(): the fixture loads the sample game into them, a test damages rows in memory, and
 * validateTables() returns one line of text for each problem it finds in them. validateModels()
 * also needs a folder with built content, because it compares rows with the files they name. Other
 * tests cover the messages of loadTables() itself and the server's file, whose records must fit
 * the same tables.
 */
#include "content_builder/table_validator.h"

#include "battle/ai/tree.h"
#include "config/cell_parser.h"
#include "config/tables.h"
#include "content_builder/content_builder.h"
#include "foundation/build_settings.h"
#include "game_test.h"
#include "platform/files/storage.h"
#include "server/tables.h"

class TableValidatorTest : public GameTest {
   protected:
    // Loads the tables again before each test, since the tests alter them in place. A failed
    // assertion here keeps the test body from running, so no test works on incomplete tables.
    void SetUp() override {
        const TableErrors errors = loadTables("content/tables");
        ASSERT_THAT(errors.missing, testing::IsEmpty());
        ASSERT_THAT(errors.unreadable, testing::IsEmpty());
        ASSERT_THAT(errors.warnings, testing::IsEmpty());
    }
};

TEST_F(TableValidatorTest, SampleGameIsValid) {
    // Adds a failure for each line without stopping, so one run shows all problems of the sample
    // game.
    for (const std::string& line : validateTables()) ADD_FAILURE() << line;
}

// Gives write access to a row inside the table by casting away the const of what GetConfigItem()
// points to. The row must exist, because the pointer is not checked. Its type is derived from the
// table, so one function serves them all.
static auto& change(const auto& table, int32_t id) {
    return const_cast<std::remove_cvref_t<decltype(*table.GetConfigItem(id))>&>(*table.GetConfigItem(id));
}

// Breaks many rows at once and compares the whole result. UnorderedElementsAre allows neither a
// missing nor an additional message, so damage to one row must not cause unrelated reports
// elsewhere.
TEST_F(TableValidatorTest, ReportsBrokenReferences) {
    const auto remove = [](ConfigBase& table, int32_t id) { table.mCfgDict.erase(id); };
    remove(LanguageConfig::GetInstance(), 211);
    remove(SeedConfig::GetInstance(), 6001);
    remove(EquipmentAttConfig::GetInstance(), 603);
    // The row number holds the relic and its level: 5104 is 51 * 100 + 4, so relic 51 lacks level
    // 4. Removing 1101 leaves relic 11 with no row at all, which has a message of its own.
    remove(RelicLvConfig::GetInstance(), 5104);
    remove(RelicLvConfig::GetInstance(), 1101);
    // Here the number does not show the level: row 8 is level 3 of furnace 2, as the expected
    // message says.
    remove(FurnaceLvConfig::GetInstance(), 8);
    remove(DrugHoleCountConfig::GetInstance(), 3);
    change(LanguageConfig::GetInstance(), 10601).tw = "";
    change(DrugBuffConfig::GetInstance(), 5201).time = 0;
    change(AlchemyConfig::GetInstance(), 1).produceMinID = 99;
    // The inner list has an item but no count. This column is kept as text, whereas the reward
    // below is a parsed value and has to go through parseCell().
    change(EnhanceConfig::GetInstance(), 101).meterial = "[[2]]";
    change(FurnaceLvConfig::GetInstance(), 1).percent->pop_back();
    parseCell("[5]", change(NewPlayerTaskConfig::GetInstance(), 11).reward);
    change(MapConfig::GetInstance(), 1).modelId = 0;
    // Only 99 is unknown. The groups with 141 and 142 are valid and must stay unmentioned.
    change(MapConfig::GetInstance(), 1).bossmonsters = "[[141],[142],[99]]";
    // This one change gives two messages: the number of groups is wrong, and 1 is a plain number
    // where a list of monsters belongs.
    change(MapConfig::GetInstance(), 2).normalmonsters = "[1]";
    EXPECT_THAT(validateTables(), testing::UnorderedElementsAre(
        "LanguageConfig, row 211, column id: is missing, but the game uses this row",
        "LanguageConfig, row 10601, column tw: has no text",
        "AlchemyConfig, row 1, column produceMinID: there is no row 99 in ItemConfig",
        "EnhanceConfig, row 101, column meterial: a price is [[item, count], ...]",
        "ItemConfig, row 603, column type: there is no row 603 in EquipmentAttConfig",
        "ItemConfig, row 6001, column type: there is no row 6001 in SeedConfig",
        "RelicConfig, row 11, column id: has no row in RelicLvConfig",
        "RelicConfig, row 51, column id: has no level 4 in RelicLvConfig",
        "FurnaceLvConfig, row 1, column percent: needs five weights, one for each quality",
        "FurnaceConfig, row 2, column id: has no level 3 in FurnaceLvConfig",
        "DrugHoleCountConfig, row 3, column id: there is no row 3 in DrugHoleCountConfig",
        "DrugBuffConfig, row 5201, column time: must be at least 1",
        "NewPlayerTaskConfig, row 11, column reward: a price is [[item, count], ...]",
        "MapConfig, row 1, column modelId: must not be empty",
        "MapConfig, row 1, column bossmonsters: there is no row 99 in MonsterConfig",
        "MapConfig, row 2, column normalmonsters: needs as many groups as the column with the counts",
        "MapConfig, row 2, column normalmonsters: groups are [[monster, ...], ...]"));
}

// Each damaged row gives one message here, though not always under the row that was changed,
// because some rules can be checked only where a row is used.
TEST_F(TableValidatorTest, ReportsInvalidBattleRows) {
    change(PositiveSkillConfig::GetInstance(), 403).bullets->front() = 4010;
    // The type of a skill decides which type its bullet must have. With type 26 the skill needs a
    // bullet of type 32, but its bullet 3020 has type 23.
    change(PositiveSkillConfig::GetInstance(), 302).type = 26;
    // Assigns a new list, as the row needs two bullets here. The other changes edit the list that
    // the row already has.
    change(PositiveSkillConfig::GetInstance(), 209).bullets = std::make_shared<std::vector<int32_t>>(std::vector{2090, 9173});
    change(PositiveSkillConfig::GetInstance(), 201).bullets->front() = 99;
    change(BulletConfig::GetInstance(), 4030).modelId = 0;
    change(BulletConfig::GetInstance(), 4090).triggerbullet = 4090;
    change(MonsterConfig::GetInstance(), 141).skills->clear();
    change(MonsterConfig::GetInstance(), 101).propratio->clear();
    change(MapConfig::GetInstance(), 2).eventtime->pop_back();
    change(MapPropConfig::GetInstance(), 101).poolType = 4;
    MonsterConfig::GetInstance().mCfgDict.erase(100300);
    parseCell("[{\"id\":99}]", change(MapEventConfig::GetInstance(), 1).rewards);
    parseCell("[99]", change(MapEventConfig::GetInstance(), 2).rewards);
    change(MapEventConfig::GetInstance(), 7).subevent = 99;
    // Reported under row 13 of MapEventConfig, whose event uses this skill, and not under the
    // skill itself.
    change(MonsterSkillConfig::GetInstance(), 991).interval = 0;
    change(MapEventConfig::GetInstance(), 17).propertyvalues->at(1) = 0;
    change(MapEventConfig::GetInstance(), 6).targets->clear();
    // Creating the object is enough to make tree 1900 known to the validator; nothing uses the
    // variable. It is static, so the definition stays alive after this test. The expected message
    // shows the path from the root to the unknown node.
    static const TreeDefinition typo(1900, "BTSequence \"root\"\n  BTNap \"here\"");
    change(MonsterConfig::GetInstance(), 102).ai = 1900;
    EXPECT_THAT(validateTables(), testing::UnorderedElementsAre(
        "PositiveSkillConfig, row 201, column bullets: there is no row 99 in BulletConfig",
        "PositiveSkillConfig, row 209, column bullets: bullet 9173 of type 19 is fired in a direction here and must be fired at "
        "a unit",
        "PositiveSkillConfig, row 302, column bullets: bullet 3020 must have type 32 here, not 23",
        "PositiveSkillConfig, row 403, column bullets: bullet 4010 must have type 39 here, not 55",
        "BulletConfig, row 4090, column triggerbullet: the bullet triggers itself again and again",
        "BulletConfig, row 4030, column modelId: type 39 hits with its model's collider and needs a model",
        "MonsterConfig, row 141, column skills: behaviour tree 30 needs 3 skills",
        "MonsterConfig, row 101, column propratio: needs a probability for each pickup in propid",
        "MapConfig, row 2, column eventtime: has fewer entries than events",
        "MapPropConfig, row 101, column poolType: there is no type 4",
        "MonsterConfig, row 100300, column id: is missing, but the game uses this row",
        "MapEventConfig, row 1, column rewards: there is no row 99 in MapPropConfig",
        "MapEventConfig, row 2, column rewards: pickups are [{\"id\": pickup}, ...]",
        "MapEventConfig, row 7, column subevent: there is no row 99 in MapEventConfig",
        "MapEventConfig, row 13, column skillid: monster skill 991 needs an interval above 0",
        "MapEventConfig, row 17, column propertyvalues: type 14 needs 2 values above 0",
        "MapEventConfig, row 6, column targets: type 8 needs a value above 0",
        "MonsterConfig, row 102, column ai: behaviour tree 1900 has an error: BTSequence \"root\": BTNap \"here\": there is no "
        "node \"BTNap\""));
}

/// Calls `act` for each item in a message of the server's file: prices, rewards and offers.
static void eachItem(const google::protobuf::Message& message, const std::function<void(const msg::pItem&)>& act) {
    if (const auto* item = dynamic_cast<const msg::pItem*>(&message)) return act(*item);
    std::vector<const google::protobuf::FieldDescriptor*> fields;
    // ListFields() returns only the fields that are set and the lists that are not empty, so
    // absent parts of a message are not visited.
    message.GetReflection()->ListFields(message, &fields);
    for (const auto* field : fields) {
        // message_type() is null for numbers, texts and other plain values, which cannot contain
        // an item.
        if (!field->message_type()) continue;
        if (!field->is_repeated()) eachItem(message.GetReflection()->GetMessage(message, field), act);
        // is_repeated() has to come first in the condition, since FieldSize() may be called only
        // for repeated fields.
        for (int i = 0; field->is_repeated() && i < message.GetReflection()->FieldSize(message, field); ++i)
            eachItem(message.GetReflection()->GetRepeatedMessage(message, field, i), act);
    }
}

TEST_F(TableValidatorTest, ServerFileUsesExistingRows) {
    const server::Offers& offers = server::Tables("content/tables").offers;
    eachItem(offers, [](const msg::pItem& item) {
        EXPECT_TRUE(ItemConfig::GetInstance().GetConfigItem(item.id())) << item.ShortDebugString();
        EXPECT_GT(item.num(), 0) << item.ShortDebugString();
    });
    // Compares in both directions: a record without a row fails, and so does a row without a
    // record. `id` points to the getter that returns the row number, as its name differs between
    // the messages. Two records with the same number count as one, because both sides are sets.
    const auto expectRows = [](const ConfigBase& table, const auto& records, auto id) {
        std::set<int32_t> named, existing;
        for (const auto& record : records) named.insert((record.*id)());
        for (const auto& [row, item] : table.mCfgDict) existing.insert(row);
        EXPECT_EQ(named, existing) << table.fileName();
    };
    expectRows(TaskConfig::GetInstance(), offers.tasks(), &server::Goal::task);
    expectRows(NewPlayerTaskConfig::GetInstance(), offers.seventasks(), &server::Goal::task);
    expectRows(MissionConfig::GetInstance(), offers.missions(), &server::Reward::id);
    expectRows(StoreConfig::GetInstance(), offers.stores(), &server::Store::id);
}

/// The sample game has no rows like these.
TEST_F(TableValidatorTest, AcceptsWhatTheGameUnderstands) {
    change(MapEventConfig::GetInstance(), 1).type = 0;        // an event that only waits
    change(MonsterSkillConfig::GetInstance(), 991).type = 18;  // an ordinary attack
    change(PassiveSkillConfig::GetInstance(), 901).type = 37;  // only upgrades skills
    // An empty list is valid here, unlike the emptied skills of monster 141 in the test above.
    change(SkillConfig::GetInstance(), 3126).mutualskills->clear();
    change(MapConfig::GetInstance(), 1).normalcount->pop_back();  // its group is never used
    change(BulletConfig::GetInstance(), 3020).modelId = 1295;  // an effect instead of a model
    EXPECT_THAT(validateTables(), testing::IsEmpty());
}

TEST_F(TableValidatorTest, WarnsOfProbableMistakes) {
    // The first three lines are headers: names, types and notes. Below them, row 2 has one cell
    // and row 3 has three, while the header names two columns.
    writeFile(path("CityExpConfig.txt"), "id\texp\nint\tint\nlevel\tto the next one\n1\t10\n2\n3\t10\t5\n");
    // The byte E9 is é in Latin-1, but on its own it is not valid UTF-8.
    writeFile(path("LanguageConfig.txt"), "id\ten\n-\n-\n1\tCaf\xE9\n");
    const TableErrors errors = loadTables(folder);
    EXPECT_THAT(errors.warnings, testing::UnorderedElementsAre(
        "CityExpConfig, row 2: has 1 cells instead of 2", "CityExpConfig, row 3: has 3 cells instead of 2",
        "LanguageConfig.txt has characters in another encoding; save it as UTF-8"));
    // These mistakes are only warnings, so the same files must not be listed as unreadable.
    EXPECT_THAT(errors.unreadable, testing::IsEmpty());

    // Unlike the mistakes above, these two make a file unreadable. Otherwise the mark could become
    // part of the first column name, and a carriage return part of the last cell in each line.
    writeFile(path("CityExpConfig.txt"), "\uFEFFid\texp\n-\n-\n1\t10\n");
    writeFile(path("MonsterConfig.txt"), "id\tboss\r\n-\r\n-\r\n1\t0\r\n");
    EXPECT_THAT(loadTables(folder).unreadable, testing::UnorderedElementsAre(
        "CityExpConfig.txt begins with a byte order mark; save it as UTF-8 without one",
        "MonsterConfig.txt has the line ends of Windows; save it with those of Linux"));
}

TEST_F(TableValidatorTest, ModelsExistAndBulletsCanHit) {
    BuildSettings::get().set("aesKey", "0123456789abcdef");
    // Runs before the rows are changed, so the built files are those of the intact sample game and
    // the mistakes exist only in the tables.
    buildContent("content", path("out"));
    BuildSettings::get().set("aesKey", "");
    change(ModelConfig::GetInstance(), 1).asset = "templates/none.json";
    change(ModelConfig::GetInstance(), 2).bundle = "res/none";
    // A monster's bullet with the model of a hero's bullet.
    change(BulletConfig::GetInstance(), 14700).modelId = 321;
    // Model 321 serves for three mistakes: it has neither the component of a pickup nor that of an
    // effect, and as a monster's bullet it has no collider that hits heroes.
    change(MapPropConfig::GetInstance(), 101).modelId = 321;
    change(EffectConfig::GetInstance(), 1111).modelId = 321;
    change(BulletConfig::GetInstance(), 10100).hiteffect = 1009;
    change(MapConfig::GetInstance(), 1).modelId = 101;
    change(UIResConfig::GetInstance(), 601).icon = "ui://common/None";
    change(UIResConfig::GetInstance(), 602).icon = "glyph://ab";
    // Additional messages are allowed here, unlike in the tests of validateTables(), as several
    // rows may use a damaged model.
    EXPECT_THAT(validateModels(path("out")), testing::IsSupersetOf({
        "UIResConfig, row 601, column icon: \"ui://common/None\" is neither glyph:// with a coloured character nor an image of a "
        "UI package",
        "UIResConfig, row 602, column icon: \"glyph://ab\" is neither glyph:// with a coloured character nor an image of a UI "
        "package",
        "MapConfig, row 1, column modelId: needs a file in scenes/, but model 101 is templates/monsters/wisp.json",
        "ModelConfig, row 1, column asset: bundle res/heroes has no file templates/none.json",
        "ModelConfig, row 2, column bundle: there is no bundle res/none in bundles.json",
        "MapPropConfig, row 101, column modelId: model 321 has no component `PropItem`",
        "EffectConfig, row 1111, column modelId: model 321 has no component `EffectItem`",
        "BulletConfig, row 10100, column hiteffect: effect 1009 repeats and would never end",
        "MonsterSkillConfig, row 470, column bullet: model 321 of bullet 14700 has no collider that hits layer \"Hero\""}));
}

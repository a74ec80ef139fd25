/*
 * Loads the tables of a game from text files into ConfigRes and checks that their rows fit
 * together. loadTables() must run before validateTables(), which reads no files and sees just what
 * ConfigRes holds. TableValidator goes through lists of columns that refer to other tables, must
 * be filled or contain prices, and then applies rules that tie particular tables together.
 * Problems are collected as texts that name table, row and column, so one run can show many of
 * them. The free functions at the end build these texts and look up rows.
 */
#include "content_builder/table_validator.h"

#include <fmt/format.h>

#include <algorithm>
#include <map>
#include <set>
#include <sstream>

#include "config/cell_parser.h"
#include "config/tables.h"
#include "content_builder/text_encoding.h"
#include "platform/files/json.h"
#include "platform/files/storage.h"

/// Warns of rows with another number of cells than the first line. They are valid, but most of them lack a tab.
static void checkCellCounts(const std::string& table, const std::string& text, std::vector<std::string>& warnings) {
    std::istringstream lines(text);
    std::string line;
    std::getline(lines, line);
    // Tabs separate cells, so a line has one cell more than tabs. With 9 tabs in the first line
    // and 8 in a row, the warning says 9 cells instead of 10.
    const auto tabs = std::ranges::count(line, '\t');
    for (int number = 2; std::getline(lines, line); ++number)
        if (const auto found = std::ranges::count(line, '\t'); number > 3 && !line.empty() && found != tabs)
            warnings.push_back(fmt::format("{}, row {}: has {} cells instead of {}", table, line.substr(0, line.find('\t')),
                                           found + 1, tabs + 1));
}

TableErrors loadTables(const std::string& folder) {
    TableErrors errors;
    // Must come first: the loop goes over the tables that configRes() holds after it.
    ConfigRes::CreateConfigRes();
    for (const auto& [name, table] : ConfigRes::configRes()) {
        // Comes before the file is read, so that a missing file does not leave rows of an earlier
        // load in the table.
        table->Clear();
        const auto text = readFile(folder + "/" + name + ".txt");
        if (!text) {
            errors.missing.push_back(name);
            continue;
        }
        std::string wrongFormat(findEncodingError(*text));
        // Replaces an encoding error found above, so a file has one message about its format at
        // most.
        if (text->find('\r') != text->npos) wrongFormat = "has the line ends of Windows; save it with those of Linux";
        if (!wrongFormat.empty()) wrongFormat = name + ".txt " + wrongFormat;
        try {
            table->load(*text);
            // Comes after load(), so a table that throws there is listed as unreadable without
            // warnings about its cells.
            checkCellCounts(name, *text, errors.warnings);
            // The table could be read in spite of its format, so this is a warning and not an
            // error.
            if (!wrongFormat.empty()) errors.warnings.push_back(wrongFormat);
        } catch (const std::exception& error) {  // often a consequence of the wrong format
            // A wrong format takes the place of the parser's message, which would point to a
            // symptom.
            errors.unreadable.push_back(wrongFormat.empty() ? error.what() : wrongFormat);
        }
    }
    return errors;
}

namespace {
// Columns with ids of another table. Ids up to 0 are not checked: they mean none.
constexpr struct {
    // `columns` has one or more names with spaces between them, and each must match a column of
    // the table exactly, including its case. A table may have several entries, one for each
    // target.
    const char *table, *columns, *target;
} References[] = {
    // texts
    {"AcupointConfig", "name bgDes", "LanguageConfig"},
    {"AlchemyConfig", "title typeName desc", "LanguageConfig"},
    {"AttrColourConfig", "name", "LanguageConfig"},
    {"CityBuildingConfig", "name desc", "LanguageConfig"},
    {"DrugBuffConfig", "name", "LanguageConfig"},
    {"DrugConfig", "desc", "LanguageConfig"},
    {"FurnaceConfig", "name furnaceDes", "LanguageConfig"},
    {"FurnaceLvConfig", "name levelDes", "LanguageConfig"},
    {"HeroAcupointConfig", "name className bgDes", "LanguageConfig"},
    {"HeroConfig", "name", "LanguageConfig"},
    {"ItemConfig", "title desc typeName", "LanguageConfig"},
    {"MapConfig", "name", "LanguageConfig"},
    {"MapPropConfig", "name", "LanguageConfig"},
    {"MissionConfig", "title desc", "LanguageConfig"},
    {"MonsterConfig", "name", "LanguageConfig"},
    {"NewPlayerTaskConfig", "desc", "LanguageConfig"},
    {"NpcConfig", "name", "LanguageConfig"},
    {"NpcTaskConfig", "title getDesc finishDesc unfinishDesc", "LanguageConfig"},
    {"SeedConfig", "desc", "LanguageConfig"},
    {"SetsConfig", "name", "LanguageConfig"},
    {"SkillConfig", "name desc influenceInfo skillStory", "LanguageConfig"},
    {"TalkDetailConfig", "Name talkDes", "LanguageConfig"},
    {"TaskConfig", "title desc", "LanguageConfig"},
    // icons
    {"AcupointConfig", "acupointIcon", "UIResConfig"},
    {"BuffConfig", "buffIcon", "UIResConfig"},
    {"CityBuildingConfig", "painting icon unlockIcon", "UIResConfig"},
    {"EquipmentAttConfig", "professionIcon gif", "UIResConfig"},
    {"FurnaceConfig", "icon", "UIResConfig"},
    {"HeadConfig", "resId", "UIResConfig"},
    {"HeroAcupointConfig", "professionIcon", "UIResConfig"},
    {"HeroConfig", "iconSprite professionIcon silhouette", "UIResConfig"},
    {"ItemConfig", "iconSprite", "UIResConfig"},
    {"LevelNameConfig", "maxLevelIcon", "UIResConfig"},
    {"LvupHugeBallConfig", "resID", "UIResConfig"},
    {"MapConfig", "iconSprite bossIconSprite1 bossIconSprite2 bossIconSprite3 deadIcon1 deadIcon2 deadIcon3",
     "UIResConfig"},
    {"MissionConfig", "spineId", "UIResConfig"},
    {"NpcConfig", "icon painting", "UIResConfig"},
    {"PassiveSkillConfig", "icon", "UIResConfig"},
    {"PayIconConfig", "icon", "UIResConfig"},
    {"RelicConfig", "relicIcon", "UIResConfig"},
    {"SetsConfig", "gif", "UIResConfig"},
    {"SkillConfig", "icon", "UIResConfig"},
    {"TalkDetailConfig", "leftSpine rightSpine", "UIResConfig"},
    // models, scenes and sounds
    {"AudioConfig", "modelId", "ModelConfig"},
    {"EffectConfig", "modelId", "ModelConfig"},
    {"HeroConfig", "modelId spine", "ModelConfig"},
    {"MapConfig", "modelId", "ModelConfig"},
    {"MapPropConfig", "modelId", "ModelConfig"},
    {"MonsterConfig", "modelId", "ModelConfig"},
    {"PetConfig", "modelId", "ModelConfig"},
    {"VideoConfig", "resid", "ModelConfig"},
    {"BulletConfig", "audioId", "AudioConfig"},
    {"EffectConfig", "audio", "AudioConfig"},
    {"HeroConfig", "dieAudio successaudio hitaudio", "AudioConfig"},
    {"MapConfig", "audio bossaudio bossBGM", "AudioConfig"},
    {"MonsterConfig", "dieAudio hitaudio", "AudioConfig"},
    {"MonsterSkillConfig", "audio", "AudioConfig"},
    {"PetConfig", "dieAudio hitaudio", "AudioConfig"},
    {"PositiveSkillConfig", "audio", "AudioConfig"},
    // items
    {"AlchemyConfig", "produceMinID produceId", "ItemConfig"},
    {"DrugBuffConfig", "id", "ItemConfig"},
    {"DrugConfig", "id", "ItemConfig"},
    {"DrugLevelConfig", "costDurgs", "DrugConfig"},
    {"EquipmentAttConfig", "id", "ItemConfig"},
    {"MapPropConfig", "itemId", "ItemConfig"},
    {"SeedConfig", "id iconId", "ItemConfig"},
    {"SetsConfig", "equips", "EquipmentAttConfig"},
    {"UpConfig", "id", "ItemConfig"},
    // progression
    {"AcupointConfig", "attrId", "AttrColourConfig"},
    {"AttrColourConfig", "skillLink", "PassiveSkillConfig"},
    {"AttrColourConfig", "suitId", "SetsConfig"},
    {"EquipmentAttConfig", "attrRed attrGreen attrBlue attrPurple attrOrange", "AttrColourConfig"},
    {"EquipmentAttConfig", "setsId", "SetsConfig"},
    {"HeroAcupointConfig", "id", "HeroConfig"},
    {"HeroAcupointConfig", "acupointList", "AcupointConfig"},
    {"LevelNameConfig", "effect", "AttrColourConfig"},
    {"RelicConfig", "path", "RelicConfig"},
    {"RelicConfig", "stepNumber", "RelicStepConfig"},
    {"RelicLvConfig", "relicId", "RelicConfig"},
    {"RelicLvConfig", "attrId", "AttrColourConfig"},
    {"SetsConfig", "attrSets", "AttrColourConfig"},
    {"levelExpConfig", "id", "DrugLevelConfig"},
    {"levelExpConfig", "lvupBigID", "LvupBigGameConfig"},
    // lobby
    {"AlchemyConfig", "dungeon", "MapConfig"},
    {"DrugConfig", "placeId", "MapConfig"},
    {"FurnaceConfig", "dungeon", "MapConfig"},
    {"FurnaceLvConfig", "type", "FurnaceConfig"},
    {"NpcConfig", "npcTalk", "TalkConfig"},
    {"PayActivity3Config", "groupId", "PayConfig"},
    {"PayConfig", "id", "ShopConfig"},
    {"PayIconConfig", "id", "ShopConfig"},
    {"TalkConfig", "talkGroup", "TalkDetailConfig"},
    // battle
    {"BuffConfig", "effectId", "EffectConfig"},
    {"BulletConfig", "hitbuff ownerbuff", "BuffConfig"},
    {"BulletConfig", "effectId hiteffect", "EffectConfig"},
    {"BulletConfig", "triggerbullet", "BulletConfig"},
    {"EquipmentAttConfig", "skillid", "SkillConfig"},
    {"HeroConfig", "defaultSkill", "SkillConfig"},
    {"HeroConfig", "dashSkill", "PositiveSkillConfig"},
    {"HeroConfig", "bornEffect hiteffect", "EffectConfig"},
    {"MapConfig", "bosseffect", "EffectConfig"},
    {"MapConfig", "events", "MapEventConfig"},
    {"MapConfig", "poisonouses", "MapPoisonousConfig"},
    {"MapConfig", "potid", "MonsterConfig"},
    {"MapEventConfig", "effect", "EffectConfig"},
    {"MapEventConfig", "monsterid", "MonsterConfig"},
    {"MapEventConfig", "rewards1", "MapPropConfig"},
    {"MapEventConfig", "skillid", "MonsterSkillConfig"},
    {"MapEventConfig", "subevent", "MapEventConfig"},
    {"MapPropConfig", "buffId", "BuffConfig"},
    {"MapPropConfig", "effectId", "EffectConfig"},
    {"MapPropConfig", "skillid", "PositiveSkillConfig"},
    {"MonsterConfig", "skills", "MonsterSkillConfig"},
    {"MonsterConfig", "propid", "MapPropConfig"},
    {"MonsterSkillConfig", "bullet", "BulletConfig"},
    {"MonsterSkillConfig", "buffId", "BuffConfig"},
    {"MonsterSkillConfig", "effects", "EffectConfig"},
    {"MonsterSkillConfig", "monsterId", "MonsterConfig"},
    {"PassiveSkillConfig", "posiveskills", "PositiveSkillConfig"},
    {"PositiveSkillConfig", "passive", "PassiveSkillConfig"},
    {"PositiveSkillConfig", "bullets", "BulletConfig"},
    {"PositiveSkillConfig", "effects", "EffectConfig"},
    {"PositiveSkillConfig", "buff", "BuffConfig"},
    {"SkillConfig", "mutualskills unlockskills", "SkillConfig"},
};

// Columns with a price or reward: [[item, count], ...] with an optional quality as third number.
constexpr struct {
    // The columns may hold parsed lists or plain text; checkPrice() handles both.
    const char *table, *columns;
} PriceColumns[] = {
    {"AlchemyConfig", "meterial optionMeterial"},
    {"DrugHoleCountConfig", "cost"},
    {"DrugHoleEffectConfig", "cost"},
    {"EnhanceConfig", "meterial"},
    {"FarmConfig", "cost"},
    {"FurnaceLvConfig", "costMeterial"},
    {"MapConfig", "reward1 reward2 reward3"},
    {"NewPlayerTaskConfig", "reward"},
    {"NormalConfig", "costItem costMoney costLuck"},
    {"NpcTaskConfig", "finishCondition_c reward"},
    {"PowerConfig", "cost"},
    {"RelicLvConfig", "cost"},
    {"ShopConfig", "reward"},
    {"SignConfig", "rewards"},
    {"SpringConfig", "cost"},
    {"StepConfig", "cost"},
};

// Columns that must not be empty in any row.
constexpr struct {
    // These columns are also in References, which checks that an id above 0 has a row but accepts
    // 0 as none. This list takes that exception away.
    const char *table, *column;
} RequiredReferences[] = {
    {"AlchemyConfig", "produceMinID"}, {"AudioConfig", "modelId"},  {"FurnaceLvConfig", "type"}, {"HeroConfig", "defaultSkill"},
    {"HeroConfig", "modelId"},         {"ItemConfig", "iconSprite"}, {"MapConfig", "modelId"},    {"RelicLvConfig", "relicId"},
    {"SeedConfig", "iconId"},
};

// Rows that the program uses by id.
constexpr RequiredRow RequiredRows[] = {
    {"LanguageConfig", 32}, {"LanguageConfig", 211}, {"AudioConfig", 1},     {"AudioConfig", 20},
    {"AudioConfig", 35},    {"AudioConfig", 104},    {"ModelConfig", 10000},
};

// Gathers errors in one list while checkAll() runs. The lists above are applied cell by cell
// through forEachCell(); the methods without such a list compare rows of particular tables.
// Nothing is changed in the tables.
class TableValidator {
   public:
    std::vector<std::string> errors;

    void checkAll() {
        requireRows(errors, RequiredRows);
        // A cell can hold several ids, and each one without a row gives its own error, all naming
        // the same cell.
        for (const auto& [table, columns, target] : References)
            forEachCell(table, columns, [&, to = target](const CellRef& cell, const Column& column, const ConfigItem& row) {
                checkCell(errors, cell, fmt::format("needs ids of {}", to), [&] {
                    for (const int32_t id : idsIn(column, row))
                        if (id > 0) requireRow(to, id, cell);
                });
            });
        for (const auto& [table, column] : RequiredReferences)
            forEachCell(table, column, [this](const CellRef& cell, const Column& ids, const ConfigItem& row) {
                if (idsIn(ids, row).front() < 1) report(cell, "must not be empty");
            });
        for (const auto& [table, columns] : PriceColumns)
            forEachCell(table, columns, [this](const auto&... cell) { checkPrice(cell...); });
        checkTranslations();
        checkItems();
        checkRelics();
        checkFurnaces();
        checkPills();
        checkMaps();
        // Adds to the same list, so its errors come after those found here.
        validateBattleTables(errors);
    }

   private:
    // Throws if there is no table with this name, so a misspelt name in the lists above ends the
    // validation instead of being skipped.
    static ConfigBase& table(std::string_view name) { return *ConfigRes::configRes().at(std::string(name)); }

    void report(const CellRef& cell, std::string_view message) {
        errors.push_back(formatError(cell, message));
    }
    // The leading :: selects the free function; without it the name would find this method, which
    // takes other arguments.
    void requireRow(const char* target, int32_t id, const CellRef& from) { ::requireRow(errors, target, id, from); }

    // Calls `act` for each row and each name in `columns`, with the place for error messages, the
    // description of the column and the row. The names are split anew for each row, because
    // reading uses up the stream.
    template <class Act>
    static void forEachCell(const char* name, const char* columns, Act act) {
        for (const auto& [id, row] : table(name).mCfgDict) {
            std::istringstream names(columns);
            for (std::string column; names >> column;) {
                const auto found = std::ranges::find(row->columns(), column, &Column::name);
                act(CellRef{name, id, column}, *found, *row);
            }
        }
    }

    // Brings the kinds of columns that can refer to rows into one form. A single number gives a
    // list of one, even if it is 0 or negative, so callers must decide what such ids mean. A list
    // without a value gives no ids.
    static std::vector<int32_t> idsIn(const Column& column, const ConfigItem& row) {
        if (const auto* id = column.get<column::Int>(row)) return {*id};
        if (const auto* ids = column.get<column::Ints>(row)) return *ids ? **ids : std::vector<int32_t>();
        // Whatever is neither a number nor a list of numbers must be a column of objects here, so
        // a text column does not belong in References.
        const column::Objects& values = *column.get<column::Objects>(row);
        column::Ints ids;
        // Writes the objects as JSON and parses them again as a list of integers, so the usual
        // parser for such cells decides what is valid.
        parseCell(values ? toJson(values.list()) : "[]", ids);
        return *ids;
    }

    void checkPrice(const CellRef& cell, const Column& column, const ConfigItem& row) {
        // Accepts whole numbers from 0 to 2147483647. A fraction is not stored as int64_t and
        // fails. The upper limit keeps the cast to int32_t below from changing the id.
        const auto isCount = [](const Value& v) {
            const auto* whole = std::get_if<int64_t>(&v.data);
            return whole && *whole >= 0 && *whole <= INT32_MAX;
        };
        checkCell(errors, cell, "a price is [[item, count], ...]", [&] {
            // Text has to be parsed first, while a column of objects already holds the list. An
            // absent text is parsed like an empty one.
            column::Objects price;
            if (const auto* text = column.get<column::Text>(row))
                parseCell(text->value_or(""), price);
            else
                price = *column.get<column::Objects>(row);
            // A price without a value has no entries and passes. The loop keeps the temporary list
            // alive until it ends.
            for (const Value& part : price ? *price : Args()) {
                const Args& numbers = listOf(part);
                // [3, 10] and [3, 10, 2] pass; [3], [3, 10, 2, 1] and [3, -1] do not. The size is
                // tested before the first number is used.
                if (numbers.size() < 2 || numbers.size() > 3 || !std::ranges::all_of(numbers, isCount))
                    throw FormatError("invalid entry");
                // Unlike in References, 0 does not mean none here: an entry with item 0 needs a
                // row 0 in ItemConfig.
                requireRow("ItemConfig", static_cast<int32_t>(numberOf(numbers[0])), cell);
            }
        });
    }

    /// Reports texts without a translation: the screen would be empty there, and their author may never play in that language.
    void checkTranslations() {
        auto texts = LanguageConfig::GetInstance().rows();
        // Pairs the name of a column for messages with the member that holds its text. A new
        // language needs a new pair here.
        for (const auto& [name, language] : {std::pair("cn", &LanguageCfgItem::cn), std::pair("en", &LanguageCfgItem::en),
                                             std::pair("tw", &LanguageCfgItem::tw)}) {
            // A cell without a value and one with an empty text both count as missing.
            const auto isMissing = [&, &in = language](const auto& text) { return ((*text).*in).value_or("").empty(); };
            // A single text is enough to make a language count as translated; from then on each
            // row without one is reported.
            if (std::ranges::all_of(texts, isMissing)) continue;  // the game is not translated into this language
            for (const auto text : texts)
                if (isMissing(text)) report({"LanguageConfig", text->id, name}, "has no text");
        }
    }

    /// Weapons, pills and seeds need a row with the same id in the table of their type.
    void checkItems() {
        // Both ends of a range belong to it: types 52 to 56 are pills, so an item of type 53 needs
        // a row in DrugConfig, and one of type 57 does not.
        constexpr int32_t Seed = 60, FirstPill = 52, LastPill = 56, FirstWeapon = 6, LastWeapon = 8;  // item types
        for (const auto item : ItemConfig::GetInstance().rows()) {
            // Names the column `type`, since the type is what makes the other row necessary.
            const CellRef cell{"ItemConfig", item->id, "type"};
            if (item->type == Seed) requireRow("SeedConfig", item->id, cell);
            if (item->type >= FirstPill && item->type <= LastPill) requireRow("DrugConfig", item->id, cell);
            if (item->type >= FirstWeapon && item->type <= LastWeapon) requireRow("EquipmentAttConfig", item->id, cell);
        }
    }

    // Reports each missing level on its own: for the levels 1, 2 and 4 with 5 as the last, these
    // are 3 and 5. Levels above the last one are ignored.
    void requireLevels(const CellRef& cell, const std::set<int32_t>& levels, int32_t last, const char* target) {
        for (int32_t level = 1; level <= last; ++level)
            if (!levels.contains(level)) report(cell, fmt::format("has no level {} in {}", level, target));
    }

    /// Relics of the last step need ten levels, the others one row with any level.
    void checkRelics() {
        std::map<int32_t, std::set<int32_t>> levels;
        // Collects the levels of each relic first, so that the loop below needs no search through
        // RelicLvConfig for each relic.
        for (const auto row : RelicLvConfig::GetInstance().rows()) levels[row->relicId].insert(row->level);
        for (const auto relic : RelicConfig::GetInstance().rows()) {
            const CellRef cell{"RelicConfig", relic->id, "id"};
            // For a relic without rows, levels[] creates an empty set, so all ten levels are
            // reported as missing. Below step 5 the same empty set gives a single error.
            if (relic->stepNumber >= 5)
                requireLevels(cell, levels[relic->id], 10, "RelicLvConfig");
            else if (levels[relic->id].empty())
                report(cell, "has no row in RelicLvConfig");
        }
    }

    void checkFurnaces() {
        std::map<int32_t, std::set<int32_t>> levels;
        // One pass does two things: it collects the levels of each furnace and checks the weights
        // of each row. More than five weights are accepted.
        for (const auto row : FurnaceLvConfig::GetInstance().rows()) {
            levels[row->type].insert(row->level);
            if (!row->percent || row->percent->size() < 5)
                report({"FurnaceLvConfig", row->id, "percent"}, "needs five weights, one for each quality");
        }
        // Furnaces with a dungeon below 1 are exempt; the others need the levels 1 to 5.
        for (const auto furnace : FurnaceConfig::GetInstance().rows())
            if (furnace->dungeon >= 1)
                requireLevels({"FurnaceConfig", furnace->id, "id"}, levels[furnace->id], 5, "FurnaceLvConfig");
    }

    /// The number of rows in the two tables of pill slots is their highest level, so no level may be missing.
    void checkPills() {
        for (const char* name : {"DrugHoleCountConfig", "DrugHoleEffectConfig"}) {
            // Ids 1, 2 and 4 make three rows, so the ids 1 to 3 are looked up and 3 is reported.
            // If nothing is missing, the ids are exactly 1 to the number of rows.
            const auto count = static_cast<int32_t>(table(name).mCfgDict.size());
            for (int32_t id = 1; id <= count; ++id) requireRow(name, id, {name, id, "id"});
        }
        for (const auto buff : DrugBuffConfig::GetInstance().rows())
            if (buff->time < 1) report({"DrugBuffConfig", buff->id, "time"}, "must be at least 1");
    }

    /// Groups of monsters are texts, [[monster, ...], ...], with at least one group for each entry of the column with the counts.
    void checkMaps() {
        for (const auto map : MapConfig::GetInstance().rows()) {
            checkGroups({"MapConfig", map->id, "normalmonsters"}, map->normalmonsters, map->normalcount);
            checkGroups({"MapConfig", map->id, "elitistmonsters"}, map->elitistmonsters, map->elitistcount);
            checkGroups({"MapConfig", map->id, "bossmonsters"}, map->bossmonsters, map->bosscount);
        }
    }
    // Checks one column of groups against its column of counts. The groups are text, so they are
    // parsed here, within checkCell(), which gets the description of the expected format.
    void checkGroups(const CellRef& cell, const column::Text& text, const column::Ints& counts) {
        checkCell(errors, cell, "groups are [[monster, ...], ...]", [&] {
            column::Objects groups;
            parseCell(text.value_or(""), groups);
            // Without counts no group is needed, and more groups than counts are allowed. Three
            // counts with two groups give an error, but the monsters of these two are still
            // checked.
            if (groups->size() < (counts ? counts->size() : 0))
                report(cell, "needs as many groups as the column with the counts");
            for (const Value& group : *groups) {
                column::Ints monsters;
                // The outer parse leaves each group as a general value; this second one turns it
                // into ids. Each of them needs a row, also 0.
                parseCell(toJson(group), monsters);
                for (const int32_t monster : *monsters) requireRow("MonsterConfig", monster, cell);
            }
        });
    }
};
}  // namespace

// Gives, for example, `HeroConfig, row 3, column modelId: must not be empty`.
std::string formatError(const CellRef& cell, std::string_view message) {
    return fmt::format("{}, row {}, column {}: {}", cell.table, cell.row, cell.column, message);
}

// `from` is the cell that contains the id, so the message leads to the place with the reference
// and not to the table that lacks the row. The table itself must exist, or at() throws.
void requireRow(std::vector<std::string>& errors, const char* table, int32_t id, const CellRef& from) {
    if (!ConfigRes::configRes().at(table)->mCfgDict.contains(id))
        errors.push_back(formatError(from, fmt::format("there is no row {} in {}", id, table)));
}

// No cell refers to these rows, so the message names the missing row itself, with `id` as its
// column.
void requireRows(std::vector<std::string>& errors, std::span<const RequiredRow> rows) {
    for (const auto& [table, id] : rows)
        if (!ConfigRes::configRes().at(table)->mCfgDict.contains(id))
            errors.push_back(formatError({table, id, "id"}, "is missing, but the game uses this row"));
}

// Works on the tables as they are in ConfigRes, so call it after loadTables(). An empty list means
// that no check found an error.
std::vector<std::string> validateTables() {
    TableValidator validator;
    validator.checkAll();
    // `errors` is a member and not a local variable, so without std::move() the return would copy
    // the list.
    return std::move(validator.errors);
}

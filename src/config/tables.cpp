/*
 * Turns the column lists into what runs: a constant array of `Column` descriptors for each row
 * type, and a script class for each row and table. A descriptor leads to a `ColumnType`, whose
 * functions parse and print a member through an untyped pointer. The script classes are registered
 * from the same arrays during static initialisation, whereas the map of `configRes()` stays empty
 * until `CreateConfigRes` is called. These steps all expand `CONFIG_TABLES`, so a table needs its
 * entry there to take part.
 */
#include "config/tables.h"

#include <fmt/format.h>

#include <cstddef>

#include "config/cell_parser.h"
#include "platform/class_binding.h"
#include "platform/scripts/script.h"

template <>
struct Converter<JsonList> {
    static JsonList get(lua_State* L, int i) {
        Value::List list = Converter<Value::List>::get(L, i);
        // Only the items of a Lua table need the conversion. A list that arrives in another form
        // keeps its items untouched.
        if (lua_istable(L, i))
            for (Value& item : *list) item = toNativeValue(item);  // nested lists start at 0, too
        return list;
    }
    // `list()` parses the text on first access, so a script that merely reads the member can
    // trigger the parse.
    static void push(lua_State* L, const JsonList& v) { Converter<Value::List>::push(L, v.list()); }
};

// All tables and their rows, in loading order.
#define CONFIG_TABLES(T) \
    T(ItemConfig, ItemCfgItem) T(EffectConfig, EffectCfgItem) T(PayConfig, PayCfgItem) \
    T(BuffConfig, BuffCfgItem) T(NpcTaskConfig, NpcTaskCfgItem) T(TaskConfig, TaskCfgItem) \
    T(MapConfig, MapCfgItem) T(MapEventConfig, MapEventCfgItem) T(MapPoisonousConfig, MapPoisonousCfgItem) \
    T(MapPropConfig, MapPropCfgItem) T(SkillConfig, SkillCfgItem) T(PositiveSkillConfig, PositiveSkillCfgItem) \
    T(PassiveSkillConfig, PassiveSkillCfgItem) T(MonsterSkillConfig, MonsterSkillCfgItem) \
    T(MonsterConfig, MonsterCfgItem) T(HeroConfig, HeroCfgItem) T(PetConfig, PetCfgItem) \
    T(ExpConfig, ExpCfgItem) T(LevelNameConfig, LevelNameCfgItem) T(levelExpConfig, levelExpCfgItem) \
    T(AcupointConfig, AcupointCfgItem) T(HeroAcupointConfig, HeroAcupointCfgItem) T(AudioConfig, AudioCfgItem) \
    T(EquipmentAttConfig, EquipmentAttCfgItem) T(EnhanceConfig, EnhanceCfgItem) T(SetsConfig, SetsCfgItem) \
    T(UIResConfig, UIResCfgItem) T(ModelConfig, ModelCfgItem) T(UIBundleConfig, UIBundleCfgItem) \
    T(VideoConfig, VideoCfgItem) T(BulletConfig, BulletCfgItem) T(LanguageConfig, LanguageCfgItem) \
    T(NpcConfig, NpcCfgItem) T(CityExpConfig, CityExpCfgItem) T(CityBuildingConfig, CityBuildingCfgItem) \
    T(DrugConfig, DrugCfgItem) T(DrugLevelConfig, DrugLevelCfgItem) T(FurnaceConfig, FurnaceCfgItem) \
    T(FurnaceLvConfig, FurnaceLvCfgItem) T(DrugHoleCountConfig, DrugHoleCountCfgItem) \
    T(DrugHoleEffectConfig, DrugHoleEffectCfgItem) T(DrugBuffConfig, DrugBuffCfgItem) \
    T(LvupBigGameConfig, LvupBigGameCfgItem) T(LvupHugeGameConfig, LvupHugeGameCfgItem) \
    T(LvupHugeBallConfig, LvupHugeBallCfgItem) T(AlchemyConfig, AlchemyCfgItem) T(SeedConfig, SeedCfgItem) \
    T(FarmConfig, FarmCfgItem) T(SpringConfig, SpringCfgItem) T(HeadConfig, HeadCfgItem) \
    T(ShopConfig, ShopCfgItem) T(PowerConfig, PowerCfgItem) T(NormalConfig, NormalCfgItem) \
    T(UpConfig, UpCfgItem) T(StepConfig, StepCfgItem) T(SignConfig, SignCfgItem) \
    T(NewPlayerTaskConfig, NewPlayerTaskCfgItem) T(GuideConfig, GuideCfgItem) T(MissionConfig, MissionCfgItem) \
    T(RelicLvConfig, RelicLvCfgItem) T(RelicConfig, RelicCfgItem) T(RelicStepConfig, RelicStepCfgItem) \
    T(AttrColourConfig, AttrColourCfgItem) T(StoreConfig, StoreCfgItem) \
    T(PayActivity3Config, PayActivity3CfgItem) T(PayIconConfig, PayIconCfgItem) T(TalkConfig, TalkCfgItem) \
    T(TalkDetailConfig, TalkDetailCfgItem)

namespace {
// Needed beside the template below, which accepts a bool, too, and would print `true`. Of two
// equally good matches, the one that is not a template wins.
void print(column::Bool value, std::string& into) { into += value ? "True" : "False"; }
template <class T>
    requires std::is_arithmetic_v<T>
void print(T value, std::string& into) {
    fmt::format_to(std::back_inserter(into), "{}", value);
}
void print(const column::Text& value, std::string& into) { into += value.value_or(""); }
// Prints the kind of list, not its content. A null pointer gives nothing, but an empty vector
// still gives `List<int>`.
void print(const column::Ints& value, std::string& into) { into += value ? "List<int>" : ""; }
void print(const column::Floats& value, std::string& into) { into += value ? "List<float>" : ""; }
void print(const column::Objects& value, std::string& into) { into += value ? "List<object>" : ""; }

// One constant per member type, shared by the columns of that type. The casts from `void*` are
// unchecked, so `field` must point to a `T`. `COLUMN` keeps this rule, because type and offset
// come from the same entry that declares the member.
template <class T>
constexpr ColumnType columnType{
    &typeid(T), [](std::string_view cell, void* field) { parseCell(cell, *static_cast<T*>(field)); },
    [](const void* field, std::string& into) { print(*static_cast<const T*>(field), into); }, &fieldType<T>};
}  // namespace

#pragma GCC diagnostic ignored "-Winvalid-offsetof"  // g++ supports offsetof for classes with a base class
// A list passes only type and name, so the row type has to come from the surrounding function, as
// its alias `Self`.
#define COLUMN(Type, name) {#name, &columnType<column::Type>, offsetof(Self, name)},
// The array is static because tables keep a span of it and `RowMap` keeps its address. That
// address also identifies the row type, so ExpConfig and CityExpConfig need separate arrays
// although their columns are equal.
#define TABLE(Table, Row)                                          \
    std::span<const Column> Row::allColumns() {                    \
        using Self = Row;                                          \
        static constexpr Column all[] = {Table##_COLUMNS(COLUMN)}; \
        return all;                                                \
    }
CONFIG_TABLES(TABLE)
#undef TABLE
#undef COLUMN

OrderedMap<std::string, ConfigBase*>& ConfigRes::configRes() {
    // The map does not own the tables. It points to the singletons.
    static OrderedMap<std::string, ConfigBase*> all;
    return all;
}

// Assigns by name, so a second call keeps the entries instead of adding more.
void ConfigRes::CreateConfigRes() {
#define TABLE(Table, Row) configRes()[#Table] = &Table::GetInstance();
    CONFIG_TABLES(TABLE)
#undef TABLE
}

// The next functions register the script bindings of tables and rows. A `ClassBinding` for each of the 136 classes would take
// the compiler a minute.
static void defineClass(Class& type, const char* name, const std::type_info& id, const Class& base,
                        std::unique_ptr<Object> (*make)()) {
    type.name = name;
    type.type = id;
    type.base = &base;
    type.make = make;
    registerBinding(type);
}
static void defineRow(Class& type, const char* name, const std::type_info& id, std::span<const Column> columns,
                      std::unique_ptr<Object> (*make)()) {
    // Scripts reach a member by its offset from the start of the row, the same one that
    // `Column::addressIn` uses.
    for (const Column& column : columns)
        type.members.emplace_back(column.name, *column.type->scriptType, static_cast<ptrdiff_t>(column.offset));
    defineClass(type, name, id, classOf<ConfigItem>(), make);
}
static void defineTable(Class& type, const char* name, const std::type_info& id, ConfigBase& (*instance)(),
                        std::shared_ptr<Object> (*construct)()) {
    type.members.emplace_back("GetInstance", property(instance));
    type.members.emplace_back("new", construct);  // scripts may create tables of their own, unlike other singletons
    // Without a `make` function: scripts create tables through the member `new` instead.
    defineClass(type, name, id, classOf<ConfigBase>(), nullptr);
}
// The value itself does not matter. Its initialiser runs the registrations.
[[maybe_unused]] static const bool registered = [] {
#define TABLE(Table, Row)                                                                          \
    defineRow(classOf<Row>(), #Row, typeid(Row), Row::allColumns(),                                \
              []() -> std::unique_ptr<Object> { return std::unique_ptr<Object>(new Row); });       \
    defineTable(classOf<Table>(), #Table, typeid(Table),                                           \
                []() -> ConfigBase& { return Table::GetInstance(); },                              \
                []() -> std::shared_ptr<Object> { return toRecord(std::unique_ptr<Object>(new Table)); });
    CONFIG_TABLES(TABLE)
    return true;
}();

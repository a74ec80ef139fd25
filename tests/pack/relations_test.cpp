#include "pack/relations.h"

#include "config/tables.h"
#include "game_test.h"
#include "platform/font.h"

class RelationsTest : public GameTest {
   protected:
    void SetUp() override { ASSERT_THAT(loadTables(PROJECT_DIR "/content/tables"), testing::IsEmpty()); }
};

TEST_F(RelationsTest, OfTheSampleGameHold) {
    for (const std::string& line : brokenRelations()) ADD_FAILURE() << line;
    for (const auto picture : UIResConfig::GetInstance().rows()) {
        const std::string address = picture->icon.value_or("");
        std::string_view icon = address;
        ASSERT_TRUE(icon.starts_with("glyph://")) << picture->ToString();
        icon.remove_prefix(8);
        EXPECT_TRUE(Fonts::get().isIcon(nextLetter(icon)) && icon.empty()) << picture->ToString();
    }
    for (const auto text : LanguageConfig::GetInstance().rows())
        EXPECT_FALSE(text->en.value_or("").empty() || text->cn.value_or("").empty() || text->tw.value_or("").empty())
            << text->ToString();
}

TEST_F(RelationsTest, ThatAreBrokenAreNamed) {
    const auto remove = [](ConfigBase& table, int32_t id) { table.mCfgDict.erase(id); };
    remove(LanguageConfig::GetInstance(), 211);
    remove(SeedConfig::GetInstance(), 6001);
    remove(EquipmentAttConfig::GetInstance(), 603);
    remove(RelicLvConfig::GetInstance(), 5104);
    remove(RelicLvConfig::GetInstance(), 1101);
    remove(FurnaceLvConfig::GetInstance(), 8);
    remove(DrugHoleCountConfig::GetInstance(), 3);
    const auto row = [](const auto& table, int32_t id) -> auto& {
        return const_cast<std::remove_cvref_t<decltype(*table.GetConfigItem(id))>&>(*table.GetConfigItem(id));
    };
    row(DrugBuffConfig::GetInstance(), 5201).time = 0;
    row(AlchemyConfig::GetInstance(), 1).produceMinID = 99;
    row(EnhanceConfig::GetInstance(), 101).meterial = "[[2]]";
    row(FurnaceLvConfig::GetInstance(), 1).percent->pop_back();
    EXPECT_THAT(brokenRelations(), testing::UnorderedElementsAre(
        "LanguageConfig, row 211, column id: there is no row 211 in LanguageConfig",
        "AlchemyConfig, row 1, column produceMinID: there is no row 99 in ItemConfig",
        "EnhanceConfig, row 101, column meterial: a price is [[item, count], ...]",
        "ItemConfig, row 603, column type: there is no row 603 in EquipmentAttConfig",
        "ItemConfig, row 6001, column type: there is no row 6001 in SeedConfig",
        "RelicConfig, row 11, column id: it has no row in RelicLvConfig",
        "RelicConfig, row 51, column id: it has no level 4 in RelicLvConfig",
        "FurnaceLvConfig, row 1, column percent: there is one weight for each of five qualities",
        "FurnaceConfig, row 2, column id: it has no level 3 in FurnaceLvConfig",
        "DrugHoleCountConfig, row 3, column id: there is no row 3 in DrugHoleCountConfig",
        "DrugBuffConfig, row 5201, column time: a dose lasts a while"));
}

#include "config/tables.h"

#include "game_test.h"

class TablesTest : public GameTest {};

TEST_F(TablesTest, RowsComeFromText) {
    auto& table = AcupointConfig::GetInstance();
    table.load("id\tname\ttype\n-\n-\n7\t12\tarm\n\n3\t\n");
    EXPECT_EQ(table.GetConfigItem(7)->type, "arm");
    EXPECT_FALSE(table.GetConfigItem(3)->type.has_value());
    EXPECT_FALSE(table.GetConfigItem(8));
    EXPECT_EQ(table.GetConfigItem(7)->ToString(),
              "{ id:7 name:12 type:arm acupointType:0 unlockLevel:0 attrId:0 acupointIcon:0 bgDes:0}");
}

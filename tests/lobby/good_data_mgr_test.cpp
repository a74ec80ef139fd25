/*
 * Tests the bag: how its lists are sorted and filtered, and how messages change it. The fixture
 * defines a small set of items and script helpers that build messages from short texts: `list` and
 * `push` go to the bag, while `wear` sends an item as part of a hero's record. Most tests fill the
 * bag and then compare the uids that `ids` joins into a text. The cases of a test share one bag,
 * so later ones depend on what earlier ones left in it.
 */
#include "lobby_test.h"

class BagTest : public LobbyTest {
   protected:
    BagTest() {
        // Helmets 101 and 102, a weapon 106, pills 201 to 203, a seed 301, an ore 401, and two special materials.
        rows<ItemConfig>("id type quality equipSlot attributeType",
                         {"101 1 0 1 0", "102 1 0 1 0", "106 6 0 6 0", "201 54 2 0 3", "202 54 1 0 3", "203 55 3 0 3",
                          "301 60 1 0 4", "401 51 2 0 2", "7102 51 1 0 2", "7104 51 4 0 2", "1 50 0 0 0"});
        // 102 is the only item of a set, and 106 the only one with a skill.
        rows<EquipmentAttConfig>("id skillid professionClass setsId", {"101 0 0 0", "102 0 2 7", "106 55 0 0"});
        rows<DrugConfig>("id costState useMax type drugSort", {"201 1 0 0 3", "202 3 0 0 8", "203 1 5 1 1"});
        rows<DrugLevelConfig>("id costDurgs", {"1 [203,201]"});
        rows<SeedConfig>("id plantState", {"301 2"});
        // item() assigns numbers to the names in order, so '1 101 1 4 8' is uid 1, id 101, one
        // piece, quality 4, level 8. Numbers left out at the end stay unset in the message. More
        // than six would fail, because no name is left.
        run(R"(
            bag = GoodDataMgr.GetInstance
            function item(text)  -- uid id num quality lv star
                local r, names = {}, {'Uid', 'Id', 'Num', 'Quality', 'Lv', 'Star'}
                for n in text:gmatch('%d+') do r[table.remove(names, 1)] = math.tointeger(n) end
                return r
            end
            function items(...)
                local r = {}
                for i, text in ipairs{...} do r[i] = item(text) end
                return r
            end
            function list(...) bag:initData(sBagList{Items = items(...)}) end
            function push(...) bag:UpdateGoods(sBagUpdate{Items = items(...)}.Items) end
            function wear(hero, text)
                PlayerDataMgr.GetInstance:UpdateRole(sRoleUpdate{Roles = {{Id = hero, Equips = {item(text)}}}})
            end
            function ids(goods) local t = {} for i, g in pairs(goods) do t[#t + 1] = g.mId end return table.concat(t, ' ') end)");
    }
};

TEST_F(BagTest, ListsAreSortedForTheScreens) {
    // Before any data arrives, the lists of the whole bag are nil, but those of a type are already
    // empty lists.
    EXPECT_EQ(run("return bag:GetDataByType(0) == nil, bag:GetReverseGoodsData() == nil, bag:GetDataByType(1).Count, "
                  "bag:GetDataByType(5).Count"), "True True 0 0");
    // Item 8 has the count 0 and must not appear in any list. Items 20 and 21 are known only from
    // the heroes' records, yet they are listed with the bag.
    run("list('1 101 1 1 5', '2 102 1 1 5', '3 101 1 3 1', '4 401 9 4', '5 201 1 0', '6 301 2 0', '7 106 1 1 9', '8 401 0 0')"
        "wear(1, '20 101 1 0') wear(2, '21 106 1 4')");
    // Item 4 was sent with quality 4 but stands behind the helmet of quality 3: it sorts with 2,
    // the quality in its table row. The reversed full list turns only the qualities around and
    // keeps 7 2 1 6 within quality 1. The reversed list of a type turns the items within a quality
    // around too. Equipped items stay in front in each of these.
    const LobbyCase cases[] = {
        // Order: equipped items, then by quality; within a quality equipment first, then the attribute types 2, 3 and 4.
        {"return ids(bag:GetGoodsData())", "21 20 3 4 5 7 2 1 6"},
        {"return ids(bag:GetReverseGoodsData())", "21 20 7 2 1 6 4 5 3"},
        {"return ids(bag:GetDataByType(1))", "21 20 3 7 2 1"},
        {"return ids(bag:GetReverseDataByType(1))", "21 20 1 2 7 3"},
        {"return ids(bag:GetDataByType(2))", "4"},
        {"return ids(bag:GetEquipDataByType(1))", "20 3 2 1"},
        {"return ids(bag:GetReverseEquipByType(1))", "20 2 1 3"},
        {"return ids(bag:GetEquips(5))", "7 2 1"},
        {"return ids(bag:GetReversEquips(5))", "1 2 7"},
        {"return ids(bag:GetArrayByHeroId(1, 1))", "20 3 1"},
        {"return ids(bag:GetEquipsByType(bag:GetDataByType(1), 6))", "21 7"},
        {"return bag:CheckExistEquipByIndex(6, 1), bag:CheckExistEquipByIndex(2, 1)", "True False"},
        {"return PlayerDataMgr.GetInstance:CheckCanEquip(1), PlayerDataMgr.GetInstance:CheckCanEquip(9)", "True False"},
        {"return bag:GetGoodEquips(6)[0].mId, bag:GetEquipedData(101).mId, bag:GetBeEquip(21).HeroId", "21 20 2"},
    };
    for (const auto& [code, expected] : cases) EXPECT_EQ(run(code), expected) << code;
}

/// The order compares stars only if both items have some. So with an item without stars, three items can each precede the next
/// in a circle.
TEST_F(BagTest, InconsistentOrderStillSorts) {
    // The stars cycle through 0, 1 and 2. An inconsistent order has no single right result, so the
    // test only checks that all 300 uids are still there after sorting.
    EXPECT_EQ(run(R"(
        local t = {}
        for i = 1, 300 do t[i] = i .. ' ' .. 101 + i % 2 .. ' 1 2 1 ' .. i * 7 % 3 end
        list(table.unpack(t))
        bag:UpdateEquipSort(bag:GetGood(1))
        local seen, count = {}, 0
        for _, good in pairs(bag:GetDataByType(1)) do
            if not seen[good.mId] then seen[good.mId], count = true, count + 1 end
        end
        return count)"), "300");
}

TEST_F(BagTest, PushesChangeTheBag) {
    run("list('1 101 1 1', '2 401 5 1', '3 201 4 1')");
    events();
    // A count of 0 removes a known item, but a new uid with 0 still becomes an object that no list
    // shows. `list` does not empty the bag: item 2 is missing from the second one and is still
    // there afterwards. For id 1 GetGoodNum gives the player's 70 mana stones, while
    // GetGoodsNumByResId counts the 5 in the bag. An unknown id gives an item with count 0, not
    // nil.
    const LobbyCase cases[] = {
        {"push('2 401 0') return bag:GetGood(2) == nil, bag:GetGoodsByResId(401).Count, ids(bag:GetDataByType(2))", "True 0 "},
        {"push('2 401 7') return bag:GetGoodNum(401), ids(bag:GetDataByType(2))", "7 2"},  // the same uid again
        {"push('9 999 1', '1 101 1 4 8') return bag:GetGood(9) == nil, bag:GetGood(1).mLevel", "True 8"},  // 999 has no row
        {"list('3 201 6', '5 102 1 4', '1 101 1 0') return ids(bag:GetDataByType(1)), bag:GetGoodNum(201)", "5 1 6"},
        {"push('7 401 0') return bag:GetGood(7).mNum, ids(bag:GetDataByType(2))", "0 2"},
        {"bag:DestroyGood(5) return ids(bag:GetDataByType(1))", "1"},
        {"bag:GetOrNewGood(6000, 101) bag:DestroyGood(6000) return bag:GetGood(6000)", ""},
        {"PlayerDataMgr.GetInstance:initData(sPlayer{ManaStone = 70, Relic = 3}) push('8 1 5') "
         "return bag:GetGoodNum(1), bag:GetGoodsNumByResId(1), bag:GetGoodNum(13)", "70 5 3"},
        {"return bag:GetGoodByResId(555).mNum, bag:GetGoodByQuality(401, 3) == nil", "0 True"},
    };
    for (const auto& [code, expected] : cases) EXPECT_EQ(run(code), expected) << code;
    EXPECT_EQ(events(), "ChangeEquip ChangeEquip ChangeEquip");
    // Only the item without a config row is logged; the rest of the same push was still applied.
    EXPECT_EQ(problems, std::vector<std::string>{"NewGood Cfg is Null,resId=999"});
}

/// An item in the bag and the hero's record of it have the same uid. Unequipping sends both in any order: the item for
/// the bag, and the hero's record with count 0.
TEST_F(BagTest, UnequippedItemsReturnToTheBag) {
    // The hero's record with count 0 arrives last here. It must clear only the equipment and not
    // delete the item that the bag got under the same uid.
    EXPECT_EQ(run("wear(1, '5 101 1') push('5 101 1') wear(1, '5 101 0') "
                  "return bag:GetGood(5).mNum, bag:GetBeEquip(5) == nil, PlayerDataMgr.GetInstance:GetHero(1):GetEquips().Count"),
              "1 True 0");
    // A listener may change the equipment in the middle of the update.
    EXPECT_EQ(run("local hero = PlayerDataMgr.GetInstance:GetHero(1) "
                  "NotifyMgr.GetInstance:OnLuaMsg(GameEvent.ChangeEquip, function() hero.mEquipDict = {} end, {}) "
                  "wear(1, '6 101 1') wear(1, '6 101 0') return hero:GetEquips().Count, bag:GetBeEquip(6) == nil"), "0 True");
}

TEST_F(BagTest, UpgradesListTheirMaterials) {
    // One ore gives no material, two give one entry, and five give two, which may repeat the uid.
    // For equipment the bag grows from case to case: helmet 7 first gets the special material 8,
    // but once a second helmet of its kind and quality exists, that one is taken instead. The full
    // lists keep the special materials 6 and 8 at the end in both directions, and only the
    // equipment is reversed.
    const LobbyCase cases[] = {
        {"list('1 401 1 1') return ids(bag:GetEquipAdvances(bag:GetGood(1), 0))", ""},
        {"list('1 401 2 1') return ids(bag:GetEquipAdvances(bag:GetGood(1), 0))", "1"},
        {"list('1 401 5 1') return ids(bag:GetEquipAdvances(bag:GetGood(1), 0))", "1 1"},
        {"list('2 101 1 2', '3 101 1 2 1 1', '4 101 1 2 1 2', '5 101 1 3', '6 7102 9 2') "
         "return ids(bag:GetEquipAdvances(bag:GetGood(2), 3))", "3 6"},
        {"return ids(bag:GetEquipAdvances(bag:GetGood(5), 0))", ""},  // the special material has a different quality
        {"list('7 102 1 4', '8 7104 3 1') return ids(bag:GetEquipAdvances(bag:GetGood(7), 0))", "8"},
        {"list('9 102 1 4') return ids(bag:GetEquipAdvances(bag:GetGood(7), 0))", "9"},
        {"return ids(bag:GetSpecials(true)), ids(bag:GetSpecials(false)), bag:GetScroll().Count", "8 6 6 8 0"},
        {"push('10 101 1 0 1 5') return ids(bag:GetAdvanceEquipsByType(1))", "7 9 5 4 3 2"},
        {"return ids(bag:GetAdvanceEquips())", "7 9 5 4 3 2 10 6 8"},
        {"return ids(bag:GetReverseAdvanceEquips())", "10 2 3 4 5 9 7 6 8"},
    };
    for (const auto& [code, expected] : cases) EXPECT_EQ(run(code), expected) << code;
}

TEST_F(BagTest, PillsAndSeedsAreFoundByTableValues) {
    run("list('1 201 1', '2 202 1', '3 203 1', '4 301 2', '5 203 1 3')");
    // Pills for a level follow the order of costDurgs, [203,201], so both 203 come first, with the
    // better quality 5 before 3. Level 2 has no row and gives an empty list. GetCultDrugs puts the
    // higher drugSort first: 8 before 3. The seed tree is keyed by plantState, here 2.
    const LobbyCase cases[] = {
        {"return ids(bag:GetMedicinesByType(54))", "1 2"},
        {"return ids(bag:GetMedicinesByLevel(54, 1))", "1"},
        {"return ids(bag:GetCurLevelDrug(1)), bag:GetCurLevelDrug(2).Count", "5 3 1 0"},
        {"return ids(bag:GetCultDrugs(3))", "2 1"},
        {"return ids(bag:GetPropertyByLevel(1)), ids(bag:GetPropertyByLevel(2))", "3 5 "},
        {"return bag:GetSeedTree()[2][0].mId, bag:GetSeedTree().Count", "4 1"},
    };
    for (const auto& [code, expected] : cases) EXPECT_EQ(run(code), expected) << code;
}

TEST_F(BagTest, ItemMembersFollowTheItemType) {
    run("list('1 102 1 2 3 4', '2 106 1', '3 203 1', '4 301 2')");
    // mCfg is the row of the table that fits the item type: drugSort for a pill, plantState for a
    // seed. Clone keeps the uid but not the weapon's own members, so mAttack is nil. It shares the
    // list of properties with its source: a 5 added to the source also appears in the copy.
    const LobbyCase cases[] = {
        {"local g = bag:GetGood(1) return g.Level, g.Star, g.IsSet, g:ToString()", "3 4 True GoodEquip Id=1 resId=102 quality=2"},
        {"local g = bag:GetGood(2) return g.mAttack, g.mSkillId, g.mType == ItemType.Weapon", "10 55 True"},
        {"return bag:GetGood(3).mCfg.drugSort, bag:GetGood(4).mCfg.plantState", "1 2"},
        {"local g = bag:GetGood(2):Clone() return g.mId, g.mAttack, g.IsSet", "2  False"},
        {"local g = bag:GetGood(1) local c = g:Clone() g.mProperties:Add(5) return c.mProperties[0]", "5"},
        {"local g = GoodSpecial.CreatSpecialGood(ItemConfig.GetInstance:GetConfigItem(401), 3) "
         "return g.mId, g.mNum, g.mQuality, g:CheckSpecial(), bag:GetGood(1):CheckSpecial()", "1 1 3 True False"},
        {"return GoodBase():ToString()", "Id=0 "},
    };
    for (const auto& [code, expected] : cases) EXPECT_EQ(run(code), expected) << code;
}

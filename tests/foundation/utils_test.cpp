#include "foundation/utils.h"

#include "foundation/algorithms/byte_util.h"
#include "foundation/algorithms/list_util.h"
#include "foundation/log.h"
#include "foundation/algorithms/solution.h"
#include "foundation/string_utils.h"
#include "game_test.h"

class UtilsTest : public GameTest {};

TEST_F(UtilsTest, PackPositionsAndFormatTimes) {
    EXPECT_EQ(Utils::GetIndexByPos(2, 5), 131077);
    EXPECT_EQ(Utils::GetIndexByPos(-1, 0), -65536);
    EXPECT_EQ(Utils::GetPos(0x0001'0002'0003), (Vec3{1, 2, 3}));
    EXPECT_FALSE(Utils::AngleEqual(359, 1));
    EXPECT_TRUE(Utils::AngleEqual(10, 11.9f));
    const std::pair<float, const char*> times[] = {{0, "00:00:00"},      {59.9f, "00:00:59"}, {3661, "01:01:01"},
                                                   {360000, "100:00:00"}, {-5, "00:00:00"},    {NAN, "00:00:00"}};
    for (const auto& [time, text] : times) EXPECT_EQ(Utils::GetTimeString(time), text);
}

TEST_F(UtilsTest, RandomRangesIncludeBothEnds) {
    constexpr int32_t Max = std::numeric_limits<int32_t>::max(), Min = std::numeric_limits<int32_t>::min();
    std::map<int32_t, int> drawn;
    for (int i = 0; i < 1000; ++i) ++drawn[Utils::Random(-1, 1)];
    EXPECT_EQ(drawn.size(), 3u);
    EXPECT_EQ(drawn.begin()->first, -1);
    EXPECT_EQ(Utils::Random(3, 3), 3);
    EXPECT_EQ(Utils::Random(5, 3), 3);
    bool high = false, low = false;
    for (int i = 0; i < 100; ++i) (Utils::Random(Min, Max) > 0 ? high : low) = true;
    EXPECT_TRUE(high && low);
    for (int i = 0; i < 1000; ++i) {
        const float part = Utils::Range(100);
        ASSERT_TRUE(part >= 0 && part <= 100);
    }
}

TEST_F(UtilsTest, AttachAndDetachObjects) {
    SceneObject& object = SceneObject::create("o");
    SceneObject& parent = SceneObject::create("p");
    object.transform().setLocalPosition({1, 2, 3});
    parent.transform().setLocalPosition({1, 0, 0});
    Utils::AddChild(&parent.transform(), &object.transform(), true);
    EXPECT_EQ(object.transform().localPosition(), (Vec3{0, 2, 3}));
    Utils::AddChild(nullptr, &object.transform(), false);
    EXPECT_EQ(object.parent(), &parent);
    Utils::AddChild(&parent.transform(), &object.transform(), false);
    EXPECT_EQ(object.transform().localPosition(), Vec3());
    Utils::RemoveSelf(&object);  // the parent for unused objects does not exist yet
    EXPECT_FALSE(object.active());
    Utils::RemoveSelf(nullptr);
}

TEST_F(UtilsTest, LogLinesAreTheirItemsWithoutSeparators) {
    const char* none = nullptr;
    Log::w("e=", nullptr, none, 7, -1, 2.5f, true, Value(), Value("!"), Vec3{1, 2, 3});
    Log::e(Args{"a", 1, nullptr, "b"});
    EXPECT_THAT(problems, testing::ElementsAre("e=7-12.5True!(1, 2, 3)", "a1b"));
}

TEST(StringUtils, ReadsVersions) {
    EXPECT_EQ(StringUtils::ToVersionCode("007"), 7);
    EXPECT_EQ(StringUtils::ToVersionCode("000"), 0);
    for (const char* wrong : {"", "1a", "-1", "99999999999"}) EXPECT_ANY_THROW(StringUtils::ToVersionCode(wrong)) << wrong;
    EXPECT_THAT(StringUtils::ToVersionCodeArray("1.0.12"), testing::ElementsAre(1, 0, 12));
    EXPECT_THAT(StringUtils::ToVersionCodeArray("1..2."), testing::ElementsAre(1, 2));
    std::vector<int32_t> two{8, 9}, three{8, 9, 10};
    StringUtils::ToVersionCodeArray("1.0.12", two);
    StringUtils::ToVersionCodeArray("1", three);
    EXPECT_THAT(two, testing::ElementsAre(1, 0));
    EXPECT_THAT(three, testing::ElementsAre(1, 9, 10));
}

TEST(StringUtils, FormatsEachPlaceholderOnceInOrder) {
    EXPECT_EQ(StringUtils::Format("{0} of {1}", {1, "2"}), "1 of 2");
    EXPECT_EQ(StringUtils::Format("{0}{0}", {"{1}"}), "{1}{0}");
    EXPECT_THROW(StringUtils::Format("{0}", {}), RangeError);
    EXPECT_THROW(StringUtils::Format("{0}{1}", {1}), RangeError);
    for (const char* wrong : {"plain", "{1}{0}"}) EXPECT_THROW(StringUtils::Format(wrong, {1, 2}), FormatError) << wrong;
}

TEST(ListUtil, SearchesBackwardsInARange) {
    std::vector<int> list{1, 2, 1, 3};
    EXPECT_EQ(ListUtil::LastIndexOf(list, 1), 2);
    EXPECT_EQ(ListUtil::LastIndexOf(list, 1, 0, 2), 0);
    EXPECT_EQ(ListUtil::LastIndexOf(list, 3, 1, 2), -1);
    EXPECT_EQ(ListUtil::LastIndexOf(std::vector<int>(), 1), -1);
    EXPECT_THROW(ListUtil::LastIndexOf(list, 1, 4), RangeError);
    EXPECT_THROW(ListUtil::LastIndexOf(list, 1, 2, 3), RangeError);
    EXPECT_EQ(ListUtil::RemoveNum(list, 1), 3);
    EXPECT_EQ(ListUtil::RemoveNum(list, 9), 0);
}

TEST(ByteUtil, ReadsBothByteOrders) {
    std::string bytes("\x01\x02\x03\x04\x05\x06\x07\x88", 8);
    EXPECT_EQ(ByteUtil::ByteToUInt16(bytes), 0x0102);
    EXPECT_EQ(ByteUtil::ByteToInt16(bytes), 0x0201);
    EXPECT_EQ(ByteUtil::ByteToUInt(bytes), 0x04030201u);
    EXPECT_EQ(ByteUtil::ByteToUInt64(bytes), 0x8807060504030201u);
    ByteUtil::CopyUInt16(bytes, 0xABCD);
    EXPECT_EQ(ByteUtil::ByteToUInt16(bytes), 0xABCD);
    EXPECT_THROW(ByteUtil::ByteToUInt("abc"), RangeError);
}

TEST(Solution, PicksNoNeighboursFromARing) {
    const std::pair<std::vector<int32_t>, int32_t> cases[] = {
        {{}, 0}, {{-4}, 0}, {{2, 3, 2}, 3}, {{1, 2, 3, 1}, 4}, {{2, 7, 9, 3, 1}, 11}, {{5, 1, 1, 5}, 6}, {{1, 1, 1, 9}, 10},
        {std::vector<int32_t>(1000, 1), 500}};
    for (const auto& [nums, best] : cases) EXPECT_EQ(Solution::Rob(nums), best) << testing::PrintToString(nums);
}

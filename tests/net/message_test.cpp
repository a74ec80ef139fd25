#include "game_test.h"
#include "net/message.pb.h"
#include "net/net_utils.h"
#include "net/protobuf_extention.h"
#include "platform/message.h"
#include "platform/scripts/script.h"

TEST(Message, KeepsSecretsOutOfItsText) {
    msg::cLogin login;
    login.set_code("tom@secret");
    login.set_language(2);
    EXPECT_EQ(toText(login), R"({"language":2})");
    msg::cRegedit person;
    person.set_name("Tom");
    person.set_idnum("123");
    EXPECT_EQ(toText(person), "{}");
}

TEST(Message, RejectsABodyWithoutLoggingIt) {
    EXPECT_EQ(parseMessage<msg::sLogin>("")->result(), 0);
    try {
        parseMessage<msg::sLogin>("\xFFsecret");
        FAIL();
    } catch (const FormatError& error) {
        EXPECT_STREQ(error.what(), "invalid sLogin");
    }
}

class MessageScriptTest : public GameTest {};

TEST_F(MessageScriptTest, BehavesLikeAScriptObject) {
    const std::pair<const char*, const char*> cases[] = {
        {"local i = pItem{uid = 5, id = 1001, num = 3, properties = {7, 300}} local b = ProtobufExtention.Deserialize(i) "
         "return #b, pItem.Parser:ParseFrom(b):Equals(i), i.Properties[1], i.Properties.Count",
         "12;True;300;2;"},
        {"local a, b = pDrugRole(), pDrugRole() a.DrugCount:Add(1, 5) a.DrugCount:Add(4, 1) b.DrugCount:Add(4, 1) "
         "b.DrugCount:Add(1, 5) return a:Equals(b), a:GetHashCode() == b:GetHashCode(), pDrugRole():GetHashCode()",
         "True;True;1;"},
        {"return pItem{id = 5, num = 3}:GetHashCode(), sHeart{time = 1 << 32 | 6}:GetHashCode(), pAttr{value = -1}:GetHashCode()",
         "7;6;-2;"},
        {"local a = pRole{attrs = {{value = 1}}} a:MergeFrom(a) a:MergeFrom(ProtobufExtention.Deserialize(a)) "
         "return a.Attrs.Count", "4;"},
        {"local i = pItem() local empty = i.MainAttr i.MainAttr = {attr = 1} local n = i:CalculateSize() "
         "i.MainAttr = nil return empty, n, i:CalculateSize(), i.MainAttr", ";4;0;;"},
        {"local parts = {'>'} pAttr{value = 5}:WriteTo(parts) return table.concat(parts)", ">\x10\x05;"},
        {"return pItem.UidFieldNumber, pItem.Descriptor.Index, pAttr{attr = 1, value = 500}:ToString()",
         R"(1;2;{"attr":"attack","value":500};)"},
        {"return tostring(cLogin{code = 'secret', language = 1})", R"({"language":1};)"},
        {"local r = sBagList{items = {{num = 5}}} local item = r.Items[0] r.Items:Clear() r = nil collectgarbage() "
         "item.num = item.num + 1 return item.num", "6;"},
        {"local r = sRoleLvUp() r.Result = 'NotEnogouhCost' r.Result = 'Fail' return r.Result == eResult.Fail", "True;"},
        {"local r, pills = sBagList(), pDrugRole() pcall(function() r.Items:Add{num = 1, uid = 'x'} end) "
         "pcall(function() pills.DrugCount:Add(1, 'x') end) return r.Items.Count, pills.DrugCount.Count", "0;0;"},
        {"sBagList().Items = {}", "test.lua:1: message.Items: a list field cannot be assigned, change its items"},
        {"cLogin().Code = nil", "test.lua:1: message.Code: argument 2: string expected, got nil"},
        {"pItem.Parser:ParseFrom('\\255')", "test.lua:1: pItem.ParseFrom: these bytes are no such message"},
        {"ProtobufExtention.Deserialize(nil)", "test.lua:1: ProtobufExtention.Deserialize: the message is null"},
        {"return eResult.NotEnogouhCost, messageID.CroleList, SocketType.TCP", "4;2001;2;"},
    };
    ScriptEngine script;
    for (const auto& [code, expected] : cases) {
        std::string got;
        try {
            for (const Value& value : script.run(code, "test.lua")) got += toText(value) + ";";
        } catch (const ScriptError& error) {
            got = error.what();
        }
        EXPECT_EQ(got, expected) << code;
    }
}

TEST(NetUtils, ReturnsTheLastUsableAddress) {
    using A = InterfaceAddress;
    EXPECT_EQ(chooseAddress({}), "");
    EXPECT_EQ(chooseAddress({{A::Other, true, "127.0.0.1"}, {A::WiFi, false, "10.0.0.1"}}), "");
    EXPECT_EQ(chooseAddress({{A::WiFi, true, "10.0.0.1"}, {A::Ethernet, false, "10.0.0.2"}, {A::WiFi, false, "10.0.0.3"}}),
              "10.0.0.2");
}

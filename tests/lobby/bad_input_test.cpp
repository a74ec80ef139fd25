/*
 * Feeds extreme numbers to the reply handlers and to the classes that scripts can reach. For each
 * number, fillMessage fills the messages, which the handlers receive in serialized form. Then
 * ApiFuzzer starts at the managers and follows the objects that their members return, and a fresh
 * object of each class found that can be created gets its fields cleared and its methods called. A
 * second test checks which values scripts may assign to fields.
 */
#include <google/protobuf/message.h>

#include <set>

#include "lobby_test.h"
#include "net/request.h"
#include "platform/class_binding.h"
#include "platform/files/storage.h"
#include "scenes/reply_handlers.h"

using google::protobuf::FieldDescriptor;
using google::protobuf::Message;

/// Sets every field of a message to the same number, and adds two records to every list.
static void fillMessage(Message& message, int64_t number) {
    const auto& r = *message.GetReflection();
    // Clamped, because a plain cast would lose the extremes: INT64_MIN would become 0 and
    // INT64_MAX would become -1.
    const auto small = static_cast<int32_t>(std::clamp<int64_t>(number, INT32_MIN, INT32_MAX));
    for (int i = 0; i < message.GetDescriptor()->field_count(); ++i) {
        const FieldDescriptor* field = message.GetDescriptor()->field(i);
        const bool many = field->is_repeated();
        for (int n = many ? 2 : 1; n > 0; --n) switch (field->cpp_type()) {
            case FieldDescriptor::CPPTYPE_INT64:
                many ? r.AddInt64(&message, field, number) : r.SetInt64(&message, field, number);
                break;
            case FieldDescriptor::CPPTYPE_INT32:
                many ? r.AddInt32(&message, field, small) : r.SetInt32(&message, field, small);
                break;
            case FieldDescriptor::CPPTYPE_ENUM: r.SetEnumValue(&message, field, small); break;
            // A lone 0xFF byte is not valid UTF-8, so broken text is covered as well.
            case FieldDescriptor::CPPTYPE_STRING: r.SetString(&message, field, "\xFF"); break;
            // Everything else is taken for a nested message and filled by recursion. A field of
            // another scalar type needs its own case above, and a message type that contains
            // itself would never end.
            default: fillMessage(many ? *r.AddMessage(&message, field) : *r.MutableMessage(&message, field), number);
        }
    }
}

/// Reads every member of an object and calls every method with up to three equal numbers. Continues with the objects
/// that it gets.
class ApiFuzzer {
   public:
    ApiFuzzer(ScriptEngine& script, int64_t number) : mScript(script), mNumber(number) {}
    std::set<const Class*> known;

    // A value holds an object either as a shared pointer or as a Ref; anything else is ignored.
    // Each dynamic class is explored only once, which also ends the recursion when objects refer
    // to each other.
    void callAllMembers(const Value& thing) {
        const auto* record = std::get_if<std::shared_ptr<Object>>(&thing.data);
        const auto* manager = std::get_if<Ref<Object>>(&thing.data);
        const Class* type = record ? dynamicClassOf(**record) : manager ? dynamicClassOf(**manager) : nullptr;
        if (!type || !known.insert(type).second) return;
        // Inherited members are listed only in the base classes, so the whole chain is walked.
        for (; type; type = type->base)
            for (const Member& member : type->members)
                for (const Value& found : mScript.run(Tries, "tries.lua", {thing, member.name, mNumber})) callAllMembers(found);
    }
    /// Sets all fields of an object to nil, then calls its methods.
    void clearFields(const Value& thing, const Class& type) {
        // The first script runs over the whole class chain before the second one starts, so each
        // method meets an object whose fields are all cleared already. pcall swallows the errors,
        // also those from calling a field or assigning to a method.
        for (const char* code : {"local thing, name = ... pcall(function() thing[name] = nil end)",
                                 "local thing, name = ... pcall(function() thing[name](thing, 1) thing[name](thing) end)"})
            for (const Class* at = &type; at; at = at->base)
                for (const Member& member : at->members) mScript.run(code, "empty.lua", {thing, member.name});
    }

   private:
    // Tries one member and returns the objects it gave. A method is called with 0, 1, 2 and 3
    // numbers, and failed calls are dropped. If a result can be iterated, its first item stands
    // for it, and an empty list gives nothing; otherwise the object itself is kept.
    static constexpr const char* Tries = R"(
        local thing, name, number = ...
        local found = {}
        local function keep(what)
            if type(what) ~= 'userdata' then return end
            local isList, first = pcall(function() for _, item in pairs(what) do return item end end)
            if isList then what = first end
            if type(what) == 'userdata' then found[#found + 1] = what end
        end
        local has, member = pcall(function() return thing[name] end)
        if type(member) ~= 'function' then
            keep(member)
        else
            for count = 0, 3 do
                local works, result = pcall(member, thing, table.unpack({number, number, number}, 1, count))
                if works then keep(result) end
            end
        end
        return table.unpack(found))";
    ScriptEngine& mScript;
    const int64_t mNumber;
};

/// Extreme values from the server or from scripts may cause errors, but no crash.
TEST_F(LobbyTest, ExtremeNumbersCauseNoCrash) {
    ConfigRes::CreateConfigRes();
    // Loads the real tables, so that ids such as 1 can find rows. Tables without a text file stay
    // as they are.
    for (const auto& [name, table] : ConfigRes::configRes())
        if (const auto text = readFile("content/tables/" + name + ".txt")) table->load(*text);
    // The ends of the range provoke overflows, 0 a division by zero, and -1 an index before the
    // start.
    for (const int64_t number : {INT64_MIN, int64_t{-1}, int64_t{0}, int64_t{1}, INT64_MAX}) {
        SCOPED_TRACE(number);
        for (const ReplyHandler& reply : globalReplyHandlers()) {
            // These close the program or the connection.
            if (reply.id == messageID::Slogout || reply.id == messageID::Sdelete) continue;
            const auto message = newMessage(reply.id);
            fillMessage(*message, number);
            reply.handler(message->SerializeAsString());
        }
        ApiFuzzer fuzzer(script, number);
        for (const char* manager : {"PlayerDataMgr", "GoodDataMgr", "DrugRoleMgr", "SevenMgr", "TaskMgr", "MailMgr", "MissionMgr",
                                    "NpcDataMgr", "GuideDataMgr", "SignMgr", "FarmPlantMgr", "RaffleMgr", "RaffleLuckPoolMgr",
                                    "AlchemyMgr", "RelicMgr", "ShopMgr", "Game.StoreDataMgr"})
            fuzzer.callAllMembers(script.run("return " + std::string(manager) + ".GetInstance", "test.lua").at(0));
        // The loop above starts from 17 managers, so a larger number proves that the fuzzer also
        // reached classes behind them.
        EXPECT_GT(fuzzer.known.size(), 17u);
        // Works on new objects, so the managers keep their data for the next number. Classes
        // without `make` cannot be created and are skipped.
        for (const Class* type : fuzzer.known)
            if (type->make) fuzzer.clearFields(std::shared_ptr<Object>(type->make()), *type);
    }
}

TEST_F(LobbyTest, ScriptsCanSetFieldsToNil) {
    // A field set to nil reads back as nil, which gives an empty text. A plain Lua table becomes a
    // list with its own methods, and its items are built from tables too: `id = 7` is read back as
    // `Id`.
    const LobbyCase cases[] = {
        {"local good = GoodBase() good.mCfg, good.mItemCfg = nil, nil return good.mCfg", ""},
        {"local a, b = GoodEquip(), GoodEquip() b.mCfg = a.mCfg b.mEquipAttrCfg = a.mEquipAttrCfg return b.mCfg == a.mCfg",
         "True"},
        {"local task = TaskData() task.mRewardLst = nil return task.mRewardLst", ""},
        {"local task = TaskData() task.mRewardLst = {} task.mRewardLst:Add{id = 7} "
         "return task.mRewardLst.Count, task.mRewardLst[0].Id",
         "1 7"},
    };
    for (const auto& [code, expected] : cases) EXPECT_EQ(run(code), expected) << code;
    EXPECT_THAT(run("TaskData().mRewardLst = sRoleList{roles = {{}}}.Roles"),
                testing::HasSubstr("TaskData.mRewardLst: list of pItem expected, got list"));
}

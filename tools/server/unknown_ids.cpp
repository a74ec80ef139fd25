#include "server/unknown_ids.h"

#include <fmt/format.h>

#include <algorithm>
#include <vector>

#include "platform/log.h"
#include "server/tables.h"

using google::protobuf::FieldDescriptor;
using google::protobuf::Message;

namespace server {
namespace {

/// Records that are removed if their row is missing: all records of a message type, or those of one field.
struct RecordRule {
    std::string_view typeOrField, key;  ///< key: the field with the id
    const ConfigBase& table;
};
/// A field with ids. Only the missing ids are removed, their record is kept.
struct FieldRule {
    std::string_view field;
    const ConfigBase& table;
};

class UnknownIdRemover {
   public:
    UnknownIdRemover(const Tables& tables, const std::string& logPrefix)
        : mRecords{{"msg.pItem", "id", tables.items},
                   {"msg.pRole", "id", tables.heroes},
                   {"msg.pDrugRole", "id", tables.heroes},
                   {"msg.pDrugBuff", "id", tables.pillBuffs},
                   {"msg.pDungeon", "id", tables.maps},
                   {"msg.pNpc", "id", tables.npcs},
                   {"msg.pFurnace", "id", tables.furnaces},
                   {"msg.pMission", "uid", tables.missions},
                   {"msg.pSuitRaffle", "suitID", tables.sets},
                   {"msg.pRelic", "id", tables.relics},
                   {"msg.pGuide", "id", tables.guides},
                   {"msg.pStore", "storeID", tables.stores},
                   {"msg.pPay", "id", tables.shop},
                   {"msg.sTaskInfo.dailyTasks", "id", tables.tasks},
                   {"msg.sTaskInfo.oneTimeTasks", "id", tables.tasks},
                   {"msg.sSevenInfo.tasks", "id", tables.sevenTasks},
                   {"server.Win", "map", tables.maps},
                   {"server.Reward", "id", tables.missions},
                   {"server.Store", "id", tables.stores},
                   {"server.Offers.tasks", "task", tables.tasks},
                   {"server.Offers.sevenTasks", "task", tables.sevenTasks}},
          mIds{{"msg.sPlayerHeadList.heads", tables.heads},
               {"msg.pRole.acupoints", tables.acupoints},
               {"msg.pDrugRole.drugHoles", tables.pills},
               {"msg.pFarm.id", tables.seeds},
               {"msg.pMission.roleIDs", tables.heroes},
               {"server.Run.loot", tables.items}},
          mLogPrefix(logPrefix) {}

    void clean(Message& message) const {
        std::vector<const FieldDescriptor*> fields;
        message.GetReflection()->ListFields(message, &fields);
        for (const FieldDescriptor* field : fields) {
            if (field->is_map()) continue;
            if (field->cpp_type() == FieldDescriptor::CPPTYPE_MESSAGE) cleanRecords(message, field);
            for (const auto& [name, table] : mIds)
                if (name == field->full_name()) cleanIds(message, field, table);
        }
    }

   private:
    void cleanRecords(Message& message, const FieldDescriptor* field) const {
        const auto& access = *message.GetReflection();
        const auto keep = [&](Message* record) {
            if (!isKnown(*record, *field)) return false;
            clean(*record);
            return true;
        };
        if (field->is_repeated())
            filter(message, field, [&](int i) { return keep(access.MutableRepeatedMessage(&message, field, i)); });
        else if (!keep(access.MutableMessage(&message, field)))
            access.ClearField(&message, field);
    }
    void cleanIds(Message& message, const FieldDescriptor* field, const ConfigBase& table) const {
        const auto& access = *message.GetReflection();
        if (field->is_repeated())
            filter(message, field, [&](int i) {
                const int32_t id = access.GetRepeatedInt32(message, field, i);
                return id == 0 || isRow(table, id);
            });
        else if (!isRow(table, access.GetInt32(message, field)))
            access.ClearField(&message, field);
    }
    /// Removes the elements for which `keep(index)` is false. The others keep their order.
    template <class Keep>
    static void filter(Message& message, const FieldDescriptor* field, Keep keep) {
        const auto& access = *message.GetReflection();
        int kept = 0;
        for (int i = 0; i < access.FieldSize(message, field); ++i)
            if (keep(i)) access.SwapElements(&message, field, kept++, i);
        while (access.FieldSize(message, field) > kept) access.RemoveLast(&message, field);
    }
    bool isKnown(const Message& record, const FieldDescriptor& holder) const {
        const auto& type = *record.GetDescriptor();
        return std::ranges::all_of(mRecords, [&](const RecordRule& row) {
            if (row.typeOrField != holder.full_name() && row.typeOrField != type.full_name()) return true;
            return isRow(row.table,
                         record.GetReflection()->GetInt32(record, type.FindFieldByName(std::string(row.key))));
        });
    }
    bool isRow(const ConfigBase& table, int32_t id) const {
        if (table.mCfgDict.contains(id)) return true;
        logWarning(
            fmt::format("{}: ignoring id {}, which {} does not have", mLogPrefix, id, table.fileName()));
        return false;
    }

    const std::vector<RecordRule> mRecords;
    const std::vector<FieldRule> mIds;
    const std::string& mLogPrefix;
};
}  // namespace

void removeUnknownIds(Message& message, const Tables& tables, const std::string& logPrefix) {
    UnknownIdRemover(tables, logPrefix).clean(message);
}

}  // namespace server

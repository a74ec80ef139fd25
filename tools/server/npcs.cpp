#include "platform/json.h"
#include "server/features.h"

namespace server {

/// The player hands over what the person wishes for. A new wish comes with the next day; 0 stands for none.
static void finishTask(Turn& turn, const msg::cNpcFinishTask& request, msg::sNpcFinishTask& reply) {
    msg::pNpc& npc = recordOf(turn.account.mutable_npcs()->mutable_npcs(), &msg::pNpc::id, request.id());
    const auto task = turn.tables.npcTasks.GetConfigItem(npc.taskid());
    require(npc.taskid() == request.taskid() && task, eResult::Fail);
    pay(turn, itemsOf(task->finishCondition_c));
    *reply.mutable_items() = grant(turn, itemsOf(task->reward));
    npc.set_taskid(0);
}

/// The building that opens the same screen as the person.
static int32_t placeOf(const Turn& turn, const NpcCfgItem& npc) {
    for (const auto& [id, item] : turn.tables.buildings.mCfgDict)
        for (const Value& screen : *npc.listFunction)
            if (static_cast<const CityBuildingCfgItem&>(*item).prefix == textOf(screen)) return id;
    return 0;
}

/// Whoever is not here from the start comes once the first dungeon is passed. A person's wish has his own number.
static void settleNpcs(Turn& turn) {
    auto& npcs = *turn.account.mutable_npcs();
    const auto& maps = turn.tables.maps.mCfgDict;
    const bool passed = !maps.empty() && hasPassed(turn.account, maps.begin()->first);
    if (turn.newDay)
        for (msg::pNpc& npc : *npcs.mutable_npcs()) npc.set_taskid(npc.id());
    for (const auto& [id, item] : turn.tables.npcs.mCfgDict) {
        const auto& row = static_cast<const NpcCfgItem&>(*item);
        if ((row.npcStatus != 1 && !passed) || findRecord(npcs.npcs(), &msg::pNpc::id, id)) continue;
        msg::pNpc& npc = *npcs.add_npcs();
        npc.set_id(id);
        npc.set_taskid(id);
        npc.set_location(placeOf(turn, row));
    }
}

const Feature Npcs{settleNpcs, [](Rules& rules) { rules.on(messageID::CnpcFinishTask, finishTask); }};

}  // namespace server

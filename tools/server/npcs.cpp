#include "platform/files/json.h"
#include "server/features.h"

namespace server {

/// The player hands over what the person wishes for. A new wish comes with the next day; 0 stands for none.
static void finishTask(AccountContext& turn, const msg::cNpcFinishTask& request, msg::sNpcFinishTask& reply) {
    msg::pNpc& npc = requireRecord(turn.account.mutable_npcs()->mutable_npcs(), &msg::pNpc::id, request.id());
    const auto task = turn.tables.npcTasks.GetConfigItem(npc.taskid());
    require(npc.taskid() == request.taskid() && task, eResult::Fail);
    pay(turn, parseItems(task->finishCondition_c));
    *reply.mutable_items() = grant(turn, parseItems(task->reward));
    npc.set_taskid(0);
}

/// The building that opens the same screen as the person.
static int32_t placeOf(const AccountContext& turn, const NpcCfgItem& npc) {
    for (const auto building : turn.tables.buildings.rows())
        for (const Value& screen : *npc.listFunction)
            if (building->prefix == textOf(screen)) return building->id;
    return 0;
}

/// Whoever is not here from the start comes once the first dungeon is passed. A person's wish has his own number.
static void settleNpcs(AccountContext& turn) {
    auto& npcs = *turn.account.mutable_npcs();
    const auto& maps = turn.tables.maps.mCfgDict;
    const bool passed = !maps.empty() && hasClearedDungeon(turn.account, maps.begin()->first);
    if (turn.newDay)
        for (msg::pNpc& npc : *npcs.mutable_npcs()) npc.set_taskid(npc.id());
    for (const auto row : turn.tables.npcs.rows()) {
        if ((row->npcStatus != 1 && !passed) || findRecord(npcs.npcs(), &msg::pNpc::id, row->id)) continue;
        msg::pNpc& npc = *npcs.add_npcs();
        npc.set_id(row->id);
        npc.set_taskid(row->id);
        npc.set_location(placeOf(turn, *row));
    }
}

const Feature Npcs{settleNpcs, [](RequestHandlers& rules) { rules.add(messageID::CnpcFinishTask, finishTask); }};

}  // namespace server

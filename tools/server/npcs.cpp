#include "server/features.h"

namespace server {

/// Exchanges the items that a character wants for a reward. The character has no task (id 0) until the next day.
static void finishTask(AccountContext& context, const msg::cNpcFinishTask& request, msg::sNpcFinishTask& reply) {
    msg::pNpc& npc = requireRecord(context.account.mutable_npcs()->mutable_npcs(), &msg::pNpc::id, request.id());
    const auto task = context.tables.npcTasks.GetConfigItem(npc.taskid());
    require(npc.taskid() == request.taskid() && task, eResult::Fail);
    pay(context, parseItems(task->finishCondition_c));
    *reply.mutable_items() = grant(context, parseItems(task->reward));
    npc.set_taskid(0);
}

/// Returns the building that opens the same screen as the character, or 0.
static int32_t findBuilding(const AccountContext& context, const NpcCfgItem& npc) {
    for (const auto building : context.tables.buildings.rows())
        for (const Value& screen : *npc.listFunction)
            if (building->prefix && screen == Value(*building->prefix)) return building->id;
    return 0;
}

/// Adds characters: some at once, the others when the first dungeon is cleared. A character's task has the id of the character.
static void updateNpcs(AccountContext& context) {
    auto& npcs = *context.account.mutable_npcs();
    const auto& maps = context.tables.maps.mCfgDict;
    const bool hasClearedFirst = !maps.empty() && hasClearedDungeon(context.account, maps.begin()->first);
    if (context.newDay)
        for (msg::pNpc& npc : *npcs.mutable_npcs()) npc.set_taskid(npc.id());
    for (const auto row : context.tables.npcs.rows()) {
        if ((row->npcStatus != 1 && !hasClearedFirst) || findRecord(npcs.npcs(), &msg::pNpc::id, row->id)) continue;
        msg::pNpc& npc = *npcs.add_npcs();
        npc.set_id(row->id);
        npc.set_taskid(row->id);
        npc.set_location(findBuilding(context, *row));
    }
}

const Feature Npcs{updateNpcs, [](RequestHandlers& handlers) { handlers.add(messageID::CnpcFinishTask, finishTask); }};

}  // namespace server

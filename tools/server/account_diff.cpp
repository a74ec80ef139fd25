#include "server/account_diff.h"

#include <algorithm>
#include <unordered_map>

#include "platform/message.h"
#include "server/items.h"

namespace server {

namespace {
bool areEqual(const google::protobuf::Message& a, const google::protobuf::Message& b) {
    return deterministicBytes(a) == deterministicBytes(b);
}

/// Returns the records by their field `key`.
template <class Record, class Key>
std::unordered_map<int32_t, const Record*> byKey(const Records<Record>& records, Key key) {
    std::unordered_map<int32_t, const Record*> found;
    for (const Record& record : records) found.emplace((record.*key)(), &record);
    return found;
}

/// Adds new and changed records to `into`.
template <class Record, class Key>
void addChanged(const Records<Record>& before, const Records<Record>& after, Key key, Records<Record>* into) {
    const auto old = byKey(before, key);
    for (const Record& record : after) {
        const auto found = old.find((record.*key)());
        if (found == old.end() || !areEqual(*found->second, record)) *into->Add() = record;
    }
}

/// Adds a record with count 0 for each removed item: clients then remove it.
void addRemovedItems(const Records<msg::pItem>& before, const Records<msg::pItem>& after, Records<msg::pItem>* into) {
    const auto remaining = byKey(after, &msg::pItem::uid);
    for (const msg::pItem& item : before) {
        if (remaining.contains(item.uid())) continue;
        msg::pItem* removed = into->Add();
        removed->set_uid(item.uid());
        removed->set_id(item.id());
    }
}

/// Converts a list reply to the push with the same fields.
template <class Update, class List>
Update copyAs(const List& list) {
    Update update;
    update.ParseFromString(list.SerializeAsString());
    return update;
}
template <class Update, class List>
void pushWhole(messageID id, const List& before, const List& after, const Push& push) {
    if (!areEqual(before, after)) push(id, copyAs<Update>(after));
}

/// Sends the new and changed records in a push that contains nothing else.
template <class Update, class Record, class Key>
void pushChangedRecords(messageID id, Records<Record>* (Update::*into)(), const Records<Record>& before,
                        const Records<Record>& after, Key key, const Push& push) {
    Update update;
    addChanged(before, after, key, (update.*into)());
    if (!(update.*into)()->empty()) push(id, update);
}

msg::sRoleUpdate changedHeroes(const msg::sRoleList& before, const msg::sRoleList& after) {
    msg::sRoleUpdate update;
    addChanged(before.roles(), after.roles(), &msg::pRole::id, update.mutable_roles());
    const auto old = byKey(before.roles(), &msg::pRole::id);
    for (msg::pRole& role : *update.mutable_roles())
        if (const auto found = old.find(role.id()); found != old.end()) {
            const auto worn = role.equips();
            role.clear_equips();
            addRemovedItems(found->second->equips(), worn, role.mutable_equips());
            role.mutable_equips()->MergeFrom(worn);
        }
    // Heroes that lose an item come first: an item that moves between two heroes must leave the old one before.
    std::ranges::stable_partition(*update.mutable_roles(), [](const msg::pRole& role) {
        return std::ranges::any_of(role.equips(), [](const msg::pItem& item) { return item.num() == 0; });
    });
    return update;
}
}  // namespace

void pushAccountChanges(const Account& before, const Account& after, const Push& push) {
    // The client raises no event for the first three pushes. Screens show them when they refresh after one of the later pushes.
    pushChangedRecords(messageID::SdungeonUpdate, &msg::sDungeonUpdate::mutable_dungeons, before.dungeons().dungeons(),
                       after.dungeons().dungeons(), &msg::pDungeon::id, push);
    if (!areEqual(before.npcs(), after.npcs())) {
        msg::sNpcUpdate update;
        addChanged(before.npcs().npcs(), after.npcs().npcs(), &msg::pNpc::id, update.mutable_npcs());
        const bool hasRemoved = after.npcs().npcs_size() < before.npcs().npcs_size();
        // Clients take an update with several records as the whole list.
        push(messageID::SnpcUpdate, update.npcs_size() == 1 && !hasRemoved ? update : copyAs<msg::sNpcUpdate>(after.npcs()));
    }
    // There is no push for furnaces, but clients accept the list reply at any time.
    pushWhole<msg::sAlchemyInfo>(messageID::SalchemyInfo, before.alchemy(), after.alchemy(), push);

    // Heroes come before the profile, which selects one of them, and before the bag, to which unequipped items return.
    if (!areEqual(before.roles(), after.roles()))
        push(messageID::SroleUpdate, changedHeroes(before.roles(), after.roles()));
    pushWhole<msg::sPlayerUpdate>(messageID::SplayerUpdate, before.player(), after.player(), push);
    if (!areEqual(before.bag(), after.bag())) {
        msg::sBagUpdate update;
        addRemovedItems(before.bag().items(), after.bag().items(), update.mutable_items());
        addChanged(before.bag().items(), after.bag().items(), &msg::pItem::uid, update.mutable_items());
        push(messageID::SbagUpdate, update);
    }
    pushChangedRecords(messageID::SdrugHoleUpdate, &msg::sDrugHoleUpdate::mutable_roles, before.pills().roles(),
                       after.pills().roles(), &msg::pDrugRole::id, push);
    pushChangedRecords(messageID::SfarmUpdate, &msg::sFarmUpdate::mutable_farms, before.farm().farms(), after.farm().farms(),
                       &msg::pFarm::index, push);
    pushChangedRecords(messageID::SfarmSkillUpdate, &msg::sFarmSkillUpdate::mutable_farmskills, before.farm().farmskills(),
                       after.farm().farmskills(), &msg::pFarmSkill::type, push);
    // Clients identify missions by their index in the list.
    pushWhole<msg::sMissionUpdate>(messageID::SmissionUpdate, before.missions(), after.missions(), push);
    if (!areEqual(before.tasks(), after.tasks())) {
        msg::sTaskUpdate update;
        addChanged(before.tasks().dailytasks(), after.tasks().dailytasks(), &msg::pTask::id, update.mutable_dailytasks());
        addChanged(before.tasks().onetimetasks(), after.tasks().onetimetasks(), &msg::pTask::id,
                   update.mutable_onetimetasks());
        push(messageID::StaskUpdate, update);
    }
    if (!areEqual(before.shop(), after.shop())) {
        msg::sShopUpdate update;
        addChanged(before.shop().gifts(), after.shop().gifts(), &msg::pGift::id, update.mutable_gifts());
        addChanged(before.shop().pays(), after.shop().pays(), &msg::pPay::id, update.mutable_pays());
        push(messageID::SshopUpdate, update);
    }
    pushWhole<msg::sRaffleUpdate>(messageID::SraffleUpdate, before.raffle(), after.raffle(), push);
    pushWhole<msg::sSuitRaffleUpdate>(messageID::SsuitRaffleUpdate, before.suits(), after.suits(), push);
    pushChangedRecords(messageID::SmailUpdate, &msg::sMailUpdate::mutable_mails, before.mails().mails(), after.mails().mails(),
                       &msg::pMail::id, push);
    pushWhole<msg::sSignUpdate>(messageID::SsignUpdate, before.sign(), after.sign(), push);
    if (!areEqual(before.seven(), after.seven())) {
        msg::sSevenUpdate update;
        update.set_day(after.seven().day());
        update.set_endtime(after.seven().endtime());
        *update.mutable_mainstate() = after.seven().mainstate();
        update.set_maincurrent(after.seven().maincurrent());
        addChanged(before.seven().tasks(), after.seven().tasks(), &msg::pTask::id, update.mutable_tasks());
        push(messageID::SsevenUpdate, update);
    }
    if (!areEqual(before.guides(), after.guides())) {
        msg::sGuideUpdate update;  // only new guides: the client updates the others itself
        const auto old = byKey(before.guides().guides(), &msg::pGuide::id);
        for (const msg::pGuide& guide : after.guides().guides())
            if (!old.contains(guide.id())) *update.add_guides() = guide;
        if (update.guides_size() > 0) push(messageID::SguideUpdate, update);
    }
    if (!areEqual(before.relics(), after.relics())) {
        msg::sRelicUpdate update;
        addChanged(before.relics().relics(), after.relics().relics(), &msg::pRelic::id, update.mutable_relics());
        *update.mutable_properties() = after.relics().properties();
        push(messageID::SrelicUpdate, update);
    }
    pushChangedRecords(messageID::SstoreUpdate, &msg::sStoreUpdate::mutable_stores, before.stores().stores(),
                       after.stores().stores(), &msg::pStore::storeid, push);
    pushWhole<msg::sPayActivityUpdate>(messageID::SpayActivityUpdate, before.activities(), after.activities(), push);
}

}  // namespace server

#include "server/account_diff.h"

#include <algorithm>
#include <unordered_map>

#include "platform/message.h"
#include "server/items.h"

namespace server {

namespace {
bool areEqual(const google::protobuf::Message& a, const google::protobuf::Message& b) { return deterministicBytes(a) == deterministicBytes(b); }

/// The records by the field that names them.
template <class Record, class Key>
std::unordered_map<int32_t, const Record*> byKey(const Records<Record>& records, Key key) {
    std::unordered_map<int32_t, const Record*> found;
    for (const Record& record : records) found.emplace((record.*key)(), &record);
    return found;
}

/// Adds to `into` the records that are new or differ.
template <class Record, class Key>
void addChanged(const Records<Record>& told, const Records<Record>& now, Key key, Records<Record>* into) {
    const auto old = byKey(told, key);
    for (const Record& record : now) {
        const auto found = old.find((record.*key)());
        if (found == old.end() || !areEqual(*found->second, record)) *into->Add() = record;
    }
}

/// Clients take a count of 0 as the item's end, but as a new item when they do not have it. So one that may be gone
/// there already comes back first.
void addRemovedItems(const Records<msg::pItem>& told, const Records<msg::pItem>& now, bool mayBeGone,
             Records<msg::pItem>* into) {
    const auto left = byKey(now, &msg::pItem::uid);
    for (const msg::pItem& item : told) {
        if (left.contains(item.uid())) continue;
        if (mayBeGone) *into->Add() = item;
        msg::pItem* gone = into->Add();
        gone->set_uid(item.uid());
        gone->set_id(item.id());
    }
}

/// A push whose fields are those of the list reply.
template <class Update, class List>
Update copyAs(const List& list) {
    Update update;
    update.ParseFromString(list.SerializeAsString());
    return update;
}
template <class Update, class List>
void pushWhole(messageID id, const List& told, const List& now, const Push& push) {
    if (!areEqual(told, now)) push(id, copyAs<Update>(now));
}

/// Where the push holds records and nothing else.
template <class Update, class Record, class Key>
void pushChangedRecords(messageID id, Records<Record>* (Update::*into)(), const Records<Record>& told,
                 const Records<Record>& now, Key key, const Push& push) {
    Update update;
    addChanged(told, now, key, (update.*into)());
    if (!(update.*into)()->empty()) push(id, update);
}

/// All that some hero could have worn lately.
Records<msg::pItem> gearOf(const Account& account) {
    Records<msg::pItem> gear;
    for (const msg::pRole& role : account.roles().roles()) gear.MergeFrom(role.equips());
    for (const msg::pItem& item : account.bag().items())
        if (item.has_mainattr()) *gear.Add() = item;
    return gear;
}

/// For a client that may know more than it was told: there a hero may wear anything, even where nothing seems to have changed.
msg::sRoleUpdate fullHeroUpdate(const Account& told, const Account& now) {
    auto update = copyAs<msg::sRoleUpdate>(now.roles());
    for (msg::pRole& role : *update.mutable_roles()) {
        const auto worn = role.equips();
        role.clear_equips();
        for (const Account* account : {&told, &now}) addRemovedItems(gearOf(*account), worn, false, role.mutable_equips());
        role.mutable_equips()->MergeFrom(worn);
    }
    return update;
}

msg::sRoleUpdate changedRoles(const msg::sRoleList& told, const msg::sRoleList& now) {
    msg::sRoleUpdate update;
    addChanged(told.roles(), now.roles(), &msg::pRole::id, update.mutable_roles());
    const auto old = byKey(told.roles(), &msg::pRole::id);
    for (msg::pRole& role : *update.mutable_roles())
        if (const auto found = old.find(role.id()); found != old.end()) {
            const auto worn = role.equips();
            role.clear_equips();
            addRemovedItems(found->second->equips(), worn, false, role.mutable_equips());
            role.mutable_equips()->MergeFrom(worn);
        }
    // An item that moved between two heroes leaves the one before it reaches the other.
    std::ranges::stable_partition(*update.mutable_roles(), [](const msg::pRole& role) {
        return std::ranges::any_of(role.equips(), [](const msg::pItem& item) { return item.num() == 0; });
    });
    return update;
}
}  // namespace

void pushAccountChanges(const Account& told, const Account& now, bool mayKnowMore, const Push& push) {
    // No event tells a client's screens of these three. They come first, so that what follows shows them, too.
    pushChangedRecords(messageID::SdungeonUpdate, &msg::sDungeonUpdate::mutable_dungeons, told.dungeons().dungeons(),
                now.dungeons().dungeons(), &msg::pDungeon::id, push);
    if (!areEqual(told.npcs(), now.npcs())) {
        msg::sNpcUpdate update;
        addChanged(told.npcs().npcs(), now.npcs().npcs(), &msg::pNpc::id, update.mutable_npcs());
        const bool left = now.npcs().npcs_size() < told.npcs().npcs_size();
        // More than one record means the whole set.
        push(messageID::SnpcUpdate, update.npcs_size() == 1 && !left ? update : copyAs<msg::sNpcUpdate>(now.npcs()));
    }
    // Furnaces have no push of their own; clients take the list at any time.
    pushWhole<msg::sAlchemyInfo>(messageID::SalchemyInfo, told.alchemy(), now.alchemy(), push);

    // A hero is there before the profile makes him the current one, and what he took off has left him when it comes back
    // to the bag.
    if (mayKnowMore) {
        push(messageID::SroleUpdate, copyAs<msg::sRoleUpdate>(now.roles()));  // what a new hero does not wear he cannot take off
        push(messageID::SroleUpdate, fullHeroUpdate(told, now));
    } else if (!areEqual(told.roles(), now.roles())) {
        push(messageID::SroleUpdate, changedRoles(told.roles(), now.roles()));
    }
    pushWhole<msg::sPlayerUpdate>(messageID::SplayerUpdate, told.player(), now.player(), push);
    if (!areEqual(told.bag(), now.bag())) {
        msg::sBagUpdate update;
        addRemovedItems(told.bag().items(), now.bag().items(), mayKnowMore, update.mutable_items());
        addChanged(told.bag().items(), now.bag().items(), &msg::pItem::uid, update.mutable_items());
        push(messageID::SbagUpdate, update);
    }
    pushChangedRecords(messageID::SdrugHoleUpdate, &msg::sDrugHoleUpdate::mutable_roles, told.pills().roles(),
                now.pills().roles(), &msg::pDrugRole::id, push);
    pushChangedRecords(messageID::SfarmUpdate, &msg::sFarmUpdate::mutable_farms, told.farm().farms(), now.farm().farms(),
                &msg::pFarm::index, push);
    pushChangedRecords(messageID::SfarmSkillUpdate, &msg::sFarmSkillUpdate::mutable_farmskills, told.farm().farmskills(),
                now.farm().farmskills(), &msg::pFarmSkill::type, push);
    // Clients match missions by their place in the list.
    pushWhole<msg::sMissionUpdate>(messageID::SmissionUpdate, told.missions(), now.missions(), push);
    if (!areEqual(told.tasks(), now.tasks())) {
        msg::sTaskUpdate update;
        addChanged(told.tasks().dailytasks(), now.tasks().dailytasks(), &msg::pTask::id, update.mutable_dailytasks());
        addChanged(told.tasks().onetimetasks(), now.tasks().onetimetasks(), &msg::pTask::id,
                   update.mutable_onetimetasks());
        push(messageID::StaskUpdate, update);
    }
    if (!areEqual(told.shop(), now.shop())) {
        msg::sShopUpdate update;
        addChanged(told.shop().gifts(), now.shop().gifts(), &msg::pGift::id, update.mutable_gifts());
        addChanged(told.shop().pays(), now.shop().pays(), &msg::pPay::id, update.mutable_pays());
        push(messageID::SshopUpdate, update);
    }
    pushWhole<msg::sRaffleUpdate>(messageID::SraffleUpdate, told.raffle(), now.raffle(), push);
    pushWhole<msg::sSuitRaffleUpdate>(messageID::SsuitRaffleUpdate, told.suits(), now.suits(), push);
    pushChangedRecords(messageID::SmailUpdate, &msg::sMailUpdate::mutable_mails, told.mails().mails(), now.mails().mails(),
                &msg::pMail::id, push);
    pushWhole<msg::sSignUpdate>(messageID::SsignUpdate, told.sign(), now.sign(), push);
    if (!areEqual(told.seven(), now.seven())) {
        msg::sSevenUpdate update;
        update.set_day(now.seven().day());
        update.set_endtime(now.seven().endtime());
        *update.mutable_mainstate() = now.seven().mainstate();
        update.set_maincurrent(now.seven().maincurrent());
        addChanged(told.seven().tasks(), now.seven().tasks(), &msg::pTask::id, update.mutable_tasks());
        push(messageID::SsevenUpdate, update);
    }
    if (!areEqual(told.guides(), now.guides())) {
        msg::sGuideUpdate update;  // new guides only: what a client holds it changes by itself
        const auto old = byKey(told.guides().guides(), &msg::pGuide::id);
        for (const msg::pGuide& guide : now.guides().guides())
            if (!old.contains(guide.id())) *update.add_guides() = guide;
        if (update.guides_size() > 0) push(messageID::SguideUpdate, update);
    }
    if (!areEqual(told.relics(), now.relics())) {
        msg::sRelicUpdate update;
        addChanged(told.relics().relics(), now.relics().relics(), &msg::pRelic::id, update.mutable_relics());
        *update.mutable_properties() = now.relics().properties();
        push(messageID::SrelicUpdate, update);
    }
    pushChangedRecords(messageID::SstoreUpdate, &msg::sStoreUpdate::mutable_stores, told.stores().stores(),
                now.stores().stores(), &msg::pStore::storeid, push);
    pushWhole<msg::sPayActivityUpdate>(messageID::SpayActivityUpdate, told.activities(), now.activities(), push);
}

}  // namespace server

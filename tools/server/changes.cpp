#include "server/changes.h"

#include <google/protobuf/io/coded_stream.h>
#include <google/protobuf/io/zero_copy_stream_impl_lite.h>

#include <algorithm>
#include <unordered_map>

namespace server {

std::string bytesOf(const google::protobuf::Message& message) {
    std::string bytes;
    google::protobuf::io::StringOutputStream stream(&bytes);
    google::protobuf::io::CodedOutputStream out(&stream);
    out.SetSerializationDeterministic(true);
    message.SerializeToCodedStream(&out);
    out.Trim();
    return bytes;
}

namespace {
bool same(const google::protobuf::Message& a, const google::protobuf::Message& b) { return bytesOf(a) == bytesOf(b); }

template <class Record>
using Records = google::protobuf::RepeatedPtrField<Record>;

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
        if (found == old.end() || !same(*found->second, record)) *into->Add() = record;
    }
}

/// Clients take a count of 0 as the item's end, but as a new item when they do not have it. So one that may be gone
/// there already comes back first.
void addGone(const Records<msg::pItem>& told, const Records<msg::pItem>& now, bool mayBeGone,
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

msg::sRoleUpdate changedRoles(const msg::sRoleList& told, const msg::sRoleList& now) {
    msg::sRoleUpdate update;
    addChanged(told.roles(), now.roles(), &msg::pRole::id, update.mutable_roles());
    const auto old = byKey(told.roles(), &msg::pRole::id);
    for (msg::pRole& role : *update.mutable_roles())
        if (const auto found = old.find(role.id()); found != old.end()) {
            const auto worn = role.equips();
            role.clear_equips();
            addGone(found->second->equips(), worn, false, role.mutable_equips());
            role.mutable_equips()->MergeFrom(worn);
        }
    // An item that moved between two heroes leaves the one before it reaches the other.
    std::ranges::stable_partition(*update.mutable_roles(), [](const msg::pRole& role) {
        return std::ranges::any_of(role.equips(), [](const msg::pItem& item) { return item.num() == 0; });
    });
    return update;
}
}  // namespace

void tellChanges(const Account& told, const Account& now, bool mayKnowMore, const Push& push) {
    if (!same(told.player(), now.player())) push(messageID::SplayerUpdate, copyAs<msg::sPlayerUpdate>(now.player()));

    // Worn items before the bag: what a hero took off must have left him when it comes back to the bag.
    if (!same(told.roles(), now.roles())) push(messageID::SroleUpdate, changedRoles(told.roles(), now.roles()));
    if (!same(told.bag(), now.bag())) {
        msg::sBagUpdate update;
        addGone(told.bag().items(), now.bag().items(), mayKnowMore, update.mutable_items());
        addChanged(told.bag().items(), now.bag().items(), &msg::pItem::uid, update.mutable_items());
        push(messageID::SbagUpdate, update);
    }
    if (!same(told.dungeons(), now.dungeons())) {
        msg::sDungeonUpdate update;
        addChanged(told.dungeons().dungeons(), now.dungeons().dungeons(), &msg::pDungeon::id,
                   update.mutable_dungeons());
        push(messageID::SdungeonUpdate, update);
    }
    if (!same(told.npcs(), now.npcs())) {
        msg::sNpcUpdate update;
        addChanged(told.npcs().npcs(), now.npcs().npcs(), &msg::pNpc::id, update.mutable_npcs());
        const bool left = now.npcs().npcs_size() < told.npcs().npcs_size();
        // More than one record means the whole set.
        push(messageID::SnpcUpdate, update.npcs_size() == 1 && !left ? update : copyAs<msg::sNpcUpdate>(now.npcs()));
    }
    if (!same(told.pills(), now.pills())) {
        msg::sDrugHoleUpdate update;
        addChanged(told.pills().roles(), now.pills().roles(), &msg::pDrugRole::id, update.mutable_roles());
        push(messageID::SdrugHoleUpdate, update);
    }
    // Furnaces have no push of their own; clients take the list at any time.
    if (!same(told.alchemy(), now.alchemy())) push(messageID::SalchemyInfo, now.alchemy());
    if (msg::sFarmUpdate update; !same(told.farm(), now.farm())) {
        addChanged(told.farm().farms(), now.farm().farms(), &msg::pFarm::index, update.mutable_farms());
        *update.mutable_unlockids() = now.farm().unlockids();
        if (update.farms_size() > 0) push(messageID::SfarmUpdate, update);
        msg::sFarmSkillUpdate skills;
        addChanged(told.farm().farmskills(), now.farm().farmskills(), &msg::pFarmSkill::type,
                   skills.mutable_farmskills());
        if (skills.farmskills_size() > 0) push(messageID::SfarmSkillUpdate, skills);
    }
    // Clients match missions by their place in the list.
    if (!same(told.missions(), now.missions()))
        push(messageID::SmissionUpdate, copyAs<msg::sMissionUpdate>(now.missions()));
    if (!same(told.tasks(), now.tasks())) {
        msg::sTaskUpdate update;
        addChanged(told.tasks().dailytasks(), now.tasks().dailytasks(), &msg::pTask::id, update.mutable_dailytasks());
        addChanged(told.tasks().onetimetasks(), now.tasks().onetimetasks(), &msg::pTask::id,
                   update.mutable_onetimetasks());
        push(messageID::StaskUpdate, update);
    }
    if (!same(told.shop(), now.shop())) {
        msg::sShopUpdate update;
        addChanged(told.shop().gifts(), now.shop().gifts(), &msg::pGift::id, update.mutable_gifts());
        addChanged(told.shop().pays(), now.shop().pays(), &msg::pPay::id, update.mutable_pays());
        push(messageID::SshopUpdate, update);
    }
    if (!same(told.raffle(), now.raffle())) push(messageID::SraffleUpdate, copyAs<msg::sRaffleUpdate>(now.raffle()));
    if (!same(told.suits(), now.suits()))
        push(messageID::SsuitRaffleUpdate, copyAs<msg::sSuitRaffleUpdate>(now.suits()));
    if (!same(told.mails(), now.mails())) {
        msg::sMailUpdate update;
        addChanged(told.mails().mails(), now.mails().mails(), &msg::pMail::id, update.mutable_mails());
        if (update.mails_size() > 0) push(messageID::SmailUpdate, update);
    }
    if (!same(told.sign(), now.sign())) push(messageID::SsignUpdate, copyAs<msg::sSignUpdate>(now.sign()));
    if (!same(told.seven(), now.seven())) {
        msg::sSevenUpdate update;
        update.set_day(now.seven().day());
        update.set_endtime(now.seven().endtime());
        *update.mutable_mainstate() = now.seven().mainstate();
        update.set_maincurrent(now.seven().maincurrent());
        addChanged(told.seven().tasks(), now.seven().tasks(), &msg::pTask::id, update.mutable_tasks());
        push(messageID::SsevenUpdate, update);
    }
    if (!same(told.guides(), now.guides())) {
        msg::sGuideUpdate update;  // new guides only: what a client holds it changes by itself
        const auto old = byKey(told.guides().guides(), &msg::pGuide::id);
        for (const msg::pGuide& guide : now.guides().guides())
            if (!old.contains(guide.id())) *update.add_guides() = guide;
        if (update.guides_size() > 0) push(messageID::SguideUpdate, update);
    }
    if (!same(told.relics(), now.relics())) {
        msg::sRelicUpdate update;
        addChanged(told.relics().relics(), now.relics().relics(), &msg::pRelic::id, update.mutable_relics());
        *update.mutable_properties() = now.relics().properties();
        push(messageID::SrelicUpdate, update);
    }
    if (!same(told.stores(), now.stores())) {
        msg::sStoreUpdate update;
        addChanged(told.stores().stores(), now.stores().stores(), &msg::pStore::storeid, update.mutable_stores());
        push(messageID::SstoreUpdate, update);
    }
    if (!same(told.activities(), now.activities()))
        push(messageID::SpayActivityUpdate, copyAs<msg::sPayActivityUpdate>(now.activities()));
}

}  // namespace server

#include "server/features.h"

namespace server {

/// What the client asks for when it has signed in, and again when a screen opens.
static void addLists(RequestHandlers& rules) {
    rules.list(messageID::Cplayer, &Account::player);
    rules.list(messageID::CplayerHeadList, &Account::heads);
    rules.list(messageID::CroleList, &Account::roles);
    rules.list(messageID::CbagList, &Account::bag);
    rules.list(messageID::CdungeonList, &Account::dungeons);
    rules.list(messageID::CnpcList, &Account::npcs);
    rules.list(messageID::CdrugHoleInfo, &Account::pills);
    rules.list(messageID::CalchemyInfo, &Account::alchemy);
    rules.list(messageID::CfarmInfo, &Account::farm);
    rules.list(messageID::CmissionInfo, &Account::missions);
    rules.list(messageID::CtaskInfo, &Account::tasks);
    rules.list(messageID::CshopInfo, &Account::shop);
    rules.list(messageID::CpowerShopInfo, &Account::powershop);
    rules.list(messageID::CraffleInfo, &Account::raffle);
    rules.list(messageID::CsuitRaffle, &Account::suits);
    rules.list(messageID::CmailList, &Account::mails);
    rules.list(messageID::CsignInfo, &Account::sign);
    rules.list(messageID::CsevenInfo, &Account::seven);
    rules.list(messageID::CguideList, &Account::guides);
    rules.list(messageID::CrelicInfo, &Account::relics);
    rules.list(messageID::CstoreInfo, &Account::stores);
    rules.list(messageID::CpayActivityList, &Account::activities);
}
static const Feature Lists{nullptr, addLists};

std::span<const Feature* const> features() {
    static const Feature* const all[] = {&Lists,    &Profile, &Dungeons, &Heroes, &Equipment, &Pills,      &Alchemy,
                                         &Farm,     &Relics,  &Raffles,  &Shop,   &Stores,    &Mail,       &Tasks,
                                         &Missions, &Npcs,    &Sign,     &Seven,  &Guide,     &Activities, &Town};
    return all;
}

}  // namespace server

/*
 * Collects the features of the server in one table, which gives access to their update functions
 * and request handlers. A feature takes part only if it has an entry there. The first entry is
 * defined here and answers requests for whole lists, each with one member of `Account`.
 */
#include "server/features.h"

namespace server {

/// Requests for whole lists. Clients send them after the sign-in and when a screen opens.
static void addLists(RequestHandlers& handlers) {
    // The names of a request and its member can differ, as with `CdrugHoleInfo` and `pills`.
    handlers.list(messageID::Cplayer, &Account::player);
    handlers.list(messageID::CplayerHeadList, &Account::heads);
    handlers.list(messageID::CroleList, &Account::roles);
    handlers.list(messageID::CbagList, &Account::bag);
    handlers.list(messageID::CdungeonList, &Account::dungeons);
    handlers.list(messageID::CnpcList, &Account::npcs);
    handlers.list(messageID::CdrugHoleInfo, &Account::pills);
    handlers.list(messageID::CalchemyInfo, &Account::alchemy);
    handlers.list(messageID::CfarmInfo, &Account::farm);
    handlers.list(messageID::CmissionInfo, &Account::missions);
    handlers.list(messageID::CtaskInfo, &Account::tasks);
    handlers.list(messageID::CshopInfo, &Account::shop);
    handlers.list(messageID::CpowerShopInfo, &Account::powershop);
    handlers.list(messageID::CraffleInfo, &Account::raffle);
    handlers.list(messageID::CsuitRaffle, &Account::suits);
    handlers.list(messageID::CmailList, &Account::mails);
    handlers.list(messageID::CsignInfo, &Account::sign);
    handlers.list(messageID::CsevenInfo, &Account::seven);
    handlers.list(messageID::CguideList, &Account::guides);
    handlers.list(messageID::CrelicInfo, &Account::relics);
    handlers.list(messageID::CstoreInfo, &Account::stores);
    handlers.list(messageID::CpayActivityList, &Account::activities);
}
static const Feature Lists{nullptr, addLists};

std::span<const Feature* const> features() {
    // The array is static because the returned span only refers to it. Its order is that of the
    // account updates, so a feature that relies on another's update must come after it.
    static const Feature* const all[] = {&Lists,    &Profile, &Dungeons,    &Heroes,    &Equipment, &Pills,      &Alchemy,
                                         &Farm,     &Relics,  &Raffles,     &Shop,      &Stores,    &Mail,       &Tasks,
                                         &Missions, &Npcs,    &DailySignIn, &SevenDays, &Guide,     &Activities, &Leaderboards};
    return all;
}

}  // namespace server

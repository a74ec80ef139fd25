#include "server/features.h"
#include "server/session_manager.h"

namespace server {

// What players see of each other.

static void subscribeToPrizes(AccountContext& turn, const msg::cRaffleShowJoin&, msg::sRaffleShowJoin& reply) {
    turn.sessions.setPrizeSubscription(turn.account, true);
    *reply.mutable_shows() = turn.sessions.prizes();
}

static void unsubscribeFromPrizes(AccountContext& turn, const msg::cRaffleShowExit&, msg::sRaffleShowExit&) {
    turn.sessions.setPrizeSubscription(turn.account, false);
}

/// The fastest runs through a dungeon; the list's id is the dungeon's.
static void listWinners(AccountContext& turn, const msg::cWinList& request, msg::sWinList& reply) {
    constexpr int MostListed = 20;
    reply.set_id(request.id());
    auto& players = *reply.mutable_players();
    turn.sessions.forEach([&](const Account& account) {
        const Win* win = findRecord(account.wins(), &Win::map, request.id());
        if (!win) return;
        msg::pWinPlayer& player = *players.Add();
        player.set_nickname(account.player().nickname());
        player.set_headid(account.player().headid());
        player.set_frameid(account.player().frameid());
        player.set_lv(account.player().lv());
        player.set_time(win->time());
        *player.mutable_role() = win->role();
    });
    std::ranges::sort(players, {}, &msg::pWinPlayer::time);
    if (players.size() > MostListed) players.DeleteSubrange(MostListed, players.size() - MostListed);
}

static void addRules(RequestHandlers& rules) {
    rules.add(messageID::CraffleShowJoin, subscribeToPrizes);
    rules.add(messageID::CraffleShowExit, unsubscribeFromPrizes);
    rules.add(messageID::CwinList, listWinners);
}

const Feature Town{nullptr, addRules};

}  // namespace server

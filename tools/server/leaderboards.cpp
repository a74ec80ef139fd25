// What players see of each other: prizes of raffles, and the fastest runs through a dungeon.
#include "server/features.h"
#include "server/session_manager.h"

namespace server {

static void subscribeToPrizes(AccountContext& context, const msg::cRaffleShowJoin&, msg::sRaffleShowJoin& reply) {
    context.sessions.setPrizeSubscription(context.account, true);
    *reply.mutable_shows() = context.sessions.prizes();
}

static void unsubscribeFromPrizes(AccountContext& context, const msg::cRaffleShowExit&, msg::sRaffleShowExit&) {
    context.sessions.setPrizeSubscription(context.account, false);
}

/// Lists the fastest runs through a dungeon. The id in request and reply is the dungeon's.
static void listWinners(AccountContext& context, const msg::cWinList& request, msg::sWinList& reply) {
    constexpr int MaxPlayers = 20;
    reply.set_id(request.id());
    auto& players = *reply.mutable_players();
    context.sessions.forEach([&](const Account& account) {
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
    if (players.size() > MaxPlayers) players.DeleteSubrange(MaxPlayers, players.size() - MaxPlayers);
}

static void addHandlers(RequestHandlers& handlers) {
    handlers.add(messageID::CraffleShowJoin, subscribeToPrizes);
    handlers.add(messageID::CraffleShowExit, unsubscribeFromPrizes);
    handlers.add(messageID::CwinList, listWinners);
}

const Feature Leaderboards{nullptr, addHandlers};

}  // namespace server

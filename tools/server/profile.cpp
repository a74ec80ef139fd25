#include <algorithm>
#include <chrono>

#include "platform/log.h"
#include "server/features.h"
#include "server/world.h"

namespace server {

int32_t playTime(const Account& account, int64_t now) {
    if (!account.minor()) return -1;
    return static_cast<int32_t>(std::clamp<int64_t>(account.daysignin() + Hour - now, 0, Hour));
}

/// The date of birth within an identity number, as a day counted from 1970; nothing when it is no such number.
static std::optional<int64_t> birthIn(std::string_view idNumber) {
    if (idNumber.size() != 18 || !std::ranges::all_of(idNumber.substr(0, 17), [](char c) { return c >= '0' && c <= '9'; }))
        return std::nullopt;
    const auto number = [&](size_t at, size_t size) { return std::stoi(std::string(idNumber.substr(at, size))); };
    const std::chrono::year_month_day date{std::chrono::year(number(6, 4)), std::chrono::month(number(10, 2)),
                                           std::chrono::day(number(12, 2))};
    if (!date.ok()) return std::nullopt;
    return std::chrono::sys_days(date).time_since_epoch().count();
}

/// Keeps neither name nor number: that they were given, and whether the player is under age, is all the game needs.
static void registerPlayer(Turn& turn, const msg::cRegedit& request, msg::sRegedit& reply) {
    constexpr int64_t EighteenYears = 6574;  // days
    const auto birth = birthIn(request.idnum());
    require(!request.name().empty() && birth && *birth <= turn.now / Day, eResult::Fail);
    turn.account.set_registered(true);
    turn.account.set_minor(turn.now / Day - *birth < EighteenYears);
    reply.set_regeditstate(1);
    reply.set_playtime(playTime(turn.account, turn.now));
}

static bool isNickName(std::string_view name) {
    constexpr int MaxLetters = 16;
    const auto letters = std::ranges::count_if(name, [](char c) { return (c & 0xC0) != 0x80; });
    return letters >= 1 && letters <= MaxLetters && name.size() <= 4 * MaxLetters &&
           std::ranges::none_of(name, [](char c) { return static_cast<unsigned char>(c) < ' '; });
}

/// A refusal names the refused name, so it is no Refused.
static void namePlayer(Turn& turn, const msg::cCreateName& request, msg::sCreateName& reply) {
    msg::sPlayer& player = *turn.account.mutable_player();
    reply.set_nickname(request.nickname());
    if (request.nickname() == player.nickname() && !player.nickname().empty()) return;  // asked again after a lost line
    if (!isNickName(request.nickname())) return reply.set_result(msg::fail);
    if (turn.world.nameTaken(request.nickname())) return reply.set_result(msg::repeated_name);
    if (!player.nickname().empty()) player.set_changenamecount(player.changenamecount() + 1);
    player.set_nickname(request.nickname());
}

static void changeHead(Turn& turn, const msg::cPlayerHeadChange& request, msg::sPlayerHeadChange&) {
    const msg::sPlayerHeadList& owned = turn.account.heads();
    require(std::ranges::count(owned.heads(), request.head()) && std::ranges::count(owned.frames(), request.frame()),
            eResult::NotFoundItem);
    turn.account.mutable_player()->set_headid(request.head());
    turn.account.mutable_player()->set_frameid(request.frame());
}

/// The account is kept for a week, in which signing in takes the wish back.
static void deleteAccount(Turn& turn, const msg::cDelete&, msg::sDelete&) {
    turn.account.set_deleteat(turn.now + 7 * Day);
}

/// Whoever runs this server reads its log.
static void takeFeedback(Turn& turn, const msg::cFeedback& request, msg::sFeedback&) {
    constexpr size_t MaxText = 1000;
    require(!request.text().empty() && request.text().size() <= MaxText, eResult::Fail);
    std::string text = request.text();
    std::ranges::replace_if(text, [](char c) { return static_cast<unsigned char>(c) < ' '; }, ' ');
    logInfo("server: player " + std::to_string(turn.account.id()) + " says: " + text);
}

static void settleProfile(Turn& turn) {
    Account& account = turn.account;
    if (account.heads().heads_size() == 0) {
        for (const auto& [id, row] : turn.tables.heads.mCfgDict) account.mutable_heads()->add_heads(id);
        account.mutable_heads()->add_frames(1);
        account.mutable_player()->set_headid(account.heads().heads_size() ? account.heads().heads(0) : 0);
        account.mutable_player()->set_frameid(1);
        account.mutable_player()->set_lv(1);
    }
}

static void addProfileRules(Rules& rules) {
    rules.on(messageID::Cregedit, registerPlayer);
    rules.on(messageID::CcreateName, namePlayer);
    rules.on(messageID::CplayerHeadChange, changeHead);
    rules.on(messageID::Cdelete, deleteAccount);
    rules.on(messageID::Cfeedback, takeFeedback);
}

const Feature profile{settleProfile, addProfileRules};

}  // namespace server

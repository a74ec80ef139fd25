#include <chrono>
#include <sstream>

#include "platform/ui/font.h"
#include "platform/log.h"
#include "server/features.h"
#include "server/session_manager.h"

namespace server {

int32_t remainingPlayTime(const Account& account, int64_t now) {
    if (!account.minor()) return -1;
    return static_cast<int32_t>(std::clamp<int64_t>(account.daysignin() + Hour - now, 0, Hour));
}

/// The date of birth within an identity number, as a day counted from 1970; nothing when it is no such number.
static std::optional<int64_t> parseBirthday(std::string_view idNumber) {
    if (idNumber.size() != 18 ||
        !std::ranges::all_of(idNumber.substr(0, 17), [](char c) { return c >= '0' && c <= '9'; }))
        return std::nullopt;
    const auto number = [&](size_t at, size_t size) { return std::stoi(std::string(idNumber.substr(at, size))); };
    const std::chrono::year_month_day date{std::chrono::year(number(6, 4)), std::chrono::month(number(10, 2)),
                                           std::chrono::day(number(12, 2))};
    if (!date.ok()) return std::nullopt;
    return std::chrono::sys_days(date).time_since_epoch().count();
}

/// Nobody has to give his real number to his own machine: one of another length will do and says that he is grown up.
static bool isPlaceholderId(std::string_view number) {
    return !number.empty() && number.size() != 18 && std::ranges::all_of(number, [](char c) { return c >= '0' && c <= '9'; });
}

/// Keeps neither name nor number: that they were given, and whether the player is under age, is all the game needs.
static void registerPlayer(AccountContext& turn, const msg::cRegedit& request, msg::sRegedit& reply) {
    constexpr int64_t EighteenYears = 6574;  // days
    const auto birth = isPlaceholderId(request.idnum()) ? std::optional<int64_t>(0) : parseBirthday(request.idnum());
    require(!request.name().empty() && birth && *birth <= turn.now / Day, eResult::Fail);
    turn.account.set_registered(true);
    turn.account.set_minor(turn.now / Day - *birth < EighteenYears);
    reply.set_regeditstate(1);
    reply.set_playtime(remainingPlayTime(turn.account, turn.now));
}

static bool isNickName(std::string_view name) {
    constexpr int MaxLetters = 16;
    int letters = 0;
    while (!name.empty()) {
        const char32_t letter = takeCharacter(name);
        if (letter < ' ' || letter == 0x7F || letter == 0xFFFD || ++letters > MaxLetters) return false;
    }
    return letters > 0;
}

/// A refusal names the refused name, so it is no Refused.
static void namePlayer(AccountContext& turn, const msg::cCreateName& request, msg::sCreateName& reply) {
    msg::sPlayer& player = *turn.account.mutable_player();
    reply.set_nickname(request.nickname());
    if (request.nickname() == player.nickname() && !player.nickname().empty()) return;  // asked again after a lost line
    if (!isNickName(request.nickname())) return reply.set_result(msg::fail);
    if (turn.sessions.nameTaken(request.nickname())) return reply.set_result(msg::repeated_name);
    if (!player.nickname().empty()) player.set_changenamecount(player.changenamecount() + 1);
    player.set_nickname(request.nickname());
    turn.account.set_name(request.nickname());
}

static void changeHead(AccountContext& turn, const msg::cPlayerHeadChange& request, msg::sPlayerHeadChange&) {
    const msg::sPlayerHeadList& owned = turn.account.heads();
    require(std::ranges::count(owned.heads(), request.head()) && std::ranges::count(owned.frames(), request.frame()),
            eResult::NotFoundItem);
    turn.account.mutable_player()->set_headid(request.head());
    turn.account.mutable_player()->set_frameid(request.frame());
}

/// The account is kept for a week, in which signing in takes the wish back.
static void deleteAccount(AccountContext& turn, const msg::cDelete&, msg::sDelete&) {
    turn.account.set_deleteat(turn.now + 7 * Day);
}

/// Whoever runs this server reads its log.
static void takeFeedback(AccountContext& turn, const msg::cFeedback& request, msg::sFeedback&) {
    constexpr size_t MaxText = 1000;
    require(!request.text().empty() && request.text().size() <= MaxText, eResult::Fail);
    std::string text = request.text();
    std::ranges::replace_if(
        text, [](char c) { return static_cast<unsigned char>(c) < ' '; }, ' ');
    logInfo("server: player " + std::to_string(turn.account.id()) + " says: " + text);
}

/// For those who try the game out: "5401 5" gives five items of this kind, "realm 4" opens the way there, "pay 11" is a payment
/// for this offer of the shop. Real ones would reach the server from outside, never from a client.
static void runTestCommand(AccountContext& turn, const msg::cTestAdd& request, msg::sTestAdd&) {
    require(turn.sessions.testCommands(), eResult::Fail);
    std::istringstream words(request.cmd());
    int32_t id = 0, count = 0;
    if (request.cmd().starts_with("pay ")) {
        words.ignore(4) >> id;
        return completePurchase(turn, id);
    }
    if (request.cmd().starts_with("realm ")) {
        words.ignore(6) >> id;
        return unlockDungeon(turn, id);
    }
    require(words >> id >> count && turn.tables.items.GetConfigItem(id), eResult::NotFoundItem);
    grant(turn, multiplyCounts(singleItem(id, 1), count));
}

int32_t newUid(Account& account) {
    account.set_lastuid(account.lastuid() + 1);
    return account.lastuid();
}

void gainExp(AccountContext& turn, int32_t exp) {
    msg::sPlayer& player = *turn.account.mutable_player();
    player.set_exp(addClamped(player.exp(), exp));
    for (;;) {
        const auto level = turn.tables.playerLevels.GetConfigItem(player.lv());
        if (!level || player.exp() < level->exp || !turn.tables.playerLevels.GetConfigItem(player.lv() + 1)) return;
        player.set_exp(player.exp() - level->exp);
        player.set_lv(player.lv() + 1);
    }
}

/// One point comes back every so often, up to `most`. `times` says when the next one comes and when all are there; it
/// is empty while nothing is missing.
static int32_t regenerate(int32_t amount, int32_t most, int64_t every, google::protobuf::RepeatedField<int64_t>* times,
                      int64_t now) {
    int64_t next = times->empty() ? now + every : times->Get(0);
    for (; amount < most && next <= now; next += every) ++amount;
    times->Clear();
    if (amount >= most) return amount;
    times->Add(next);
    times->Add(next + (most - amount - 1) * every);
    return amount;
}

static void settleProfile(AccountContext& turn) {
    constexpr int32_t MostPower = 100, WaterSpring = 1;
    constexpr int64_t PowerEvery = 360;  // seconds
    Account& account = turn.account;
    msg::sPlayer& player = *account.mutable_player();
    if (player.lv() == 0) {
        player.set_lv(1);
        player.set_power(MostPower);
        for (const auto row : turn.tables.heads.rows()) account.mutable_heads()->add_heads(row->id);
        account.mutable_heads()->add_frames(1);
        if (account.heads().heads_size() > 0) player.set_headid(account.heads().heads(0));
        player.set_frameid(1);
        grant(turn, turn.tables.offers.welcome());
        for (const Letter& letter : turn.tables.offers.letters()) sendMail(turn, letter);
    }
    if (account.presents_size() > 0) grant(turn, std::exchange(*account.mutable_presents(), Items()));
    player.set_power(regenerate(player.power(), MostPower, PowerEvery, player.mutable_powertime(), turn.now));
    if (const int32_t anHour = springValue(turn, WaterSpring, 0); anHour > 0)
        player.set_water(regenerate(player.water(), springValue(turn, WaterSpring, 1), Hour / anHour,
                                player.mutable_watertime(), turn.now));
}

static void addProfileRules(RequestHandlers& rules) {
    rules.add(messageID::Cregedit, registerPlayer);
    rules.add(messageID::CcreateName, namePlayer);
    rules.add(messageID::CplayerHeadChange, changeHead);
    rules.add(messageID::Cdelete, deleteAccount);
    rules.add(messageID::Cfeedback, takeFeedback);
    rules.add(messageID::CtestAdd, runTestCommand);
}

const Feature Profile{settleProfile, addProfileRules};

}  // namespace server

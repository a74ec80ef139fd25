#include <chrono>
#include <sstream>

#include "platform/log.h"
#include "platform/text.h"
#include "server/features.h"
#include "server/session_manager.h"

namespace server {

int32_t remainingPlayTime(const Account& account, int64_t now) {
    if (!account.minor()) return -1;
    return static_cast<int32_t>(std::clamp<int64_t>(account.daysignin() + Hour - now, 0, Hour));
}

/// Returns the date of birth in an identity number, in days since 1970, or nothing if the number is invalid.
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

/// Returns whether a number is too short or too long for an identity number. It counts as that of an adult, so that nobody needs
/// to enter a real one on a local server.
static bool isPlaceholderId(std::string_view number) {
    return !number.empty() && number.size() != 18 && std::ranges::all_of(number, [](char c) { return c >= '0' && c <= '9'; });
}

/// Registers a player. Stores neither name nor number, only that they were entered and whether the player is under age.
static void registerPlayer(AccountContext& context, const msg::cRegedit& request, msg::sRegedit& reply) {
    constexpr int64_t EighteenYears = 6574;  // days
    const auto birth = isPlaceholderId(request.idnum()) ? std::optional<int64_t>(0) : parseBirthday(request.idnum());
    require(!request.name().empty() && birth && *birth <= context.now / Day, eResult::Fail);
    context.account.set_registered(true);
    context.account.set_minor(context.now / Day - *birth < EighteenYears);
    reply.set_regeditstate(1);
    reply.set_playtime(remainingPlayTime(context.account, context.now));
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

/// Sets the nickname. Does not use `require`, because a refusal must contain the refused name.
static void namePlayer(AccountContext& context, const msg::cCreateName& request, msg::sCreateName& reply) {
    msg::sPlayer& player = *context.account.mutable_player();
    reply.set_nickname(request.nickname());
    if (request.nickname() == player.nickname() && !player.nickname().empty()) return;  // a repeated request
    if (!isNickName(request.nickname())) return reply.set_result(msg::fail);
    if (context.sessions.isNameTaken(request.nickname())) return reply.set_result(msg::repeated_name);
    if (!player.nickname().empty()) player.set_changenamecount(player.changenamecount() + 1);
    player.set_nickname(request.nickname());
    context.account.set_name(request.nickname());
}

static void changeHead(AccountContext& context, const msg::cPlayerHeadChange& request, msg::sPlayerHeadChange&) {
    const msg::sPlayerHeadList& owned = context.account.heads();
    require(std::ranges::count(owned.heads(), request.head()) && std::ranges::count(owned.frames(), request.frame()),
            eResult::NotFoundItem);
    context.account.mutable_player()->set_headid(request.head());
    context.account.mutable_player()->set_frameid(request.frame());
}

/// Marks the account for deletion in a week. Signing in before cancels the deletion.
static void deleteAccount(AccountContext& context, const msg::cDelete&, msg::sDelete&) {
    context.account.set_deleteat(context.now + 7 * Day);
}

/// Writes the player's feedback to the log.
static void takeFeedback(AccountContext& context, const msg::cFeedback& request, msg::sFeedback&) {
    constexpr size_t MaxText = 1000;
    require(!request.text().empty() && request.text().size() <= MaxText, eResult::Fail);
    std::string text = request.text();
    std::ranges::replace_if(
        text, [](char c) { return static_cast<unsigned char>(c) < ' '; }, ' ');
    logInfo("server: player " + std::to_string(context.account.id()) + " says: " + text);
}

/// Runs a test command: "5401 5" gives five items with this id, "realm 4" unlocks dungeon 4, "pay 11" completes a purchase of
/// this row of `ShopConfig`, which on a real server only a payment service can do.
static void runTestCommand(AccountContext& context, const msg::cTestAdd& request, msg::sTestAdd&) {
    require(context.sessions.testCommands(), eResult::Fail);
    std::istringstream words(request.cmd());
    int32_t id = 0, count = 0;
    if (request.cmd().starts_with("pay ")) {
        words.ignore(4) >> id;
        return completePurchase(context, id);
    }
    if (request.cmd().starts_with("realm ")) {
        words.ignore(6) >> id;
        return unlockDungeon(context, id);
    }
    require(words >> id >> count && context.tables.items.GetConfigItem(id), eResult::NotFoundItem);
    grant(context, multiplyCounts(singleItem(id, 1), count));
}

int32_t newUid(Account& account) {
    account.set_lastuid(account.lastuid() + 1);
    return account.lastuid();
}

void gainExp(AccountContext& context, int32_t exp) {
    msg::sPlayer& player = *context.account.mutable_player();
    player.set_exp(addClamped(player.exp(), exp));
    for (;;) {
        const auto level = context.tables.playerLevels.GetConfigItem(player.lv());
        if (!level || player.exp() < level->exp || !context.tables.playerLevels.GetConfigItem(player.lv() + 1)) return;
        player.set_exp(player.exp() - level->exp);
        player.set_lv(player.lv() + 1);
    }
}

/// Returns `amount` after regeneration: one point every `interval` seconds, up to `max`. `times` receives the times of the next
/// and of the last point, or nothing if the amount is complete.
static int32_t regenerate(int32_t amount, int32_t max, int64_t interval, google::protobuf::RepeatedField<int64_t>* times,
                          int64_t now) {
    int64_t next = now + interval;
    if (!times->empty()) next = std::min(next, times->Get(0));  // a clock that was ahead and is right again must not stop it
    for (; amount < max && next <= now; next += interval) ++amount;
    times->Clear();
    if (amount >= max) return amount;
    times->Add(next);
    times->Add(next + (max - amount - 1) * interval);
    return amount;
}

static void updateProfile(AccountContext& context) {
    constexpr int32_t MaxPower = 100, WaterSpring = 1;
    constexpr int64_t PowerInterval = 360;  // seconds
    Account& account = context.account;
    msg::sPlayer& player = *account.mutable_player();
    if (player.lv() == 0) {
        player.set_lv(1);
        player.set_power(MaxPower);
        for (const auto row : context.tables.heads.rows()) account.mutable_heads()->add_heads(row->id);
        account.mutable_heads()->add_frames(1);
        if (account.heads().heads_size() > 0) player.set_headid(account.heads().heads(0));
        player.set_frameid(1);
        grant(context, context.tables.offers.welcome());
        for (const Letter& letter : context.tables.offers.letters()) sendMail(context, letter);
    }
    if (account.presents_size() > 0) grant(context, std::exchange(*account.mutable_presents(), Items()));
    player.set_power(regenerate(player.power(), MaxPower, PowerInterval, player.mutable_powertime(), context.now));
    if (const int32_t perHour = springValue(context, WaterSpring, 0); perHour > 0)
        player.set_water(regenerate(player.water(), springValue(context, WaterSpring, 1), Hour / perHour,
                                    player.mutable_watertime(), context.now));
}

static void addProfileHandlers(RequestHandlers& handlers) {
    handlers.add(messageID::Cregedit, registerPlayer);
    handlers.add(messageID::CcreateName, namePlayer);
    handlers.add(messageID::CplayerHeadChange, changeHead);
    handlers.add(messageID::Cdelete, deleteAccount);
    handlers.add(messageID::Cfeedback, takeFeedback);
    handlers.add(messageID::CtestAdd, runTestCommand);
}

const Feature Profile{updateProfile, addProfileHandlers};

}  // namespace server

#include "server/items.h"

#include <limits>

#include "platform/files/json.h"
#include "server/features.h"

namespace server {

namespace {
/// Items that lie in the profile and not in the bag.
struct Currency {
    int32_t item;
    int32_t (msg::sPlayer::*get)() const;
    void (msg::sPlayer::*set)(int32_t);
    eResult missing;
};
constexpr Currency Currencies[] = {
    {ManaStoneItem, &msg::sPlayer::manastone, &msg::sPlayer::set_manastone, eResult::NotEnogouhManaStone},
    {ManaAirItem, &msg::sPlayer::manaair, &msg::sPlayer::set_manaair, eResult::NotEnogouhManaAir},
    {WaterItem, &msg::sPlayer::water, &msg::sPlayer::set_water, eResult::NotEnogouhWater},
    {PowerItem, &msg::sPlayer::power, &msg::sPlayer::set_power, eResult::NotEnogouhPower},
    {LuckItem, &msg::sPlayer::luck, &msg::sPlayer::set_luck, eResult::NotEnogouhLuck},
    {RelicItem, &msg::sPlayer::relic, &msg::sPlayer::set_relic, eResult::NotEnogouhRelic},
};
const Currency* currencyOf(int32_t item) {
    const auto* found = std::ranges::find(Currencies, item, &Currency::item);
    return found == std::end(Currencies) ? nullptr : found;
}
}  // namespace

int32_t addClamped(int64_t a, int64_t b) {
    return static_cast<int32_t>(std::min<int64_t>(a + b, std::numeric_limits<int32_t>::max()));
}

size_t weightedRandom(Random& random, const std::vector<int64_t>& weights) {
    int64_t all = 0;
    for (const int64_t weight : weights) all += weight;
    if (all < 1) throw InvalidOperation("there is nothing to choose from");
    int64_t at = random.between(1, addClamped(all, 0));
    size_t place = 0;
    while (at > weights[place]) at -= weights[place++];
    return place;
}

Items parseItems(const column::Objects& cell) {
    Items items;
    if (!cell) return items;
    for (const Value& row : *cell) {
        const Args& numbers = listOf(row);
        if (numbers.size() < 2) throw FormatError("a price or reward needs an item and a count");
        msg::pItem& item = *items.Add();
        item.set_id(toInt(numberOf(numbers[0])));
        item.set_num(toInt(numberOf(numbers[1])));
        if (numbers.size() > 2) item.set_quality(toInt(numberOf(numbers[2])));
    }
    return items;
}

Items multiplyCounts(Items items, int32_t count) {
    constexpr int32_t MostAtOnce = 9999;
    require(count >= 1 && count <= MostAtOnce, eResult::Fail);
    for (msg::pItem& item : items) item.set_num(toInt(double{1} * item.num() * count));
    return items;
}

msg::pItem makeItem(int32_t id, int32_t count) {
    msg::pItem item;
    item.set_id(id);
    item.set_num(count);
    return item;
}

Items mergeItems(const Items& items) {
    Items sums;
    for (const msg::pItem& item : items) {
        const auto same = std::ranges::find(sums, item.id(), &msg::pItem::id);
        if (same == sums.end())
            *sums.Add() = item;
        else
            same->set_num(addClamped(same->num(), item.num()));
    }
    return sums;
}

Items singleItem(int32_t id, int32_t count) {
    Items price;
    *price.Add() = makeItem(id, count);
    return price;
}

int64_t countOwned(const Account& account, int32_t item) {
    if (const Currency* currency = currencyOf(item)) return (account.player().*currency->get)();
    int64_t count = 0;
    for (const msg::pItem& held : account.bag().items())
        if (held.id() == item) count += held.num();
    return count;
}

bool canPay(const Account& account, const Items& price) {
    return std::ranges::all_of(price, [&](const msg::pItem& item) { return countOwned(account, item.id()) >= item.num(); });
}

void pay(AccountContext& turn, const Items& price) {
    for (const msg::pItem& item : price) {
        const Currency* currency = currencyOf(item.id());
        require(countOwned(turn.account, item.id()) >= item.num(), currency ? currency->missing : eResult::NotEnogouhCost);
        if (currency) {
            msg::sPlayer& player = *turn.account.mutable_player();
            (player.*currency->set)((player.*currency->get)() - item.num());
            continue;
        }
        for (int32_t left = item.num(); left > 0;) {  // the worst quality first
            const msg::pItem* stack = nullptr;
            for (const msg::pItem& held : turn.account.bag().items())
                if (held.id() == item.id() && (!stack || held.quality() < stack->quality())) stack = &held;
            const int32_t count = std::min(left, stack->num());
            removeFromStack(turn, stack->uid(), count);
            left -= count;
        }
    }
}

void removeFromStack(AccountContext& turn, int32_t uid, int32_t count) {
    Items& items = *turn.account.mutable_bag()->mutable_items();
    msg::pItem& stack = requireRecord(&items, &msg::pItem::uid, uid, eResult::NotFoundItem);
    require(count >= 1 && stack.num() >= count, eResult::NotEnogouhCost);
    stack.set_num(stack.num() - count);
    if (stack.num() == 0) items.erase(std::ranges::find(items, uid, &msg::pItem::uid));
}

bool isEquipment(const AccountContext& turn, int32_t item) {
    const auto row = turn.tables.items.GetConfigItem(item);
    return row && row->equipSlot > 0;
}

/// Each piece of equipment is an item of its own.
static void addPieces(AccountContext& turn, msg::pItem made, Items& got) {
    const int32_t count = made.num();
    made.set_num(1);
    for (int32_t i = 0; i < count; ++i) {
        made.set_uid(newUid(turn.account));
        updateEquipmentStats(turn, made);
        *turn.account.mutable_bag()->add_items() = made;
        *got.Add() = made;
    }
}

/// Other items lie together by kind and quality, as many as their kind allows.
static void addToStack(AccountContext& turn, msg::pItem made, int32_t most, Items& got) {
    Items& bag = *turn.account.mutable_bag()->mutable_items();
    auto stack = std::ranges::find_if(
        bag, [&](const msg::pItem& held) { return held.id() == made.id() && held.quality() == made.quality(); });
    if (stack == bag.end()) {
        *bag.Add() = makeItem(made.id(), 0);
        stack = bag.end() - 1;
        stack->set_uid(newUid(turn.account));
        stack->set_quality(made.quality());
    }
    stack->set_num(std::min(addClamped(stack->num(), made.num()), most));
    made.set_uid(stack->uid());
    *got.Add() = made;
}

Items grant(AccountContext& turn, const Items& reward) {
    Items got;
    for (const msg::pItem& item : reward) {
        if (item.num() < 1) continue;
        const auto row = turn.tables.items.GetConfigItem(item.id());
        if (item.id() == ExpItem) {
            gainExp(turn, item.num());
            *got.Add() = item;
        } else if (const Currency* currency = currencyOf(item.id())) {
            msg::sPlayer& player = *turn.account.mutable_player();
            const int32_t most = std::max(row->numMax, (player.*currency->get)());
            (player.*currency->set)(std::min(addClamped((player.*currency->get)(), item.num()), most));
            *got.Add() = item;
        } else {
            msg::pItem made = item;
            if (made.quality() == 0) made.set_quality(row->quality);
            row->equipSlot > 0 ? addPieces(turn, made, got) : addToStack(turn, made, row->numMax, got);
        }
    }
    return got;
}

}  // namespace server

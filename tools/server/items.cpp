#include "server/items.h"

#include <limits>

#include "platform/files/json.h"
#include "server/features.h"

namespace server {

namespace {
/// An item that is stored in the profile instead of the bag.
struct Currency {
    int32_t item;
    int32_t (msg::sPlayer::*get)() const;
    void (msg::sPlayer::*set)(int32_t);
    eResult missing;  ///< result of a request that the player cannot pay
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
    if (all < 1) throw InvalidOperation("all weights are 0");
    int64_t at = random.between(1, addClamped(all, 0));
    size_t index = 0;
    while (at > weights[index]) at -= weights[index++];
    return index;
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
    constexpr int32_t MaxCount = 9999;
    require(count >= 1 && count <= MaxCount, eResult::Fail);
    for (msg::pItem& item : items) item.set_num(toInt(static_cast<double>(item.num()) * count));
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

void pay(AccountContext& context, const Items& price) {
    for (const msg::pItem& item : price) {
        const Currency* currency = currencyOf(item.id());
        require(countOwned(context.account, item.id()) >= item.num(), currency ? currency->missing : eResult::NotEnogouhCost);
        if (currency) {
            msg::sPlayer& player = *context.account.mutable_player();
            (player.*currency->set)((player.*currency->get)() - item.num());
            continue;
        }
        for (int32_t left = item.num(); left > 0;) {  // the lowest quality first
            const msg::pItem* stack = nullptr;
            for (const msg::pItem& held : context.account.bag().items())
                if (held.id() == item.id() && (!stack || held.quality() < stack->quality())) stack = &held;
            const int32_t count = std::min(left, stack->num());
            removeFromStack(context, stack->uid(), count);
            left -= count;
        }
    }
}

void removeFromStack(AccountContext& context, int32_t uid, int32_t count) {
    Items& items = *context.account.mutable_bag()->mutable_items();
    msg::pItem& stack = requireRecord(&items, &msg::pItem::uid, uid, eResult::NotFoundItem);
    require(count >= 1 && stack.num() >= count, eResult::NotEnogouhCost);
    stack.set_num(stack.num() - count);
    if (stack.num() == 0) items.erase(std::ranges::find(items, uid, &msg::pItem::uid));
}

/// Adds equipment to the bag. Equipment does not stack: each unit becomes an item with its own uid.
static void addEquipment(AccountContext& context, msg::pItem item, Items& granted) {
    const int32_t count = item.num();
    item.set_num(1);
    for (int32_t i = 0; i < count; ++i) {
        item.set_uid(newUid(context.account));
        updateEquipmentStats(context, item);
        *context.account.mutable_bag()->add_items() = item;
        *granted.Add() = item;
    }
}

/// Adds an item to the stack of its id and quality, which holds at most `max` units.
static void addToStack(AccountContext& context, msg::pItem item, int32_t max, Items& granted) {
    Items& bag = *context.account.mutable_bag()->mutable_items();
    auto stack = std::ranges::find_if(
        bag, [&](const msg::pItem& held) { return held.id() == item.id() && held.quality() == item.quality(); });
    if (stack == bag.end()) {
        *bag.Add() = makeItem(item.id(), 0);
        stack = bag.end() - 1;
        stack->set_uid(newUid(context.account));
        stack->set_quality(item.quality());
    }
    // A larger stack keeps its size: the limit may have been higher before.
    stack->set_num(std::min(addClamped(stack->num(), item.num()), std::max(max, stack->num())));
    item.set_uid(stack->uid());
    *granted.Add() = item;
}

Items grant(AccountContext& context, const Items& reward) {
    Items granted;
    for (const msg::pItem& item : reward) {
        if (item.num() < 1) continue;
        const auto row = context.tables.items.GetConfigItem(item.id());
        if (item.id() == ExpItem) {
            gainExp(context, item.num());
            *granted.Add() = item;
        } else if (const Currency* currency = currencyOf(item.id())) {
            msg::sPlayer& player = *context.account.mutable_player();
            const int32_t max = std::max(row->numMax, (player.*currency->get)());
            (player.*currency->set)(std::min(addClamped((player.*currency->get)(), item.num()), max));
            *granted.Add() = item;
        } else {
            msg::pItem added = item;
            if (added.quality() == 0) added.set_quality(row->quality);
            row->equipSlot > 0 ? addEquipment(context, added, granted) : addToStack(context, added, row->numMax, granted);
        }
    }
    return granted;
}

}  // namespace server

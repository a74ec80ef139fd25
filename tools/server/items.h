#pragma once
#include <algorithm>
#include <utility>

#include "server/request_handlers.h"

namespace server {

template <class Record>
using Records = google::protobuf::RepeatedPtrField<Record>;
using Items = Records<msg::pItem>;

// Items that lie in the profile. Experience raises the player's level at once.
constexpr int32_t ManaStoneItem = 1, ManaAirItem = 2, WaterItem = 3, ExpItem = 4, PowerItem = 5, LuckItem = 6,
                  RelicItem = 13;

/// A cell of the tables with a price or reward: [[item, count], [item, count, quality], ...].
Items parseItems(const column::Objects& cell);
/// The same item in each row, so many times. Counts come from clients: what is below 1 or beyond all reason is refused.
Items multiplyCounts(Items items, int32_t count);

Items mergeItems(const Items& items);  ///< each item once, with the sum of its counts

/// Takes the price from the profile and the bag, or refuses with what is missing.
void pay(AccountContext& turn, const Items& price);
bool canPay(const Account& account, const Items& price);
/// Gives the items and returns them as the player gets them, for the reply. Equipment gets its attributes here.
Items grant(AccountContext& turn, const Items& reward);
msg::pItem makeItem(int32_t id, int32_t count);
Items singleItem(int32_t id, int32_t count);  ///< of this one item

/// How many of this item the player holds: currencies in the profile, all others in the bag.
int64_t countOwned(const Account& account, int32_t item);

/// The record whose `key` is `value`; refuses without one.
template <class Record, class Key>
Record& requireRecord(Records<Record>* records, Key key, int32_t value, eResult otherwise = eResult::Fail) {
    for (Record& record : *records)
        if ((record.*key)() == value) return record;
    throw Refused{otherwise};
}
template <class Record, class Key>
const Record* findRecord(const Records<Record>& records, Key key, int32_t value) {
    for (const Record& record : records)
        if ((record.*key)() == value) return &record;
    return nullptr;
}

template <class Record, class Condition>
void removeIf(Records<Record>* records, Condition condition) {
    records->erase(std::remove_if(records->begin(), records->end(), condition), records->end());
}
/// Makes the player's records those that the game offers now. `takeOver` gives each what the player did of it before,
/// which is null for a new one.
template <class Record, class TakeOver>
void syncWithOffers(Records<Record>* held, const Records<Record>& offers, TakeOver takeOver) {
    const Records<Record> before = std::exchange(*held, offers);
    for (Record& record : *held) takeOver(record, findRecord(before, &Record::id, record.id()));
}

/// Takes units of one stack; an empty stack leaves the bag.
void removeFromStack(AccountContext& turn, int32_t uid, int32_t count);

/// The sum, or the largest number when it is larger.
int32_t addClamped(int64_t a, int64_t b);
/// A place, each as likely as its weight. At least one weight must be above 0.
size_t weightedRandom(Random& random, const std::vector<int64_t>& weights);

bool isEquipment(const AccountContext& turn, int32_t item);

}  // namespace server

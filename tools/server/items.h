#pragma once
#include <algorithm>
#include <utility>

#include "server/request_handlers.h"

namespace server {

template <class Record>
using Records = google::protobuf::RepeatedPtrField<Record>;
using Items = Records<msg::pItem>;

// Items that are stored in the profile instead of the bag. Experience is added to the account's level at once.
constexpr int32_t ManaStoneItem = 1;  // spirit stones
constexpr int32_t ManaAirItem = 2;    // coins
constexpr int32_t WaterItem = 3;      // morning dew, which shortens waiting times
constexpr int32_t ExpItem = 4;        // experience of the account
constexpr int32_t PowerItem = 5;      // stamina
constexpr int32_t LuckItem = 6;       // pays for raffles
constexpr int32_t RelicItem = 13;     // pays for relics

/// Converts a price or reward in a table cell: [[item, count], [item, count, quality], ...].
Items parseItems(const column::Objects& cell);
/// Multiplies all counts. Refuses the request if `count`, which comes from the client, is not from 1 to 9999.
Items multiplyCounts(Items items, int32_t count);

Items mergeItems(const Items& items);  ///< returns each item once, with the sum of its counts

/// Removes the price from profile and bag. Refuses the request if the player cannot pay; the result then names what is missing.
void pay(AccountContext& context, const Items& price);
bool canPay(const Account& account, const Items& price);
/// Adds the items to profile and bag, and returns them for the reply, with the ids, qualities and attributes that they got.
Items grant(AccountContext& context, const Items& reward);
msg::pItem makeItem(int32_t id, int32_t count);
Items singleItem(int32_t id, int32_t count);  ///< a price or reward of one item

/// Returns how many of this item the player has, in the profile or in the bag.
int64_t countOwned(const Account& account, int32_t item);

/// Returns the record whose field `key` has this value. Refuses the request if there is none.
template <class Record, class Key>
Record& requireRecord(Records<Record>* records, Key key, int32_t value, eResult otherwise = eResult::Fail) {
    for (Record& record : *records)
        if ((record.*key)() == value) return record;
    throw Refused{otherwise};
}
/// Returns the record whose field `key` has this value, or null.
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
/// Replaces the player's records by those that the game offers now. For each of them `copyProgress(record, old)` copies the
/// player's progress from the old record, which is null for a new offer.
template <class Record, class CopyProgress>
void syncWithOffers(Records<Record>* records, const Records<Record>& offers, CopyProgress copyProgress) {
    const Records<Record> before = std::exchange(*records, offers);
    for (Record& record : *records) copyProgress(record, findRecord(before, &Record::id, record.id()));
}

/// Removes `count` units from the stack with this uid. An empty stack is removed from the bag.
void removeFromStack(AccountContext& context, int32_t uid, int32_t count);

/// Returns a + b, at most INT32_MAX.
int32_t addClamped(int64_t a, int64_t b);
/// Returns a random index; its probability is proportional to its weight. At least one weight must be above 0.
size_t weightedRandom(Random& random, const std::vector<int64_t>& weights);

}  // namespace server

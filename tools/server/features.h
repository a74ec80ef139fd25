#pragma once
#include <span>

#include "server/items.h"
#include "server/request_handlers.h"

namespace server {

/// All features, in the order in which an account is settled.
std::span<const Feature* const> features();

extern const Feature Profile, Heroes, Equipment, Pills, Alchemy, Farm, Relics, Raffles, Shop, Stores, Mail, Tasks,
    Missions, Npcs, Sign, Seven, Guide, Dungeons, Activities, Town;

// What features need of each other.

/// Seconds that a player may still play today: 0 when his time is up, -1 without a limit.
int32_t remainingPlayTime(const Account& account, int64_t now);
void gainExp(AccountContext& turn, int32_t exp);  ///< of the player, not of a hero

constexpr int32_t StageLevels = 36;  // levels of a hero from one stage to the next
constexpr int32_t WeaponSlot = 6;
/// An attribute of the current hero.
int32_t heroAttribute(const AccountContext& turn, msg::eAttr attribute);
/// Works out what a piece of equipment strengthens, from its kind, quality, level and stars.
void updateEquipmentStats(const AccountContext& turn, msg::pItem& piece);

/// What the player's spring of this type gives at its level.
int32_t springValue(const AccountContext& turn, int32_t type, size_t place);

int32_t newUid(Account& account);
void sendMail(AccountContext& turn, const Letter& letter);
void mailPurchaseGift(AccountContext& turn, const Items& items);
bool hasClearedDungeon(const Account& account, int32_t dungeon);
void unlockDungeon(AccountContext& turn, int32_t dungeon);  ///< as if all before it were passed
void countPurchase(AccountContext& turn);
void completePurchase(AccountContext& turn, int32_t offer);  ///< for money or with an advertisement, a row of the shop's table
int32_t countActiveCards(const Account& account);

enum TaskState { Running, Complete, Taken };  // as clients know them
/// Tells the tasks what the player did.
void countTaskProgress(AccountContext& turn, Goal::Deed deed, int32_t times = 1);
/// A task of the list for each of these goals, as far as the account has come.
void updateTasks(const AccountContext& turn, Records<msg::pTask>* tasks, const Records<Goal>& goals);
Items claimTask(AccountContext& turn, msg::pTask& task);

}  // namespace server

#pragma once
#include <span>

#include "server/items.h"
#include "server/request_handlers.h"

namespace server {

/// All features, in the order in which they update an account.
std::span<const Feature* const> features();

extern const Feature Profile, Heroes, Equipment, Pills, Alchemy, Farm, Relics, Raffles, Shop, Stores, Mail, Tasks,
    Missions, Npcs, DailySignIn, SevenDays, Guide, Dungeons, Activities, Leaderboards;

// ---- functions that features use of each other

/// Returns how many seconds the player may still play today, or -1 if there is no limit.
int32_t remainingPlayTime(const Account& account, int64_t now);
void gainExp(AccountContext& context, int32_t exp);  ///< adds experience of the account, not of a hero

constexpr int32_t LevelsPerTier = 36;  // of a hero
/// Returns an attribute of the selected hero.
int32_t heroAttribute(const AccountContext& context, msg::eAttr attribute);
/// Computes the attributes of an equipment item from its type, quality, level and stars.
void updateEquipmentStats(const AccountContext& context, msg::pItem& piece);

/// Returns a value of the player's spring of this type at its level: the one at `index` in `SpringConfig.vars`.
int32_t springValue(const AccountContext& context, int32_t type, size_t index);

int32_t newUid(Account& account);  ///< for an item or a mail
void sendMail(AccountContext& context, const Letter& letter);
void mailPurchaseGift(AccountContext& context, const Items& items);  ///< sends the items with the letter `thanks` of server.json
bool hasClearedDungeon(const Account& account, int32_t dungeon);
void unlockDungeon(AccountContext& context, int32_t dungeon);  ///< also clears all dungeons before it
void countPurchase(AccountContext& context);                        ///< updates activities that reward purchases
void completePurchase(AccountContext& context, int32_t offer);      ///< grants a row of `ShopConfig` that was paid for
int32_t countActiveCards(const Account& account);

enum TaskState { Running, Complete, Claimed };  // numbers of the protocol
/// Adds progress to all tasks of this type.
void countTaskProgress(AccountContext& context, Goal::Type type, int32_t times = 1);
/// Replaces the list by one task for each goal. Keeps the progress of existing tasks, and reads that of others from the account.
void updateTasks(const AccountContext& context, Records<msg::pTask>* tasks, const Records<Goal>& goals);
Items claimTask(AccountContext& context, msg::pTask& task);  ///< grants the reward of a complete task and returns it

}  // namespace server

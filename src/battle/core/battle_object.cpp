#include "battle/core/battle_object.h"

#include <fmt/format.h>

#include <cstdio>
#include <cstdlib>

#include "battle/map/map_event.h"
#include "battle/map/map_prop.h"
#include "battle/units/logic_hero.h"
#include "battle/units/logic_monster.h"
#include "config/tables/buffs.h"
#include "config/tables/bullets.h"
#include "config/tables/maps.h"
#include "config/tables/skills.h"
#include "config/tables/units.h"
#include "platform/class.h"
#include "platform/log.h"
#include "platform/memory_pool.h"
#include "platform/scripts/report_error.h"

template <class Kind>
static void appendRowName(std::string& name, const Object& who, const char* table) {
    if (const auto* one = dynamic_cast<const Kind*>(&who); one && one->mCfg) name += fmt::format(" of {} {}", table, one->mCfg->id);
}

/// Most failures come from what a row says, so the line names it.
void logUpdateError(const Object& who, const std::exception& error) {
    std::string name = className(who);
    appendRowName<IBulletBase>(name, who, "BulletConfig");
    appendRowName<BuffBase>(name, who, "BuffConfig");
    appendRowName<HeroSkillBase>(name, who, "PositiveSkillConfig");
    appendRowName<MonsterSkillBase>(name, who, "MonsterSkillConfig");
    appendRowName<LogicMonster>(name, who, "MonsterConfig");
    appendRowName<MapEvent>(name, who, "MapEventConfig");
    appendRowName<MapProp>(name, who, "MapPropConfig");
    logErrorThrottled(name + ": " + error.what(), name);
    reportScriptError(error);
}

void BattleObject::Release() {
    if (std::exchange(mIsReleased, true)) return;
    if (mList) mList->remove(*this);
    try {
        onEnd();
    } catch (const std::exception& error) {
        logUpdateError(*this, error);
    }
    for (OwningPooledRefBase* held = mFirstOwned; held; held = held->mNext) held->returnToPool();
    HandleTable::release(*this);
    Loop::get().deleteLater(std::unique_ptr<Object>(this));
}

void* BattleObject::operator new(size_t size) { return MemoryPool::allocateBytes(size); }
void BattleObject::operator delete(void* place, size_t size) { MemoryPool::freeBytes(place, size); }

void exitOnDuplicate(int32_t number, const std::string& first, const std::string& second) {
    std::fprintf(stderr, "%s and %s are both of kind %d\n", first.c_str(), second.c_str(), number);
    std::_Exit(1);
}

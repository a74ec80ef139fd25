#include "battle/core/battle_object.h"

#include <fmt/format.h>

#include <cstdio>
#include <cstdlib>

#include "battle/map_events/map_event.h"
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

template <class T>
static void appendRowName(std::string& name, const Object& object, const char* table) {
    const auto* const typed = dynamic_cast<const T*>(&object);
    if (typed && typed->mCfg) name += fmt::format(" of {} {}", table, typed->mCfg->id);
}

/// Names the table row in the log line, because most errors are caused by its values.
void logUpdateError(const Object& object, const std::exception& error) {
    std::string name = className(object);
    appendRowName<IBulletBase>(name, object, "BulletConfig");
    appendRowName<BuffBase>(name, object, "BuffConfig");
    appendRowName<HeroSkillBase>(name, object, "PositiveSkillConfig");
    appendRowName<MonsterSkillBase>(name, object, "MonsterSkillConfig");
    appendRowName<LogicMonster>(name, object, "MonsterConfig");
    appendRowName<MapEvent>(name, object, "MapEventConfig");
    appendRowName<MapProp>(name, object, "MapPropConfig");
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
    for (OwningPooledRefBase* ref = mFirstOwned; ref; ref = ref->mNext) ref->returnToPool();
    HandleTable::release(*this);
    Loop::deleteLater(std::unique_ptr<Object>(this));
}

void* BattleObject::operator new(size_t size) { return MemoryPool::allocateBytes(size); }
void BattleObject::operator delete(void* memory, size_t size) { MemoryPool::freeBytes(memory, size); }

void exitOnDuplicate(int32_t type, const std::string& first, const std::string& second) {
    std::fprintf(stderr, "%s and %s are both registered for type %d\n", first.c_str(), second.c_str(), type);
    std::_Exit(1);
}

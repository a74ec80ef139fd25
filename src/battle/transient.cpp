#include "battle/transient.h"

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
#include "platform/reused.h"
#include "platform/scripts/caught.h"

template <class Kind>
static void nameRow(std::string& name, const Object& who, const char* table) {
    if (const auto* one = dynamic_cast<const Kind*>(&who); one && one->mCfg) name += fmt::format(" of {} {}", table, one->mCfg->id);
}

/// Most failures come from what a row says, so the line names it.
void logFailure(const Object& who, const std::exception& error) {
    std::string name = className(who);
    nameRow<IBulletBase>(name, who, "BulletConfig");
    nameRow<BuffBase>(name, who, "BuffConfig");
    nameRow<HeroSkillBase>(name, who, "PositiveSkillConfig");
    nameRow<MonsterSkillBase>(name, who, "MonsterSkillConfig");
    nameRow<LogicMonster>(name, who, "MonsterConfig");
    nameRow<MapEvent>(name, who, "MapEventConfig");
    nameRow<MapProp>(name, who, "MapPropConfig");
    logRepeating(name + ": " + error.what(), name);
    tellScripts(error);
}

void Transient::Release() {
    if (std::exchange(mIsOver, true)) return;
    if (mList) mList->forget(*this);
    try {
        end();
    } catch (const std::exception& error) {
        logFailure(*this, error);
    }
    for (HeldThing* held = mHeld; held; held = held->mNext) held->giveBack();
    Handles::release(*this);
    Loop::get().bury(std::unique_ptr<Object>(this));
}

void* Transient::operator new(size_t size) { return ReusedMemory::take(size); }
void Transient::operator delete(void* place, size_t size) { ReusedMemory::giveBack(place, size); }

void endForTwo(int32_t number, const std::string& first, const std::string& second) {
    std::fprintf(stderr, "%s and %s are both of kind %d\n", first.c_str(), second.c_str(), number);
    std::_Exit(1);
}

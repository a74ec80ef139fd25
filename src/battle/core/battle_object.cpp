#include "battle/core/battle_object.h"

#include <fmt/format.h>

#include <cstdio>
#include <cstdlib>

#include "platform/class.h"
#include "platform/log.h"
#include "platform/scripts/report_error.h"

void logUpdateError(const Object& object, int32_t row, const std::exception& error) {
    const std::string name = fmt::format("{} of row {}", className(object), row);
    logErrorThrottled(name + ": " + error.what(), name);
    reportScriptError(error);
}

void BattleObject::Release() {
    if (std::exchange(mIsReleased, true)) return;
    if (mList) mList->remove(*this);
    try {
        onEnd();
    } catch (const std::exception& error) {
        logUpdateError(*this, rowId(), error);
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

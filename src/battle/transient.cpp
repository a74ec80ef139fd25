#include "battle/transient.h"

#include "platform/class.h"
#include "platform/log.h"
#include "platform/reused.h"

void logFailure(const Object& who, const std::exception& error) {
    const std::string name = className(who);
    logRepeating(name + ": " + error.what(), name);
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

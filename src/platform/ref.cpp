#include "platform/ref.h"

#include <new>
#include <vector>

constinit HandleTable::Entry HandleTable::sEntries[Capacity] = {};

namespace {
std::vector<uint32_t>& freeIndices() {
    static auto& indices = *new std::vector<uint32_t>;  // never destroyed: static objects can still release theirs
    return indices;
}
uint32_t sUsed = 1;  // entry 0 belongs to null references
}  // namespace

uint32_t HandleTable::indexOf(Object& object) {
    if (object.mIndex) return object.mIndex;
    if (!freeIndices().empty()) {
        object.mIndex = freeIndices().back();
        freeIndices().pop_back();
    } else {
        if (sUsed == Capacity) throw std::bad_alloc();
        object.mIndex = sUsed++;
        sEntries[object.mIndex].generation = 1;
    }
    sEntries[object.mIndex].object = &object;
    return object.mIndex;
}

void HandleTable::release(Object& object) {
    if (!object.mIndex) return;
    Entry& entry = sEntries[object.mIndex];
    entry.object = nullptr;
    ++entry.generation;
    ++entry.poolGeneration;
    freeIndices().push_back(object.mIndex);
    object.mIndex = 0;
}

void HandleTable::expirePooledRefs(Object& object) {
    if (object.mIndex) ++sEntries[object.mIndex].poolGeneration;
}

Object::~Object() { HandleTable::release(*this); }

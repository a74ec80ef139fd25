#include "platform/ref.h"

#include <new>
#include <vector>

constinit Handles::Place Handles::sPlaces[PlaceCount] = {};

namespace {
std::vector<uint32_t>& freePlaces() {
    static auto& places = *new std::vector<uint32_t>;  // objects may outlive this file's statics
    return places;
}
uint32_t sUsed = 1;  // place 0 is the null handle's
}  // namespace

uint32_t Handles::placeOf(Object& object) {
    if (object.mPlace) return object.mPlace;
    if (!freePlaces().empty()) {
        object.mPlace = freePlaces().back();
        freePlaces().pop_back();
    } else {
        if (sUsed == PlaceCount) throw std::bad_alloc();
        object.mPlace = sUsed++;
        sPlaces[object.mPlace].generation = 1;
    }
    sPlaces[object.mPlace].object = &object;
    return object.mPlace;
}

void Handles::release(Object& object) {
    if (!object.mPlace) return;
    Place& place = sPlaces[object.mPlace];
    place.object = nullptr;
    ++place.generation;
    ++place.life;
    freePlaces().push_back(object.mPlace);
    object.mPlace = 0;
}

void Handles::endLease(Object& object) {
    if (object.mPlace) ++sPlaces[object.mPlace].life;
}

Object::~Object() { Handles::release(*this); }

// Link-time stubs of functions in higher modules: the tests with threads are built without these modules and never call
// the functions.
#include "foundation/utils.h"

Component& persistentCoroutineHost() { throw InvalidOperation("the higher modules are not linked"); }
std::shared_ptr<Object> createUIBlur(float) { return nullptr; }

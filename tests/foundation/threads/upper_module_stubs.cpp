// Link-time stubs of functions in higher modules: the tests with threads are built without these modules and never call
// the functions.
#include "foundation/utils.h"
#include "platform/ui/canvas.h"
#include "platform/ui/localisation.h"

Component& persistentCoroutineHost() { throw InvalidOperation("the higher modules are not linked"); }
std::shared_ptr<Object> createUIBlur(float) { return nullptr; }
std::shared_ptr<SpriteAtlas> SpriteAtlas::request(const std::string&) { return nullptr; }

namespace ui {
std::string tableText(int32_t) { return {}; }
std::optional<std::string> tableIcon(int32_t) { return {}; }
}  // namespace ui

// What the lower rooms ask of the upper ones, which the tests with threads are built without. None of them gets here.
#include "foundation/utils.h"
#include "platform/interface/canvas.h"
#include "platform/interface/language.h"

Component& sceneFreeHost() { throw InvalidOperation("there are no upper rooms"); }
std::shared_ptr<Object> createUIBlur(float) { return nullptr; }
std::shared_ptr<SpriteAtlas> SpriteAtlas::request(const std::string&) { return nullptr; }

namespace ui {
std::string textOf(int32_t) { return {}; }
std::optional<std::string> iconOf(int32_t) { return {}; }
}  // namespace ui

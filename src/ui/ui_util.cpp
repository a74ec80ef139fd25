#include "platform/class_binding.h"

/// Finds what a flat object belongs to.
struct UIUtil : Object {
    /// The component of this class on the object itself, else on the nearest one above it; null without one.
    static Component* FindCommponentInParent(Transform* trans, const std::string& name) {
        const Class* const type = findClass(name);
        if (!type || !type->addComponent) throw ArgumentError("there is no component \"" + name + "\"");
        for (; trans; trans = trans->parent())
            if (Component* found = findComponent(trans->object(), *type)) return found;
        return nullptr;
    }
};

static ClassBinding<UIUtil> uiUtil("UIUtil", {{"FindCommponentInParent", &UIUtil::FindCommponentInParent}});

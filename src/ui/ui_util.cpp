#include "platform/class_binding.h"

/// Searches an object and its parents for a component, for scripts.
struct UIUtil : Object {
    /// Returns the component of this class on the object or on its nearest ancestor that has one, or null.
    static Component* FindCommponentInParent(Transform* trans, const std::string& name) {
        const Class* const type = findClass(name);
        if (!type || !type->addComponent) throw ArgumentError("there is no component \"" + name + "\"");
        for (; trans; trans = trans->parent())
            if (Component* found = findComponent(trans->object(), *type)) return found;
        return nullptr;
    }
};

static ClassBinding<UIUtil> uiUtil("UIUtil", {{"FindCommponentInParent", &UIUtil::FindCommponentInParent}});

// Transforms of scene objects and their hierarchy.
#include <algorithm>

#include "platform/class_binding.h"
#include "platform/scene/object.h"

/// Divides by each component. Division by zero gives 0, because an object of scale 0 has no local coordinates.
static Vec3 dividedBy(Vec3 value, Vec3 by) {
    const auto divide = [](float a, float b) { return b == 0 ? 0 : a / b; };
    return {divide(value.x, by.x), divide(value.y, by.y), divide(value.z, by.z)};
}

void Transform::setParent(Transform* parent, bool keepWorldTransform) {
    if (parent == mParent) return;
    if (isDestroyed() || (parent && parent->isDestroyed())) throw InvalidOperation("a destroyed object cannot change its parent");
    for (Transform* above = parent; above; above = above->mParent)
        if (above == this) throw InvalidOperation("an object cannot be its own ancestor");
    const Vec3 worldPosition = position(), worldScale = scale();
    const Quat worldRotation = rotation();
    if (mParent) mParent->mChildren.erase(std::ranges::find(mParent->mChildren, this));
    mParent = parent;
    if (mParent) mParent->mChildren.push_back(this);
    markDirty();
    if (keepWorldTransform) {
        setRotation(worldRotation);
        setLocalScale(mParent ? dividedBy(worldScale, mParent->scale()) : worldScale);
        setPosition(worldPosition);
    }
    object().updateActiveInHierarchy();
}

Transform* Transform::find(std::string_view path) const {
    const Transform* at = this;
    while (at && !path.empty()) {
        const size_t slash = std::min(path.find('/'), path.size());
        const std::string_view name = path.substr(0, slash);
        path.remove_prefix(std::min(slash + 1, path.size()));
        if (name == "..") {
            at = at->mParent;
            continue;
        }
        const auto child = std::ranges::find_if(
            at->mChildren, [&](Transform* c) { return c->object().name == name && !c->isDestroyed(); });
        at = child == at->mChildren.end() ? nullptr : *child;
    }
    return const_cast<Transform*>(at);
}

int Transform::siblingIndex() const {
    if (!mParent) return 0;
    return static_cast<int>(std::ranges::find(mParent->mChildren, this) - mParent->mChildren.begin());
}

void Transform::setSiblingIndex(int index) {
    if (!mParent) return;
    auto& siblings = mParent->mChildren;
    std::erase(siblings, this);
    siblings.insert(siblings.begin() + std::clamp<int>(index, 0, static_cast<int>(siblings.size())), this);
}

/// Updates the parents first, so that nothing below a dirty transform is ever up to date. `markDirty` relies on this.
void Transform::updateWorld() const {
    mWorld = mLocal;
    if (mParent) {
        const TransformData& above = mParent->world();
        mWorld.position = above.position + above.rotation * (mLocal.position * above.scale);
        mWorld.rotation = above.rotation * mLocal.rotation;
        mWorld.scale = above.scale * mLocal.scale;
    }
    mIsDirty = false;
}

void Transform::markTreeDirty() {
    mIsDirty = true;
    for (Component* listener : mTransformListeners) listener->onTransformChanged();
    for (Transform* child : mChildren) child->markDirty();
}

Vec3 Transform::toWorld(Vec3 local) const { return position() + rotation() * (local * scale()); }

Vec3 Transform::toLocal(Vec3 world) const {
    return dividedBy(rotation().inverse() * (world - position()), scale());
}

void Transform::setPosition(Vec3 world) { setLocalPosition(mParent ? mParent->toLocal(world) : world); }
void Transform::setRotation(Quat world) {
    setLocalRotation(mParent ? mParent->rotation().inverse() * world : world);
}

static ClassBinding<Transform, Component> transform("Transform", {
    {"parent", property(&Transform::parent, +[](Transform& self, Transform* parent) { self.setParent(parent); })},
    {"SetParent", overload<Transform*, bool>(&Transform::setParent)},
    {"SetParent", method([](Transform& self, Transform* parent) { self.setParent(parent); })},
    {"Find", &Transform::find},
    {"childCount", property(+[](Transform& self) { return static_cast<int>(self.children().size()); })},
    {"GetChild", method([](Transform& self, int index) {
         if (index < 0 || static_cast<size_t>(index) >= self.children().size()) throw RangeError("there is no such child");
         return self.children()[static_cast<size_t>(index)];
     })},
    {"SetAsLastSibling", &Transform::setAsLastSibling},
    {"localPosition", property(&Transform::localPosition, &Transform::setLocalPosition)},
    {"localRotation", property(&Transform::localRotation, &Transform::setLocalRotation)},
    {"localScale", property(&Transform::localScale, &Transform::setLocalScale)},
    {"position", property(&Transform::position, &Transform::setPosition)},
    {"rotation", property(&Transform::rotation, &Transform::setRotation)},
    {"eulerAngles", property(+[](Transform& self) { return eulerAngles(self.rotation()); },
                             +[](Transform& self, Vec3 degrees) { self.setRotation(Quat::fromEuler(degrees)); })},
    {"forward", property(&Transform::forward)},
});

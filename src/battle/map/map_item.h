#pragma once
#include "assets/prefab_node.h"

/// The visible part of an item on the map. Subclasses override what they support; other calls do nothing.
class MapItem : public PrefabNode {
   public:
    virtual void EnableAnimator() {}
    // The first argument is the id of an animator parameter.
    virtual void SetAnimBool(int32_t, bool) {}
    virtual void SetAnimInt(int32_t, int32_t) {}
    virtual void SetAnimFloat(int32_t, float) {}
    virtual void SetAnimTrigger(int32_t) {}
    virtual void UpdateRenderType(int32_t) {}
    virtual Transform* GetHangPoint() const { return nullptr; }
};

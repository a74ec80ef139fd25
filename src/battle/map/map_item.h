#pragma once
#include "assets/prefab_node.h"

/// Something of the map that is seen. What a kind cannot do it takes no notice of.
class MapItem : public PrefabNode {
   public:
    virtual void EnableAnimator() {}
    // Parameters of its animator, by the number of their name.
    virtual void SetAnimBool(int32_t, bool) {}
    virtual void SetAnimInt(int32_t, int32_t) {}
    virtual void SetAnimFloat(int32_t, float) {}
    virtual void SetAnimTrigger(int32_t) {}
    virtual void UpdateRenderType(int32_t) {}
    virtual Transform* GetHangPoint() const { return nullptr; }
};

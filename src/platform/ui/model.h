#pragma once
#include "platform/ui/element.h"

namespace ui {
/// Shows a scene object in the middle of its lower edge, as it is seen from the front. The object stands apart from all others
/// and goes with the element, unless it was taken back.
class Model : public Element {
   public:
    float metres = 2;  ///< of the scene that have room between top and bottom

    SceneObject* target() const { return mTarget.get(); }
    void setTarget(SceneObject* target);  ///< null for nothing; who takes one back puts it elsewhere
    void paint(PaintList&, const PaintContext&) const override;

   private:
    Ref<SceneObject> mTarget;
    Ref<Camera> mCamera;
};
}  // namespace ui

#pragma once
#include "platform/ui/element.h"

namespace ui {
/// Displays a 3D scene object within the user interface, seen from the front and standing on the middle of the
/// element's lower edge. The object becomes a child of the element's scene object, far away from the rest of the scene,
/// and is destroyed with the element.
class Model : public Element {
   public:
    float metres = 2;  ///< height of the visible part of the scene

    SceneObject* target() const { return mTarget.get(); }
    /// Null displays nothing. The previous target stays a child of the element; the caller moves or destroys it.
    void setTarget(SceneObject* target);
    void paint(PaintList&, const PaintContext&) const override;

   private:
    Ref<SceneObject> mTarget;
    Ref<Camera> mCamera;
};
}  // namespace ui

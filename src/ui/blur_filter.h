#pragma once
#include "platform/ui/ui.h"

/// Blurs a UI element, but not what is behind it.
class UI_BlurFilter : public ui::Filter, public std::enable_shared_from_this<UI_BlurFilter> {
   public:
    float blurSize = 1;  ///< below 0.01 the element is drawn without blur
    ui::Element* target() const { return mTarget.get(); }
    void setTarget(ui::Element* target);  ///< removes the filter from its previous target
    void Update() {}  ///< does nothing; for scripts
    void RemoveSelf();
    void Dispose() { RemoveSelf(); }
    void DestroyImmediate() { RemoveSelf(); }
    void paint(PaintList& list, size_t first, const Quad& area) const override;

   private:
    Ref<ui::Element> mTarget;
};

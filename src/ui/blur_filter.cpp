#include "ui/blur_filter.h"

#include "foundation/utils.h"
#include "platform/class_binding.h"

void UI_BlurFilter::setTarget(ui::Element* target) {
    if (target == mTarget.get()) return;
    const auto self = shared_from_this();  // the previous target may hold the last reference
    RemoveSelf();
    mTarget = target;
    if (target) target->addFilter(self);
}

void UI_BlurFilter::RemoveSelf() {
    if (mTarget) mTarget->removeFilter(*this);
    mTarget = nullptr;
}

/// Encloses the element's quads in two that tell the renderer where the blurred part begins and ends.
void UI_BlurFilter::paint(PaintList& list, size_t first, const Quad& area) const {
    constexpr float MinBlurSize = 0.01f;
    if (blurSize < MinBlurSize) return;
    Quad quad = area;
    quad.kind = Quad::Blur;
    quad.edgeFade = blurSize;
    list.insert(list.begin() + static_cast<ptrdiff_t>(first), quad);
    quad.kind = Quad::BlurEnd;
    list.push_back(quad);
}

std::shared_ptr<Object> createUIBlur(float blurSize) {
    const auto filter = makeRecord<UI_BlurFilter>();
    filter->blurSize = blurSize;
    return filter;
}

static ClassBinding<UI_BlurFilter> blurFilter("UI_BlurFilter", {
    {"blurSize", &UI_BlurFilter::blurSize},
    {"target", property(&UI_BlurFilter::target, &UI_BlurFilter::setTarget)},
    {"Update", &UI_BlurFilter::Update},
    {"RemoveSelf", &UI_BlurFilter::RemoveSelf},
    {"Dispose", &UI_BlurFilter::Dispose},
    {"DestroyImmediate", &UI_BlurFilter::DestroyImmediate},
});

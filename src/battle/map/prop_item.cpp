#include "battle/map/prop_item.h"

#include "platform/class_binding.h"
#include "platform/loop.h"

void PropItem::PlayInitAnim(Vec3, Vec3 tPos, bool) { transform().setPosition(tPos); }

void PropAnimItem::PlayInitAnim(Vec3 sPos, Vec3 tPos, bool anim) {
    if (!anim || mMaxTime <= 0) return PropItem::PlayInitAnim(sPos, tPos, anim);
    StopAnim();
    startCoroutine(*this, fly(sPos, tPos));
}

Coroutine PropAnimItem::fly(Vec3 from, Vec3 to) {
    constexpr float ArcHeight = 1.8f;
    const Vec3 control = (from + to) * 0.5f + Vec3{0, ArcHeight, 0};
    for (float time = 0; time < mMaxTime;) {
        time += loop().time().dt;
        const float t = std::min(time / mMaxTime, 1.0f), rest = 1 - t;
        transform().setPosition(from * (rest * rest) + control * (2 * t * rest) + to * (t * t));
        co_yield EndOfFrame();
    }
}

static ClassBinding<PropItem, MapItem> propItem("PropItem", {
    {"PlayInitAnim", &PropItem::PlayInitAnim},
    {"StopAnim", &PropItem::StopAnim},
});
static ClassBinding<PropAnimItem, PropItem> propAnimItem("PropAnimItem", {{"mMaxTime", &PropAnimItem::mMaxTime}});

#include "battle/map/prop_item.h"

#include "platform/class_binding.h"
#include "platform/loop.h"

void PropItem::PlayInitAnim(Vec3, Vec3 tPos, bool) { transform().setPosition(tPos); }

void PropAnimItem::PlayInitAnim(Vec3 sPos, Vec3 tPos, bool anim) {
    if (!anim) return PropItem::PlayInitAnim(sPos, tPos, anim);
    StopAnim();
    startCoroutine(*this, fly(sPos, tPos));
}

Coroutine PropAnimItem::fly(Vec3 from, Vec3 to) {
    constexpr float Bow = 1.8f;
    const Vec3 over = (from + to) * 0.5f + Vec3{0, Bow, 0};
    for (float time = 0; time < mMaxTime;) {
        time += loop().time().dt;
        const float way = std::min(time / mMaxTime, 1.0f), left = 1 - way;
        transform().setPosition(from * (left * left) + over * (2 * way * left) + to * (way * way));
        co_yield EndOfFrame();
    }
}

static ClassBinding<PropItem, MapItem> propItem("PropItem", {
    {"PlayInitAnim", &PropItem::PlayInitAnim},
    {"StopAnim", &PropItem::StopAnim},
});
static ClassBinding<PropAnimItem, PropItem> propAnimItem("PropAnimItem", {{"mMaxTime", &PropAnimItem::mMaxTime}});

#include "foundation/utils.h"

#include <fmt/format.h>

#include <cmath>

#include "foundation/object_mgr.h"
#include "foundation/script_routine.h"
#include "platform/class_binding.h"
#include "platform/files/json.h"
#include "platform/scripts/script.h"

void Utils::SetActiveSafe(SceneObject* object, bool active) {
    if (object && object->active() != active) object->setActive(active);
}

void Utils::RemoveSelf(SceneObject* object) {
    if (!object || object->isDestroyed()) return;
    SetActiveSafe(object, false);
    if (ObjectMgr* objectMgr = ObjectMgr::GetInstance(); objectMgr && objectMgr->mResTrans)
        object->transform().setParent(objectMgr->mResTrans.get(), false);
}

void Utils::AddChild(Transform* parent, Transform* child, bool stayworld) {
    if (!parent || !child) return;
    child->setParent(parent, stayworld);
    if (!stayworld) child->setLocalPosition({});
}

Ref<Object> Utils::StartCoroutine(Coroutine routine) { return startCoroutine(persistentCoroutineHost(), std::move(routine)); }

Coroutine Utils::timeOnce(float time, std::function<void()> callBack) {
    co_yield Seconds(time);
    if (callBack) callBack();
    co_yield NextFrame();
}

Vec3 Utils::GetPos(int64_t pos) {
    const auto part = [pos](int shift) { return static_cast<float>(static_cast<uint64_t>(pos) >> shift & 0xFFFF); };
    return {part(32), part(16), part(0)};
}

int64_t Utils::GetIndexByPos(int32_t x, int32_t z) {
    return static_cast<int32_t>(static_cast<uint32_t>(x) * 65536u + static_cast<uint32_t>(z));
}

bool Utils::AngleEqual(float x, float y) { return std::abs(x - y) < 2.0f; }

std::string Utils::GetTimeString(float time) {
    const int64_t seconds = time > 0 ? static_cast<int64_t>(std::min(time, 1e15f)) : 0;  // 0 for NaN, too
    return fmt::format("{:02}:{:02}:{:02}", seconds / 3600, seconds / 60 % 60, seconds % 60);
}

std::string Utils::ToString(const std::vector<Vec3>& poses) {
    std::string text = "[";
    for (const Vec3 pos : poses) text += "," + toText(pos);
    return text + "]";
}

int32_t Utils::Random(int32_t minValue, int32_t maxValue) {
    return std::min(gameRandom().between(minValue, maxValue), maxValue);  // `between` returns `minValue` if that is larger
}
float Utils::Range(float maxValue) { return gameRandom().upTo(maxValue); }

// ------------------------------------------------------------------ script bindings

namespace {
ClassBinding<ScriptRoutine> scriptRoutine("ScriptRoutine", {});

/// Runs a coroutine of a script, which yields the seconds to wait, or 0 to wait for the next frame.
Coroutine runCoroutine(ScriptValue resume) {
    for (;;) {
        const Args wait = callFunction(resume, {});
        if (wait.empty()) co_return;
        const auto seconds = static_cast<float>(numberOf(wait[0]));
        if (seconds > 0)
            co_yield Seconds(seconds);
        else
            co_yield NextFrame();
    }
}
}  // namespace

static ClassBinding<Utils> utils("Utils", {
    {"StartCoroutine", +[](ScriptRoutine& routine) { Utils::StartCoroutine(routine.make()); }},
    {"StartCoroutine", +[](const ScriptValue& function) { Utils::StartCoroutine(runCoroutine(asCoroutine(function))); }},
    {"timeOnce", +[](float time, std::function<void()> callBack) {
         return ScriptRoutine::create([=] { return Utils::timeOnce(time, callBack); });
     }},
    {"GetPos", &Utils::GetPos},
    {"GetIndexByPos", &Utils::GetIndexByPos},
    {"AngleEqual", &Utils::AngleEqual},
    {"GetTimeString", &Utils::GetTimeString},
    {"CreateUIBlur", &createUIBlur},
    {"CreateIntList", +[] { return std::make_shared<std::vector<int32_t>>(); }},
    {"CreateUIntList", +[] { return std::make_shared<std::vector<uint32_t>>(); }},
    {"ToString", &Utils::ToString},
    {"Random", &Utils::Random},
    {"Range", &Utils::Range},
});

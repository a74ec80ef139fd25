#pragma once
#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "platform/coroutine.h"
#include "platform/scene/object.h"

/// Helpers for C++ code and scripts.
struct Utils : Object {
    static void SetActiveSafe(SceneObject* object, bool active);  ///< ignores null
    /// Deactivates an object and moves it below the parent of unused pool objects.
    static void RemoveSelf(SceneObject* object);
    /// With `stayworld` the child keeps its world position, otherwise it moves to the parent's origin. Ignores null.
    static void AddChild(Transform* parent, Transform* child, bool stayworld);

    /// Starts a coroutine that survives scene changes.
    static Ref<Object> StartCoroutine(Coroutine routine);
    /// Calls `callBack` after `time` seconds and ends one frame later.
    static Coroutine timeOnce(float time, std::function<void()> callBack);

    /// Unpacks a position from 16 bits for each coordinate: x from bit 32 on, y from bit 16 on, z from bit 0 on.
    static Vec3 GetPos(int64_t pos);
    /// Packs the coordinates of a cell into x * 65536 + z. The result overflows like a 32-bit integer.
    static int64_t GetIndexByPos(int32_t x, int32_t z);
    static bool AngleEqual(float x, float y);      ///< less than 2 degrees apart; 359 and 1 are not
    static std::string GetTimeString(float time);  ///< "01:01:01" for 3661 seconds
    static std::string ToString(const std::vector<Vec3>& poses);

    static int32_t Random(int32_t minValue, int32_t maxValue);  ///< both limits included
    static float Range(float maxValue);                         ///< from 0 to `maxValue`
};

/// The component whose coroutines survive a scene change. Implemented in `ui`.
Component& persistentCoroutineHost();
/// Creates a `UI_BlurFilter`. Implemented in `ui`.
std::shared_ptr<Object> createUIBlur(float blurSize);

#pragma once
#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "platform/coroutine.h"
#include "platform/scene/object.h"

/// Small helpers that code and scripts share.
struct Utils : Object {
    static void SetActiveSafe(SceneObject* object, bool active);
    /// Switches an object off and keeps it where unused things wait.
    static void RemoveSelf(SceneObject* object);
    /// Nothing when one of them is missing. A child that does not stay where it is goes to its parent's origin.
    static void AddChild(Transform* parent, Transform* child, bool stayworld);

    /// Runs a routine that belongs to no scene.
    static Ref<Object> StartCoroutine(Coroutine routine);
    /// Waits, calls, and ends a frame later.
    static Coroutine timeOnce(float time, std::function<void()> callBack);

    /// A place in one number: x from bit 32 on, y from bit 16 on, z from bit 0 on, 16 bits each.
    static Vec3 GetPos(int64_t pos);
    /// A cell in one number: x above z. It wraps like the 32-bit number that it is.
    static int64_t GetIndexByPos(int32_t x, int32_t z);
    static bool AngleEqual(float x, float y);      ///< closer than two degrees; 359 and 1 are far apart
    static std::string GetTimeString(float time);  ///< "01:01:01" for 3661 seconds
    static std::string ToString(const std::vector<Vec3>& poses);

    static int32_t Random(int32_t minValue, int32_t maxValue);  ///< both included
    static float Range(float maxValue);                         ///< from 0 to `maxValue`
};

/// Hosts routines that belong to no scene. The room `ui` provides it.
Component& persistentCoroutineHost();
/// A blur for something flat, from the same room.
std::shared_ptr<Object> createUIBlur(float blurSize);

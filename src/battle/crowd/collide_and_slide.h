#pragma once
#include "platform/math.h"

/// Returns where a move of `length` metres in `direction` ends: slides along a wall on the way, or stays at
/// `from` if that is blocked, too.
Vec3 collideAndSlide(Vec3 from, Vec3 direction, float length);

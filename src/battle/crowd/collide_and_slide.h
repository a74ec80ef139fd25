#pragma once
#include "platform/math.h"

/// Where somebody gets who goes `length` along `way`: past what is solid, or nowhere.
Vec3 collideAndSlide(Vec3 from, Vec3 way, float length);

#pragma once
#include <cstdint>

#include "platform/scene/object.h"

/// Morton codes: the interleaved bits of a cell's coordinates, which are 0 to 65535 in 2D and 0 to 1023 in 3D.
struct TreeTest : Component {
    static constexpr uint32_t Part1By1(uint32_t n) {  // moves 16 bits to every second position
        n = (n | n << 8) & 0x00FF00FF;
        n = (n | n << 4) & 0x0F0F0F0F;
        n = (n | n << 2) & 0x33333333;
        return (n | n << 1) & 0x55555555;
    }
    static constexpr uint32_t UnPartBy1(uint32_t n) {  // reverses Part1By1
        n = (n | n >> 1) & 0x33333333;
        n = (n | n >> 2) & 0x0F0F0F0F;
        n = (n | n >> 4) & 0x00FF00FF;
        return (n | n >> 8) & 0x0000FFFF;
    }
    static constexpr uint32_t Morton2(uint32_t x, uint32_t y) { return Part1By1(x) | Part1By1(y) << 1; }
    static constexpr Vec2 UnMorton2(uint32_t code) {
        return {float(UnPartBy1(code & 0x55555555)), float(UnPartBy1(code >> 1 & 0x55555555))};
    }

    static constexpr uint32_t Part1By2(uint32_t n) {  // moves 10 bits to every third position
        n = (n ^ n << 16) & 0xFF0000FF;
        n = (n | n << 8) & 0x0300F00F;
        n = (n | n << 4) & 0x030C30C3;
        return (n | n << 2) & 0x09249249;
    }
    static constexpr uint32_t Part3D1(uint32_t n) { return Part1By2(n); }
    static constexpr uint32_t UPart3D1(uint32_t n) {  // reverses Part1By2
        n = (n | n >> 2) & 0x030C30C3;
        n = (n | n >> 4) & 0x0300F00F;
        n = (n | n >> 8) & 0x030000FF;
        return (n | n >> 16) & 0x000003FF;
    }
    static constexpr uint32_t Morton3(uint32_t x, uint32_t y, uint32_t z) {
        return Part1By2(x) | Part1By2(y) << 1 | Part1By2(z) << 2;
    }
    static constexpr uint32_t Moton3d(uint32_t x, uint32_t y, uint32_t z) { return Morton3(x, y, z); }
    static constexpr Vec3 UnMoton3d(uint32_t code) {
        const auto part = [code](int shift) { return float(UPart3D1(code >> shift & 0x09249249)); };
        return {part(0), part(1), part(2)};
    }
};

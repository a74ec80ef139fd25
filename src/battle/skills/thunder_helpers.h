#pragma once
#include "battle/skills/hero_skill.h"
#include "battle/skills/types.h"
#include "foundation/utils.h"

// What thunder leaves to chance. A chance is a number in percent.

/// Mostly nothing, with luck one or two more.
inline int32_t rollExtraTimes(float chance) { return chance > 0 && Utils::Range(100) <= chance ? Utils::Random(1, 2) : 0; }
inline int32_t rollExtraTimes(int32_t chance) { return rollExtraTimes(static_cast<float>(chance)); }

/// A place in the square around another one.
inline Vec3 randomPosInSquare(Vec3 middle, float reach) {
    const float x = Utils::Range(2 * reach) - reach, z = Utils::Range(2 * reach) - reach;
    return middle + Vec3{x, 0, z};
}

/// Some strikes may leave a pool of lightning.
struct LightningPoolParams : SkillParams {
    int32_t mLeiChiBulletId = 0, mLeiChiRatio = 0;
    /// The bullet that it is, if it comes.
    int32_t rollPoolBullet() const { return mLeiChiBulletId > 0 && Utils::Range(100) < static_cast<float>(mLeiChiRatio) ? mLeiChiBulletId : 0; }
};
inline const UpgradableFields LightningPoolFields{
    {"mLeiChiBulletId", &LightningPoolParams::mLeiChiBulletId, bullet(ESkillAttrType::BanBuLeiChi)},
    {"mLeiChiRatio", &LightningPoolParams::mLeiChiRatio, set(ESkillAttrType::BanBuLeiChiRatio)},
};

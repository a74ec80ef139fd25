#pragma once
#include "battle/skills/hero_skill.h"
#include "battle/skills/types.h"
#include "foundation/utils.h"

// Helpers of the thunder skills: random numbers, and the upgrades for pools of lightning. Probabilities are in percent.

/// Returns 1 or 2 extra times with a probability of `percent`, otherwise 0.
inline int32_t rollExtraTimes(float percent) { return percent > 0 && Utils::Range(100) <= percent ? Utils::Random(1, 2) : 0; }
inline int32_t rollExtraTimes(int32_t percent) { return rollExtraTimes(static_cast<float>(percent)); }

/// Returns a random position in a square around `center`.
inline Vec3 randomPosInSquare(Vec3 center, float halfSize) {
    const float x = Utils::Range(2 * halfSize) - halfSize, z = Utils::Range(2 * halfSize) - halfSize;
    return center + Vec3{x, 0, z};
}

/// Upgrades of skills whose hits may leave a pool of lightning.
struct LightningPoolParams : SkillParams {
    int32_t mLeiChiBulletId = 0, mLeiChiRatio = 0;
    /// Returns the id of the pool's bullet, or 0 if there is none this time.
    int32_t rollPoolBullet() const {
        return mLeiChiBulletId > 0 && Utils::Range(100) < static_cast<float>(mLeiChiRatio) ? mLeiChiBulletId : 0;
    }
};
inline const UpgradableFields LightningPoolFields{
    {"mLeiChiBulletId", &LightningPoolParams::mLeiChiBulletId, bullet(ESkillAttrType::BanBuLeiChi)},
    {"mLeiChiRatio", &LightningPoolParams::mLeiChiRatio, set(ESkillAttrType::BanBuLeiChiRatio)},
};

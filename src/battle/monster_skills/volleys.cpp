// Attacks with bullets in fans and rings.
#include "battle/core/type_binding.h"
#include "battle/monster_skills/monster_cast.h"
#include "battle/monster_skills/types.h"
#include "battle/units/area_query.h"
#include "battle/units/unit_mgr.h"
#include "config/tables/skills.h"

namespace {
// ------------------------------------------------------------------ toward the hero

/// Fans of bullets toward where the hero was when the cast began.
struct Skill_AngleDanMu : Volleys {
    Vec3 mAim;
    void onBegin() override {
        mAim = directionToHero();
        mUnit->UseRotation(mAim);
    }
    /// The fan begins at its edge on one side; the last bullet is one step short of the other edge.
    void volley() override {
        playAudio();
        const float angleStep = mCfg->times > 0 ? mCfg->angle / static_cast<float>(mCfg->times) : 0;
        fireRing(0, bulletPos(0), angleStep, turned(mAim, -mCfg->angle / 2));
    }
};
/// The monster follows the hero with its fans at a limited speed.
struct Skill_ZhuiZhongDanMu : Skill_AngleDanMu {
    void aim(float dt) override {
        turnToHero(mCfg->moveSpeed, dt);
        mAim = mUnit->Direct();
    }
};

// ------------------------------------------------------------------ in all directions

/// Rings of bullets, each turned by `angle` against the last. They use all bullets of the row in turn.
struct Skill_KaiHuaDan : Volleys {
    float mAngle = 0;
    void volley() override {
        playAudio();
        mAngle += mCfg->angle * RadiansPerDegree;
        int32_t next = 0;
        forEachDirection(directionFromAngle(mAngle), wholeDegreeStep(mCfg->times), mCfg->times, [&](Vec3 direction) {
            const Vec3 pos = bulletPos(next) + direction * mCfg->radius;
            showEffectFacing(0, pos, direction);
            fireFromRow(next, {.pos = pos, .dir = direction});
            if (++next >= sizeOf(mCfg->bullet)) next = 0;
        });
    }
};

/// Rings of bullets, each into the gaps of the last one.
struct Skill_HuaBanSanShe : Volleys {
    float mStartAngle = 0;
    void onBegin() override {
        mUnit->SetRotation(directionToHero());
        showTelegraphAtFeet();
    }
    void volley() override {
        playAudio();
        fireRing(0, mUnit->Pos(), fullCircleStep(mCfg->times), directionFromAngle(mStartAngle));
        mStartAngle += fullCircleStep(mCfg->times) / 2 * RadiansPerDegree;
    }
    void onEnd() override {}
};

/// One ring of bullets.
struct Skill_GuangShuPaoTai : TimedAttack {
    void attack() override {
        playAudio();
        fireRing(0, bulletPos(0), wholeDegreeStep(mCfg->times));
    }
};

/// Emitters in a circle. Each fires rings of bullets, which turn a little every time.
struct Skill_DaoHunZhaoHuan : MonsterCast {
    PooledVector<Vec3> mPosLst;
    PooledVector<PooledRef<EffectItem>> mEffectLst;
    float mStartAngle = 0;

    void onBegin() override {
        mInterval = mCfg->interval;
        forEachDirection(Right, fullCircleStep(mCfg->count), mCfg->count, [&](Vec3 direction) {
            mPosLst.push_back(mUnit->Pos() + direction * mCfg->attackDis);
            mEffectLst.push_back(showEffectOnMap(0, mPosLst.back()));
        });
    }
    UpdateResult onUpdate(float dt) override {
        if (intervalElapsed(mInterval, dt, mCfg->interval)) {
            playAudio();
            mStartAngle += mCfg->angle;  // in radians, unlike that of other casts
            for (const Vec3 pos : mPosLst) fireRing(0, pos, wholeDegreeStep(mCfg->times), directionFromAngle(mStartAngle));
        }
        return finishIf(countDown(mTime, dt));
    }
    void onEnd() override {
        playOverAction();
        for (const PooledRef<EffectItem>& effect : mEffectLst)
            if (effect) effect->Release();
    }
};

/// Shows lines in random directions as a telegraph. After the wind-up a bullet flies along each of them.
struct Skill_GuiHuoQiu : MonsterCast {
    Vec3 mPos;
    PooledVector<Vec3> mDirLst;

    void onBegin() override { mUnit->UseRotation(directionToHero()); }
    UpdateResult onUpdate(float dt) override {
        if (intervalElapsed(mInterval, dt, mCfg->interval)) showTelegraph();
        if (windUpJustEnded(dt)) {
            playAudio();
            for (const Vec3 direction : mDirLst) fireFromRow(0, {.pos = mPos + direction * (2 * mCfg->radius), .dir = direction});
        }
        return finishIf(countDown(mTime, dt));
    }
    void showTelegraph() {
        mPos = mUnit->Pos();
        windUp();
        mDirLst.clear();
        for (int32_t i = 0; i < mCfg->times; ++i) {
            mDirLst.push_back(randomDirection());
            setDuration(showEffectFacing(0, mPos + mDirLst.back() * mCfg->radius, mDirLst.back()), mDelay);
        }
    }
    void onEnd() override { playOverAction(); }
};

TypeBinding<Skill_AngleDanMu> angleDanMu(EMonsterSkillType::Skill_AngledDanMu, "Skill_AngleDanMu", {
    FIELDS(Skill_AngleDanMu, mAim)});
TypeBinding<Skill_ZhuiZhongDanMu> zhuiZhongDanMu(EMonsterSkillType::Skill_ZhuiZhongDanMu, "Skill_ZhuiZhongDanMu");
TypeBinding<Skill_KaiHuaDan> kaiHuaDan(EMonsterSkillType::Skill_NormalDanMu, "Skill_KaiHuaDan", {
    FIELDS(Skill_KaiHuaDan, mAngle)});
TypeBinding<Skill_HuaBanSanShe> huaBan(EMonsterSkillType::Skill_HuaBanSanShe, "Skill_HuaBanSanShe", {
    FIELDS(Skill_HuaBanSanShe, mStartAngle)});
TypeBinding<Skill_GuangShuPaoTai> paoTai(EMonsterSkillType::Skill_GuangShuPaoTai, "Skill_GuangShuPaoTai");
TypeBinding<Skill_DaoHunZhaoHuan> daoHunZhaoHuan(EMonsterSkillType::Skill_DaoHunZhaoHuan, "Skill_DaoHunZhaoHuan", {
    FIELDS(Skill_DaoHunZhaoHuan, mStartAngle),
    readOnlyList<&Skill_DaoHunZhaoHuan::mPosLst>("mPosLst"), readOnlyList<&Skill_DaoHunZhaoHuan::mEffectLst>("mEffectLst")});
TypeBinding<Skill_GuiHuoQiu> guiHuoQiu(EMonsterSkillType::Skill_GuiHuoQiu, "Skill_GuiHuoQiu", {
    FIELDS(Skill_GuiHuoQiu, mPos), readOnlyList<&Skill_GuiHuoQiu::mDirLst>("mDirLst")});
/// Another type and name for `Skill_GuiHuoQiu`.
struct Skill_JiGuangLeiShe : Skill_GuiHuoQiu {};
TypeBinding<Skill_JiGuangLeiShe, Skill_GuiHuoQiu> jiGuang(EMonsterSkillType::Skill_JiGuangLeiShe, "Skill_JiGuangLeiShe");
}  // namespace

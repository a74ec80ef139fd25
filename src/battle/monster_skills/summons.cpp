// Casts that call others, or fire from many places.
#include "battle/bullets/monster_bullets.h"
#include "battle/map/map_mgr.h"
#include "battle/monster_skills/monster_skill.h"
#include "battle/strike.h"
#include "battle/units/unit_mgr.h"

namespace {
/// A ring of monsters comes out around it; it is stronger until the last of them is dead.
struct Skill_YaoHuaZhanFang : MonsterSkillBase {
    std::vector<Lease<LogicMonster>> mMonsterLst;
    Lease<BuffBase> mBuff;
    bool mApplyed = false;

    void begin() override {
        mUnit->SetRotation(toHero());
        if (EffectItem* bloom = effectBelow(0)) {
            bloom->SetTime(mDelay);
            bloom->SetAnimSpeed(1 / mDelay);
        }
        mBuff = mUnit->AddBuff(idAt(mCfg->buffId, 0));
    }
    Run onUpdate(float dt) override {
        if (!waited(mDelay, dt)) return Run::On;
        if (!std::exchange(mApplyed, true)) summon();
        std::erase_if(mMonsterLst, [](const Lease<LogicMonster>& monster) { return !monster || monster->Die(); });
        return over(mMonsterLst.empty());
    }
    void summon() {
        playAudio();
        float wait = 0;
        spread(0, stepOf(mCfg->times), mCfg->times, [&](Vec3 way) {
            LogicMonster* const monster = UnitMgr::GetInstance().AddSummonMonsters(mCfg->monsterId, mUnit->Pos() + way * mCfg->radius);
            wait += mCfg->interval;
            if (!monster) return;
            mMonsterLst.push_back(monster);
            monster->SetSkillCd(wait);
        });
    }
    void end() override {
        if (mBuff) mUnit->ExitBuff(mBuff->mCfg->id);
        playOverAction();
    }
};

/// Waves of monsters around the middle of the bosses' place; they die with it.
struct Skill_SummonMonster : MonsterSkillBase {
    float mInterval = 0;
    void begin() override { playAudio(); }
    Run onUpdate(float dt) override {
        mTime -= dt;
        if (due(mInterval, dt, mCfg->interval)) summon();
        return runs(mTime > 0);
    }
    void summon() {
        effectOnUnit(0);
        const MapMgr& map = MapMgr::GetInstance();
        spread(Utils::Range(360) * Radian, stepOf(mCfg->times), mCfg->times, [&](Vec3 way) {
            const Vec3 pos = map.mBossCenterPos + way * mCfg->radius;
            if (!map.CheckCanBornMonster(pos)) return;
            if (LogicMonster* monster = UnitMgr::GetInstance().AddSummonMonsters(mCfg->monsterId, pos)) monster->SetDependMonster(mUnit);
        });
    }
    void end() override { playOverAction(); }
};

/// Weapons that it drops in a circle, and that go wild.
struct Skill_WuQiLuanWu : MonsterSkillBase {
    std::vector<Vec3> mPosLst;
    void begin() override {
        spread(Utils::Range(360) * Radian, stepOf(mCfg->count), mCfg->count, [&](Vec3 way) {
            mPosLst.push_back(mUnit->Pos() + way * mCfg->radius);
            effectOnMap(0, mPosLst.back());
        });
    }
    Run onUpdate(float dt) override {
        if (!endsWindUp(dt)) return Run::On;
        playAudio();
        for (const Vec3 pos : mPosLst)
            if (auto* weapon = fire<Bullet_WuQiLuanWu>(0, {.pos = pos})) weapon->SetTriggerBullet(mCfg->interval, mCfg->times);
        return Run::Over;
    }
    void end() override { playOverAction(); }
};

/// Emitters in a circle, each with a ring of bullets that turns a little every time.
struct Skill_DaoHunZhaoHuan : MonsterSkillBase {
    std::vector<Vec3> mPosLst;
    std::vector<Lease<EffectItem>> mEffectLst;
    float mInternval = 0, mStartAngle = 0;

    void begin() override {
        mInternval = mCfg->interval;
        spread(0, stepOf(mCfg->count), mCfg->count, [&](Vec3 way) {
            mPosLst.push_back(mUnit->Pos() + way * mCfg->attackDis);
            mEffectLst.push_back(effectOnMap(0, mPosLst.back()));
        });
    }
    Run onUpdate(float dt) override {
        mTime -= dt;
        if (due(mInternval, dt, mCfg->interval)) {
            playAudio();
            mStartAngle += mCfg->angle;
            for (const Vec3 at : mPosLst)
                spread(mStartAngle, wholeStepOf(mCfg->times), mCfg->times,
                       [&](Vec3 way) { fire(0, {.pos = at + way * mCfg->radius, .dir = way}); });
        }
        return runs(mTime > 0);
    }
    void end() override {
        playOverAction();
        for (const Lease<EffectItem>& effect : mEffectLst)
            if (effect) effect->Release();
    }
};

Known<MonsterSkillBase, Skill_YaoHuaZhanFang> yaoHuaZhanFang(EMonsterSkillType::Skill_YaoHuaZhanFang);
Known<MonsterSkillBase, Skill_WuQiLuanWu> wuQiLuanWu(EMonsterSkillType::Skill_WuQiLuanWu);
Known<MonsterSkillBase, Skill_SummonMonster> summonMonster(EMonsterSkillType::Skill_SummonMonster);
Known<MonsterSkillBase, Skill_DaoHunZhaoHuan> daoHunZhaoHuan(EMonsterSkillType::Skill_DaoHunZhaoHuan);
}  // namespace

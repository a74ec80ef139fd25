#include "battle/bullets/bullet.h"

#include "assets/audio_manager.h"
#include "battle/core/limits.h"
#include "battle/core/table_rows.h"
#include "battle/effects/effect_mgr.h"
#include "battle/map/map_mgr.h"
#include "battle/units/area_query.h"
#include "config/tables/bullets.h"
#include "foundation/notify_mgr.h"

int32_t IBulletBase::rowId() const { return mCfg ? mCfg->id : 0; }
void IBulletBase::initData(const AttackStats& stats, const std::shared_ptr<BulletCfgItem>& cfg, const BulletArgs& args) {
    mCfg = cfg;
    mCampType = stats.camp;
    mAttackType = stats.attackType;
    mBaseAttack = stats.attack;
    mAttack = scaled(cfg->damagemult, stats.attack);
    mCrit = stats.crit;
    mCritHarm = stats.critHarm;
    mSkillId = cfg->skill;
    mHitBuffId = cfg->hitbuff;
    pos = args.pos;
    mDirect = args.dir;
    mTime = cfg->time;
    onBegin(args);
}

int32_t IBulletBase::GetAttackValue(bool& haveCrit) const {
    haveCrit = mCrit > 0 && rollPercent(mCrit);
    return haveCrit ? scaled(mCritHarm, mAttack) : mAttack;
}

bool IBulletBase::hit(LogicUnit& unit, HitSteps steps) {
    bool haveCrit = false;
    if (unit.Die()) return haveCrit;
    for (const HitStep step : steps) {
        if (step == Damage) {
            int32_t damage = GetAttackValue(haveCrit);
            unit.HandleHited(damage, mSkillId, mAttackType, haveCrit ? DamageNumber::Critical : DamageNumber::Hit);
        }
        if (step == HitEffect) spawnEffectOn(unit, mCfg->hiteffect);
        if (step == HitBuff && mHitBuffId > 0 && !unit.Die()) unit.AddBuff(mHitBuffId);
        if (step == FollowUp) followUp(unit, unit.Pos());
        if (step == FollowUpHere) followUp(unit, pos);
    }
    return haveCrit;
}

void IBulletBase::followUp(LogicUnit& unit, Vec3 at) const {
    if (mNingJianProb >= 1 && rollPercent(mNingJianProb))
        fire(mNingJianBulletId, {.pos = at, .dir = mDirect, .targetPos = at, .target = &unit});
}

int IBulletBase::hitCircle(float radius, size_t maxHits, HitSteps steps) {
    return forEachInCircle(pos, radius, targetMask(mCampType), maxHits, [&](LogicUnit& unit) { hit(unit, steps); });
}
int IBulletBase::hitRectangle(Vec3 center, size_t maxHits, HitSteps steps) {
    return forEachInRectangle(center, mDirect, mCfg->w, mCfg->h, targetMask(mCampType), maxHits,
                              [&](LogicUnit& unit) { hit(unit, steps); });
}

/// Returns whether the other bullet would trigger this one again, directly or through others. Such a loop would fill the map.
bool IBulletBase::triggersItself(int32_t bulletId) const {
    constexpr int MaxRows = 100;  // ends the search in a loop that does not contain this bullet
    for (int i = 0; i < MaxRows && bulletId > 0; ++i) {
        if (bulletId == mCfg->id) {
            logErrorThrottled("BulletConfig " + std::to_string(bulletId) + " triggers itself in an endless loop");
            return true;
        }
        const auto row = findRow<BulletConfig>(bulletId);
        bulletId = row ? row->triggerbullet : 0;
    }
    return false;
}

void IBulletBase::fireRing(int32_t bulletId, int32_t count, float radius, Vec3 first) const {
    forEachDirection(first, fullCircleStep(count), count,
                     [&](Vec3 direction) { fire(bulletId, {.pos = pos + direction * radius, .dir = direction}); });
}

// ------------------------------------------------------------------ model and sound

BulletNode* IBulletBase::showModel() {
    if (mRender) return mRender.get();
    BulletNode* const model = BulletNode::spawn(mCfg->modelId);
    if (!model) return nullptr;
    Utils::AddChild(MapMgr::GetInstance().mModel.get(), &model->transform(), false);
    model->transform().setLocalPosition(pos);
    model->transform().setLocalRotation(Quat::lookRotation(mDirect));
    model->transform().setLocalScale({1, 1, 1});
    model->mBullet = this;
    mRender = model;
    return model;
}

void IBulletBase::AddRender(BulletNode& render) {
    mRender = &render;
    render.mBullet = this;
    render.transform().setParent(MapMgr::GetInstance().mModel.get());
    render.SetColliderEnabled(true);
    updateModelPos();
    turnTo(mDirect);
}

void IBulletBase::turnTo(Vec3 direction) {
    mDirect = direction;
    if (mRender) mRender->transform().setLocalRotation(Quat::lookRotation(mDirect));
}
void IBulletBase::fly(float dt, float speed) {
    pos = pos + mDirect * speed * dt;
    updateModelPos();
}
void IBulletBase::updateModelPos() {
    if (BulletNode* render = mRender.get()) render->transform().setLocalPosition(pos);
}

void IBulletBase::playAudio(int32_t index, Vec3 at, float time) const {
    if (const int32_t audio = idAt(mCfg->audioId, index)) AudioManager::GetInstance().Play3DOneShot(audio, at, time);
}

// ------------------------------------------------------------------ BulletMgr

BulletRow bulletRow(int32_t bulletId) { return findRowOrLog<BulletConfig>(bulletId); }

IBulletBase* BulletMgr::AddBullet(const AttackStats& stats, const BulletRow& row, const BulletArgs& args) {
    if (!row) return nullptr;
    BattleObjectPtr<IBulletBase> bullet = TypeRegistry<IBulletBase>::create(row->type);
    if (!bullet) logMissing("class for bullets of type", row->type);
    return AddBullet(std::move(bullet), stats, row, args);
}
IBulletBase* BulletMgr::AddBullet(BattleObjectPtr<IBulletBase> bullet, const AttackStats& stats, const BulletRow& row,
                                  const BulletArgs& args) {
    if (!row || !bullet) return nullptr;
    if (mBulletLst.size() >= MaxAlive) {
        logErrorThrottled("there are too many bullets: BulletConfig " + std::to_string(row->id));
        return nullptr;
    }
    bullet->initData(stats, row, args);
    return &mBulletLst.add(std::move(bullet));
}

void BulletMgr::Release() {
    mBulletLst.clear();
    mPause = false;
}

void BulletMgr::onStart() {
    const auto store = [this](const Args& args) { mShowAttackRange = arg<bool>(args, 0); };
    NotifyMgr::GetInstance().OnMsg(GameEvent::GMShowAttackRange, store, this);
}
void BulletMgr::lateUpdate() {
    if (!mPause) mBulletLst.update(loop().time().dt);
}

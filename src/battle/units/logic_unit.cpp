#include "battle/units/logic_unit.h"

#include "assets/audio_manager.h"
#include "battle/buffs/types.h"
#include "battle/core/limits.h"
#include "battle/core/table_rows.h"
#include "battle/map/map_data.h"
#include "battle/models/unit_render.h"
#include "battle/units/unit_mgr.h"
#include "battle/units/unit_pool_mgr.h"
#include "config/tables/buffs.h"
#include "flow/scene_mgr.h"
#include "platform/class_binding.h"
#include "platform/scene/animator.h"
#include "platform/scene/collision.h"

void LogicUnit::onAwake() {
    if (Collider* collider = object().get<Collider>()) collider->owner = this;
}
/// Scripts may destroy any object of the scene, also a unit that is still in the lists and in its behaviour tree.
void LogicUnit::onDestroy() {
    if (UnitMgr* units = UnitMgr::TryGetInstance()) units->removeFromLists(*this);
    Dispose();
}
/// A script may have added the unit to the lists again.
LogicUnit::~LogicUnit() {
    if (UnitMgr* units = UnitMgr::TryGetInstance()) units->removeFromLists(*this);
}

void LogicUnit::SetPos(Vec3 pos) {
    if (!isInsideWorld(pos)) return;
    if (mData) mData->mPos = pos;
    transform().setPosition(pos);
}

void LogicUnit::SetInvincilbe(bool on) {
    mInvincible = on;
    if (on) mInHurt = false;
}

void LogicUnit::initData(int32_t uid, int32_t, Vec3 pos, int32_t) {
    mRadius = 0.5f;
    mUid = uid;
    mCanMove = true;
    transform().setLocalPosition(pos);
    mInHited = mInHurt = mInvincible = mData->mDie = false;
    mMapTarget = nullptr;
}
bool LogicUnit::SetMapTarget(MapData* data) {
    const bool isNew = data && data != mMapTarget.get();
    mMapTarget = data;
    return isNew;
}

UpdateResult LogicUnit::onUpdate(float dt) {
    if (!Die()) updateBuff(dt);
    return finishIf(Die());
}

void LogicUnit::HandleHited(int32_t& damage, int32_t, EAttackType attackType, DamageNumber) {
    if (Invincilbe()) return;
    mData->HandleHurt(damage, attackType);
    if (!Die()) SetTrigger(EAnimParametor::Hit);
}

void LogicUnit::Release() {
    ClearBuffs();
    UnitPoolMgr::GetInstance().Despawn(mLogicId, *this);
}
void LogicUnit::Dispose() { ClearBuffs(); }

// ------------------------------------------------------------------ buffs

BuffBase* LogicUnit::AddBuff(int32_t id) {
    BuffBase* const buff = addOrRefreshBuff(id);
    onBuffsChanged();
    return buff;
}
BuffBase* LogicUnit::addOrRefreshBuff(int32_t id) {
    const std::shared_ptr<BuffCfgItem> row = findRowOrLog<BuffConfig>(id);
    if (!row || mBuffLst.isClearing()) return nullptr;
    BuffBase* const active = mBuffLst.find([&](const BuffBase& buff) {
        return buff.mCfg->id == id || (buff.mCfg->replace && buff.mCfg->type == row->type);
    });
    if (active) {
        active->ReFresh(*row);
        return active;
    }
    BattleObjectPtr<BuffBase> created = TypeRegistry<BuffBase>::create(row->type);
    if (!created) {
        logMissing("class for buffs of type", row->type);
        return nullptr;
    }
    created->initData(*this, row);
    return &mBuffLst.add(std::move(created));
}

void LogicUnit::updateBuff(float dt) {
    if (mBuffLst.update(dt) > 0) onBuffsChanged();
}
/// Ends the newest buff of this type.
void LogicUnit::ExitBuff(EBuffType type) {
    exitBuff(mBuffLst.findLast([type](const BuffBase& buff) { return buff.Type() == type; }));
}
void LogicUnit::ExitBuff(int32_t id) {
    exitBuff(mBuffLst.findLast([id](const BuffBase& buff) { return buff.mCfg->id == id; }));
}
void LogicUnit::exitBuff(BuffBase* buff) {
    if (buff) buff->Release();
    onBuffsChanged();
}
BuffBase* LogicUnit::GetBuff(int32_t id) const {
    return mBuffLst.find([id](const BuffBase& buff) { return buff.mCfg->id == id; });
}
BuffBase* LogicUnit::GetBuff(EBuffType type) const {
    return mBuffLst.find([type](const BuffBase& buff) { return buff.Type() == type; });
}

// ------------------------------------------------------------------ animations and attachment points

void LogicUnit::Rotation(Vec3 direct) {
    mDirect = direct;
    mEulerY = std::atan2(direct.x, direct.z);
}

void LogicUnit::SetFloat(EAnimParametor name, float value) {
    if (UnitRender* render = Render()) render->set(name, value);
}
Transform* LogicUnit::GetEffectPoint(int32_t index) const { return Render() ? Render()->GetEffectPoint(index) : &transform(); }
Transform* LogicUnit::GetBulletPoint(int32_t index) const { return Render() ? Render()->GetBulletPoint(index) : &transform(); }
Transform* LogicUnit::GetUIPoint(int32_t index) const { return Render() ? Render()->GetUIPoint(index) : &transform(); }

void LogicUnit::HandleFsmAction(EFsmAction action, int32_t first, int32_t) {
    if (action == EFsmAction::SetCanMove) mCanMove = first != 0;
    if (action == EFsmAction::Hit) mInHited = first == 1;
    if (action == EFsmAction::Die) handleDieState(first);
    if (action == EFsmAction::Dash) handleDash();
}
void LogicUnit::handleDash() { AddBuff(HeroConst::DashBuffId); }

void LogicUnit::PlayAudio(int32_t audioId, float time) const {
    AudioManager::GetInstance().Play3DOneShot(audioId, Pos(), time);
}

/// Reports to the scene that the unit hides without dying, and makes it invincible.
static void hideFromMap(LogicUnit& self) {
    SceneMgr::GetInstance().SendMsg(ESceneEvent::MonsterHide, {self.mUid, self.Pos()});
    self.SetInvincilbe(true);
}
static Value boundsOf(LogicUnit& self) {
    return std::make_shared<ValueMap>(ValueMap{{"center", self.Pos()}, {"size", Vec3{1, 1, 1}}});
}

static ClassBinding<LogicUnit, Component> logicUnit("LogicUnit", {
    {"mUid", &LogicUnit::mUid}, {"Uid", property(+[](LogicUnit& self) { return self.mUid; })},
    {"mLogicId", &LogicUnit::mLogicId},
    {"mData", property(+[](LogicUnit& self) -> UnitData* { return self.mData; })},
    {"Data", property(+[](LogicUnit& self) -> UnitData* { return self.mData; })},
    {"mCanMove", &LogicUnit::mCanMove},
    {"CanMove", property(&LogicUnit::CanMove, +[](LogicUnit& self, bool can) { self.mCanMove = can; })},
    {"mCanLogicMove", &LogicUnit::mCanLogicMove}, {"CanLogicMove", &LogicUnit::mCanLogicMove},
    {"mRadius", &LogicUnit::mRadius}, {"Radius", &LogicUnit::mRadius},
    {"mEulerY", &LogicUnit::mEulerY}, {"EulerY", &LogicUnit::mEulerY},
    {"mBuffLst", property(+[](LogicUnit& self) { return self.mBuffLst.all(); })},
    {"BuffLst", property(+[](LogicUnit& self) { return self.mBuffLst.all(); })},
    {"Pos", property(&LogicUnit::Pos, &LogicUnit::SetPos)}, {"Center", property(&LogicUnit::Pos)},
    {"Direct", property(&LogicUnit::Direct, &LogicUnit::SetDirect)},
    {"Die", property(&LogicUnit::Die, &LogicUnit::SetDie)},
    {"CanLogic", property(&LogicUnit::CanLogic, &LogicUnit::SetCanLogic)},
    {"Invincilbe", property(&LogicUnit::Invincilbe, &LogicUnit::SetInvincilbe)},
    {"SlowSpeed", property(&LogicUnit::SlowSpeed, &LogicUnit::SetSlowSpeed)},
    {"IsMajor", property(&LogicUnit::IsMajor)},
    {"IsBoss", property(&LogicUnit::IsBoss)},
    {"UnitType", property(&LogicUnit::UnitType, +[](LogicUnit& self, EUnitType type) { self.mData->mUnitType = type; })},
    {"MapType", property(&LogicUnit::MapType)},
    {"CanDizzy", property(&LogicUnit::CanDizzy)},
    {"InHited", property(&LogicUnit::InHited)},
    {"InHurt", property(&LogicUnit::InHurt)},
    {"Render", property(&LogicUnit::Render)},
    {"HandleHited", &LogicUnit::HandleHited},
    {"HandleHitDie", &LogicUnit::HandleHitDie},
    {"HandleDie", &LogicUnit::HandleDie},
    {"HandleHideNoDie", method([](LogicUnit& self) { if (!self.IsMajor()) hideFromMap(self); })},
    {"Show", &LogicUnit::Show},
    {"Hide", &LogicUnit::Hide},
    {"Bound", property(&boundsOf)},
    {"HitEffectId", property(+[](LogicUnit&) { return -1; })},
    {"CheckIsTarget", method([](LogicUnit&, int32_t) { return true; })},
    {"updateBuff", &LogicUnit::updateBuff},
    {"AddHp", &LogicUnit::AddHp},
    {"RecoverHp", &LogicUnit::RecoverHp},
    {"RecoverRatioHp", &LogicUnit::RecoverRatioHp},
    {"RecoverAllHp", method([](LogicUnit& self) { self.mData->RecoverHp(); })},
    {"AddBuff", &LogicUnit::AddBuff},
    // `ExitBuff` and `checkHaveBuff` take an id or the name of a type. Members of `EBuffType` are numbers in scripts, as ids are,
    // and need the functions that end with "ByType".
    {"ExitBuff", overload<int32_t>(&LogicUnit::ExitBuff)},
    {"ExitBuff", overload<EBuffType>(&LogicUnit::ExitBuff)},
    {"ExitBuffByType", overload<EBuffType>(&LogicUnit::ExitBuff)},
    {"GetBuff", overload<int32_t>(&LogicUnit::GetBuff)},
    {"GetBuffByType", overload<EBuffType>(&LogicUnit::GetBuff)},
    {"checkHaveBuff", method([](LogicUnit& self, int32_t id) { return self.GetBuff(id) != nullptr; })},
    {"checkHaveBuff", method([](LogicUnit& self, EBuffType type) { return self.GetBuff(type) != nullptr; })},
    {"checkHaveBuffByType", method([](LogicUnit& self, EBuffType type) { return self.GetBuff(type) != nullptr; })},
    {"CheckHaveDeBuff", method([](LogicUnit& self) {
         using enum EBuffType;
         constexpr std::array harmful{BuffChopHp, BuffHpHit, BuffMonsterHpHit, BuffDizzy, BuffSlowSpeed};
         return std::ranges::any_of(harmful, [&self](EBuffType type) { return self.GetBuff(type) != nullptr; });
     })},
    {"SetBuffTime", method([](LogicUnit& self, int32_t id, float time) {
         if (BuffBase* const buff = self.GetBuff(id)) buff->SetTime(time);
     })},
    {"ClearBuffs", &LogicUnit::ClearBuffs},
    {"AddBuffEffect", &LogicUnit::AddBuffEffect},
    {"RemoveBuffEffect", &LogicUnit::RemoveBuffEffect},
    {"PlayRecoverHpEffect", &LogicUnit::PlayRecoverHpEffect},
    {"SetPos", &LogicUnit::SetPos},
    {"Rotation", &LogicUnit::Rotation},
    {"MoveDest", &LogicUnit::MoveDest},
    {"StopMove", &LogicUnit::StopMove},
    {"Move", &LogicUnit::Move},
    {"MoveOffset", &LogicUnit::MoveOffset},
    {"DashMove", &LogicUnit::DashMove},
    {"SetMaBi", &LogicUnit::SetMaBi},
    {"SetFloat", &LogicUnit::SetFloat},
    {"SetInteger", &LogicUnit::SetInteger},
    {"SetBool", &LogicUnit::SetBool},
    {"SetTrigger", &LogicUnit::SetTrigger},
    {"HandleFsmAction", &LogicUnit::HandleFsmAction},
    {"GetEffectPoint", &LogicUnit::GetEffectPoint},
    {"GetBulletPoint", &LogicUnit::GetBulletPoint},
    {"GetBulletPos", &LogicUnit::GetBulletPos},
    {"GetUIPoint", &LogicUnit::GetUIPoint},
    {"PlayAudio", method([](LogicUnit& self, int32_t id) { self.PlayAudio(id); })},
    {"PlayAudio", method([](LogicUnit&, int32_t id, Vec3 pos) { AudioManager::GetInstance().Play3DOneShot(id, pos, 0); })},
    {"PlayAudioByTime", &LogicUnit::PlayAudio},
    {"PlayAudioByTime", method([](LogicUnit&, int32_t id, Vec3 pos, float time) {
         AudioManager::GetInstance().Play3DOneShot(id, pos, time);
     })},
    {"mMapTarget", property(+[](LogicUnit& self) { return self.mMapTarget.get(); })},
    {"mMapTargetUid", property(+[](LogicUnit& self) { return self.mMapTarget ? self.mMapTarget->mUid : 0; })},
    {"SetMapTarget", &LogicUnit::SetMapTarget},
    {"ResetMapTarget", method([](LogicUnit& self) { self.mMapTarget = nullptr; })},
    {"Release", method([](LogicUnit& self) {
         UnitMgr::GetInstance().removeFromLists(self);  // otherwise the battle would go on updating it
         self.Release();
     })},
});

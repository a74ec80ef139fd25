#include "battle/skills/cast.h"

#include "assets/audio_manager.h"
#include "battle/core/type_binding.h"
#include "battle/units/area_query.h"
#include "config/tables/bullets.h"

AttackStats attackStatsOf(const LogicUnit& unit) {
    const auto& data = unit.mData;
    return {unit.UnitType(), EAttackType::Common, data->Attack(), toInt(data->Crit()), data->CritHarm()};
}

void Cast::initCast(LogicUnit& unit, const column::Ints& bullets, const column::Ints& effects, const column::Ints& audio) {
    mCaster = &unit;
    mBullets = bullets;
    mEffects = effects;
    mAudio = audio;
    mCrit = toInt(unit.mData->Crit());
    mCritHarm = unit.mData->CritHarm();
}

AttackStats Cast::attackStats(int32_t attack) const { return {mCaster->UnitType(), mAttackType, attack, mCrit, mCritHarm}; }
int32_t Cast::bulletId(int32_t index) const { return idAt(mBullets, index); }
Vec3 Cast::bulletPos(int32_t index) const {
    const auto row = findRow<BulletConfig>(bulletId(index));
    return row ? mCaster->GetBulletPos(row->startpos) : mCaster->Pos();
}

void Cast::playAudio(int32_t index, float time) const { playAudio(index, mCaster->Pos(), time); }
void Cast::playAudio(int32_t index, Vec3 pos, float time) const {
    if (const int32_t audio = idAt(mAudio, index)) AudioManager::GetInstance().Play3DOneShot(audio, pos, time);
}
EffectItem* Cast::showEffectOnCaster(int32_t index) const { return spawnEffectOn(*mCaster, idAt(mEffects, index)); }
EffectItem* Cast::showEffectOnMap(int32_t index, Vec3 pos, float rotation) const {
    return spawnEffect(idAt(mEffects, index), pos, rotation);
}

static auto playsAudio = method([](Cast& self) { self.playAudio(); });
static BattleClassBinding<Cast> cast("Cast", {
    FIELDS(Cast, mTime, mDelay, mInterval, mAttack, mCrit, mCritHarm, mAttackType),
    {"mInternval", &Cast::mInterval}, {"mIntrval", &Cast::mInterval},  // names that some casts use for the same field
    {"playAudio", playsAudio}, {"PlayAudio", playsAudio},
    {"playAudio", method([](Cast& self, int32_t index) { self.playAudio(index); })},
    {"playAudio", method([](Cast& self, Vec3 pos) { self.playAudio(0, pos); })},
    {"playAudio", method([](Cast& self, int32_t index, Vec3 pos) { self.playAudio(index, pos); })},
    {"playAudio", overload<int32_t, float>(&Cast::playAudio)}, {"playAudio", overload<int32_t, Vec3, float>(&Cast::playAudio)},
    {"Release", &Cast::Release},
});

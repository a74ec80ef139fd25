#include "battle/cast.h"

#include "assets/audio_manager.h"
#include "battle/define.h"
#include "battle/strike.h"
#include "config/tables/bullets.h"

Shot shotOf(const LogicUnit& unit) {
    const UnitData& data = *unit.mData;
    return {unit.UnitType(), EAttackType::Common, data.Attack(), toInt(data.Crit()), data.CritHarm()};
}

void Cast::initCast(LogicUnit& unit, const column::Ints& bullets, const column::Ints& effects, const column::Ints& audio) {
    mCaster = &unit;
    mBullets = bullets;
    mEffects = effects;
    mAudio = audio;
    mCrit = toInt(unit.mData->Crit());
    mCritHarm = unit.mData->CritHarm();
}

Shot Cast::shot(int32_t attack) const { return {mCaster->UnitType(), mAttackType, attack, mCrit, mCritHarm}; }
int32_t Cast::idOf(int32_t index) const { return idAt(mBullets, index); }
Vec3 Cast::bulletPos(int32_t index) const {
    const auto row = rowOf<BulletConfig>(idOf(index));
    return row ? mCaster->GetBulletPos(row->startpos) : mCaster->Pos();
}

void Cast::playAudio(int32_t index, float time) const { playAudio(index, mCaster->Pos(), time); }
void Cast::playAudio(int32_t index, Vec3 pos, float time) const {
    if (const int32_t audio = idAt(mAudio, index)) AudioManager::GetInstance().Play3DOneShot(audio, pos, time);
}
EffectItem* Cast::effectOnUnit(int32_t index) const { return showOn(*mCaster, idAt(mEffects, index)); }
EffectItem* Cast::effectOnMap(int32_t index, Vec3 pos, float rotation) const { return showOnMap(idAt(mEffects, index), pos, rotation); }

static DefineOfBattle<Cast> cast("Cast", {
    {"mAttack", &Cast::mAttack},
    {"mCrit", &Cast::mCrit},
    {"mCritHarm", &Cast::mCritHarm},
    {"mAttackType", &Cast::mAttackType},
    {"Release", &Cast::Release},
});

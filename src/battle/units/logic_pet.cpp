// Partners. No realm has one yet: who brings one along takes its model, sets its row, what it is worth and where it stands,
// begins it with `initData`, and adds it to the hero's side.
#include "battle/hud/map_ui_mgr.h"
#include "battle/strike.h"
#include "battle/units/logic_unit.h"
#include "battle/units/unit_node.h"
#include "config/tables/units.h"
#include "flow/scene_mgr.h"
#include "platform/class_table.h"

namespace {
/// The lobby hears how it is.
struct UnitPetData : UnitData {
    float mDodgeMult = 1, mArmor = 0, mDownEnemyAttack = 0;
    void SetHP(int64_t hp) override {
        UnitData::SetHP(hp);
        SceneMgr::GetInstance().SendMsg(ESceneEvent::CUpdateHp, {mHp});
    }
};

struct LogicPet : LogicUnit {
    Ref<UnitNode> mRender;
    std::shared_ptr<PetCfgItem> mCfg;
    UnitPetData mPetData;

    void onAwake() override {
        LogicUnit::onAwake();
        mData = &mPetData;
    }
    void initData(int32_t uid, int32_t resid, Vec3 pos, int32_t op) override {
        LogicUnit::initData(uid, resid, pos, op);
        if (mRender) mRender->SetUnit(this);
        SetPos(mData->mPos);
    }
    UnitNode* Render() const override { return mRender.get(); }
    EMapType MapType() const override { return EMapType::Pet; }
    float SlowSpeed() const override { return mData->mMultSpeed; }
    void SetSlowSpeed(float speed) override { mData->SetMultSpeed(speed); }

    void Rotation(Vec3 direct) override {
        LogicUnit::Rotation(direct);
        transform().setRotation(Quat::along(direct));
    }
    bool MoveDest(Vec3) override { return false; }  ///< it knows no ways
    void MoveOffset(Vec3 offset, float, bool checkCollider) override {
        constexpr float Room = 0.6f;
        if (!checkCollider || !inWay(Pos(), offset, Room, GameConsts::monsterMoveMask)) SetPos(Pos() + offset);
    }

    void HandleHited(int32_t& hurt, int32_t skillId, EAttackType attackType, int32_t uiType) override {
        if (mInvincible || Die()) return;
        mInHurt = true;
        LogicUnit::HandleHited(hurt, skillId, attackType, uiType);
        const int32_t audio = !mCfg ? 0 : Die() ? mCfg->dieAudio : mCfg->hitaudio;
        if (audio > 0) PlayAudio(audio);
    }
    void AddHp(int32_t hp) override {
        LogicUnit::AddHp(hp);
        MapUIMgr::GetInstance().AddHurtUI(4, hp, GetUIPoint(1)->position());
    }
    void HandleDie() override { SetTrigger(EAnimParametor::Die); }
};

Define<UnitPetData, UnitData> petData("UnitPetData", {
    {"mDodgeMult", &UnitPetData::mDodgeMult},
    {"mArmor", &UnitPetData::mArmor},
    {"mDownEnemyAttack", &UnitPetData::mDownEnemyAttack},
});
Define<LogicPet, LogicUnit> pet("LogicPet", {
    {"mRender", &LogicPet::mRender},
    {"mCfg", &LogicPet::mCfg},
    {"mPetData", getter(+[](LogicPet& self) { return &self.mPetData; })},
    {"initData", &LogicPet::initData},
});
}  // namespace

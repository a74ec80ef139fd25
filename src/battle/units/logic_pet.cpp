// Pets: they walk beside the hero. Attacks of monsters do not hit them.
#include "battle/core/countdown.h"
#include "battle/crowd/collide_and_slide.h"
#include "battle/hud/map_ui_mgr.h"
#include "battle/map/map_mgr.h"
#include "battle/models/unit_render.h"
#include "battle/units/area_query.h"
#include "battle/units/tree_variable_converter.h"
#include "battle/units/unit_mgr.h"
#include "battle/units/unit_pool_mgr.h"
#include "config/tables/units.h"
#include "flow/scene_mgr.h"
#include "foundation/utils.h"
#include "platform/class_binding.h"

namespace {
/// Attributes of a pet. Reports changes of its HP to the lobby.
struct UnitPetData : UnitData {
    float mDodgeMult = 1, mArmor = 0, mDownEnemyAttack = 0;
    void SetHP(int64_t hp) override {
        UnitData::SetHP(hp);
        SceneMgr::GetInstance().SendMsg(ESceneEvent::CUpdateHp, {mHp});
    }
};

/// A pet. Its behaviour tree sets the destination, and it walks there in a straight line.
struct LogicPet : LogicUnit {
    Ref<UnitRender> mRender;
    RecordPtr<PetCfgItem> mCfg;
    UnitPetData mPetData;
    std::shared_ptr<UnitPetData> mScriptData;  ///< created by a script, replaces `mPetData` until the pet is released
    PooledRef<BTTree> mBTree;
    float mLogicTime = 0, mSpeedMult = 1;
    bool mInMove = false;
    Vec3 mDestPos;
    Vec3 mMajorPos;  ///< the hero's position in the last tick of the behaviour tree

    void onAwake() override {
        LogicUnit::onAwake();
        mData = &mPetData;
    }
    void initData(int32_t uid, int32_t resid, Vec3 pos, int32_t op) override {
        LogicUnit::initData(uid, resid, pos, op);
        mLogicTime = 0.001f + Utils::Range(0.299f);  // pets tick in different frames
        mSpeedMult = 1;
        mInMove = false;
        Show();
    }
    void Show() override {
        if (!mBTree && mCfg) mBTree = BTPoolMgr::GetInstance().Spawn(mCfg->ai);
        if (mBTree) mBTree->BindObject(*this);
        if (mRender) {
            mRender->SetUnit(this);
            mRender->mLv = mData->mLv;
        }
        updateRenderSpeed();
        SetPos(mData->mPos);
    }
    /// Returns to the start position, if the behaviour tree has stored one.
    void Hide() override {
        const SharedVariable* const start = mBTree ? mBTree->find("initPos") : nullptr;
        if (const Vec3* const pos = start ? std::get_if<Vec3>(&start->value) : nullptr) SetPos(*pos);
        releaseTree();
    }
    void initPetData(const RecordPtr<UnitPetData>& data) {
        mScriptData = data;
        mData = data.get();
    }
    void Release() override {
        LogicUnit::Release();
        releaseTree();
        mData = &mPetData;
        mScriptData.reset();
    }
    void Dispose() override {
        LogicUnit::Dispose();
        releaseTree();
    }
    void releaseTree() {
        if (BTTree* const tree = std::exchange(mBTree, {}).get()) tree->Release();
    }

    UpdateResult onUpdate(float dt) override {
        if (LogicUnit::onUpdate(dt) == UpdateResult::Finished) return UpdateResult::Finished;
        if (!object().activeInHierarchy()) return UpdateResult::Continue;
        walk(dt);
        if (countDown(mLogicTime, dt)) {
            mLogicTime += BTTree::TickInterval;
            if (mBTree) mBTree->Tick(BTTree::TickInterval);
        }
        return UpdateResult::Continue;
    }
    void walk(float dt) {
        if (!mInMove || !CanMove()) return;
        const Vec3 offset = mDestPos - Pos();
        const float step = mData->Speed() * mSpeedMult * dt;
        if (length(offset) <= step) return StopMove();
        Rotation(slerp(mDirect, normalise(offset), std::min(dt * 8, 1.0f)));
        SetPos(collideAndSlide(Pos(), normalise(offset), step));
    }

    UnitRender* Render() const override { return mRender.get(); }
    EMapType MapType() const override { return EMapType::Pet; }
    float SlowSpeed() const override { return mData->mMultSpeed; }
    void SetSlowSpeed(float speed) override {
        mData->SetMultSpeed(speed);
        updateRenderSpeed();
    }
    void SetSpeedMult(float mult) {
        mSpeedMult = mult;
        updateRenderSpeed();
    }
    void updateRenderSpeed() {
        if (mRender) mRender->mSpeed = mData->Speed() * mSpeedMult;
    }

    void Rotation(Vec3 direct) override {
        LogicUnit::Rotation(direct);
        transform().setRotation(Quat::lookRotation(direct));
    }
    bool MoveDest(Vec3 dest) override {
        if (!CanMove()) return false;
        mInMove = true;
        mDestPos = {dest.x, 0, dest.z};
        SetFloat(EAnimParametor::Speed, 1);
        return true;
    }
    void StopMove() override {
        mInMove = false;
        SetFloat(EAnimParametor::Speed, 0);
    }
    void MoveOffset(Vec3 offset, float, bool checkCollider) override {
        constexpr float MinDistance = 0.6f;
        if (!checkCollider || !rayCastGround(Pos(), offset, MinDistance, GameConsts::petMoveMask)) SetPos(Pos() + offset);
    }

    void HandleHited(int32_t& damage, int32_t skillId, EAttackType attackType, DamageNumber number) override {
        if (mInvincible || Die()) return;
        mInHurt = true;
        LogicUnit::HandleHited(damage, skillId, attackType, number);
        const int32_t audio = !mCfg ? 0 : Die() ? mCfg->dieAudio : mCfg->hitaudio;
        if (audio > 0) PlayAudio(audio);
    }
    void AddHp(int32_t hp) override {
        LogicUnit::AddHp(hp);
        MapUIMgr::GetInstance().AddHurtUI(DamageNumber::Healing, hp, GetUIPoint(1)->position());
    }
    void HandleDie() override { SetTrigger(EAnimParametor::Die); }
    void handleDieState(int32_t) override { Release(); }
};

/// Follows the hero to a point beside them. The tree ticks only every 0.3 s, so the destination is where the hero will be at the
/// next tick. A pet that is too far away is moved there at once.
ActionBinding follow("PetFollowMajor", "unit", [](LogicPet& pet) {
    constexpr float TargetDistance = 1.2f, MinDistance = 0.7f, StartDistance = 1.7f, TeleportDistance = 12;
    const LogicHero* const hero = UnitMgr::GetInstance().mMajor.get();
    if (!hero) return;
    const Vec3 at = hero->Pos(), moved = at - std::exchange(pet.mMajorPos, at);
    const Vec3 target = at + directionTo(at, pet.Pos()) * TargetDistance;
    const float distance = length(pet.Pos() - at);
    if (distance > TeleportDistance) {
        pet.StopMove();
        pet.SetPos(target);
    } else if (distance > StartDistance || distance < MinDistance || length(moved) > 0.1f) {
        pet.MoveDest(target + moved);
    }
});
TreeDefinition partner(101, "BTSelector \"root\"\n  CheckOwnUnit\n  PetFollowMajor");

ClassBinding<UnitPetData, UnitData> petData("UnitPetData", {
    {"mDodgeMult", &UnitPetData::mDodgeMult},
    {"mArmor", &UnitPetData::mArmor},
    {"mDownEnemyAttack", &UnitPetData::mDownEnemyAttack},
});
ClassBinding<LogicPet, LogicUnit> pet("LogicPet", {
    {"mRender", &LogicPet::mRender},
    {"mCfg", &LogicPet::mCfg},
    {"mPetData", property(+[](LogicPet& self) { return &self.mPetData; })},
    {"SpeedMult", property(+[](LogicPet& self) { return self.mSpeedMult; }, &LogicPet::SetSpeedMult)},
    {"mBTree", property(+[](LogicPet& self) { return self.mBTree.get(); })},
    {"SetBTVariableValue", method([](LogicPet& self, const std::string& name, const SharedVariable::Data& value) {
         if (self.mBTree) self.mBTree->set(name, value);
     })},
    {"mInMove", &LogicPet::mInMove},
    {"initData", &LogicPet::initData},
    {"initPetData", &LogicPet::initPetData},
    {"ReleaseLogic", method([](LogicPet& self) {
         UnitMgr::GetInstance().removeFromLists(self);
         self.Release();
     })},
});
}  // namespace

LogicUnit* UnitMgr::AddPet(int32_t id) {
    constexpr float SpeedFactor = 1.2f;  // faster than the hero, to catch up
    const auto row = findRow<PetConfig>(id);
    auto* const pet = row && mMajor ? UnitPoolMgr::GetInstance().Spawn<LogicPet>(row->modelId) : nullptr;
    if (!pet) return nullptr;
    Utils::AddChild(MapMgr::GetInstance().mModel.get(), &pet->transform(), false);
    pet->mCfg = row;
    UnitData& data = pet->mPetData = UnitPetData();
    data.mMaxHp = data.mHp = mMajor->mData->mMaxHp;
    data.mSpeed = data.mBaseSpeed = mMajor->mData->mBaseSpeed * SpeedFactor;
    data.mPos = mMajor->Pos() - mMajor->Direct();
    pet->mMajorPos = mMajor->Pos();
    pet->initData(0, id, data.mPos, 0);
    pet->Rotation(mMajor->Direct());
    mTeamLst.push_back(pet);
    return pet;
}

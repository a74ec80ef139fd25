// Character controllers, and models with one, for scripts: they move a model until an obstacle is in its way. The battle itself
// does not use them: `LogicHero` and `LogicPet` move their models.
#include "battle/core/directions.h"
#include "battle/core/game_consts.h"
#include "battle/crowd/collide_and_slide.h"
#include "battle/map/nav_mesh_mgr.h"
#include "battle/models/unit_render.h"
#include "platform/class_binding.h"
#include "platform/scene/collision.h"

namespace {
/// Base of the controllers.
struct Mover : Component {
    Ref<Transform> mCheckPoint, mRigid;
    Ref<Collider> mColider;
    float mRoationSpeed = 30, MaxSlopeAngle = 45;
    Vec3 mMoveDir, mMoveOffset;  ///< the requested movement, and the one that was possible
    int32_t maskValue = GameConsts::heroMoveMask;
    Vec3 hitNormal;

    void onStart() override {
        if (!mRigid) mRigid = &transform();
        if (!mColider) mColider = object().get<Collider>();
    }
    void SetPos(Vec3 pos) { transform().setPosition(pos); }
    void StopMove() { mMoveOffset = {}; }
    void SetControllerEnable(bool on) {
        if (mColider) mColider->setEnabled(on);
    }
};

/// The controller of a `HeroRender`. Slides along walls.
struct Character : Mover {
    float mRotateMult = 1;
    void Move(Vec3 dir, float len) {
        const Vec3 from = transform().position();
        mMoveDir = dir;
        SetPos(collideAndSlide(from, dir, len));
        mMoveOffset = transform().position() - from;
    }
};

/// The controller of a `PetRender`. Applies the last requested movement in the next fixed update, and stops in front of units.
struct MonsterCharacter : Mover {
    int32_t monsterMask = GameConsts::petUnitMask;
    MonsterCharacter() {
        MaxSlopeAngle = 10;
        maskValue = GameConsts::petMoveMask;
    }
    void fixedUpdate() override {
        if (mMoveOffset != Vec3()) SetPos(transform().position() + std::exchange(mMoveOffset, {}));
    }
    bool CheckForwardHaveMonster(int32_t mask, Vec3 forward) const {
        return isBlocked(transform().position(), forward, 0.6f, mask);
    }
    virtual bool CheckForwardCast(int32_t mask, Vec3 forward) const { return CheckForwardHaveMonster(mask, forward); }
    virtual bool PathMove(Vec3 offset, float) {
        const bool isFree = !CheckForwardHaveMonster(monsterMask, offset);
        mMoveDir = offset;
        mMoveOffset = isFree ? offset : Vec3();
        return isFree;
    }
    void Move(Vec3 dir, bool checkCollider) {
        mMoveDir = dir;
        mMoveOffset = checkCollider && CheckForwardCast(maskValue, dir) ? Vec3() : dir;
    }
    static bool isBlocked(Vec3 from, Vec3 direction, float distance, int32_t mask) {
        Hit hit;
        return rayCast(from, direction, distance, mask, {&hit, 1}) > 0;
    }
};
/// Is not stopped by units while it follows a path.
struct PartnerCharacter : MonsterCharacter {
    PartnerCharacter() { maskValue = GameConsts::partnerMoveMask; }
    bool CheckForwardCast(int32_t mask, Vec3 forward) const override {
        return isBlocked(transform().position() + Up * 0.2f, forward, 0.5f, mask);
    }
    bool PathMove(Vec3 offset, float) override {
        mMoveDir = mMoveOffset = offset;
        return true;
    }
};

// ------------------------------------------------------------------ models with a controller

struct HeroRender : UnitRender {
    Ref<Transform> mPlayerLight;
    Ref<SceneObject> mShadow;
    Ref<Character> mMoveController;
    Vec3 Move(Vec3 dir, float len) {
        mMoveController->Move(dir, len);
        return transform().position();
    }
};

/// The model of a pet. Can follow a path that a script has found and put into `mPath`.
struct PetRender : UnitRender {
    Ref<MonsterCharacter> mCharacter;
    std::shared_ptr<NavMeshPath> mPath = makeRecord<NavMeshPath>();
    Vec3 destPos, mNextPos;
    int32_t mPathIndex = 0;
    bool mHavePath = false, mAutoRotation = true;

    /// Stores the destination and ends the current path. Returns false, because only scripts find paths that a pet can follow.
    bool SetDestPos(Vec3 pos) {
        destPos = pos;
        endPath();
        return false;
    }
    Vec3 Move(Vec3 offset, bool checkCollider) {
        mHavePath = false;
        mCharacter->Move(offset, checkCollider);
        return transform().position();
    }
    void StopMove() {
        mHavePath = false;
        mCharacter->StopMove();
    }
    void SetPos(Vec3 pos) {
        mHavePath = false;
        transform().setPosition(pos);
    }
    void update() override {
        constexpr float ArrivalDistance = 0.5f;
        if (!mHavePath || !mPath || !mCharacter) return;
        const float dt = loop().time().dt;
        const Vec3 offset = mNextPos - transform().position();
        if (length(offset) < ArrivalDistance) {
            mHavePath = static_cast<size_t>(++mPathIndex) < mPath->corners.size();
            if (mHavePath) mNextPos = mPath->corners[size_t(mPathIndex)];
            return;
        }
        Vec3 direction = normalise(offset);
        direction.y = 0;
        if (mAutoRotation)
            transform().setRotation(Quat::lookRotation(slerp(transform().forward(), direction, std::min(dt * 8, 1.0f))));
        if (!mCharacter->PathMove(direction * (mSpeed * dt), mSpeed)) endPath();
    }
    void endPath() {
        mHavePath = false;
        if (mPath) mPath->corners.clear();
    }
};

ClassBinding<Mover, Component> mover("Mover", {
    {"mCheckPoint", &Mover::mCheckPoint},
    {"mRigid", &Mover::mRigid},
    {"mColider", &Mover::mColider},
    {"mRoationSpeed", &Mover::mRoationSpeed},
    {"MaxSlopeAngle", &Mover::MaxSlopeAngle},
    {"mMoveDir", &Mover::mMoveDir},
    {"mMoveOffset", &Mover::mMoveOffset},
    {"maskValue", &Mover::maskValue},
    {"hitNormal", &Mover::hitNormal},
    {"SetPos", &Mover::SetPos},
    {"StopMove", &Mover::StopMove},
    {"SetControllerEnable", &Mover::SetControllerEnable},
});
ClassBinding<Character, Mover> character("Character", {{"mRotateMult", &Character::mRotateMult}, {"Move", &Character::Move}});
ClassBinding<MonsterCharacter, Mover> monsterCharacter("MonsterCharacter", {
    {"monsterMask", &MonsterCharacter::monsterMask},
    {"Move", &MonsterCharacter::Move},
    {"PathMove", &MonsterCharacter::PathMove},
    {"CheckForwardCast", &MonsterCharacter::CheckForwardCast},
    {"CheckForwardHaveMonster", &MonsterCharacter::CheckForwardHaveMonster},
});
ClassBinding<PartnerCharacter, MonsterCharacter> partnerCharacter("PartnerCharacter", {});

ClassBinding<HeroRender, UnitRender> heroRender("HeroRender", {
    {"mPlayerLight", &HeroRender::mPlayerLight},
    {"mShadow", &HeroRender::mShadow},
    {"mMoveController", &HeroRender::mMoveController},
    {"Move", &HeroRender::Move},
    {"MoveOffset", &HeroRender::Move},
    {"SetPos", method([](HeroRender& self, Vec3 pos) { self.transform().setPosition(pos); })},
    {"StopMove", method([](HeroRender& self) { self.mMoveController->StopMove(); })},
    {"SetControllerEnable", method([](HeroRender& self, bool on) { self.mMoveController->SetControllerEnable(on); })},
});
ClassBinding<PetRender, UnitRender> petRender("PetRender", {
    {"mCharacter", &PetRender::mCharacter},
    {"mPath", &PetRender::mPath},
    {"destPos", &PetRender::destPos},
    {"mNextPos", &PetRender::mNextPos},
    {"mPathIndex", &PetRender::mPathIndex},
    {"mHavePath", &PetRender::mHavePath},
    {"mAutoRotation", &PetRender::mAutoRotation},
    {"SetDestPos", &PetRender::SetDestPos},
    {"CheckHavePath", method([](PetRender& self) { return self.mPath && !self.mPath->corners.empty(); })},
    {"SetPos", &PetRender::SetPos},
    {"Move", &PetRender::Move},
    {"StopMove", &PetRender::StopMove},
    {"SetAutoRotation", method([](PetRender& self, bool on) { self.mAutoRotation = on; })},
});
}  // namespace

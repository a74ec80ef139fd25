// Buffs that move something: who carries them, or all that lies on the map.
#include "battle/buffs/buff.h"
#include "battle/buffs/types.h"
#include "battle/core/type_binding.h"
#include "battle/map/map_mgr.h"
#include "battle/units/logic_unit.h"
#include "config/tables/buffs.h"

namespace {
struct BuffDash : BuffBase {
    float mSpeed = 0;
    void onBegin() override {
        BuffBase::onBegin();
        mSpeed = mCfg->speed;
    }
    UpdateResult onUpdate(float dt) override {
        if (countDown(dt) == UpdateResult::Over) return UpdateResult::Over;
        mUnit->DashMove(mSpeed, dt);
        return UpdateResult::On;
    }
};

/// Pushes. Whoever gives it says where to.
struct BuffMove : BuffBase {
    Vec3 mOffset;
    UpdateResult onUpdate(float dt) override {
        if (countDown(dt) == UpdateResult::Over) return UpdateResult::Over;
        if (const Vec3 way = normalise(mOffset); way != Vec3()) mUnit->MoveOffset(way, mCfg->speed * dt, true);
        return UpdateResult::On;
    }
};

/// Done as soon as it begins.
struct BuffCiXi : BuffBase {
    void onBegin() override { MapMgr::GetInstance().CollectMapItems(); }
    void onEnd() override {}
    UpdateResult onUpdate(float) override { return UpdateResult::Over; }
};

TypeBinding<BuffDash> dash(EBuffType::Dash, "BuffDash", {FIELDS(BuffDash, mSpeed)});
TypeBinding<BuffCiXi> magnet(EBuffType::BuffCiXi, "BuffCiXi");
TypeBinding<BuffMove> push(EBuffType::BuffMove, "BuffMove", {FIELDS(BuffMove, mOffset)});
}  // namespace

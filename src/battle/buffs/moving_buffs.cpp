// Buffs that move their unit, and the magnet, which attracts all pickups.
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
        if (updateTime(dt) == UpdateResult::Finished) return UpdateResult::Finished;
        mUnit->DashMove(mSpeed, dt);
        return UpdateResult::Continue;
    }
};

/// Pushes the unit in the direction of `mOffset`, which is set by the code that adds the buff.
struct BuffMove : BuffBase {
    Vec3 mOffset;
    UpdateResult onUpdate(float dt) override {
        if (updateTime(dt) == UpdateResult::Finished) return UpdateResult::Finished;
        if (const Vec3 direction = normalise(mOffset); direction != Vec3()) mUnit->MoveOffset(direction, mCfg->speed * dt, true);
        return UpdateResult::Continue;
    }
};

/// The magnet. Acts when it starts and ends at once.
struct BuffCiXi : BuffBase {
    void onBegin() override { MapMgr::GetInstance().CollectMapItems(); }
    void onEnd() override {}
    UpdateResult onUpdate(float) override { return UpdateResult::Finished; }
};

TypeBinding<BuffDash> dash(EBuffType::Dash, "BuffDash", {FIELDS(BuffDash, mSpeed)});
TypeBinding<BuffCiXi> magnet(EBuffType::BuffCiXi, "BuffCiXi");
TypeBinding<BuffMove> push(EBuffType::BuffMove, "BuffMove", {FIELDS(BuffMove, mOffset)});
}  // namespace

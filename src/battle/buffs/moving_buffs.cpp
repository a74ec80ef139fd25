// Buffs that move something: who carries them, or all that lies on the map.
#include "battle/buffs/buff.h"
#include "battle/buffs/kinds.h"
#include "battle/define.h"
#include "battle/map/map_mgr.h"
#include "battle/units/logic_unit.h"
#include "config/tables/buffs.h"

namespace {
struct BuffDash : BuffBase {
    float mSpeed = 0;
    void begin() override {
        BuffBase::begin();
        mSpeed = mCfg->speed;
    }
    Run onUpdate(float dt) override {
        if (lasts(dt) == Run::Over) return Run::Over;
        mUnit->DashMove(mSpeed, dt);
        return Run::On;
    }
};

/// Pushes. Whoever gives it says where to.
struct BuffMove : BuffBase {
    Vec3 mOffset;
    Run onUpdate(float dt) override {
        if (lasts(dt) == Run::Over) return Run::Over;
        if (const Vec3 way = normalise(mOffset); way != Vec3()) mUnit->MoveOffset(way, mCfg->speed * dt, true);
        return Run::On;
    }
};

/// Done as soon as it begins.
struct BuffCiXi : BuffBase {
    void begin() override { MapMgr::GetInstance().CollectMapItems(); }
    void end() override {}
    Run onUpdate(float) override { return Run::Over; }
};

Kind<BuffDash> dash(EBuffType::Dash, "BuffDash", {FIELDS(BuffDash, mSpeed)});
Kind<BuffCiXi> magnet(EBuffType::BuffCiXi, "BuffCiXi");
Kind<BuffMove> push(EBuffType::BuffMove, "BuffMove", {FIELDS(BuffMove, mOffset)});
}  // namespace

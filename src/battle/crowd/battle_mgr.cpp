#include "battle/units/unit_mgr.h"
#include "foundation/singleton.h"
#include "platform/class_binding.h"

namespace {
/// Lets scripts pause the crowd simulation while the battle continues.
struct BattleMgr : SingletonScriptBehaviour<BattleMgr> {
    void initData() {}  // the crowd is created with the units of the battle
    void PauseGame(bool pause) { UnitMgr::GetInstance().mCrowd.mIsPaused = pause; }
};
ClassBinding<BattleMgr, Component> battleMgr("BattleMgr", {
    {"GetInstance", property(&BattleMgr::GetInstance)},
    {"initData", &BattleMgr::initData},
    {"PauseGame", &BattleMgr::PauseGame},
});
}  // namespace

#include "battle/units/unit_mgr.h"
#include "foundation/singleton.h"
#include "platform/class_binding.h"

namespace {
/// The crowd, for scripts: they may let it stand while the battle goes on.
struct BattleMgr : SingletonScriptBehaviour<BattleMgr> {
    void initData() {}  // the crowd begins with the battle's units
    void PauseGame(bool pause) { UnitMgr::GetInstance().mCrowd.mIsPaused = pause; }
};
ClassBinding<BattleMgr, Component> battleMgr("BattleMgr", {
    {"GetInstance", property(&BattleMgr::GetInstance)},
    {"initData", &BattleMgr::initData},
    {"PauseGame", &BattleMgr::PauseGame},
});
}  // namespace

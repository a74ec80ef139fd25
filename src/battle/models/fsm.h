#pragma once
#include <string>
#include <vector>

#include "battle/core/types.h"
#include "platform/scene/object.h"

class Animator;
class LogicUnit;

/// Hands what the motions report to the unit whose model they move, and sets what the motions go by.
class Fsm : public Component {
   public:
    Ref<Animator> mAnim;
    Ref<LogicUnit> mUnit;                        ///< none: nobody hears of it
    std::vector<std::string> mIgnoreParameters;  ///< flags and triggers that `ResetParameters` leaves as they are
    std::vector<int32_t> mParameterList;         ///< all others
    int32_t mCurSatate = 0;                      ///< for scripts alone

    void HandleAction(EFsmAction action, int32_t first, int32_t second);
    void set(int32_t parameter, float value);
    void clear(const std::vector<std::string>& flags);
    void ResetParameters() { for (const int32_t one : mParameterList) set(one, 0); }
    /// When the blows of a combo strike, in parts of their motions.
    virtual void SetWeaponActionTimes(const std::vector<float>&, float) {}

    void onEnable() override;
    void onStart() override;
};

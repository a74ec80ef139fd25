#pragma once
#include <string>
#include <vector>

#include "battle/core/types.h"
#include "platform/scene/object.h"

class Animator;
class LogicUnit;

/// Connects the animations of a model with its unit: passes on the actions that animation states
/// report, and sets animator parameters.
class Fsm : public Component {
   public:
    Ref<Animator> mAnim;
    Ref<LogicUnit> mUnit;                        ///< receives the actions; null: they are ignored
    std::vector<std::string> mIgnoreParameters;  ///< flags and triggers that `ResetParameters` does not reset
    std::vector<int32_t> mParameterList;         ///< ids of the flags and triggers that it resets
    int32_t mCurSatate = 0;                      ///< used by scripts only

    void HandleAction(EFsmAction action, int32_t first, int32_t second);
    void set(int32_t parameter, float value);
    void clear(const std::vector<std::string>& flags);
    void ResetParameters() { for (const int32_t parameter : mParameterList) set(parameter, 0); }
    /// Sets when the attacks of a combo hit, as fractions of their animations.
    virtual void SetWeaponActionTimes(const std::vector<float>&, float) {}

    void onEnable() override;
    void onStart() override;
};

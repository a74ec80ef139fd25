#pragma once
#include "battle/buffs/buff.h"

/// Whether a stun or a paralysis is active on the unit.
bool isStunned(const LogicUnit& unit);

/// Paralysis: the unit cannot act.
class Buff_MaBi : public BuffBase {
   public:
    int32_t mOverBuffId = 0;  ///< the buff that follows when this one ends; 0: none

   protected:
    void onBegin() override;
    void onEnd() override;
};

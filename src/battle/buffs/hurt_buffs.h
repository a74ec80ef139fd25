#pragma once
#include "battle/buffs/buff.h"

/// Paralysis. Another buff may follow it.
class Buff_MaBi : public BuffBase {
   public:
    int32_t mOverBuffId = 0;

   protected:
    void onBegin() override;
    void onEnd() override;
};

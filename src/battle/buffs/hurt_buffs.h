#pragma once
#include "battle/buffs/buff.h"

/// Paralysis. Another buff may follow it.
class Buff_MaBi : public BuffBase {
   public:
    void SetOverBuff(int32_t buffId) { mOverBuffId = buffId; }

   protected:
    void begin() override;
    void end() override;

   private:
    int32_t mOverBuffId = 0;
};

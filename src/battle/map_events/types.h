#pragma once
#include "battle/core/types.h"

/// Types of map events: the column `type` of MapEventConfig.
#define EMapEventType_MEMBERS(X) X(Monster, 1) X(TimeMonster, 2) X(JingQueMiaoZhun, 3) X(YunShi, 4) X(TuTeng, 5) \
    X(DiaoLuoMonster, 6) X(LvWuMonster, 7) X(FuTie, 8) X(LvQuan, 9) X(WuShangKillEvent, 10) X(TimeKillEvent, 11) \
    X(StandTimeEvent, 12) X(TaskEvent, 13) X(LineMonsterEvent, 14) X(RoundMonsterEvent, 15)
ENUM(EMapEventType);

#pragma once
#include "battle/effects/effect_item.h"
#include "battle/map/map_prop.h"

/// Begins an event when the hero takes it. An effect alone shows it, and nothing flies.
class MapTaskProp : public MapProp {
   public:
    float mTime = 100;  ///< so long it lies there
    int32_t mTaskId = 0;

    void InitTaskData(float time, int32_t taskId) { mTime = time, mTaskId = taskId; }
    void ReceiveTask();
    UpdateResult onUpdate(float dt) override;
    void RemovePropItem(Vec3 pos) override;
    void Show(bool anim) override;
    void Hide() override { mEffect.release(); }

   protected:
    void onPickedUp(LogicHero& hero) override;

   private:
    OwningPooledRef<EffectItem> mEffect{*this};
    bool mWasShown = false;  ///< what nobody could see begins nothing
};

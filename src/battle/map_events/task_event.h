#pragma once
#include "battle/effects/effect_item.h"
#include "battle/map/map_prop.h"

/// A pickup that starts an event. Has an effect instead of a model, and does not fly to the hero.
class MapTaskProp : public MapProp {
   public:
    float mTime = 100;  ///< seconds until it disappears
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
    bool mWasShown = false;  ///< without an effect the pickup starts nothing
};

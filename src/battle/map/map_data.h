#pragma once
#include "assets/prefab_node.h"
#include "battle/transient.h"
#include "config/tables.h"

class LogicHero;

/// What the hero can pick up. It lies where it fell, flies to him when he is near, and does on arrival what its row says.
class MapData : public Transient {
   public:
    int32_t mUid = 0;
    std::shared_ptr<MapPropCfgItem> mCfg;
    Vec3 center;
    bool mCanSelect = true;  ///< nobody has taken it yet
    bool mStay = false;      ///< monsters may head for it

    void initData(const std::shared_ptr<MapPropCfgItem>& cfg, int32_t uid, Vec3 pos);
    virtual Run onUpdate(float) { return Run::On; }
    virtual bool CheckInRadius(Vec3 pos) const { return length(center - pos) <= mCfg->pickedRange; }
    virtual void RemovePropItem(Vec3 pos);  ///< takes it: it flies there, and does nothing when nobody can see it

   protected:
    virtual void begin() { show(); }
    void show();
    void flyTo(Vec3 pos);
    void arriveNow();  ///< it is gone by the time it does what it does
    virtual void arrive(LogicHero& hero) = 0;
    void count() const;  ///< as picked, for the report of the run
    void end() override;
    Held<PrefabNode> mRender{*this};
};

/// Most props are one line: static Prop heals(PoolEnum::MapRecoverHpProp, [](LogicHero& hero, const MapPropCfgItem& row) {...});
template <class Arrive>
struct Prop {
    Prop(auto kind, Arrive) {
        struct Item : MapData {
            void arrive(LogicHero& hero) override {
                count();
                Arrive()(hero, *mCfg);
            }
        };
        Kinds<MapData>::add(kind, []() -> MapData* { return new Item; });
    }
};

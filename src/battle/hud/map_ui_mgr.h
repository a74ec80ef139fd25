#pragma once
#include <array>
#include <vector>

#include "foundation/singleton.h"
#include "platform/interface/ui.h"
#include "platform/math.h"

enum class HurtNumber : int32_t;

/// The numbers that rise from those who are hit. Each lives half a second; while more than 60 do, no new ones come.
class MapUIMgr : public SingletonBase<MapUIMgr> {
   public:
    void AddHurtUI(HurtNumber type, int32_t hurtNum, Vec3 pos);
    void onUpdate(float dt);
    size_t live() const { return mHurtLst.size(); }
    int64_t shown() const { return mShown; }

   protected:
    void onCreate() override;
    void OnDestory() override;

   private:
    static constexpr size_t Kinds = 5;
    struct Hurt {
        HurtNumber type;
        Ref<ui::Group> number;  ///< none without the screen's package
        float time;
    };
    ui::Group* numberOf(HurtNumber type);
    std::vector<Hurt> mHurtLst;
    std::array<std::vector<Ref<ui::Group>>, Kinds> mIdle;
    Ref<ui::Group> mHurtRoot, mMajorRoot;  ///< below all screens, the hero's numbers above the others
    int64_t mShown = 0;
};

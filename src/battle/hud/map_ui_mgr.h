#pragma once
#include <array>
#include <memory>
#include <optional>
#include <vector>

#include "battle/core/countdown.h"
#include "foundation/singleton.h"
#include "platform/ui/ui.h"
#include "platform/math.h"

enum class DamageNumber : int32_t;

/// A UI element at a position in the world, for example an HP bar.
struct MapUI : Object {
    virtual void Show() = 0;
    virtual void Hide() = 0;
    virtual void UpdatePos() = 0;  ///< called when the camera has moved
};

/// A damage number that rises from a unit.
struct Hurt : Object, std::enable_shared_from_this<Hurt> {
    DamageNumber mType{1};
    Ref<ui::Group> mUI;  ///< null if the UI package is missing
    float mTime = 0.6f;
    void Show(int32_t hurtNum, float x, float y);
    bool onUpdate(float dt) { return countDown(mTime, dt); }  ///< returns true when the time is over
    void Release();

   private:
    bool mIsIdle = true;
};

/// Pool of damage numbers, with a list for each type.
class HurtPoolMgr : public SingletonBase<HurtPoolMgr> {
   public:
    std::shared_ptr<Hurt> Spawn(DamageNumber type, int32_t hurtNum, Vec3 pos);
    void PreLoad(DamageNumber type, int32_t count);
    void Despawn(std::shared_ptr<Hurt> hurt);

   protected:
    void onCreate() override;
    void OnDestory() override;

   private:
    static constexpr size_t TypeCount = 5;
    static size_t indexOf(DamageNumber type) { return static_cast<size_t>(type) - 1; }
    std::shared_ptr<Hurt> make(DamageNumber type) const;
    std::array<std::vector<std::shared_ptr<Hurt>>, TypeCount> mIdle;
    Ref<ui::Group> mHurtRoot, mMajorRoot;  ///< UI layers below all screens; numbers of the hero are above those of monsters
};

/// Shows damage numbers and other UI elements at positions in the world.
class MapUIMgr : public SingletonBase<MapUIMgr> {
   public:
    static constexpr int32_t MaxNumbers = 61;  ///< damage numbers that are visible at once; further ones are not shown
    std::vector<std::shared_ptr<MapUI>> mUILst;
    void AddHurtUI(DamageNumber type, int32_t hurtNum, Vec3 pos);
    void AddMapUI(const std::shared_ptr<MapUI>& element);
    void RemoveMapUI(const std::shared_ptr<MapUI>& element);
    void UpdatePos();
    void onUpdate(float dt);
    size_t visibleNumbers() const { return mHurtLst.size(); }

   protected:
    void OnDestory() override;

   private:
    std::vector<std::shared_ptr<Hurt>> mHurtLst;
};

/// Creates a full-screen UI layer below all screens. It takes no touches.
ui::Group* addScreenLayer(const char* name);
/// Returns the UI position of a point in the world, or nothing if there is no camera.
std::optional<Vec2> worldToUi(Vec3 pos);

#pragma once
#include <array>
#include <memory>
#include <optional>
#include <vector>

#include "foundation/singleton.h"
#include "platform/ui/ui.h"
#include "platform/math.h"

enum class DamageNumber : int32_t;

/// Something of the interface that stands at a place of the world.
struct MapUI : Object {
    virtual void Show() = 0;
    virtual void Hide() = 0;
    virtual void UpdatePos() = 0;  ///< the camera moved
};

/// A number that rises from somebody who is hit.
struct Hurt : Object, std::enable_shared_from_this<Hurt> {
    DamageNumber mType{1};
    Ref<ui::Group> mUI;  ///< none without the screen's package
    float mTime = 0.6f;
    void Show(int32_t hurtNum, float x, float y);
    bool onUpdate(float dt) { return (mTime -= dt) <= 0; }  ///< whether it is over
    void Release();

   private:
    bool mIsIdle = true;
};

/// Keeps the numbers that nobody sees for the next hit.
class HurtPoolMgr : public SingletonBase<HurtPoolMgr> {
   public:
    std::shared_ptr<Hurt> Spawn(DamageNumber type, int32_t hurtNum, Vec3 pos);
    void PreLoad(DamageNumber type, int32_t count);
    void Despawn(std::shared_ptr<Hurt> hurt);

   protected:
    void onCreate() override;
    void OnDestory() override;

   private:
    static constexpr size_t Kinds = 5;
    static size_t placeOf(DamageNumber type) { return static_cast<size_t>(type) - 1; }
    std::shared_ptr<Hurt> make(DamageNumber type) const;
    std::array<std::vector<std::shared_ptr<Hurt>>, Kinds> mIdle;
    Ref<ui::Group> mHurtRoot, mMajorRoot;  ///< below all screens, the hero's numbers above the others
};

/// The numbers that are seen, each for half a second; while more than 60 are, no new ones come. And what else stands in the world.
class MapUIMgr : public SingletonBase<MapUIMgr> {
   public:
    std::vector<std::shared_ptr<MapUI>> mUILst;
    void AddHurtUI(DamageNumber type, int32_t hurtNum, Vec3 pos);
    void AddMapUI(const std::shared_ptr<MapUI>& one);
    void RemoveMapUI(const std::shared_ptr<MapUI>& one);
    void UpdatePos();
    void onUpdate(float dt);
    size_t liveCount() const { return mHurtLst.size(); }
    int64_t totalShown() const { return mTotalShown; }

   protected:
    void OnDestory() override;

   private:
    std::vector<std::shared_ptr<Hurt>> mHurtLst;
    int64_t mTotalShown = 0;
};

/// A layer below all screens, as large as the screen, which takes no touches.
ui::Group* addScreenLayer(const char* name);
/// Where a place of the world is seen on it. Nothing without a camera.
std::optional<Vec2> worldToUi(Vec3 pos);

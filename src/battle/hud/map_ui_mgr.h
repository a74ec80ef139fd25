#pragma once
#include <array>
#include <memory>
#include <optional>
#include <vector>

#include "foundation/singleton.h"
#include "platform/interface/ui.h"
#include "platform/math.h"

enum class HurtNumber : int32_t;

/// Something of the interface that stands at a place of the world.
struct MapUI : Object {
    virtual void Show() = 0;
    virtual void Hide() = 0;
    virtual void UpdatePos() = 0;  ///< the camera moved
};

/// A number that rises from somebody who is hit.
struct Hurt : Object, std::enable_shared_from_this<Hurt> {
    HurtNumber mType{1};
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
    std::shared_ptr<Hurt> Spawn(HurtNumber type, int32_t hurtNum, Vec3 pos);
    void PreLoad(HurtNumber type, int32_t count);
    void Despawn(std::shared_ptr<Hurt> hurt);

   protected:
    void onCreate() override;
    void OnDestory() override;

   private:
    static constexpr size_t Kinds = 5;
    static size_t placeOf(HurtNumber type) { return static_cast<size_t>(type) - 1; }
    std::shared_ptr<Hurt> make(HurtNumber type) const;
    std::array<std::vector<std::shared_ptr<Hurt>>, Kinds> mIdle;
    Ref<ui::Group> mHurtRoot, mMajorRoot;  ///< below all screens, the hero's numbers above the others
};

/// The numbers that are seen, each for half a second; while more than 60 are, no new ones come. And what else stands in the world.
class MapUIMgr : public SingletonBase<MapUIMgr> {
   public:
    std::vector<std::shared_ptr<MapUI>> mUILst;
    void AddHurtUI(HurtNumber type, int32_t hurtNum, Vec3 pos);
    void AddMapUI(const std::shared_ptr<MapUI>& one);
    void RemoveMapUI(const std::shared_ptr<MapUI>& one);
    void UpdatePos();
    void onUpdate(float dt);
    size_t live() const { return mHurtLst.size(); }
    int64_t shown() const { return mShown; }

   protected:
    void OnDestory() override;

   private:
    std::vector<std::shared_ptr<Hurt>> mHurtLst;
    int64_t mShown = 0;
};

/// A layer below all screens, as large as the screen, which takes no touches.
ui::Group* addLayer(const char* name);
/// Where a place of the world is seen on it. Nothing without a camera.
std::optional<Vec2> onScreen(Vec3 pos);

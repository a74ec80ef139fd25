#pragma once
#include <functional>
#include <memory>
#include <vector>

#include "platform/ui/ui.h"

/// How an element is fitted to the screen: not at all, by its size, by its scale, or by centring.
enum class AdaptedType { None, RelationFullScreen, ScaleFullScreen, Center };

/// A registered UI element with its original position, size and scale.
struct RegisterInfo : Object {
    std::string name;
    int32_t instId = 0;  ///< number of the registration, part of the default name
    int64_t hc = 0;      ///< unique id of the element
    AdaptedType adaptedType = AdaptedType::Center;
    bool useGlobalAdaptedType = true;
    float sx = 0, sy = 0, sw = 0, sh = 0, ssw = 1, ssh = 1;  ///< original position, size and scale
    Ref<ui::Element> go;
    std::string ToString() const;
};

/// Fits registered UI elements to the screen, and again when the screen size or `globalAdaptedType` changes. There is one
/// instance, created on first use.
class FguiAdapter : public Component {
   public:
    static FguiAdapter* Inst();
    static void DestroyInst();

    /// Fits an element from now on: by `globalAdaptedType`, or by `adaptedType` if `usingGlobalAdaptedType` is false.
    void Register(ui::Element* go, AdaptedType adaptedType = AdaptedType::Center, bool usingGlobalAdaptedType = true,
                  const std::string& name = {});
    void Unregister(ui::Element* go, bool recover = false);  ///< `recover`: restores the original position, size and scale
    void ForceAdaptAll();
    void AdaptSingle(ui::Element* go);

    AdaptedType globalAdaptedType = AdaptedType::Center;
    std::function<void()> OnRegisterChanged;
    std::vector<std::shared_ptr<RegisterInfo>> RegisterList;  ///< in order; keeps destroyed elements
    int32_t Count = 0;                                        ///< number of elements that are fitted

    void onAwake() override;
    void lateUpdate() override;
    void onDestroy() override;

   private:
    void adapt(const RegisterInfo& info) const;
    void takeStateFrom(FguiAdapter& earlier);
    void notifyChanged();
    OrderedMap<int64_t, std::shared_ptr<RegisterInfo>> mRegisterMap;
    std::vector<int64_t> mRemoveList;
    int32_t mInstCounter = 0;
    AdaptedType mLastGlobalType = AdaptedType::Center;
    int mLastWidth = 0, mLastHeight = 0;
};

/// The screen size in pixels for which the UI templates are designed.
struct DesignScreen : Component {
    static constexpr int32_t IdealWide = 1334, IdealHigh = 750;
};

/// Shows a texture that is not in a UI package. The code that loads the texture passes it to `OnLoadSuccess`.
class TextureLoader : public ui::Loader {
   public:
    ~TextureLoader() override { releaseTexture(); }
    void OnLoadSuccess(std::shared_ptr<Texture> texture);
    void OnLoadFail(const std::string& error);

   protected:
    void LoadExternal() override {}
    void FreeExternal(Texture& texture) override { --texture.references; }
};

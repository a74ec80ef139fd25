#pragma once
#include <functional>
#include <memory>
#include <vector>

#include "platform/ui/ui.h"

enum class AdaptedType { None, RelationFullScreen, ScaleFullScreen, Center };

/// An element that fits itself to the screen, and how it was before.
struct RegisterInfo : Object {
    std::string name;
    int32_t instId = 0;
    int64_t hc = 0;  ///< names the element for good
    AdaptedType adaptedType = AdaptedType::Center;
    bool useGlobalAdaptedType = true;
    float sx = 0, sy = 0, sw = 0, sh = 0, ssw = 1, ssh = 1;  ///< place, size and scale when it was registered
    Ref<ui::Element> go;
    std::string ToString() const;
};

/// Keeps registered elements fitted when the screen or the common way of fitting changes. There is one, made on first use.
class FguiAdapter : public Component {
   public:
    static FguiAdapter* Inst();
    static void DestroyInst();

    void Register(ui::Element* go, AdaptedType adaptedType = AdaptedType::Center, bool usingGlobalAdaptedType = true,
                  const std::string& name = {});
    void Unregister(ui::Element* go, bool recover = false);
    void ForceAdaptAll();
    void AdaptSingle(ui::Element* go);

    AdaptedType globalAdaptedType = AdaptedType::Center;
    std::function<void()> OnRegisterChanged;
    std::vector<std::shared_ptr<RegisterInfo>> RegisterList;  ///< in order, also those whose element is gone
    int32_t Count = 0;                                        ///< of those that are fitted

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
    AdaptedType mUsingGlobalType = AdaptedType::Center;
    int mLastWidth = 0, mLastHeight = 0;
};

/// The screen that the templates were drawn for.
struct DesignScreen : Component {
    static constexpr int32_t IdealWide = 1334, IdealHigh = 750;
};

/// Shows textures that come from outside the packages: whoever fetches them hands them over.
class TextureLoader : public ui::Loader {
   public:
    ~TextureLoader() override { releaseTexture(); }
    void OnLoadSuccess(std::shared_ptr<Texture> texture);
    void OnLoadFail(const std::string& error);

   protected:
    void LoadExternal() override {}
    void FreeExternal(Texture& texture) override { --texture.references; }
};

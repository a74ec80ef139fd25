#include <fmt/format.h>

#include <algorithm>
#include <set>

#include "battle/bullets/bullet.h"
#include "battle/core/game_consts.h"
#include "battle/core/types.h"
#include "config/tables/bullets.h"
#include "config/tables/resources.h"
#include "config/tables/skills.h"
#include "content_builder/content_builder.h"
#include "content_builder/table_validator.h"
#include "platform/files/assets.h"
#include "platform/files/storage.h"
#include "platform/scene/collision.h"
#include "platform/scene/template.h"

// Checks that the bundles contain the assets that tables name, and that bullets of heroes and monsters can hit each other.
namespace {
class ModelValidator {
   public:
    explicit ModelValidator(std::string out) : mOut(std::move(out)) {}
    std::vector<std::string> errors;

    void checkAll() {
        for (const auto row : ModelConfig::GetInstance().rows()) checkAsset(*row);
        for (const auto row : PositiveSkillConfig::GetInstance().rows())
            checkBulletModels({"PositiveSkillConfig", row->id, "bullets"}, row->bullets, "Monster");
        for (const auto row : MonsterSkillConfig::GetInstance().rows())
            checkBulletModels({"MonsterSkillConfig", row->id, "bullet"}, row->bullet, "Hero");
    }

   private:
    /// Returns a bundle of the built content, or null if there is none of this name.
    Bundle* bundle(const std::string& name) {
        const auto [entry, isNew] = mBundles.try_emplace(name);
        const std::string file = mOut + "/resources/" + bundleFile(name);
        if (isNew && fileExists(file)) entry->second = std::make_unique<Bundle>(file);
        return entry->second.get();
    }
    void checkAsset(const ModelCfgItem& row) {
        const std::string name = row.bundle.value_or(""), asset = row.asset.value_or("");
        const auto report = [&](const char* column, const std::string& message) {
            errors.push_back(formatError({"ModelConfig", row.id, column}, message));
        };
        if (name == "Resources") {
            if (!fileExists(mOut + "/package/Resources/" + asset))
                report("asset", fmt::format("{} is not shipped with the program", asset));
        } else if (const Bundle* const from = bundle(name); !from) {
            report("bundle", fmt::format("there is no bundle {} in bundles.json", name));
        } else if (!std::ranges::count(from->names(), asset)) {
            report("asset", fmt::format("there is no {} in {}", asset, name));
        }
    }

    /// Checks the bullets of a skill, and those that they trigger.
    void checkBulletModels(const CellRef& cell, const column::Ints& bullets, const std::string& targetLayer) {
        for (int32_t first : bullets ? *bullets : std::vector<int32_t>()) {
            std::set<int32_t> visited;
            for (int32_t id = first; id > 0 && visited.insert(id).second;) {
                const auto row = BulletConfig::GetInstance().GetConfigItem(id);
                const auto* const type = row ? TypeRegistry<IBulletBase>::find(row->type) : nullptr;
                if (!type) break;
                if (type->rules.hitsByCollider && row->modelId > 0 && !canHitLayer(row->modelId, targetLayer))
                    errors.push_back(formatError(cell, fmt::format("model {} of bullet {} has no collider that hits layer \"{}\"",
                                                                   row->modelId, id, targetLayer)));
                id = row->triggerbullet;
            }
        }
    }
    /// Returns whether a collider of the model hits this layer. Also true if the model cannot be loaded, which checkAsset
    /// reports.
    bool canHitLayer(int32_t model, const std::string& layer) {
        const auto [entry, isNew] = mHitLayers.try_emplace(model);
        if (isNew) entry->second = findHitLayers(model);
        return !entry->second || entry->second->contains(layer);
    }
    /// Returns the layers that the model's colliders hit, or nothing if the model cannot be loaded.
    std::optional<std::set<std::string>> findHitLayers(int32_t model) {
        const auto row = ModelConfig::GetInstance().GetConfigItem(model);
        Bundle* const from = row ? bundle(row->bundle.value_or("")) : nullptr;
        const auto asset = from ? std::dynamic_pointer_cast<Template>(from->load(row->asset.value_or(""))) : nullptr;
        if (!asset) return {};
        std::set<std::string> layers;
        collectHitLayers(asset->instantiate().transform(), layers);
        return layers;
    }
    static void collectHitLayers(const Transform& part, std::set<std::string>& layers) {
        if (const auto* collider = part.object().get<Collider>())
            layers.insert(collider->touches.begin(), collider->touches.end());
        for (const Transform* child : part.children()) collectHitLayers(*child, layers);
    }

    const std::string mOut;
    std::map<std::string, std::unique_ptr<Bundle>> mBundles;
    std::map<int32_t, std::optional<std::set<std::string>>> mHitLayers;
};
}  // namespace

std::vector<std::string> validateModels(const std::string& out) {
    GameConsts::initConsts();
    ModelValidator validator(out);
    validator.checkAll();
    return std::move(validator.errors);
}

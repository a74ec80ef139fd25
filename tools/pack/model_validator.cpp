/*
 * Follows the references of the loaded tables into a packed folder and collects one line for each
 * that leads nowhere or cannot work. Model rows are resolved first, each to a loose file or to an
 * asset in a bundle. Then the bullets of the skills are followed from one to the next, and the
 * layers that their figures' colliders touch are compared with the layer of the opposing side.
 * Both passes share the opened bundles, and the layers of a figure are gathered once per model id.
 * The tables must be loaded before.
 */
#include <fmt/format.h>

#include <algorithm>
#include <set>

#include "battle/bullets/bullet.h"
#include "battle/core/game_consts.h"
#include "battle/core/types.h"
#include "config/tables/bullets.h"
#include "config/tables/resources.h"
#include "config/tables/skills.h"
#include "pack/content_builder.h"
#include "pack/table_validator.h"
#include "platform/files/assets.h"
#include "platform/files/storage.h"
#include "platform/scene/collision.h"
#include "platform/scene/template.h"

// What the tables name in the packed bundles: whether it is there, and whether the shots of either side touch the other one.
namespace {
class ModelValidator {
   public:
    explicit ModelValidator(std::string out) : mOut(std::move(out)) {}
    std::vector<std::string> faults;

    void checkAll() {
        for (const auto row : ModelConfig::GetInstance().rows()) checkAsset(*row);
        for (const auto row : PositiveSkillConfig::GetInstance().rows())
            checkBulletModels({"PositiveSkillConfig", row->id, "bullets"}, row->bullets, "Monster");
        for (const auto row : MonsterSkillConfig::GetInstance().rows())
            checkBulletModels({"MonsterSkillConfig", row->id, "bullet"}, row->bullet, "Hero");
    }

   private:
    /// Null for a bundle that nobody packed.
    Bundle* bundle(const std::string& name) {
        // A miss is remembered too: the new entry stays null, so the folder is asked only once for
        // each name.
        const auto [known, isNew] = mBundles.try_emplace(name);
        const std::string file = mOut + "/resources/" + bundleFile(name);
        if (isNew && fileExists(file)) known->second = std::make_unique<Bundle>(file);
        return known->second.get();
    }
    void checkAsset(const ModelCfgItem& row) {
        const std::string name = row.bundle.value_or(""), asset = row.asset.value_or("");
        const auto report = [&](const char* column, const std::string& what) {
            faults.push_back(formatError({"ModelConfig", row.id, column}, what));
        };
        // This name stands for loose files under OUT/package, so no bundle is opened for it.
        if (name == "Resources") {
            if (!fileExists(mOut + "/package/Resources/" + asset)) report("asset", fmt::format("the program comes without {}", asset));
        } else if (const Bundle* const known = bundle(name); !known) {
            report("bundle", fmt::format("bundles.json has no {}", name));
        } else if (!std::ranges::count(known->names(), asset)) {
            report("asset", fmt::format("there is no {} in {}", asset, name));
        }
    }

    /// With all that follows them.
    void checkBulletModels(const CellRef& place, const column::Ints& bullets, const std::string& foe) {
        for (int32_t first : bullets ? *bullets : std::vector<int32_t>()) {
            // Bullets may trigger each other in a circle: with 5 triggering 7 and 7 triggering 5,
            // the second insert of 5 fails and the walk ends. The set starts anew for each first
            // bullet.
            std::set<int32_t> seen;
            for (int32_t id = first; id > 0 && seen.insert(id).second;) {
                const auto row = BulletConfig::GetInstance().GetConfigItem(id);
                const auto* const kind = row ? TypeRegistry<IBulletBase>::find(row->type) : nullptr;
                // A bullet without a row or a registered type ends the chain here without a line
                // of its own.
                if (!kind) break;
                if (kind->rules.hitsByCollider && row->modelId > 0 && !canHitLayer(row->modelId, foe))
                    faults.push_back(formatError(place, fmt::format("the figure {} of bullet {} touches no \"{}\"", row->modelId, id, foe)));
                id = row->triggerbullet;
            }
        }
    }
    /// Whether a collider of this figure seeks that layer. What cannot be loaded is said elsewhere.
    bool canHitLayer(int32_t model, const std::string& layer) {
        const auto [known, isNew] = mHitLayers.try_emplace(model);
        if (isNew) known->second = findHitLayers(model);
        // No value means that the figure could not be loaded, which passes. An empty set fails for
        // every layer: the figure was loaded, but none of its colliders touches anything.
        return !known->second || known->second->contains(layer);
    }
    std::optional<std::set<std::string>> findHitLayers(int32_t model) {
        const auto row = ModelConfig::GetInstance().GetConfigItem(model);
        Bundle* const from = row ? bundle(row->bundle.value_or("")) : nullptr;
        // The cast gives null for an asset of another class, which then counts as not loaded.
        const auto figure = from ? std::dynamic_pointer_cast<Template>(from->load(row->asset.value_or(""))) : nullptr;
        if (!figure) return {};
        std::set<std::string> all;
        collect(figure->instantiate().transform(), all);
        return all;
    }
    // Gathers the layers of the whole tree, so one fitting collider on any child is enough for the
    // figure.
    static void collect(const Transform& part, std::set<std::string>& all) {
        if (const auto* shape = part.object().get<Collider>()) all.insert(shape->touches.begin(), shape->touches.end());
        for (const Transform* child : part.children()) collect(*child, all);
    }

    const std::string mOut;
    std::map<std::string, std::unique_ptr<Bundle>> mBundles;
    std::map<int32_t, std::optional<std::set<std::string>>> mHitLayers;
};
}  // namespace

std::vector<std::string> validateModels(const std::string& out) {
    GameConsts::initConsts();
    ModelValidator models(out);
    models.checkAll();
    return std::move(models.faults);
}

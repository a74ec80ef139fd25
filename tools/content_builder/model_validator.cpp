/*
 * Cross-checks the loaded config tables against the archives that the build wrote, and returns a
 * message for each mismatch. validateModels opens the .ab files below resources through a
 * ModelValidator, whose checkAll feeds table rows to the single checks. Checks that look inside a
 * model share instance(), which loads its template once, instantiates it below an inactive parent
 * and keeps the result by model id. Findings gather in one list, except errors inside UI
 * components, which go to the log. The tables must be loaded and a Loop must exist before the
 * call, as in findTableErrors.
 */
#include <fmt/format.h>

#include <algorithm>
#include <set>

#include "assets/pool_data_mgr.h"
#include "battle/bullets/bullet.h"
#include "battle/core/game_consts.h"
#include "battle/core/types.h"
#include "config/tables.h"
#include "content_builder/content_builder.h"
#include "content_builder/table_validator.h"
#include "platform/class.h"
#include "platform/files/assets.h"
#include "platform/files/storage.h"
#include "platform/log.h"
#include "platform/scene/collision.h"
#include "platform/scene/effect.h"
#include "platform/scene/template.h"
#include "platform/text.h"
#include "platform/ui/element.h"
#include "platform/ui/font.h"
#include "platform/ui/package.h"

// Checks that the bundles contain the assets that tables name, that models have the components that the battle needs, and that
// bullets of heroes can hit monsters and those of monsters heroes.
namespace {
// Tables with a column `modelId`, and the component that the templates of these models need.
constexpr struct {
    // The component must be a name that findClass knows, because checkComponents dereferences the
    // result directly.
    const char *table, *component;
} ModelComponents[] = {
    {"EffectConfig", "EffectItem"},   {"HeroConfig", "LogicHero"}, {"MapPropConfig", "PropItem"},
    {"MonsterConfig", "LogicMonster"}, {"PetConfig", "LogicPet"},
};

// Columns with the model id of another kind of asset, and the folder with assets of this kind.
constexpr struct {
    // The folder is compared as a prefix of the asset name, so its final slash matters: without
    // it, "sounds" would also accept "soundsets/a".
    const char *table, *column, *folder;
} AssetFolders[] = {
    {"AudioConfig", "modelId", "sounds/"}, {"MapConfig", "modelId", "scenes/"}, {"VideoConfig", "resid", "videos/"},
};

class ModelValidator {
   public:
    explicit ModelValidator(std::string out) : mOut(std::move(out)) {
        // The keys are paths relative to resources, such as "heroes.ab". The filter passes over
        // the other output there, such as Lua.bin, the manifests and the pages.
        for (const std::string& file : listFiles(mOut + "/resources"))  // all, because templates refer to assets of other bundles
            if (file.ends_with(".ab")) mBundles[file] = std::make_unique<Bundle>(mOut + "/resources/" + file);
    }
    std::vector<std::string> errors;

    void checkAll() {
        // Reports models whose bundle or asset is missing. The checks below that need an object
        // skip such a model without a message of their own.
        for (const auto row : ModelConfig::GetInstance().rows()) checkAsset(*row);
        for (const auto& [table, component] : ModelComponents) checkComponents(table, component);
        for (const auto& [table, column, folder] : AssetFolders) checkFolder(table, column, folder);
        for (const auto row : UIBundleConfig::GetInstance().rows()) checkUiPackage(*row);
        for (const auto row : UIResConfig::GetInstance().rows()) checkIcon(*row);
        // Each skill table is paired with the layer of the opposing side: PositiveSkillConfig must
        // hit "Monster", MonsterSkillConfig must hit "Hero".
        for (const auto row : PositiveSkillConfig::GetInstance().rows())
            checkBulletModels({"PositiveSkillConfig", row->id, "bullets"}, row->bullets, "Monster");
        for (const auto row : MonsterSkillConfig::GetInstance().rows())
            checkBulletModels({"MonsterSkillConfig", row->id, "bullet"}, row->bullet, "Hero");
        for (const auto row : BulletConfig::GetInstance().rows())
            checkEffectEnds({"BulletConfig", row->id, "hiteffect"}, row->hiteffect);
        // Only rows of this pool type have their effectId checked; the others are passed over.
        for (const auto row : MapPropConfig::GetInstance().rows())
            if (row->poolType == static_cast<int32_t>(PoolEnum::MapBuffProp))
                checkEffectEnds({"MapPropConfig", row->id, "effectId"}, row->effectId);
    }

   private:
    /// Returns a bundle of the built content, or null if there is none of this name.
    Bundle* bundle(const std::string& name) const {
        // bundleFile lowers the case and adds the extension, so "Heroes" finds the key
        // "heroes.ab".
        const auto found = mBundles.find(bundleFile(name));
        return found == mBundles.end() ? nullptr : found->second.get();
    }
    void checkAsset(const ModelCfgItem& row) {
        const std::string name = row.bundle.value_or(""), asset = row.asset.value_or("");
        const auto report = [&](const char* column, const std::string& message) {
            errors.push_back(formatError({"ModelConfig", row.id, column}, message));
        };
        // The build writes the files of Resources singly to the package folder and makes no .ab
        // archive of them, so a lookup in mBundles would fail for them.
        if (name == "Resources") {
            if (!fileExists(mOut + "/package/Resources/" + asset))
                report("asset", fmt::format("{} is not shipped with the program", asset));
        } else if (const Bundle* const from = bundle(name); !from) {
            // A row without a bundle also ends here, since its name becomes "".
            report("bundle", fmt::format("there is no bundle {} in bundles.json", name));
        } else if (!std::ranges::count(from->names(), asset)) {
            // Compares only with the list of names in the bundle; the asset is not loaded here.
            report("asset", fmt::format("bundle {} has no file {}", name, asset));
        }
    }

    // Reads a column that is known only by its name. The table must have this column with the type
    // column::Int, because the search result and the value are dereferenced directly.
    static int32_t modelIn(const ConfigItem& row, std::string_view column) {
        return *std::ranges::find(row.columns(), column, &Column::name)->get<column::Int>(row);
    }
    void checkFolder(const char* table, const char* column, const char* folder) {
        for (const auto& [id, row] : ConfigRes::configRes().at(table)->mCfgDict) {
            // An id without a row in ModelConfig is skipped here. An AudioConfig row whose model
            // has the asset "scenes/a.json" is reported, because it does not start with "sounds/".
            const auto model = ModelConfig::GetInstance().GetConfigItem(modelIn(*row, column));
            if (model && !model->asset.value_or("").starts_with(folder))
                errors.push_back(formatError({table, id, column}, fmt::format("needs a file in {}, but model {} is {}", folder,
                                                                             model->id, model->asset.value_or(""))));
        }
    }

    /// Checks that the models in the column `modelId` have a component.
    void checkComponents(const char* table, const char* component) {
        for (const auto& [id, row] : ConfigRes::configRes().at(table)->mCfgDict) {
            const int32_t model = modelIn(*row, "modelId");
            // An id of 0 or less counts as no model and is not looked up.
            const SceneObject* const object = model > 0 ? instance(model) : nullptr;
            if (object && !findComponent(*object, *findClass(component)))
                errors.push_back(formatError({table, id, "modelId"},
                                             fmt::format("model {} has no component `{}`", model, component)));
        }
    }

    /// Builds all components of a UI package. Errors in them are logged.
    void checkUiPackage(const UIBundleCfgItem& row) {
        const std::string name = row.pkg.value_or("");
        const ui::Package* const package = ui::Package::find(name);
        if (!package) errors.push_back(formatError({"UIBundleConfig", row.id, "pkg"}, "there is no package " + name));
        // The built component is discarded, and nothing is added to `errors`. The LogListener in
        // main.cpp notices the logged error and makes the run end with BuildHasErrors. Without a
        // package the loop runs over an empty list.
        for (const std::string& component : package ? package->components() : std::vector<std::string>())
            tryRun("ui", [&] { ui::Package::build("ui://" + name + "/" + component); });
    }

    void checkIcon(const UIResCfgItem& row) {
        constexpr std::string_view Character = "glyph://";
        const std::string icon = row.icon.value_or("");
        std::string_view character(icon);
        if (icon.starts_with(Character)) character.remove_prefix(Character.size());
        // takeCharacter has to run before empty(): it takes the character off the front of the
        // view, and anything left over makes the icon invalid.
        const bool exists = icon.starts_with(Character) ? Fonts::get().isIcon(takeCharacter(character)) && character.empty()
                                                        : ui::Package::definitionOf(icon) || ui::Package::texture(icon);
        if (!exists)
            errors.push_back(formatError({"UIResConfig", row.id, "icon"},
                                         "\"" + icon + "\" is neither glyph:// with a coloured character nor an image of a UI "
                                         "package"));
    }

    /// Checks the bullets of a skill, and those that they trigger.
    void checkBulletModels(const CellRef& cell, const column::Ints& bullets, const std::string& targetLayer) {
        for (int32_t first : bullets ? *bullets : std::vector<int32_t>()) {
            // The set is new for each first bullet, so a bullet that two chains share can give the
            // same message twice; main.cpp prints it once.
            std::set<int32_t> visited;
            // Follows triggerbullet until the id is 0 or less or was already visited. If bullet 5
            // triggers 7 and 7 triggers 5, the loop checks 5 and 7 and stops when 5 cannot be
            // inserted again.
            for (int32_t id = first; id > 0 && visited.insert(id).second;) {
                const auto row = BulletConfig::GetInstance().GetConfigItem(id);
                const auto* const type = row ? TypeRegistry<IBulletBase>::find(row->type) : nullptr;
                // A missing row or an unknown type ends the chain without a message here.
                if (!type) break;
                // Bullets that do not hit by collider, or have no model, need no collider, but the
                // bullets that they trigger are still checked.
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
        const SceneObject* const object = instance(model);
        return !object || hitsLayer(object->transform(), layer);
    }
    // Searches the part and then its children recursively; one collider with the layer in
    // `touches` is enough, at whatever depth.
    static bool hitsLayer(const Transform& part, const std::string& layer) {
        const auto* const collider = part.object().get<Collider>();
        return (collider && std::ranges::count(collider->touches, layer)) ||
               std::ranges::any_of(part.children(), [&](const Transform* child) { return hitsLayer(*child, layer); });
    }
    /// Reports an effect that repeats although nothing ends it.
    void checkEffectEnds(const CellRef& cell, int32_t id) {
        const auto row = EffectConfig::GetInstance().GetConfigItem(id);
        // An effect id without a row, or a model that cannot be loaded, leaves `effect` null and
        // is passed over.
        const SceneObject* const object = row ? instance(row->modelId) : nullptr;
        const Effect* const effect = object ? object->getInChildren<Effect>() : nullptr;
        if (effect && effect->loops)
            errors.push_back(formatError(cell, fmt::format("effect {} repeats and would never end", id)));
    }
    /// Returns an inactive object of the model, or null if the model cannot be loaded.
    const SceneObject* instance(int32_t model) {
        // The new entry starts as null and stays so if loading fails, so a broken model is tried
        // only once.
        const auto [entry, isNew] = mInstances.try_emplace(model);
        if (!isNew) return entry->second;
        const auto row = ModelConfig::GetInstance().GetConfigItem(model);
        // A model of Resources gives null too, because no .ab archive exists for it. Its
        // components, colliders and effects are therefore not examined.
        Bundle* const from = row ? bundle(row->bundle.value_or("")) : nullptr;
        // An asset of another kind than Template, such as a sound, becomes null in the cast.
        const auto asset = from ? std::dynamic_pointer_cast<Template>(from->load(row->asset.value_or(""))) : nullptr;
        return entry->second = asset ? &asset->instantiate(&mParent.transform()) : nullptr;
    }

    const std::string mOut;
    std::map<std::string, std::unique_ptr<Bundle>> mBundles;  // by their file names
    SceneObject& mParent = SceneObject::createDeferred("models", nullptr, false);  // inactive, so that no component starts
    std::map<int32_t, const SceneObject*> mInstances;
};
}  // namespace

std::vector<std::string> validateModels(const std::string& out) {
    GameConsts::initConsts();
    ModelValidator validator(out);
    validator.checkAll();
    // A member of a local object is not moved implicitly on return, so without std::move the list
    // would be copied.
    return std::move(validator.errors);
}

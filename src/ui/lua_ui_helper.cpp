#include "assets/bundle_mgr.h"
#include "config/tables/resources.h"
#include "platform/class_binding.h"
#include "platform/ui/ui.h"

/// Loads UI packages from asset bundles for scripts.
struct LuaUIHelper : Object {
    using Column = column::Text UIBundleCfgItem::*;

    /// Returns the package of the first row of `UIBundleConfig` with this value in `column`; null without a row or its
    /// bundle.
    static ui::Package* add(Column column, const std::string& value) {
        for (const auto& [id, item] : UIBundleConfig::GetInstance().mCfgDict) {
            const auto& row = static_cast<const UIBundleCfgItem&>(*item);
            if (row.*column != value) continue;
            if (!BundleMgr::GetInstance().LoadBundle(row.bundle.value_or(""))) return nullptr;
            return ui::Package::find(row.pkg.value_or(""));
        }
        return nullptr;
    }
};

static ClassBinding<LuaUIHelper> luaUIHelper("LuaUIHelper", {
    {"AddPackageByName", +[](const std::string& name) { return LuaUIHelper::add(&UIBundleCfgItem::pkg, name); }},
    {"AddPackageById", +[](const std::string& id) { return LuaUIHelper::add(&UIBundleCfgItem::pkgid, id); }},
});

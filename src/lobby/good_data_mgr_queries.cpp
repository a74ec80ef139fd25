// The queries of GoodDataMgr for the materials of an advance, for pills and for seeds.
#include "config/tables/alchemy.h"
#include "lobby/good_data_mgr.h"
#include "lobby/record_merger.h"
#include "platform/stable_sort.h"

// An exclusive limit: a target with 2 stars accepts a material with 2, since 2 + 2 is below 5, but
// not one with 3.
static constexpr int32_t MaxStars = 5;

static void append(GoodList& into, const GoodList& from) { into.insert(into.end(), from.begin(), from.end()); }

/// Adds one entry for each unit that is taken from a stack.
static void appendUnits(GoodList& into, const std::shared_ptr<GoodBase>& stack, int64_t units) {
    // A count of 0 or less adds nothing, so a caller may pass a difference that has dropped below
    // zero.
    for (; units > 0; --units) into.push_back(stack);
}

// Other items than equipment are advanced with units of their own stack. Equipment takes other
// pieces of the same row and quality from the bag, and special material only fills what they leave
// open.
GoodList GoodDataMgr::GetEquipAdvances(const NonNullPtr<GoodBase>& target, int32_t star) const {
    GoodList materials;
    if (target->equipSlot() < 1) {
        // With `mEquipAdvanceNum` at 2, a stack of 2 gives one entry and a stack of 3 gives two.
        if (const auto stack = GetGoodByQuality(target->mResId, target->mQuality))
            appendUnits(materials, stack, std::min<int64_t>(mEquipAdvanceNum, int64_t{stack->mNum} - 1));  // one is the target
        return materials;
    }
    // Lists every suitable piece, so the result can hold more entries than an advance takes. The
    // target itself is excluded by its id.
    materials = filterRecords(stacksOf(target->mResId), [&](const GoodBase& good) {
        return good.mQuality == target->mQuality && good.mId != target->mId && dynamic_cast<const GoodEquip*>(&good) &&
               int64_t{good.Star()} + star < MaxStars;
    });
    // Signed on purpose: three pieces for two places give -1, which means that no special material
    // is needed.
    const int64_t missing = mEquipAdvanceNum - std::ssize(materials);
    if (target->mQuality <= 3) {
        if (const auto special = missing > 0 ? GetGoodByQuality(mSpecialId, target->mQuality) : nullptr)
            appendUnits(materials, special, std::min<int64_t>(special->mNum, missing));
    } else if (materials.empty()) {
        // From quality 4 on, special material is offered only if no piece was found, and as a
        // single entry whatever the size of its stack.
        const GoodList& specials = stacksOf(mSpecialAdvanceId);
        if (!specials.empty() && specials.front()->mNum > 0) materials.push_back(specials.front());
    }
    return materials;
}

GoodList GoodDataMgr::GetAdvanceEquips() const {
    GoodList all = itemsInCategories(Equipment, Equipment, false);
    append(all, stacksOf(mSpecialId));
    append(all, stacksOf(mSpecialAdvanceId));
    return all;
}

// The special materials stay behind the equipment in this direction too.
GoodList GoodDataMgr::GetReverseAdvanceEquips() const {
    GoodList all = itemsInCategories(Equipment, Equipment, true);
    const GoodList& specials = stacksOf(mSpecialId);
    all.insert(all.end(), specials.rbegin(), specials.rend());
    append(all, stacksOf(mSpecialAdvanceId));
    return all;
}

// Unlike `GetAdvanceEquips`, this leaves out the special materials and pieces that already have 5
// stars.
GoodList GoodDataMgr::GetAdvanceEquipsByType(int32_t slot) const {
    return filterRecords(itemsInCategories(Equipment, Equipment, false), [&](const GoodBase& good) {
        return good.equipSlot() == slot && dynamic_cast<const GoodEquip*>(&good) && good.Star() < MaxStars;
    });
}

// Joining two sorted lists does not give a sorted one, so the joined copy is sorted again. The
// bag's own lists stay as they are.
GoodList GoodDataMgr::GetSpecials(bool reverse) const {
    GoodList all = stacksOf(mSpecialId);
    append(all, stacksOf(mSpecialAdvanceId));
    stableSort(all, reverse ? reversesortEquips : sortEquips);
    return all;
}

// Walks the whole bag, not the sorted lists, so the result is not ordered by quality.
GoodList GoodDataMgr::GetMedicinesByType(int32_t type) const {
    return filterRecords(mDataDict, [&](const GoodBase& good) { return good.mType == static_cast<ItemType>(type); });
}

static std::shared_ptr<DrugCfgItem> drugRow(const GoodBase& good) {
    return DrugConfig::GetInstance().GetConfigItem(good.mResId);
}

GoodList GoodDataMgr::GetMedicinesByLevel(int32_t type, int32_t tier) const {
    // Lower tiers count as well: tier 2 keeps rows with a `costState` of 0, 1 or 2. Items without
    // a row are dropped.
    return filterRecords(GetMedicinesByType(type), [&](const GoodBase& good) {
        const auto drug = drugRow(good);
        if (!drug) return false;
        Log::d("resid=", good.mResId, "level=", drug->costState);
        return drug->costState <= tier;
    });
}

GoodList GoodDataMgr::GetCurLevelDrug(int32_t heroLevel) const {
    GoodList all;
    const auto row = DrugLevelConfig::GetInstance().GetConfigItem(heroLevel);
    if (!row || !row->costDurgs) return all;
    // The order follows the ids in the configuration row. An id that the bag does not hold adds
    // nothing.
    for (const int32_t id : *row->costDurgs) append(all, stacksOf(id));
    return all;
}

GoodList GoodDataMgr::GetCultDrugs(int32_t tier) const {
    GoodList pills = filterRecords(GetMedicinesByType(int32_t(ItemType::MediExp)), [&](const GoodBase& good) {
        const auto drug = drugRow(good);
        if (!drug) return false;
        Log::d("cfg=", drug->ToString());
        return drug->costState <= tier;
    });
    // The comparison needs no null check, because the filter above has dropped items without a
    // row. The highest `drugSort` comes first.
    stableSort(pills, [](const NonNullPtr<GoodBase>& a, const NonNullPtr<GoodBase>& b) {
        return drugRow(*a)->drugSort > drugRow(*b)->drugSort;
    });
    return pills;
}

// Matches the tier exactly: 2 gives only rows with a `costState` of 2, whereas
// `GetMedicinesByLevel` would also return those of 0 and 1.
GoodList GoodDataMgr::GetPropertyByLevel(int32_t tier) const {
    Log::d("level=", tier);
    return filterRecords(GetMedicinesByType(int32_t(ItemType::MediProperty)), [&](const GoodBase& good) {
        const auto* drug = dynamic_cast<const DrugCfgItem*>(good.mCfg.get());
        return drug && drug->costState == tier;
    });
}

// A `plantState` gets its entry with its first seed, so no list in the result is empty.
OrderedMap<int32_t, GoodList> GoodDataMgr::GetSeedTree() const {
    OrderedMap<int32_t, GoodList> tree;
    for (const auto& good : GetMedicinesByType(int32_t(ItemType::Seed)))
        if (const auto* seed = dynamic_cast<const SeedCfgItem*>(good->mCfg.get()))
            tree[seed->plantState].push_back(good);
    return tree;
}

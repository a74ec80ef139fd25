#pragma once
#include "battle/core/type_binding.h"
#include "battle/skills/hero_skill.h"
#include "battle/skills/types.h"

/// How scripts write a field of which no more may be than the game bears.
inline constexpr FieldType countType{fieldType<int32_t>.push, [](lua_State* L, int i, void* field) {
    *static_cast<int32_t*>(field) = clampCount(Conv<int32_t>::get(L, i));
}};

/// What a cast counts for itself. Its slot says how it begins.
inline bool isCastField(std::string_view field) { return field == "mTime" || field == "mInterval" || field == "mCrit"; }

/// The rows of a class, and those of its `params`. An object shows how far inside it they are.
template <class T>
std::vector<Member> paramMembers(const UpgradableFields& fields, std::vector<Member> rows) {
    T one;
    const auto* const start = reinterpret_cast<const char*>(static_cast<const Object*>(&one));
    for (const UpgradableField& field : fields) {
        if (std::derived_from<T, Cast> && isCastField(field.name)) continue;
        std::visit([&]<class F>(F SkillParams::*place) {
            rows.push_back({field.name, field.isCount() ? countType : fieldType<F>, reinterpret_cast<const char*>(&(one.params.*place)) - start});
        }, field.place);
    }
    return rows;
}

/// The cast and its slot, mostly `Skill_FeiJian` and `Skill_FeiJian_Data`.
struct SkillNames {
    std::string cast, slot;
    SkillNames(const char* name) : cast(name), slot(cast + "_Data") {}
    SkillNames(const char* ofCast, const char* ofSlot) : cast(ofCast), slot(ofSlot) {}
};

/// Makes a skill known that the hero can hold. A row for each field of `Cast::params` has its name for scripts and the upgrades that
/// change it; behind them stands what scripts can see of a cast itself, and rows that several skills have in common:
///     Slot<Skill_FeiJian> feiJian(EHeroSkillType::FeiJianShu, "Skill_FeiJian", {
///         {"mPierceCount", &FeiJianParams::mPierceCount, add(PierceCount)},
///         {"mBoom", &FeiJianParams::mBoom, on(Boom)},
///     }, {FIELDS(Skill_FeiJian, mInterval)});
template <class Cast>
struct SkillBinding {
    SkillBinding(EHeroSkillType type, const SkillNames& names, UpgradableFields fields, std::vector<Member> ofCast = {}, const UpgradableFields& common = {}) {
        using Data = SkillSlot<Cast>;
        fields.insert(fields.end(), common.begin(), common.end());
        BattleClassBinding<Cast, HeroSkillBase>(names.cast.c_str(), paramMembers<Cast>(fields, std::move(ofCast)));
        BattleClassBinding<Data, PositiveSkillData>(names.slot.c_str(), paramMembers<Data>(fields, {}));
        Data::sFields = std::move(fields);
        TypeRegistry<PositiveSkillData>::add<Data>(type, names.slot.c_str());
    }
};

#pragma once
#include "battle/core/type_binding.h"
#include "battle/skills/hero_skill.h"
#include "battle/skills/types.h"

/// Whether a cast has a member of this name itself. The field in `params` then is its initial value, which only the slot shows.
inline bool isCastField(std::string_view field) { return field == "mTime" || field == "mInterval" || field == "mCrit"; }

/// Returns the members of a class for scripts, with the fields of its `params`. Reads their offsets from an object.
template <class T>
std::vector<Member> paramMembers(const UpgradableFields& fields, std::vector<Member> members) {
    T object;
    const auto* const start = reinterpret_cast<const char*>(static_cast<const Object*>(&object));
    for (const UpgradableField& field : fields) {
        if (std::derived_from<T, Cast> && isCastField(field.name)) continue;
        std::visit([&]<class F>(F SkillParams::*member) {
            const ptrdiff_t offset = reinterpret_cast<const char*>(&(object.params.*member)) - start;
            members.push_back({field.name, fieldType<F>, offset});
        }, field.member);
    }
    return members;
}

/// The names of a cast and its slot for scripts, usually `Skill_FeiJian` and `Skill_FeiJian_Data`.
struct SkillNames {
    std::string cast, slot;
    SkillNames(const char* name) : cast(name), slot(cast + "_Data") {}
    SkillNames(const char* ofCast, const char* ofSlot) : cast(ofCast), slot(ofSlot) {}
};

/// Registers a skill that the hero can learn. Each field of `Cast::params` has its name for scripts and the upgrades that change
/// it. `ofCast` are the members of the cast itself, and other names that it has for `params`; `common` are fields that several
/// skills share:
///     SkillBinding<Skill_FeiJian> feiJian(EHeroSkillType::FeiJianShu, "Skill_FeiJian", {
///         {"mPierceCount", &FeiJianParams::mPierceCount, add(PierceCount)},
///         {"mBoom", &FeiJianParams::mBoom, enable(Boom)},
///     }, {FIELDS(Skill_FeiJian, mInterval)});
template <class Cast>
struct SkillBinding {
    SkillBinding(EHeroSkillType type, const SkillNames& names, UpgradableFields fields, std::vector<Member> ofCast = {},
                 const UpgradableFields& common = {}) {
        using Data = SkillSlot<Cast>;
        fields.insert(fields.end(), common.begin(), common.end());
        BattleClassBinding<Cast, HeroSkillBase>(names.cast.c_str(), paramMembers<Cast>(fields, std::move(ofCast)));
        BattleClassBinding<Data, PositiveSkillData>(names.slot.c_str(), paramMembers<Data>(fields, {}));
        Data::sFields = std::move(fields);
        TypeRegistry<PositiveSkillData>::add<Data>(type, names.slot.c_str());
    }
};

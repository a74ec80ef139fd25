#pragma once
#include "battle/define.h"
#include "battle/skills/hero_skill.h"
#include "battle/skills/kinds.h"

/// How scripts write a field of which no more may be than the game bears.
inline constexpr FieldType countType{fieldType<int32_t>.push, [](lua_State* L, int i, void* field) {
    *static_cast<int32_t*>(field) = bearable(Conv<int32_t>::get(L, i));
}};

/// What a cast counts for itself. Its slot says how it begins.
inline bool isOfCast(std::string_view field) { return field == "mTime" || field == "mInterval" || field == "mCrit"; }

/// The rows of a class, and those of its `ups`. An object shows how far inside it they are.
template <class T>
std::vector<Member> withUps(const UpsFields& fields, std::vector<Member> rows) {
    T one;
    const auto* const start = reinterpret_cast<const char*>(static_cast<const Object*>(&one));
    for (const UpsField& field : fields) {
        if (std::derived_from<T, Cast> && isOfCast(field.name)) continue;
        std::visit([&]<class F>(F SkillUps::*place) {
            rows.push_back({field.name, field.isCount() ? countType : fieldType<F>, reinterpret_cast<const char*>(&(one.ups.*place)) - start});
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

/// Makes a skill known that the hero can hold. A row for each field of `Cast::ups` has its name for scripts and the upgrades that
/// change it; behind them stands what scripts can see of a cast itself, and rows that several skills have in common:
///     Slot<Skill_FeiJian> feiJian(EHeroSkillType::FeiJianShu, "Skill_FeiJian", {
///         {"mPierceCount", &FeiJianUps::mPierceCount, add(PierceCount)},
///         {"mBoom", &FeiJianUps::mBoom, on(Boom)},
///     }, {FIELDS(Skill_FeiJian, mInterval)});
template <class Cast>
struct Slot {
    Slot(EHeroSkillType type, const SkillNames& names, UpsFields fields, std::vector<Member> ofCast = {}, const UpsFields& common = {}) {
        using Data = SlotData<Cast>;
        fields.insert(fields.end(), common.begin(), common.end());
        DefineOfBattle<Cast, HeroSkillBase>(names.cast.c_str(), withUps<Cast>(fields, std::move(ofCast)));
        DefineOfBattle<Data, PositiveSkillData>(names.slot.c_str(), withUps<Data>(fields, {}));
        Data::sFields = std::move(fields);
        Kinds<PositiveSkillData>::add<Data>(type, names.slot.c_str());
    }
};

#pragma once
#include <variant>

#include "battle/define.h"
#include "battle/skills/hero_skill.h"

/// What scripts know of a slot beside what all have: the names of its `ups`.
///     static DefineSlot<SlotData<Skill_FeiJian>> feiJianData("Skill_FeiJian_Data", {{"mCount", &FeiJianUps::mCount}});
template <class Data>
struct DefineSlot {
    using Ups = decltype(Data::ups);
    struct Field {
        const char* name;
        std::variant<int32_t Ups::*, float Ups::*, bool Ups::*> place;
    };
    DefineSlot(const char* name, std::initializer_list<Field> fields, std::vector<Member> others = {}) {
        for (const Field& field : fields) others.push_back(std::visit([&](auto place) { return row(field.name, place); }, field.place));
        DefineOfBattle<Data, PositiveSkillData>(name, std::move(others));
    }

   private:
    template <class T>
    static Member row(const char* name, T Ups::*place) {
        Data* const data = reinterpret_cast<Data*>(4096);  // only for the distance
        return {name, fieldType<T>, reinterpret_cast<char*>(&(data->ups.*place)) - reinterpret_cast<char*>(static_cast<Object*>(data))};
    }
};

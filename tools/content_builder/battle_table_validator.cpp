#include <fmt/format.h>

#include <algorithm>
#include <array>
#include <set>
#include <string_view>

#include "battle/ai/tree.h"
#include "battle/buffs/buff.h"
#include "battle/buffs/types.h"
#include "battle/bullets/bullet.h"
#include "battle/bullets/types.h"
#include "battle/core/game_consts.h"
#include "battle/map/map_data.h"
#include "battle/map_events/event_binding.h"
#include "battle/monster_skills/monster_skill.h"
#include "battle/passives/passive.h"
#include "battle/passives/types.h"
#include "battle/skills/hero_skill.h"
#include "config/tables.h"
#include "content_builder/table_validator.h"
#include "platform/files/json.h"

// Checks the tables of the battle. The classes of bullets, skills and so on declare what their rows need.
namespace {
/// Returns the list of a cell. An empty cell has none, which counts as an empty list.
template <class T>
std::vector<T> numbers(const std::shared_ptr<std::vector<T>>& list) {
    return list ? *list : std::vector<T>();
}

/// Returns the values of a cell with numbers. A list of pickups, [{"id": pickup}, ...], gives their ids.
std::vector<double> valuesOf(const Column& column, const ConfigItem& row) {
    std::vector<double> values;
    if (const auto* value = column.get<column::Int>(row)) values.push_back(*value);
    if (const auto* list = column.get<column::Ints>(row); list && *list) values.assign((*list)->begin(), (*list)->end());
    if (const auto* list = column.get<column::Floats>(row); list && *list) values.assign((*list)->begin(), (*list)->end());
    if (const auto* list = column.get<column::Objects>(row); list && *list)
        for (const Value& pickup : **list) values.push_back(numberOf(memberOf(pickup, "id")));
    return values;
}

// Rows that the battle uses by id.
constexpr RequiredRow RequiredRows[] = {
    {"BuffConfig", HeroConst::DashBuffId},
    {"BuffConfig", HeroConst::InvincibleBuffId},
    {"EffectConfig", HeroConst::HealEffectId},
    {"EffectConfig", HeroConst::BigRecoverHpEffectId},
    {"EffectConfig", GameConsts::FleeEffectId},
    {"EffectConfig", GameConsts::BossBornEffectId},
    {"EffectConfig", GameConsts::BossDieEffectId},
    {"MapPropConfig", GameConsts::TutorialPickupId},
    {"MonsterConfig", GameConsts::GreetingMonsterId},
};

class BattleTableValidator {
   public:
    explicit BattleTableValidator(std::vector<std::string>& errors) : mErrors(errors) {}

    void checkAll() {
        requireRows(mErrors, RequiredRows);
        for (const auto row : BulletConfig::GetInstance().rows()) checkBullet(*row);
        for (const auto row : PositiveSkillConfig::GetInstance().rows()) checkHeroSkill(*row);
        for (const auto row : PassiveSkillConfig::GetInstance().rows()) checkPassive(*row);
        for (const auto row : SkillConfig::GetInstance().rows()) checkSkill(*row);
        for (const auto row : MonsterSkillConfig::GetInstance().rows()) checkMonsterSkill(*row);
        for (const auto row : MonsterConfig::GetInstance().rows()) checkMonster(*row);
        for (const auto row : BuffConfig::GetInstance().rows()) checkBuff(*row);
        for (const auto row : MapEventConfig::GetInstance().rows()) checkEvent(*row);
        for (const auto row : MapPropConfig::GetInstance().rows())
            findType<MapData>({"MapPropConfig", row->id, "poolType"}, row->poolType);
        for (const auto row : MapConfig::GetInstance().rows()) checkMap(*row);
    }

   private:
    std::vector<std::string>& mErrors;
    const std::map<int32_t, TreeRequirements> mTrees = treeRequirements();

    void report(const CellRef& cell, std::string_view message) { mErrors.push_back(formatError(cell, message)); }

    /// Returns the class of a type. Reports an error and returns null if there is none.
    template <class Family>
    const typename TypeRegistry<Family>::Entry* findType(const CellRef& cell, int32_t type) {
        const auto* const entry = TypeRegistry<Family>::find(type);
        if (!entry) report(cell, fmt::format("there is no type {}", type));
        return entry;
    }

    /// Checks whether a bullet fits what fires it. TableValidator reports missing bullets.
    void checkBulletUse(const CellRef& cell, int32_t id, const BulletRule& rule) {
        const auto bullet = BulletConfig::GetInstance().GetConfigItem(id);
        const auto* const type = bullet ? TypeRegistry<IBulletBase>::find(bullet->type) : nullptr;
        if (!type) return;
        constexpr const char* AimNames[] = {"in a direction", "at a position", "at a unit"};
        const Aim needs = type->rules.requiredAim;
        if (!rule.isAny() && static_cast<int32_t>(rule.type) != bullet->type)
            report(cell, fmt::format("bullet {} must have type {} here, not {}", id, static_cast<int32_t>(rule.type),
                                     bullet->type));
        else if (needs != Aim::Ahead && needs != rule.aim)
            report(cell, fmt::format("bullet {} of type {} is fired {} here and must be fired {}", id, bullet->type,
                                     AimNames[size_t(rule.aim)], AimNames[size_t(needs)]));
    }
    void checkBulletUse(const CellRef& cell, const std::vector<int32_t>& ids, BulletRules rules) {
        for (size_t i = 0; i < ids.size(); ++i)
            checkBulletUse(cell, ids[i], rules.empty() ? Aim::Ahead : rules[std::min(i, rules.size() - 1)]);
    }
    /// Checks a value that is the id of a bullet only in some rows, so that TableValidator cannot check it.
    void requireBullet(const CellRef& cell, float value, const BulletRule& rule) {
        const auto id = static_cast<int32_t>(value);
        requireRow(mErrors, "BulletConfig", id, cell);
        checkBulletUse(cell, id, rule);
    }
    void requireBuff(const CellRef& cell, float id) {
        if (id > 0) requireRow(mErrors, "BuffConfig", static_cast<int32_t>(id), cell);
    }

    void checkBullet(const BulletCfgItem& row) {
        const auto* const type = findType<IBulletBase>({"BulletConfig", row.id, "type"}, row.type);
        if (!type) return;
        if (type->rules.hitsByCollider && row.modelId < 1)
            report({"BulletConfig", row.id, "modelId"},
                   fmt::format("type {} hits with its model's collider and needs a model", row.type));
        // Some types show an effect instead of a model.
        if (row.modelId > 0 && !EffectConfig::GetInstance().GetConfigItem(row.modelId))
            requireRow(mErrors, "ModelConfig", row.modelId, {"BulletConfig", row.id, "modelId"});
        if (row.triggerbullet < 1) return;
        const CellRef cell{"BulletConfig", row.id, "triggerbullet"};
        std::set<int32_t> triggered;
        for (auto next = BulletConfig::GetInstance().GetConfigItem(row.triggerbullet); next && triggered.insert(next->id).second;)
            next = BulletConfig::GetInstance().GetConfigItem(next->triggerbullet);
        if (triggered.contains(row.id)) report(cell, "the bullet triggers itself again and again");
        if (!type->rules.bulletRules.empty()) checkBulletUse(cell, row.triggerbullet, type->rules.bulletRules.front());
    }

    /// Rows without a class are valid: they are not skills of a slot, but what a dash, a passive skill or a map object casts.
    void checkHeroSkill(const PositiveSkillCfgItem& row) {
        if (const auto* const type = TypeRegistry<PositiveSkillData>::find(row.type))
            checkBulletUse({"PositiveSkillConfig", row.id, "bullets"}, numbers(row.bullets), type->rules.bulletRules);
    }

    void checkPassive(const PassiveSkillCfgItem& row) {
        const CellRef cell{"PassiveSkillConfig", row.id, "attrvalue"};
        const std::vector<float> values = numbers(row.attrvalue);
        const PassiveDescriptor* const type = PassiveDescriptor::find(row.type);  // null: the row only upgrades skills
        for (size_t i = 0; type && i < std::min(values.size(), type->values.size()); ++i) {
            const RowValue::Type kind = type->values[i].type;
            if (kind == RowValue::BuffId) requireBuff(cell, values[i]);
            if (kind == RowValue::BulletId) requireBullet(cell, values[i], Aim::Ahead);
            if (kind == RowValue::TargetedBulletId) requireBullet(cell, values[i], Aim::AtUnit);
        }
        const std::vector<int32_t> codes = numbers(row.attrtype);
        if (row.type == static_cast<int32_t>(EPassiveSkillType::PassiveCommon))
            for (size_t i = 0; i < std::min(codes.size(), values.size()); ++i) checkUpgrade(cell, row, codes[i], values[i]);
    }
    /// Checks whether an upgrade names an existing buff or bullet. `code` is its entry in `attrtype`, `value` that in
    /// `attrvalue`, the column of `cell`.
    void checkUpgrade(const CellRef& cell, const PassiveSkillCfgItem& row, int32_t code, float value) {
        for (const int32_t id : numbers(row.posiveskills)) {
            const auto skill = PositiveSkillConfig::GetInstance().GetConfigItem(id);
            const auto* const type = skill ? TypeRegistry<PositiveSkillData>::find(skill->type) : nullptr;
            if (!type) continue;
            for (const UpgradableField& field : type->rules.fields)
                for (const FieldUpgrade& change : field.changes) {
                    if (static_cast<int32_t>(change.code) != code) continue;
                    if (change.references == FieldUpgrade::ABuff) requireBuff(cell, value);
                    if (change.references == FieldUpgrade::ABullet) requireBullet(cell, value, change.bulletRule);
                }
        }
    }

    void checkSkill(const SkillCfgItem& row) {
        const char* const target = row.passive ? "PassiveSkillConfig" : "PositiveSkillConfig";
        if (!ConfigRes::configRes().at(target)->mCfgDict.contains(row.id))
            report({"SkillConfig", row.id, "passive"}, fmt::format("{} has no row with this id", target));
    }

    void checkMonsterSkill(const MonsterSkillCfgItem& row) {
        if (row.delay < 0) report({"MonsterSkillConfig", row.id, "delay"}, "must not be negative");
        const auto* const type = TypeRegistry<MonsterSkillBase>::find(row.type);
        if (!type) return;  // an ordinary attack
        const std::vector<int32_t> bullets = numbers(row.bullet);
        const CellRef cell{"MonsterSkillConfig", row.id, "bullet"};
        if (bullets.empty() && !type->rules.bulletRules.empty()) report(cell, "needs at least one bullet");
        checkBulletUse(cell, bullets, type->rules.bulletRules);
    }

    /// Returns what a behaviour tree requires. Null without a tree, or if it has an error, which is reported.
    const TreeRequirements* checkTree(const CellRef& cell, int32_t id) {
        const auto tree = mTrees.find(id);
        if (tree == mTrees.end()) {
            if (id > 0) report(cell, fmt::format("there is no behaviour tree {}", id));
            return nullptr;
        }
        try {
            BTPoolMgr::GetInstance().Spawn(id)->Release();
            return &tree->second;
        } catch (const FormatError& error) {
            report(cell, fmt::format("behaviour tree {} has an error: {}", id, error.what()));
            return nullptr;
        }
    }

    void checkMonster(const MonsterCfgItem& row) {
        const std::vector<int32_t> skills = numbers(row.skills);
        if (const TreeRequirements* const tree = checkTree({"MonsterConfig", row.id, "ai"}, row.ai)) {
            const CellRef cell{"MonsterConfig", row.id, "skills"};
            const auto& [requiredSkills, stopDistance] = *tree;
            if (static_cast<int32_t>(skills.size()) < requiredSkills)
                return report(cell, fmt::format("behaviour tree {} needs {} skills", row.ai, requiredSkills));
            if (stopDistance > 0 && !skills.empty()) {
                const auto first = MonsterSkillConfig::GetInstance().GetConfigItem(skills[0]);
                if (first && first->attackDis <= stopDistance)
                    report(cell, fmt::format("stops {} m from its target, but its first skill reaches only {} m", stopDistance,
                                             first->attackDis));
            }
        }
        if (numbers(row.propratio).size() < numbers(row.propid).size())
            report({"MonsterConfig", row.id, "propratio"}, "needs a probability for each pickup in propid");
    }

    void checkBuff(const BuffCfgItem& row) {
        findType<BuffBase>({"BuffConfig", row.id, "type"}, row.type);
        if (row.type == static_cast<int32_t>(EBuffType::BuffBlood) && row.propertyvalue2 > 0)
            requireBullet({"BuffConfig", row.id, "propertyvalue2"}, row.propertyvalue2, EBulletType::BulletBloodBomb);
    }
    void checkEvent(const MapEventCfgItem& row) {
        const CellRef rewards{"MapEventConfig", row.id, "rewards"};
        checkCell(mErrors, rewards, R"(pickups are [{"id": pickup}, ...])", [&] {
            for (const Value& pickup : row.rewards ? *row.rewards : Args())
                requireRow(mErrors, "MapPropConfig", toInt(memberOf(pickup, "id").as<int64_t>()), rewards);
            for (const RequiredColumn& column : requiredEventColumns()[row.type]) requireValues(row, column);
        });
        if (const auto cast = MonsterSkillConfig::GetInstance().GetConfigItem(row.skillid)) {
            const CellRef cell{"MapEventConfig", row.id, "skillid"};
            if (cast->interval <= 0) report(cell, fmt::format("monster skill {} needs an interval above 0", cast->id));
            checkBulletUse(cell, numbers(cast->bullet), std::array{BulletRule(EBulletType::BulletSceneRound)});
        }
    }
    void requireValues(const MapEventCfgItem& row, const RequiredColumn& required) {
        const auto column = std::ranges::find(row.columns(), std::string_view(required.name), &Column::name);
        const std::vector<double> values = valuesOf(*column, row);
        const auto firstInvalid = std::ranges::find_if(values, [](double value) { return value <= 0; });
        if (firstInvalid - values.begin() < ptrdiff_t(required.count))
            report({"MapEventConfig", row.id, required.name},
                   required.count == 1 ? fmt::format("type {} needs a value above 0", row.type)
                                       : fmt::format("type {} needs {} values above 0", row.type, required.count));
    }

    void checkMap(const MapCfgItem& row) {
        const auto requireLength = [&](const char* column, const auto& list, const char* otherColumn, const auto& otherList) {
            if (numbers(list).size() < numbers(otherList).size())
                report({"MapConfig", row.id, column}, fmt::format("has fewer entries than {}", otherColumn));
        };
        requireLength("eventtime", row.eventtime, "events", row.events);
        requireLength("eventkill", row.eventkill, "events", row.events);
        requireLength("existmonsters", row.existmonsters, "killcount", row.killcount);
        requireLength("detectinterval", row.detectinterval, "killcount", row.killcount);
        requireLength("perBornCount", row.perBornCount, "killcount", row.killcount);
        requireLength("elitistpercount", row.elitistpercount, "elitistcount", row.elitistcount);
        requireLength("bosspercount", row.bosspercount, "bosscount", row.bosscount);
    }
};
}  // namespace

void validateBattleTables(std::vector<std::string>& errors) { BattleTableValidator(errors).checkAll(); }

/*
 * Walks the rows of the battle tables and appends a line to a list of faults wherever two rows, or
 * a row and the class behind its kind, do not fit. The expectations come from the registered
 * classes: which bullets a kind fires, how they are aimed and which cells refer to other rows.
 * Each check looks up its kind first and then holds the cells against those rules. Most references
 * to bullets end in checkBulletUse, which compares the way a bullet is fired with what its own
 * kind wants. A fault does not stop the walk, so one run lists those of many rows.
 */
#include <fmt/format.h>

#include <algorithm>
#include <string_view>

#include "battle/ai/tree.h"
#include "battle/buffs/buff.h"
#include "battle/buffs/types.h"
#include "battle/bullets/bullet.h"
#include "battle/bullets/types.h"
#include "battle/map/map_event.h"
#include "battle/monster_skills/monster_skill.h"
#include "battle/passives/types.h"
#include "battle/passives/passive.h"
#include "battle/skills/hero_skill.h"
#include "battle/skills/types.h"
#include "config/tables.h"
#include "config/tables/buffs.h"
#include "config/tables/bullets.h"
#include "config/tables/maps.h"
#include "config/tables/skills.h"
#include "config/tables/units.h"
#include "pack/table_validator.h"
#include "platform/files/json.h"

// Which rows of a battle fit each other. What a kind wants of its rows, its class says itself.
namespace {
/// The numbers of a list, none where its row has no cell for it.
template <class T>
std::vector<T> numbers(const std::shared_ptr<std::vector<T>>& list) {
    // The result is a copy, so callers may take its size or loop over it without a test for null.
    // A missing cell and an empty list look the same to them.
    return list ? *list : std::vector<T>();
}

class BattleTableValidator {
   public:
    explicit BattleTableValidator(std::vector<std::string>& faults) : mFaults(faults) {}

    // The checks do not build on each other's results, so the order of the tables decides only the
    // order of the lines. They look rows up in other tables too, so all of these tables have to be
    // loaded before the first check.
    void checkAll() {
        for (const auto row : BulletConfig::GetInstance().rows()) checkBullet(*row);
        for (const auto row : PositiveSkillConfig::GetInstance().rows()) checkHeroSkill(*row);
        for (const auto row : PassiveSkillConfig::GetInstance().rows()) checkPassive(*row);
        for (const auto row : SkillConfig::GetInstance().rows()) checkSkill(*row);
        for (const auto row : MonsterSkillConfig::GetInstance().rows()) checkMonsterSkill(*row);
        for (const auto row : MonsterConfig::GetInstance().rows()) checkMonster(*row);
        for (const auto row : BuffConfig::GetInstance().rows()) checkBuff(*row);
        for (const auto row : MapEventConfig::GetInstance().rows()) checkEvent(*row);
        for (const auto row : MapConfig::GetInstance().rows()) checkMap(*row);
    }

   private:
    std::vector<std::string>& mFaults;
    // Keyed by the number that a monster has in its ai column, and fetched once for the whole
    // walk.
    const std::map<int32_t, TreeRequirements> mTrees = treeRequirements();

    void report(const CellRef& place, std::string_view what) { mFaults.push_back(formatError(place, what)); }

    /// Null, and a line, for a kind without a class.
    template <class Family>
    const typename TypeRegistry<Family>::Entry* findKind(const CellRef& place, int32_t kind) {
        // The line is written here, so a caller that gets null just returns. Calling
        // TypeRegistry::find directly instead gives the same lookup without a line.
        const auto* const known = TypeRegistry<Family>::find(kind);
        if (!known) report(place, fmt::format("there is no class for kind {}", kind));
        return known;
    }

    /// That a bullet is missing is said by the rules for all tables.
    void checkBulletUse(const CellRef& place, int32_t id, const BulletRule& fired) {
        // A bullet without a row or without a class ends the check without a line. The missing
        // class is reported when checkBullet comes to that bullet's own row.
        const auto bullet = BulletConfig::GetInstance().GetConfigItem(id);
        const auto* const kind = bullet ? TypeRegistry<IBulletBase>::find(bullet->type) : nullptr;
        if (!kind) return;
        constexpr const char* AimNames[] = {"in a direction", "at a place", "at a unit"};
        const Aim needs = kind->rules.requiredAim;
        // At most one line comes out of a use. A rule that names a kind is compared by kind first,
        // and the aim is looked at only when the kind fits. A bullet that needs no more than
        // Aim::Ahead accepts every way of being fired; one that wants a unit is reported when it
        // is fired at a place.
        if (!fired.isAny() && static_cast<int32_t>(fired.type) != bullet->type)
            report(place, fmt::format("bullet {} has to be of kind {} there, not {}", id, static_cast<int32_t>(fired.type), bullet->type));
        else if (needs != Aim::Ahead && needs != fired.aim)
            report(place, fmt::format("bullet {} of kind {} is fired {} there, and wants to be fired {}", id, bullet->type,
                                      AimNames[size_t(fired.aim)], AimNames[size_t(needs)]));
    }
    void checkBulletUse(const CellRef& place, const std::vector<int32_t>& ids, BulletRules fires) {
        // The last rule holds for all further bullets: with two rules and four ids, the ids are
        // checked against rules 0, 1, 1 and 1. A kind that names no rules is taken to fire
        // straight ahead, which also keeps the index from running below zero.
        for (size_t i = 0; i < ids.size(); ++i) checkBulletUse(place, ids[i], fires.empty() ? Aim::Ahead : fires[std::min(i, fires.size() - 1)]);
    }
    /// The same for a value that is a bullet only there.
    void requireBullet(const CellRef& place, float value, const BulletRule& fired) {
        // Passive skills and buffs keep ids among their float values, so the id is the whole part
        // of the number. The row must exist here, since the column as a whole cannot be declared a
        // reference to bullets.
        const auto id = static_cast<int32_t>(value);
        requireRow(mFaults, "BulletConfig", id, place);
        checkBulletUse(place, id, fired);
    }
    // Zero and below stand for no buff and pass. Other values must have a row in BuffConfig.
    void requireBuff(const CellRef& place, float id) {
        if (id > 0) requireRow(mFaults, "BuffConfig", static_cast<int32_t>(id), place);
    }

    void checkBullet(const BulletCfgItem& row) {
        const auto* const kind = findKind<IBulletBase>({"BulletConfig", row.id, "type"}, row.type);
        if (!kind) return;
        // Such a kind finds its targets through the collider of its model, so a model id below 1
        // leaves it nothing to strike with.
        if (kind->rules.hitsByCollider && row.modelId < 1)
            report({"BulletConfig", row.id, "modelId"}, fmt::format("kind {} strikes by its model, and it has none", row.type));
        // An id below 1 means that no bullet follows, and the rest is only about the one that
        // does.
        if (row.triggerbullet < 1) return;
        const CellRef place{"BulletConfig", row.id, "triggerbullet"};
        if (kind->rules.fires.empty())
            report(place, fmt::format("nothing follows a bullet of kind {}", row.type));
        else
            checkBulletUse(place, row.triggerbullet, kind->rules.fires.front());
    }

    /// Some come with a dash, a passive skill or a thing on the map; those have no slot, and nobody learns them.
    void checkHeroSkill(const PositiveSkillCfgItem& row) {
        const auto* const kind = TypeRegistry<PositiveSkillData>::find(row.type);
        if (!kind) return;
        checkBulletUse({"PositiveSkillConfig", row.id, "bullets"}, numbers(row.bullets), kind->rules.fires);
        // A skill is learned through the SkillConfig row with the same id. Dashes are exempt,
        // because they are not learned that way.
        if (row.type != static_cast<int32_t>(EHeroSkillType::Dash) && !SkillConfig::GetInstance().GetConfigItem(row.id))
            report({"PositiveSkillConfig", row.id, "type"}, "nobody can learn it, there is no such row in SkillConfig");
    }

    void checkPassive(const PassiveSkillCfgItem& row) {
        const CellRef place{"PassiveSkillConfig", row.id, "attrvalue"};
        const std::vector<float> values = numbers(row.attrvalue);
        const PassiveDescriptor* const kind = PassiveDescriptor::find(row.type);
        if (!kind) return report({"PassiveSkillConfig", row.id, "type"}, fmt::format("there is no class for kind {}", row.type));
        // Each pair gives a position in attrvalue and what the number there refers to. The list
        // belongs to the class, so a new kind of passive has to name its references there to have
        // them checked.
        for (const auto& [at, what] : kind->rowReferences) {
            // A row may have fewer values than its class knows of; positions past the end are
            // skipped rather than read.
            if (static_cast<size_t>(at) >= values.size()) continue;
            if (what == RowReference::Buff)
                requireBuff(place, values[size_t(at)]);
            else
                requireBullet(place, values[size_t(at)], what == RowReference::BulletAtUnit ? Aim::AtUnit : Aim::Ahead);
        }
        const std::vector<int32_t> codes = numbers(row.attrtype);
        // For this kind the two columns run side by side: code i says what is changed and value i
        // by how much, or to which row. The loop stops at the shorter list, so three codes with
        // two values give two checks.
        if (row.type == static_cast<int32_t>(EPassiveSkillType::PassiveCommon))
            for (size_t i = 0; i < std::min(codes.size(), values.size()); ++i) checkUpgrade(place, row, codes[i], values[i]);
    }
    void checkUpgrade(const CellRef& place, const PassiveSkillCfgItem& row, int32_t code, float value) {
        // What a code means depends on the skill it changes, so the value is checked anew for each
        // skill that the passive names. Skills without a row or a class are passed over.
        for (const int32_t id : numbers(row.posiveskills)) {
            const auto skill = PositiveSkillConfig::GetInstance().GetConfigItem(id);
            const auto* const kind = skill ? TypeRegistry<PositiveSkillData>::find(skill->type) : nullptr;
            if (!kind) continue;
            for (const UpgradableField& field : kind->rules.fields)
                for (const FieldUpgrade& change : field.changes) {
                    // One code may occur in several fields, so the search goes on after a match.
                    // Only changes that refer to a buff or a bullet have their value looked up;
                    // plain numbers pass.
                    if (static_cast<int32_t>(change.code) != code) continue;
                    if (change.references == FieldUpgrade::ABuff) requireBuff(place, value);
                    if (change.references == FieldUpgrade::ABullet) requireBullet(place, value, change.bulletRule);
                }
        }
    }

    void checkSkill(const SkillCfgItem& row) {
        // The flag chooses the table, and the row there must have the same id as the skill. A
        // skill 12 marked passive needs row 12 in PassiveSkillConfig, and a row 12 in
        // PositiveSkillConfig does not help it.
        const char* const target = row.passive ? "PassiveSkillConfig" : "PositiveSkillConfig";
        if (!ConfigRes::configRes().at(target)->mCfgDict.contains(row.id))
            report({"SkillConfig", row.id, "passive"}, fmt::format("there is no such row in {}", target));
    }

    void checkMonsterSkill(const MonsterSkillCfgItem& row) {
        const auto* const kind = findKind<MonsterSkillBase>({"MonsterSkillConfig", row.id, "type"}, row.type);
        if (!kind) return;
        const std::vector<int32_t> bullets = numbers(row.bullet);
        const CellRef place{"MonsterSkillConfig", row.id, "bullet"};
        // An empty list would pass checkBulletUse, whose loop then has nothing to do, so it is
        // caught here.
        if (bullets.empty() && !kind->rules.fires.empty()) report(place, "it strikes by bullets, and has none");
        checkBulletUse(place, bullets, kind->rules.fires);
        if (row.delay < 0) report({"MonsterSkillConfig", row.id, "delay"}, "nothing begins before it has begun");
    }

    void checkMonster(const MonsterCfgItem& row) {
        const std::vector<int32_t> skills = numbers(row.skills);
        // The tree of the monster's ai says how many skills it uses and how far from its target it
        // stops.
        if (const auto tree = mTrees.find(row.ai); tree != mTrees.end()) {
            const CellRef place{"MonsterConfig", row.id, "skills"};
            const auto& [requiredSkills, stopDistance] = tree->second;
            if (static_cast<int32_t>(skills.size()) < requiredSkills)
                return report(place, fmt::format("way of fighting {} wants {} of them", row.ai, requiredSkills));
            // The reach must be greater than the distance: for a monster that stops at 3 m, a
            // first skill of 3 m is reported and one of 4 m passes. Only the first skill is
            // compared.
            if (stopDistance > 0 && !skills.empty())
                if (const auto first = MonsterSkillConfig::GetInstance().GetConfigItem(skills[0]); first && first->attackDis <= stopDistance)
                    report(place, fmt::format("it stops {} m away, and its first skill reaches {} m", stopDistance, first->attackDis));
        } else if (row.ai > 0) {
            // Zero and below mean that the monster has no tree, which is allowed.
            report({"MonsterConfig", row.id, "ai"}, fmt::format("there is no way of fighting {}", row.ai));
        }
        // The chances belong to the things by position. Extra chances are accepted, missing ones
        // are not.
        if (numbers(row.propratio).size() < numbers(row.propid).size())
            report({"MonsterConfig", row.id, "propratio"}, "there is one chance for each thing that it may drop");
    }

    void checkBuff(const BuffCfgItem& row) {
        // Only the line for an unknown kind is wanted here, so the result is dropped.
        findKind<BuffBase>({"BuffConfig", row.id, "type"}, row.type);
        // For this kind the second property is the id of a bullet, which has to be of the one kind
        // named here. For other kinds the same column is not read as an id.
        if (row.type == static_cast<int32_t>(EBuffType::BuffBlood) && row.propertyvalue2 > 0)
            requireBullet({"BuffConfig", row.id, "propertyvalue2"}, row.propertyvalue2, EBulletType::BulletBloodBomb);
    }
    void checkEvent(const MapEventCfgItem& row) {
        findKind<MapEvent>({"MapEventConfig", row.id, "type"}, row.type);
        // The bullets are those of the monster skill that the event casts, but the line names the
        // event. The array has one rule, which checkBulletUse applies to every bullet in the list;
        // it lives until the call is over.
        if (const auto cast = MonsterSkillConfig::GetInstance().GetConfigItem(row.skillid))
            checkBulletUse({"MapEventConfig", row.id, "skillid"}, numbers(cast->bullet), std::array{BulletRule(EBulletType::BulletSceneRound)});
    }

    void checkMap(const MapCfgItem& row) {
        // The first list is read by the positions of the second, so it must be at least as long.
        // Three events with two times are reported under eventtime, while four times pass. Both
        // lists may be missing, and then count as empty.
        const auto needLength = [&](const char* column, const auto& list, const char* beside, const auto& other) {
            if (numbers(list).size() < numbers(other).size())
                report({"MapConfig", row.id, column}, fmt::format("it is shorter than {}", beside));
        };
        needLength("eventtime", row.eventtime, "events", row.events);
        needLength("eventkill", row.eventkill, "events", row.events);
        needLength("existmonsters", row.existmonsters, "killcount", row.killcount);
        needLength("detectinterval", row.detectinterval, "killcount", row.killcount);
        needLength("perBornCount", row.perBornCount, "killcount", row.killcount);
        needLength("elitistpercount", row.elitistpercount, "elitistcount", row.elitistcount);
        needLength("bosspercount", row.bosspercount, "bosscount", row.bosscount);
    }
};
}  // namespace

// Lines are added behind those already in the list, which is never cleared here.
void validateBattleTables(std::vector<std::string>& faults) { BattleTableValidator(faults).checkAll(); }

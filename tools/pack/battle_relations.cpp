/*
 * Compares the loaded battle tables with each other and adds a line to the caller's list for each
 * mismatch it finds. Constant lists, searched by kind, say what a bullet, a cast, a passive skill
 * or a monster's way of fighting needs. `checkBattle` lets a `BattleRelations` go through the
 * config singletons table by table, so these have to be loaded before. The checks of how a bullet
 * is fired end in the `checkFired` for a single bullet, which compares the wanted way with
 * `Knows`. No check uses the result of another; their order only decides the order of the lines.
 */
#include <fmt/format.h>

#include <algorithm>
#include <set>
#include <string_view>

#include "config/tables.h"
#include "config/tables/buffs.h"
#include "config/tables/bullets.h"
#include "config/tables/maps.h"
#include "config/tables/skills.h"
#include "config/tables/units.h"
#include "pack/relations.h"
#include "platform/files/json.h"

// Which rows of a battle fit each other, by the kinds that the columns `type`, `ai` and `attrtype` name.
//
// A bullet is fired in one of a few ways, and each kind of bullet knows only some: fired otherwise, it stays invisible and
// hurts nobody. The tables below write a way as a letter, followed by the kind that the bullet has to be, where only one
// will do: "D3 D" are a bullet of kind 3 and one of any kind, both fired in a direction.
namespace {
// `words` completes the message "bullet 7 of kind 26 cannot be fired in a direction".
struct Way {
    char letter;
    std::string_view words;
};
// Each letter used in the tables below needs an entry here, because `checkFired` uses the result
// of its search without testing for the end.
constexpr Way Ways[] = {
    {'P', "at a place"},
    {'D', "in a direction"},
    {'F', "by an ordinary attack"},
    {'T', "at a unit"},
    {'G', "from one place to another"},
    {'U', "from a place to a unit"},
};

// One line of a table that is searched by kind. In `Knows`, `text` is a set of letters; in the
// other tables it is a list of ways separated by spaces, one for each bullet.
struct Fit {
    int32_t kind;
    std::string_view text;
};
// Returns the text of the first entry with this kind, so a second entry for the same kind would
// have no effect. Callers that leave `otherwise` out get an empty text for an unknown kind and
// take it as "no rule" or "not allowed".
template <size_t N>
std::string_view find(const Fit (&table)[N], int32_t kind, std::string_view otherwise = {}) {
    const auto found = std::ranges::find(table, kind, &Fit::kind);
    return found == std::end(table) ? otherwise : found->text;
}

/// The ways that each kind of bullet knows; all others know "D".
constexpr Fit Knows[] = {
    {0, "DF"}, {1, "G"}, {2, "FU"}, {12, "PDF"}, {18, "TU"}, {19, "U"}, {21, "TDU"}, {22, "DF"}, {24, "DF"},
    {26, "G"}, {27, "DG"}, {30, "PD"}, {33, "DG"}, {36, "G"}, {37, "G"}, {39, "DG"}, {40, "T"}, {41, "G"}, {42, "G"},
    {44, "PDF"}, {47, "DF"}, {48, "G"}, {50, "G"}, {51, "PD"}, {53, "P"}, {54, "P"}, {56, "PD"}, {57, "DF"},
    {61, "P"}, {201, "PD"}, {300, "DF"}, {502, "G"}, {506, "G"}, {509, "P"}, {511, "P"}, {512, "P"}, {513, "PD"},
    {514, "T"}, {515, "P"}, {516, "P"}, {517, "P"},
};
/// How each kind fires the bullet of its `triggerbullet`; all others fire none.
constexpr Fit FollowUps[] = {
    {1, "D"}, {10, "D"}, {11, "D"}, {15, "D"}, {16, "D"}, {26, "D"}, {28, "P"}, {29, "P"}, {35, "D"}, {37, "D38"},
    {39, "D"}, {40, "P"}, {41, "D"}, {42, "D"}, {43, "D3"}, {48, "D"}, {53, "D"}, {55, "D"}, {57, "D"}, {59, "D"},
    {502, "D"}, {504, "D"}, {512, "D"}, {513, "D"}, {516, "D"}, {517, "D"}, {518, "D"},
};
/// These strike by what their model touches.
constexpr int32_t Touching[] = {1,  2,  3,  4,  7,  9,  10, 11, 15,  16,  20,  27,  28,  29,  32,  33,  35,
                                37, 39, 41, 42, 48, 50, 55, 60, 503, 505, 507, 509, 511, 514, 517, 518};

/// What a hero's cast of each kind fires, by place in `bullets`; the last counts for all that follow.
constexpr Fit HeroCasts[] = {
    {1, "D3"}, {2, "D4"}, {3, "D5 D6 D5"}, {4, "G1 G1"}, {5, "D7 D8 D8"}, {6, "D9 D9"}, {7, "D3 D10 D11 D3 D10 D11"},
    {8, "D13 D13"}, {9, "D14 D"}, {10, "D16 D16"}, {11, "D15 D15"}, {12, "U D"}, {13, "D3"}, {15, "T T"}, {16, "D24"},
    {17, "D23"}, {18, "D25 D25"}, {19, "D D P61"}, {20, "G26 G26"}, {21, "T"}, {22, "D G D G"}, {23, "D"},
    {24, "D28 D29"}, {25, "D D P"}, {26, "D32 D32 D32"}, {30, "D52 D52 D52 D52"}, {31, "D55 D55"}, {32, "D51"},
    {33, "P53 P53"}, {34, "D35 D35"}, {35, "D57 D57"}, {36, "G37 G37 D"}, {37, "D39 D39 D39 D39"}, {38, "T40 D"},
    {39, "G41 G41 G42 G42"}, {40, "D59 D59 D D59 D59 D"}, {44, "D"}, {45, "D60"}, {49, "D"}, {50, "D"}, {500, "D"},
};
/// Casts that come with something else; nobody learns them.
constexpr int32_t NeverLearnt[] = {13, 41, 42, 43, 44, 49, 50, 500};

// What a monster's cast of each kind fires, written as in `HeroCasts`. Kind 16 is absent because
// `checkMonsterCast` handles it by itself; the bullets of other absent kinds are not checked for
// their way.
constexpr Fit MonsterCasts[] = {
    {1, "F"}, {2, "D"}, {3, "D D"}, {4, "G"}, {5, "U"}, {7, "D20 D3"}, {8, "D20"}, {9, "D20"}, {10, "D"}, {11, "D"},
    {12, "D"}, {13, "D503"}, {14, "D"}, {15, "D"}, {17, "D507"}, {18, "D200"}, {19, "D200"}, {20, "D24"}, {23, "D"},
    {24, "D"}, {26, "D"}, {27, "D D"}, {28, "D46"}, {29, "D503"}, {30, "D D"}, {31, "D D D"}, {32, "D46"},
    {33, "D D"}, {34, "G"}, {35, "P509"}, {36, "D"}, {37, "D"}, {39, "G"}, {40, "D49"}, {41, "G"}, {42, "P511"},
    {43, "P"}, {44, "P"}, {45, "T514"}, {46, "D"}, {47, "D"}, {48, "P"}, {49, "D"}, {50, "P517"}, {51, "D"},
    {52, "D"}, {53, "D"},
};

/// Strengthenings whose value is a bullet, by `attrtype`.
constexpr Fit StrengtheningBullets[] = {
    {37, "P"}, {43, "D"}, {58, "D"}, {62, "D"}, {63, "P54"}, {64, "D58"}, {412, "D"},
};
// Strengthenings whose value is the id of a buff, also by `attrtype`. None of these codes is in
// `StrengtheningBullets`, so a value is never checked as both.
constexpr int32_t StrengtheningBuffs[] = {48, 52, 55, 56, 401, 402, 411, 414};

/// Passive skills one of whose values is a bullet or a buff.
constexpr struct {
    int32_t kind;
    // Index into `attrvalue`, counted from 0: {1001, 1, "D"} means that the second value of a
    // passive skill of kind 1001 is a bullet fired in a direction.
    size_t place;
    std::string_view way;
} PassiveBullets[] = {
    {32, 0, "P"}, {48, 0, "P"}, {1001, 1, "D"}, {5000, 1, "U"},
};
// A kind may occur more than once, as 1002 does with places 1 and 2. The table therefore has to be
// walked to its end and cannot be searched with `find`, which stops at the first match.
constexpr struct {
    int32_t kind;
    size_t place;
} PassiveBuffs[] = {
    {28, 1}, {38, 0}, {39, 0}, {55, 0}, {100, 1}, {102, 1}, {103, 1}, {104, 1}, {106, 0}, {114, 2}, {205, 0},
    {206, 1}, {1002, 1}, {1002, 2}, {1003, 1}, {5003, 0}, {5003, 1}, {5004, 0}, {5004, 1}, {6001, 1}, {6002, 3},
    {10009, 1},
};

/// What a way of fighting, the column `ai`, wants of the monster's skills.
constexpr struct {
    // Compared with `ai` of the monster. A way of fighting that is not listed makes no demands on
    // the skills.
    int32_t kind;
    size_t skills;  ///< so many
    // With 0 the reach is not checked.
    float stands;   ///< it stops so far from the hero, and skill 0 has to reach further
} WaysOfFighting[] = {
    {2, 2, 0}, {3, 2, 0}, {4, 2, 0}, {5, 2, 0}, {15, 1, 2}, {16, 1, 15}, {18, 1, 7}, {19, 2, 0}, {20, 4, 0},
    {22, 3, 0}, {23, 3, 0}, {26, 2, 0}, {27, 1, 2}, {29, 5, 0}, {30, 3, 0}, {31, 3, 0}, {32, 5, 0}, {33, 4, 0},
    {34, 3, 0}, {35, 3, 0}, {38, 4, 0}, {39, 3, 0}, {40, 3, 0}, {41, 5, 0}, {42, 4, 0}, {44, 3, 0}, {45, 1, 7},
    {46, 1, 3}, {47, 1, 7}, {48, 1, 10}, {53, 1, 7}, {55, 4, 0}, {56, 4, 0},
};

/// The numbers of a list, none where its row has no cell for it.
template <class T>
std::vector<T> numbers(const std::shared_ptr<std::vector<T>>& list) {
    // An absent cell reads as an empty list, so the checks can loop and compare sizes without
    // testing for null.
    return list ? *list : std::vector<T>();
}

// Holds the rules, one method for each table that needs more than a line. It has no state of its
// own but a reference to the caller's list, which has to outlive it.
class BattleRelations {
   public:
    explicit BattleRelations(std::vector<std::string>& faults) : mFaults(faults) {}

    void checkAll() {
        for (const auto row : BulletConfig::GetInstance().rows()) checkBullet(*row);
        for (const auto row : PositiveSkillConfig::GetInstance().rows()) checkHeroCast(*row);
        for (const auto row : PassiveSkillConfig::GetInstance().rows()) checkPassive(*row);
        for (const auto row : SkillConfig::GetInstance().rows()) checkSkill(*row);
        for (const auto row : MonsterSkillConfig::GetInstance().rows()) checkMonsterCast(*row);
        for (const auto row : MonsterConfig::GetInstance().rows()) checkMonster(*row);
        // The value is a bullet only for buffs of type 30, and 0 or less stands for no bullet.
        for (const auto row : BuffConfig::GetInstance().rows())
            if (row->type == 30 && row->propertyvalue2 > 0)
                needFired({"BuffConfig", row->id, "propertyvalue2"}, row->propertyvalue2, "D300");
        // The event names a monster's skill, and all bullets of that skill have to be of kind 200
        // here, whatever `MonsterCasts` says about its type. An event without an existing skill is
        // passed over.
        for (const auto row : MapEventConfig::GetInstance().rows())
            if (const auto cast = MonsterSkillConfig::GetInstance().GetConfigItem(row->skillid))
                checkFired({"MapEventConfig", row->id, "skillid"}, numbers(cast->bullet), "D200");
        for (const auto row : MapConfig::GetInstance().rows()) checkMap(*row);
    }

   private:
    std::vector<std::string>& mFaults;

    void report(const Place& place, std::string_view what) { mFaults.push_back(toLine(place, what)); }

    /// `way` is one word of the tables above. That a bullet is missing is said by the rules for all tables.
    void checkFired(const Place& place, int32_t id, std::string_view way) {
        // Without the row there is no kind to compare, so the check ends quietly.
        const auto bullet = BulletConfig::GetInstance().GetConfigItem(id);
        if (!bullet) return;
        // The digits after the letter: "38" for "D38", and empty for "D", which accepts any kind.
        const std::string_view kind = way.substr(1);
        // The whole number is compared as text, so "D3" does not accept a bullet of kind 38.
        // Returning here keeps it to one error for each bullet.
        if (!kind.empty() && kind != std::to_string(bullet->type))
            return report(place, fmt::format("bullet {} has to be of kind {} there, not {}", id, kind, bullet->type));
        // A bullet of kind 26 knows only "G", so the way "D" is reported; one of kind 3 is not in
        // `Knows` and gets "D", which fits.
        if (find(Knows, bullet->type, "D").find(way[0]) == std::string_view::npos)
            report(place, fmt::format("bullet {} of kind {} cannot be fired {}", id, bullet->type,
                                      std::ranges::find(Ways, way[0], &Way::letter)->words));
    }
    // Pairs the bullets with the words of `ways` in order. The last word is never removed and so
    // counts for all further bullets: with "D14 D" the first has to be of kind 14, the second and
    // third may be of any kind that flies in a direction. Fewer bullets than words are accepted,
    // since the loop ends with the bullets.
    void checkFired(const Place& place, const std::vector<int32_t>& ids, std::string_view ways) {
        for (const int32_t id : ids) {
            const size_t end = ways.find(' ');
            checkFired(place, id, ways.substr(0, end));
            if (end != std::string_view::npos) ways.remove_prefix(end + 1);
        }
    }
    /// The same for a value that is a bullet only there.
    void needFired(const Place& place, float value, std::string_view way) {
        // The columns of values hold floats, and an id among them is a whole number.
        const auto id = static_cast<int32_t>(value);
        // `checkFired` says nothing about a bullet that does not exist, so this has to ask for the
        // row as well.
        need(mFaults, "BulletConfig", id, place);
        checkFired(place, id, way);
    }
    void needBuff(const Place& place, float id) {
        // 0 or less stands for no buff and needs no row.
        if (id > 0) need(mFaults, "BuffConfig", static_cast<int32_t>(id), place);
    }

    void checkBullet(const BulletCfgItem& row) {
        if (std::ranges::count(Touching, row.type) && row.modelId < 1)
            report({"BulletConfig", row.id, "modelId"}, fmt::format("kind {} strikes by its model, and it has none", row.type));
        // Below 1 no bullet follows, which suits every kind.
        if (row.triggerbullet < 1) return;
        const Place place{"BulletConfig", row.id, "triggerbullet"};
        // Kind 37, for example, gives "D38": its follower has to be of kind 38 and is fired in a
        // direction. Kind 2 has no entry, so a follower there is reported.
        const std::string_view way = find(FollowUps, row.type);
        if (way.empty())
            report(place, fmt::format("nothing follows a bullet of kind {}", row.type));
        else
            checkFired(place, row.triggerbullet, way);
    }

    // A kind that `HeroCasts` does not list has its bullets left unchecked. The second check is
    // the counterpart of `checkSkill`: a cast and its row in SkillConfig share one id, and each
    // side looks for the other.
    void checkHeroCast(const PositiveSkillCfgItem& row) {
        const Place place{"PositiveSkillConfig", row.id, "type"};
        const std::string_view ways = find(HeroCasts, row.type);
        if (!ways.empty()) checkFired({"PositiveSkillConfig", row.id, "bullets"}, numbers(row.bullets), ways);
        if (!std::ranges::count(NeverLearnt, row.type) && !SkillConfig::GetInstance().GetConfigItem(row.id))
            report(place, "nobody can learn it, there is no such row in SkillConfig");
    }

    void checkPassive(const PassiveSkillCfgItem& row) {
        const Place place{"PassiveSkillConfig", row.id, "attrvalue"};
        const std::vector<int32_t> codes = numbers(row.attrtype);
        const std::vector<float> values = numbers(row.attrvalue);
        // Only type 1 reads the two columns as pairs, a code and its value at the same index.
        // Where one list is longer, its surplus has no partner and is left out.
        if (row.type == 1)
            for (size_t i = 0; i < std::min(codes.size(), values.size()); ++i)
                checkStrengthening(place, row, codes[i], values[i]);
        // For the other kinds the place in the list is fixed. A row whose list is too short for
        // that place is passed over, not reported.
        for (const auto& [kind, at, way] : PassiveBullets)
            if (kind == row.type && at < values.size()) needFired(place, values[at], way);
        for (const auto& [kind, at] : PassiveBuffs)
            if (kind == row.type && at < values.size()) needBuff(place, values[at]);
    }
    void checkStrengthening(const Place& place, const PassiveSkillCfgItem& row, int32_t code, float value) {
        if (std::ranges::count(StrengtheningBuffs, code)) needBuff(place, value);
        const std::string_view way = find(StrengtheningBullets, code);
        // The value is checked once for each skill that it strengthens, because the skill may
        // change its meaning. A code without a bullet gets an empty list here, which also keeps an
        // empty `way` from reaching `checkFired`, where its first letter is read.
        for (const int32_t id : way.empty() ? std::vector<int32_t>() : numbers(row.posiveskills)) {
            const auto skill = PositiveSkillConfig::GetInstance().GetConfigItem(id);
            // For code 62 the value is a number of something, not a bullet, if the skill is of
            // type 35, 38 or 39. Looking it up as an id would report a wrong reference.
            const bool isCount = skill && code == 62 && (skill->type == 35 || skill->type == 38 || skill->type == 39);
            if (!isCount) needFired(place, value, way);
        }
    }

    void checkSkill(const SkillCfgItem& row) {
        // The flag decides which of the two tables has to contain a row with the same id.
        const char* const target = row.passive ? "PassiveSkillConfig" : "PositiveSkillConfig";
        if (!ConfigRes::configRes().at(target)->mCfgDict.contains(row.id))
            report({"SkillConfig", row.id, "passive"}, fmt::format("there is no such row in {}", target));
    }

    void checkMonsterCast(const MonsterSkillCfgItem& row) {
        const Place place{"MonsterSkillConfig", row.id, "bullet"};
        const std::vector<int32_t> bullets = numbers(row.bullet);
        // The way depends on each bullet here, which a fixed list of words cannot express: kind
        // 505 is fired in a direction, any other from one place to another.
        if (row.type == 16) {  // weapons that fly straight or in an arc
            if (bullets.size() != 4) report(place, "it throws four");
            for (const int32_t id : bullets) {
                const auto bullet = BulletConfig::GetInstance().GetConfigItem(id);
                // For a missing bullet the choice does not matter, as `checkFired` returns before
                // it reads the way.
                checkFired(place, id, bullet && bullet->type == 505 ? "D" : "G");
            }
        } else if (const std::string_view ways = find(MonsterCasts, row.type); !ways.empty()) {
            checkFired(place, bullets, ways);
        }
        // The words "D D" for kind 33 do not demand two bullets, because `checkFired` accepts
        // shorter lists, so the number is checked here.
        if (row.type == 33 && (bullets.size() < 2 || row.times < 1))
            report(place, "a stomp wants a second bullet, and `times` for its ring");
    }

    void checkMonster(const MonsterCfgItem& row) {
        const std::vector<int32_t> skills = numbers(row.skills);
        const auto fighting = std::ranges::find(WaysOfFighting, row.ai, [](const auto& way) { return way.kind; });
        if (fighting != std::end(WaysOfFighting)) {
            const Place place{"MonsterConfig", row.id, "skills"};
            // Each entry of `WaysOfFighting` wants at least one skill, so past this return
            // `skills[0]` exists. An entry with 0 skills would break that.
            if (skills.size() < fighting->skills)
                return report(place, fmt::format("way of fighting {} wants {} of them", row.ai, fighting->skills));
            const auto first = MonsterSkillConfig::GetInstance().GetConfigItem(skills[0]);
            // A reach equal to the distance is too short as well: way 16 stops at 15, so an
            // `attackDis` of 15 is reported and 16 passes. A first skill without a row is passed
            // over.
            if (fighting->stands > 0 && first && first->attackDis <= fighting->stands)
                report(place, fmt::format("it stops {} m away, and its first skill reaches {} m", fighting->stands,
                                          first->attackDis));
        }
        // Three things with two chances are reported; more chances than things are accepted.
        if (numbers(row.propratio).size() < numbers(row.propid).size())
            report({"MonsterConfig", row.id, "propratio"}, "there is one chance for each thing that it may drop");
    }

    void checkMap(const MapCfgItem& row) {
        // Reports `column` if it has fewer entries than the list `beside` it; a longer one passes,
        // and so do two empty ones. The parameters are generic because the lists may hold
        // different types of numbers.
        const auto needLength = [&](const char* column, const auto& list, const char* beside, const auto& other) {
            if (numbers(list).size() < numbers(other).size())
                report({"MapConfig", row.id, column}, fmt::format("it is shorter than {}", beside));
        };
        // With three events, both `eventtime` and `eventkill` need at least three entries.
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

// Appends to `faults` and keeps what is already in it.
void checkBattle(std::vector<std::string>& faults) { BattleRelations(faults).checkAll(); }

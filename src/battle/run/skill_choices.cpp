#include "battle/run/skill_choices.h"

#include "battle/core/random.h"
#include "battle/core/table_rows.h"
#include "battle/game_mgr.h"
#include "battle/run/preload.h"
#include "battle/units/unit_mgr.h"
#include "config/tables/skills.h"
#include "config/tables/units.h"
#include "foundation/log.h"
#include "foundation/notify_mgr.h"
#include "foundation/utils.h"

static bool contains(const std::vector<int32_t>& ids, int32_t id) { return std::ranges::find(ids, id) != ids.end(); }
/// Returns the value at an index, or the last one if the list is shorter.
static int32_t valueOrLast(const std::vector<int32_t>& values, int32_t i) {
    return values.empty() ? 0 : values[size_t(std::clamp<int32_t>(i, 0, static_cast<int32_t>(values.size()) - 1))];
}

static std::vector<int32_t> copyOf(const column::Ints& list) { return list ? *list : std::vector<int32_t>(); }

/// Removes an id from a list and returns it.
static int32_t take(std::vector<int32_t>& ids, std::vector<int32_t>::iterator at) {
    const int32_t id = *at;
    ids.erase(at);
    return id;
}
/// Returns 0 if the list is empty.
static int32_t takeRandom(std::vector<int32_t>& ids) { return ids.empty() ? 0 : take(ids, randomElement(ids)); }

// ------------------------------------------------------------------ pools

void SkillChoices::clearSkills() {
    mInLearn = mInBossDie = mFirstExtraSkill = mFirstStrengthPurPleSkill = false;
    mLearnTimes = mHighQualityRatio = 0;
    mTotalLearnTimes = mCurLv = mCurLearnLv = 1;
    mAddSchSkillRatio = 0;
    mLearnSkills.clear();
    mRemovedSkillLst.clear();
    mTotalSkillDict.clear();
    for (auto& pool : mPools) pool.clear();
    mNext3RandomLst = {};
}
void SkillChoices::initSkills(const std::vector<int32_t>& skills, const std::shared_ptr<HeroCfgItem>& hero) {
    mMajorCfg = hero;
    mMajorSchType = mMajorCfg->schtype;
    mSchpositiveskillradio = copyOf(mMajorCfg->schpositiveskillradio);
    mPositiveskillradio = copyOf(mMajorCfg->positiveskillradio);
    mTotalSkillDict = skills;
    for (const int32_t id : skills)
        if (const auto row = findRow<SkillConfig>(id); row && row->initial) addSkill(id);
}
int32_t SkillChoices::SkillCount() const {
    return static_cast<int32_t>(mPools[SchoolSkills].size() + mPools[OtherSkills].size());
}

SkillChoices::Pool SkillChoices::poolOf(const SkillCfgItem& row) const {
    return !row.skillpool ? Upgrades : row.passive ? Passives : row.sect == mMajorSchType ? SchoolSkills : OtherSkills;
}
void SkillChoices::addSkill(int32_t id) {
    const auto row = findRow<SkillConfig>(id);
    if (row && contains(mTotalSkillDict, id)) mPools[poolOf(*row)].try_emplace(id, row->times);
}
void SkillChoices::removeSkill(int32_t id, bool ignoreTimes) {
    const auto row = findRow<SkillConfig>(id);
    if (!row) return;
    mRemovedSkillLst.push_back(id);
    auto& pool = mPools[poolOf(*row)];
    auto entry = pool.find(id);
    if (entry != pool.end() && (--entry.value() < 1 || ignoreTimes)) pool.erase(entry);
}
/// Also removes the skills that exclude this one, and adds those that it unlocks.
void SkillChoices::removeWithExclusives(int32_t id, bool ignoreTimes) {
    const auto row = findRow<SkillConfig>(id);
    if (!row) return Log::e("there is no skill ", id);
    removeSkill(id, ignoreTimes);
    for (int32_t i = 0; i < sizeOf(row->mutualskills); ++i) removeSkill(idAt(row->mutualskills, i), ignoreTimes);
    for (int32_t i = 0; i < sizeOf(row->unlockskills); ++i) addSkill(idAt(row->unlockskills, i));
}

void SkillChoices::RemoveDefaultSkill(int32_t id) { removeWithExclusives(id, true); }
void SkillChoices::RemoveInitedSkill(int32_t id) { removeWithExclusives(id, false); }
void SkillChoices::unlearnSkill(int32_t id) {
    removeSkill(id, true);
    mInLearn = false;
    const auto row = findRow<PositiveSkillConfig>(id);
    for (int32_t i = 0; row && i < sizeOf(row->passive); ++i) removeSkill(idAt(row->passive, i), true);
}
void SkillChoices::LearnSkill(int32_t id) {
    mInLearn = false;
    if (!findRow<SkillConfig>(id)) return Log::e("there is no skill ", id);
    ++mTotalLearnTimes;
    mLearnSkills.push_back(id);
    if (mLearnType == LevelUp) ++mLearnTimes;
    removeWithExclusives(id, false);
}

// ------------------------------------------------------------------ queue of choices

void SkillChoices::HandleLvUp(int32_t lv) {
    const bool isExtra = mCurLv == 1 && std::exchange(mFirstExtraSkill, false);
    mCurLv = lv;
    for (; mCurLearnLv < lv; ++mCurLearnLv) mNext3RandomLst.push(LevelUp);
    if (isExtra) mNext3RandomLst.push(LevelUp);
}
void SkillChoices::HandleSelectPositiveSkill(int32_t prob) {
    mSchProb = prob;
    mNext3RandomLst.push(OnePositive);
}
void SkillChoices::HandleRandomLunPanSkill(int32_t prob, int32_t passiveCount, int32_t lunpanCount) {
    mNext3RandomLst.push(Wheel);
    mLunPanPassiveProb = prob;
    mPassiveCount = passiveCount;
    mLunPanCount = lunpanCount;
}
void SkillChoices::HandleRandomSchSkill(column::Ints skills) {
    mSectSkills = skills ? std::move(skills) : std::make_shared<std::vector<int32_t>>();
    std::erase_if(*mSectSkills, [this](int32_t id) {
        const bool isRemoved = contains(mRemovedSkillLst, id);
        if (isRemoved) Log::d("HandleRandomSchSkill Remove   id=", id);
        return isRemoved;
    });
    if (mSectSkills->size() < 3) fillLists(true);
    for (size_t missing = mSectSkills->size(); missing < 3; ++missing) {
        const int32_t roll = Utils::Random(0, 100);
        const List list = isPurple(roll) ? Purple : isBlue(roll) ? Blue : Plain;
        if (const int32_t id = takeRandom(mLists[list])) mSectSkills->push_back(id);
    }
    mNext3RandomLst.push(School);
}

/// Opens the next choice after 0.2 s. Until then it stays in the queue, because the hero may die in the meantime.
void SkillChoices::startNextChoice() {
    const UnitMgr& units = UnitMgr::GetInstance();
    if (mInLearn || mInBossDie || mNext3RandomLst.empty() || !units.mMajor || units.mMajor->Die()) return;
    mInLearn = true;
    mLearnType = mNext3RandomLst.front();
    mGame.loop().delay(0.2f, &mGame, [this] { openChoice(); });
}
void SkillChoices::openChoice() {
    const UnitMgr& units = UnitMgr::GetInstance();
    if (mGame.mGameOver || mInBossDie || mNext3RandomLst.empty() || !units.mMajor || units.mMajor->Die()) return SetOutLearn();
    NotifyMgr& events = NotifyMgr::GetInstance();
    switch (mNext3RandomLst.pop()) {
        case LevelUp: return events.SendMsg(GameEvent::HeroLvUp);
        case OnePositive: return events.SendMsg(GameEvent::HandleRandomPositiveSkill, {mSchProb});
        case School: return events.SendMsg(GameEvent::HandleRandomSchSkill, {mSectSkills});
        case Wheel: return events.SendMsg(GameEvent::HandleLunPanSkill);
        default: return events.SendMsg(GameEvent::HandleRandomPassiveSkill);
    }
}

// ------------------------------------------------------------------ offers

void SkillChoices::fillLists(bool onlyUpgrades) {
    for (const List list : {Plain, Blue, Purple}) mLists[list].clear();
    for (const auto& [id, times] : mPools[Upgrades]) {
        const int32_t quality = findRow<SkillConfig>(id)->detailCtr;
        mLists[quality == 6 ? Purple : quality == 5 ? Blue : Plain].push_back(id);
    }
    if (onlyUpgrades) return;
    mInLearn = true;  // a panel that requests an offer is open, even if no event has opened it
    for (const auto& [list, pool] : {std::pair{OfSchool, SchoolSkills}, {OfOthers, OtherSkills}, {Passive, Passives}}) {
        mLists[list].clear();
        for (const auto& [id, times] : mPools[pool]) mLists[list].push_back(id);
    }
}

/// Draws an upgrade and removes its other qualities from the lists, so that an offer does not contain both.
int32_t SkillChoices::takeUpgrade(bool isBest) {
    mHasDrawnUpgrade = true;
    const int32_t roll = Utils::Random(0, 100);
    const List from = (isBest || isPurple(roll)) && !mLists[Purple].empty() ? Purple
                      : isBlue(roll) && !mLists[Blue].empty()               ? Blue
                                                                            : Plain;
    const int32_t id = takeRandom(mLists[from]);
    const auto row = findRow<SkillConfig>(id);
    for (const List list : {Plain, Blue, Purple})
        if (row && (list != from || from == Plain))
            std::erase_if(mLists[list], [&](int32_t other) { return findRow<SkillConfig>(other)->name == row->name; });
    return id;
}
/// Draws from the first source that is not empty. Returns 0 if all are empty.
int32_t SkillChoices::drawSkill(std::initializer_list<Source> sources) {
    for (const Source source : sources)
        if (const int32_t id = source == FromUpgrades ? takeUpgrade(mFirstStrengthPurPleSkill) : takeRandom(mLists[source]))
            return id;
    return 0;
}
void SkillChoices::endDraw() {
    if (std::exchange(mHasDrawnUpgrade, false)) mFirstStrengthPurPleSkill = false;
}

std::pair<bool, SkillChoices::Offer> SkillChoices::Random3Skills() {
    fillLists();
    const std::vector<int32_t> ratios = mMajorCfg ? copyOf(mMajorCfg->skillradio) : std::vector<int32_t>();
    mLearnTimes = std::min(mLearnTimes, std::max(static_cast<int32_t>(ratios.size()) - 1, 0));
    const bool skillsFirst = valueOrLast(ratios, mLearnTimes) >= Utils::Random(0, 100);
    Offer ret(3);
    const float ownSchool = mAddSchSkillRatio + static_cast<float>(valueOrLast(mSchpositiveskillradio, mLearnTimes));
    for (int32_t& id : ret) {
        if (!skillsFirst)
            id = drawSkill({FromUpgrades, FromPassives, FromSchool, FromOthers});
        else if (valueOrLast(mPositiveskillradio, mLearnTimes) < Utils::Random(0, 100))
            id = drawSkill({FromPassives, FromOthers, FromSchool, FromUpgrades});
        else if (ownSchool >= static_cast<float>(Utils::Random(0, 100)))
            id = drawSkill({FromSchool, FromOthers, FromPassives, FromUpgrades});
        else
            id = drawSkill({FromOthers, FromSchool, FromPassives, FromUpgrades});
    }
    endDraw();
    GamePreLoadMgr& preload = GamePreLoadMgr::GetInstance();
    for (const int32_t id : ret) preload.AddPreLoadSkill(findRow<SkillConfig>(id));
    preload.BeginPreLoad({});
    return {skillsFirst, ret};
}
SkillChoices::Offer SkillChoices::Random3PositiveSkills(int32_t prob) {
    fillLists();
    Offer ret(3);
    for (int32_t& id : ret) {
        const bool isOwnSchool = mAddSchSkillRatio + static_cast<float>(prob) >= static_cast<float>(Utils::Random(0, 100));
        id = isOwnSchool ? drawSkill({FromSchool, FromOthers, FromUpgrades}) : drawSkill({FromOthers, FromSchool, FromUpgrades});
    }
    mHasDrawnUpgrade = false;
    return ret;
}
SkillChoices::Offer SkillChoices::Random3SchPasstiveSkills() {
    fillLists();
    Offer ret(3);
    for (int32_t& id : ret) id = drawSkill({FromPassives, FromUpgrades});
    endDraw();
    return ret;
}
std::pair<bool, SkillChoices::Offer> SkillChoices::Random3StrengthSkills() {
    fillLists();
    Offer ret(3);
    for (int32_t& id : ret) id = drawSkill({FromUpgrades});
    endDraw();
    return {true, ret};
}
SkillChoices::Offer SkillChoices::Random3SchStengthSkills(column::Ints skillLst) {
    mInLearn = true;
    if (!skillLst) skillLst = std::make_shared<std::vector<int32_t>>();
    std::erase_if(*skillLst, [this](int32_t id) { return contains(mRemovedSkillLst, id); });
    Offer ret(3);
    if (skillLst->size() > 3) {
        for (int32_t& id : ret) id = takeRandom(*skillLst);
        return ret;
    }
    fillLists(true);
    for (size_t i = 0; i < 3; ++i) ret[i] = i < skillLst->size() ? (*skillLst)[i] : drawSkill({FromUpgrades});
    endDraw();
    return ret;
}

std::pair<SkillChoices::Offer, SkillChoices::Offer> SkillChoices::RandomLunPanPositiveSkills() {
    constexpr size_t Sectors = 14;
    fillLists();
    std::vector<int32_t>& remaining = mLists[Passive];
    Offer passives, upgrades, stops(size_t(std::max(mLunPanCount, 0)));
    for (int32_t& stop : stops) {
        if (Utils::Range(100) <= static_cast<float>(mLunPanPassiveProb) && !remaining.empty()) {
            const auto drawn = randomElement(remaining);
            const auto row = findRow<SkillConfig>(*drawn);
            const auto isExcluded = [&](int32_t other) { return row->mutualskills && contains(*row->mutualskills, other); };
            if (std::ranges::none_of(stops, isExcluded)) {
                passives.push_back(stop = take(remaining, drawn));
                continue;
            }
        }
        upgrades.push_back(stop = takeUpgrade(false));
    }
    const auto wanted = static_cast<size_t>(std::max(mPassiveCount, 0));
    while (passives.size() < wanted && !remaining.empty()) passives.push_back(take(remaining, remaining.begin()));
    while (passives.size() + upgrades.size() < Sectors) upgrades.push_back(takeUpgrade(false));

    // If there are too few different skills of a kind, the first one fills the remaining sectors.
    const size_t passiveSectors = passives.empty() ? 0 : std::min(wanted, Sectors);
    passives.resize(passiveSectors, passives.empty() ? 0 : passives[0]);
    upgrades.resize(Sectors - passiveSectors, upgrades.empty() ? 0 : upgrades[0]);
    Offer wheel = passives;
    wheel.insert(wheel.end(), upgrades.begin(), upgrades.end());
    for (size_t i = 0; i < Sectors; ++i) std::swap(*randomElement(wheel), *randomElement(wheel));
    for (int32_t& stop : stops)
        if (const auto sector = std::find(wheel.rbegin(), wheel.rend(), stop); sector != wheel.rend())
            stop = static_cast<int32_t>(wheel.rend() - sector) - 1;
    mHasDrawnUpgrade = false;
    return {wheel, stops};
}

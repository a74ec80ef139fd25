#pragma once
#include <array>

#include "battle/core/game_consts.h"
#include "config/config_table.h"
#include "platform/fifo.h"

class GameMgr;
struct HeroCfgItem;
struct SkillCfgItem;

/// The skill choices of a run: which skills can still be offered, a queue of choices, and the offers for their panels. An event
/// opens the panel of the next choice. The panel may request any number of offers and ends the choice with `LearnSkill` or
/// `SetOutLearn`.
class SkillChoices {
   public:
    explicit SkillChoices(GameMgr& game) : mGame(game) {}

    using Offer = std::vector<int32_t>;  ///< skill ids; 0 where no skill is left

    RecordPtr<HeroCfgItem> mMajorCfg;
    bool mInLearn = false, mInBossDie = false;  ///< a choice is open; a boss dies. Either delays the next choice
    int32_t mLearnTimes = 0;            ///< choices made at level-ups
    int32_t mTotalLearnTimes = 1;       ///< 1 plus all skills learned by choice
    int32_t mMajorSchType = 0;          ///< the hero's school
    std::vector<int32_t> mLearnSkills;  ///< ids, in the order in which they were learned
    /// By `mLearnTimes`: probability in percent that an offered skill belongs to the hero's school; that it is active.
    std::vector<int32_t> mSchpositiveskillradio, mPositiveskillradio;
    float mAddSchSkillRatio = 0;  ///< added to `mSchpositiveskillradio`
    // Written by passive skills.
    int32_t mHighQualityRatio = 0;           ///< raises the probability of blue and purple upgrades, in percent
    bool mFirstExtraSkill = false;           ///< the first level-up gives two choices
    bool mFirstStrengthPurPleSkill = false;  ///< the next offered upgrades are purple

    /// Starts a run with the skills that the dungeon allows, for this hero.
    void initSkills(const std::vector<int32_t>& skills, const std::shared_ptr<HeroCfgItem>& hero);
    int32_t SkillCount() const;
    int32_t StrengthCount() const { return static_cast<int32_t>(mPools[Upgrades].size()); }

    // Adding a choice to the queue.
    void HandleLvUp(int32_t lv);
    void HandleSelectPositiveSkill(int32_t prob);
    void HandleRandomPassiveSkill() { mNext3RandomLst.push(OnePassive); }
    void HandleRandomSchSkill(column::Ints skills);  ///< the panel receives this list and draws from it
    /// The wheel stops `lunpanCount` times, with a probability of `prob` percent at one of its `passiveCount` passive skills.
    void HandleRandomLunPanSkill(int32_t prob, int32_t passiveCount, int32_t lunpanCount);

    // Offers for the open panel.
    std::pair<bool, Offer> Random3Skills();  ///< true if skills have priority over upgrades
    Offer Random3PositiveSkills(int32_t prob);
    Offer Random3SchPasstiveSkills();
    Offer Random3SchStengthSkills(column::Ints skillLst);  ///< may remove the offered skills from the list
    std::pair<bool, Offer> Random3StrengthSkills();
    /// Returns the sectors of the wheel, and for each stop the index of its sector or, if its skill is on none, the skill's id.
    std::pair<Offer, Offer> RandomLunPanPositiveSkills();

    // Results of a choice, and skills learned without one.
    void LearnSkill(int32_t id);
    void SetOutLearn() { mInLearn = false; }
    void RemoveDefaultSkill(int32_t id);  ///< the skill that the hero has from the start
    void RemoveInitedSkill(int32_t id);

    void clearSkills();
    void startNextChoice();
    void unlearnSkill(int32_t id);  ///< removes a skill that the hero gives up, and its upgrades, from the pools

   private:
    enum ChoiceType : int32_t { LevelUp = 1, OnePositive = 2, OnePassive = 3, School = 4, Wheel = 5 };
    // Upgrades are the skills whose row has no `skillpool`. `Passives` are the other passive skills.
    enum Pool { Upgrades, SchoolSkills, OtherSkills, Passives, PoolCount };
    enum List { Plain, Blue, Purple, OfSchool, OfOthers, Passive, ListCount };  // the first three: upgrades by quality
    /// The source of an offer: one of the lists, or the upgrades of all qualities.
    enum Source { FromUpgrades, FromSchool = OfSchool, FromOthers = OfOthers, FromPassives = Passive };

    Pool poolOf(const SkillCfgItem& row) const;
    void addSkill(int32_t id);
    void removeSkill(int32_t id, bool ignoreTimes);  ///< `ignoreTimes`: even if it can be learned again
    void removeWithExclusives(int32_t id, bool ignoreTimes);
    void openChoice();

    void fillLists(bool onlyUpgrades = false);
    // Quality of an upgrade for a roll from 0 to 100. Passive skills raise `mHighQualityRatio`.
    bool isPurple(int32_t roll) const { return roll <= int64_t{mHighQualityRatio} + GameConsts::sPurpleRatio; }
    bool isBlue(int32_t roll) const { return roll <= 2 * int64_t{mHighQualityRatio} + GameConsts::sBlurRatio; }
    int32_t takeUpgrade(bool isBest);
    int32_t drawSkill(std::initializer_list<Source> sources);
    void endDraw();

    GameMgr& mGame;  // the owner
    std::vector<int32_t> mTotalSkillDict;   ///< ids of all skills that the dungeon allows
    std::vector<int32_t> mRemovedSkillLst;  ///< ids of skills that were learned or excluded
    std::array<OrderedMap<int32_t, int32_t>, PoolCount> mPools;  ///< by skill id: how often it can still be learned
    std::array<std::vector<int32_t>, ListCount> mLists;          ///< skills that the current offer has not used yet
    Fifo<int32_t> mNext3RandomLst;
    int32_t mLearnType = LevelUp;         ///< `ChoiceType` of the open choice
    int32_t mCurLv = 1, mCurLearnLv = 1;  ///< the hero's level; the level up to which choices were queued
    int32_t mSchProb = 0;                 ///< of an `OnePositive` choice: probability in percent of the hero's school
    int32_t mLunPanPassiveProb = 50, mPassiveCount = 3, mLunPanCount = 3;  ///< see `HandleRandomLunPanSkill`
    column::Ints mSectSkills;  ///< the list of the next `School` choice
    bool mHasDrawnUpgrade = false;
};

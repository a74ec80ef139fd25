#pragma once
#include <array>

#include "config/config_table.h"
#include "platform/fifo.h"

class GameMgr;
struct HeroCfgItem;
struct SkillCfgItem;

/// What the player may choose in a run: the skills that may still come, the choices that are due, one after the other, and the
/// draws for their panels. The panel that opened on a choice's event draws as often as it likes and then answers with
/// `LearnSkill` or `SetOutLearn`.
class SkillChoices {
   public:
    explicit SkillChoices(GameMgr& game) : mGame(game) {}

    using Offer = std::vector<int32_t>;  ///< ids of skills; 0 where nothing is left

    RecordPtr<HeroCfgItem> mMajorCfg;
    bool mInLearn = false, mInBossDie = false;  ///< either keeps the next choice waiting
    int32_t mLearnTimes = 0, mTotalLearnTimes = 1, mMajorSchType = 0;
    std::vector<int32_t> mLearnSkills, mSchpositiveskillradio, mPositiveskillradio;
    float mAddSchSkillRatio = 0;
    // Written by passive skills.
    int32_t mHighQualityRatio = 0;
    bool mFirstExtraSkill = false, mFirstStrengthPurPleSkill = false;

    /// A new run: what the dungeon allows, for a hero of this row.
    void initSkills(const std::vector<int32_t>& skills, const std::shared_ptr<HeroCfgItem>& hero);
    int32_t SkillCount() const;
    int32_t StrengthCount() const { return static_cast<int32_t>(mPools[Upgrades].size()); }

    // A choice becomes due.
    void HandleLvUp(int32_t lv);
    void HandleSelectPositiveSkill(int32_t prob);
    void HandleRandomPassiveSkill() { mNext3RandomLst.push(OnePassive); }
    void HandleRandomSchSkill(column::Ints skills);  ///< the list stays the panel's, which draws from it
    void HandleRandomLunPanSkill(int32_t prob, int32_t passiveCount, int32_t lunpanCount);

    // Draws.
    std::pair<bool, Offer> Random3Skills();  ///< says whether it offers skills before strengthenings
    Offer Random3PositiveSkills(int32_t prob);
    Offer Random3SchPasstiveSkills();
    Offer Random3SchStengthSkills(column::Ints skillLst);  ///< takes what it offers out of the list
    std::pair<bool, Offer> Random3StrengthSkills();
    std::pair<Offer, Offer> RandomLunPanPositiveSkills();  ///< the wheel's sectors, and those on which it stops

    // Answers.
    void LearnSkill(int32_t id);
    void SetOutLearn() { mInLearn = false; }
    void RemoveDefaultSkill(int32_t id);  ///< he had it from the start
    void RemoveInitedSkill(int32_t id);


    void clearSkills();
    void startNextChoice();
    void unlearnSkill(int32_t id);  ///< one that he gives up, with all that belongs to it

   private:
    enum Kind : int32_t { LevelUp = 1, OnePositive = 2, OnePassive = 3, School = 4, Wheel = 5 };
    enum Pool { Upgrades, SchoolSkills, OtherSkills, Passives, PoolCount };
    enum List { Plain, Blue, Purple, OfSchool, OfOthers, Passive, ListCount };
    enum Source { Strength, FromSchool = OfSchool, FromOthers = OfOthers, FromPassives = Passive };

    Pool poolOf(const SkillCfgItem& row) const;
    void addSkill(int32_t id);
    void removeSkill(int32_t id, bool ignortimes);
    void removeWithExclusives(int32_t id, bool ignortimes);
    void openChoice();

    void fillLists(bool onlyStrengths = false);
    // What a roll of 100 brings; some passive skills make it better.
    bool isPurple(int32_t roll) const { return roll <= int64_t{mHighQualityRatio} + 10; }
    bool isBlue(int32_t roll) const { return roll <= 2 * (int64_t{mHighQualityRatio} + 20); }
    int32_t takeUpgrade(bool isBest);
    int32_t drawSkill(std::initializer_list<Source> sources);
    void endDraw();

    GameMgr& mGame;  // whose they are
    std::vector<int32_t> mTotalSkillDict, mRemovedSkillLst;
    std::array<OrderedMap<int32_t, int32_t>, PoolCount> mPools;  ///< how often each may still be learnt
    std::array<std::vector<int32_t>, ListCount> mLists;          ///< what the draw under way has not offered yet
    Fifo<int32_t> mNext3RandomLst;
    int32_t mLearnType = LevelUp, mCurLv = 1, mCurLearnLv = 1, mSchProb = 0;
    int32_t mLunPanPassiveProb = 50, mPassiveCount = 3, mLunPanCount = 3;
    column::Ints mSectSkills;
    bool mHasDrawnUpgrade = false;
};

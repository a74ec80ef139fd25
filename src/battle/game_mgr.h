#pragma once
#include "battle/run/skill_battle_data.h"
#include "battle/run/skill_choices.h"
#include "battle/core/saturating_math.h"
#include "foundation/singleton.h"
#include "platform/coroutine.h"

class LogicHero;
class LogicMonster;
class PositiveSkillData;
struct MapCfgItem;
struct MapPropCfgItem;
namespace msg {
class sDungeonStart;
}

/// Drives one battle, from the moment at which its scene is entered until that is left: its start, its clock, its units
/// and its map, its end. Bullets step themselves late in the frame, effects on their own.
class GameMgr : public SingletonScriptBehaviour<GameMgr> {
   public:
    SkillChoices mChoices{*this};
    bool mPauseGame = false;   ///< nothing goes on
    bool mPauseLogic = false;  ///< the battle stands still, though its time is counted and choices open
    bool mGameOver = false;
    bool mReviveAd = false;
    float mTime = 0;
    RecordPtr<MapCfgItem> mMap;
    Ref<Transform> mCameraEffect;  ///< the scripts' own
    int32_t mRelicNum = 0, mExtraKillCount = 0, mReviveTimes = 0, mMaxReviveTimes = 0;
    int32_t mReRollTimes = 2, mCurReRollTimes = 2, mSkillSlotsCount = 5;
    std::vector<int32_t> mBossLootLst, mInitHeroSkills;
    OrderedMap<int32_t, int32_t> mPickDataDict, mMapEventLst;  ///< how often each prop was picked, each event won
    OrderedMap<int32_t, std::shared_ptr<SkillBattleData>> mSkillBattleDataDict;

    // Its start, in this order: the scene is entered, the map stands, its data are read, the models are ready.
    void initData();
    void InitBattleData(const std::shared_ptr<msg::sDungeonStart>& data);
    void InitSceneData();
    void HandleGameInit();
    void BeginCommonGame();
    void BeginGame();  ///< the first battle of all: the scripts say when, and what comes
    static void abortBattle(const std::string& why);  ///< a battle that cannot begin leads back to the lobby

    void SetPauseGame(bool pause);
    void ChangePauseGame(bool pause);  ///< the program left the screen, or is back; what the player stopped stays so
    void PauseLogic(bool pause);
    void HandleLogout() { mPauseLogic = true; }
    void PauseRender() { setAnimationsPaused(true); }
    void RePlayRender() { setAnimationsPaused(false); }

    // Its end.
    void SetReviveTimes(int32_t times) { mReviveTimes = mMaxReviveTimes = times; }
    void HandleMajorDie();
    void GameOver();
    void FailGameOver();
    void WinGameOver();
    void EndGame();
    void ClearDatas();  ///< the end of the battle: bullets first, which still hold renders and effects

    // What is counted.
    void AddPick(int32_t id) { addTo(mPickDataDict[id]); }
    void AddOverMapEvent(int32_t id) { addTo(mMapEventLst[id]); }
    void AddRelicNum(int32_t count);
    void AddManaAirNum(int32_t count) { addTo(mRelicNum, count); }
    std::shared_ptr<MapPropCfgItem> GetBossLoot(int32_t index) const;
    static std::shared_ptr<MapPropCfgItem> GetPropCfgByItemId(int32_t itemId);
    void AddSkillBattleData(const PositiveSkillData& slot, int32_t id);
    void HandleLearnPassive(int32_t skillId, int32_t passiveId);
    void HandleSkillDamage(int32_t skillId, int32_t damage);
    void HandleMonsterDie(int32_t skillId, const LogicMonster& monster);
    int64_t GetTotalDamage() const;
    std::vector<std::shared_ptr<SkillBattleData>> GetSkillBattleDataLst() const;  ///< those in use and the strongest first
    PassiveCounts GetQiangHuaDataLst() const;  ///< what he learnt beside skills and their strengthenings
    void RemovePositiveSkill(int32_t id);      ///< the hero gives it up

    void update() override;
    void onAppPause(bool paused) override { ChangePauseGame(paused); }
    void onAppQuit() override { ClearDatas(); }  ///< its managers hold what the loop is about to free

   private:
    static void setAnimationsPaused(bool pause);
    bool CheckLogOut();
    static LogicHero* spawnHero();  ///< null, and the way back
    Coroutine handlemajorBorn();
    void endDungeon();
};

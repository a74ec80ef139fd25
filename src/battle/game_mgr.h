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

/// Drives one battle from entering its scene to leaving it: start, battle time, pauses and end. Updates `UnitMgr` and `MapMgr` in
/// each frame; bullets and effects update themselves.
class GameMgr : public SingletonScriptBehaviour<GameMgr> {
   public:
    SkillChoices mChoices{*this};
    bool mPauseGame = false;   ///< nothing in the battle updates
    bool mPauseLogic = false;  ///< units and map stand still, but `mTime` runs and skill choices still open
    bool mGameOver = false;
    bool mReviveAd = false;  ///< the player chose to watch a video for a revival
    double mTime = 0;        ///< seconds since the start, without the time in `mPauseGame`
    RecordPtr<MapCfgItem> mMap;
    Ref<Transform> mCameraEffect;  ///< used by scripts only
    int32_t mRelicNum = 0, mReviveTimes = 0, mMaxReviveTimes = 0;
    int32_t mExtraKillCount = 0;                    ///< kills that belong to no active skill
    int32_t mReRollTimes = 2, mCurReRollTimes = 2;  ///< how often the player may have new skills offered; how often that is left
    int32_t mSkillSlotsCount = 5;                   ///< maximum number of active skills
    std::vector<int32_t> mBossLootLst;              ///< item ids, in the order in which the bosses die
    std::vector<int32_t> mInitHeroSkills;           ///< skill ids with which the run starts
    /// Number of pickups by id of `MapPropConfig`; number of completed events by id.
    OrderedMap<int32_t, int32_t> mPickDataDict, mMapEventLst;
    OrderedMap<int32_t, std::shared_ptr<SkillBattleData>> mSkillBattleDataDict;

    // Start, in this order: scene entered, server data received, map loaded, models preloaded, battle begins.
    void initData();
    void InitBattleData(const std::shared_ptr<msg::sDungeonStart>& data);
    void InitSceneData();
    void HandleGameInit();
    void BeginCommonGame();
    void BeginGame();                                    ///< starts the tutorial battle. Scripts call it and decide what spawns
    static void abortBattle(const std::string& reason);  ///< logs the reason and returns to the lobby

    void SetPauseGame(bool pause);
    /// The program went to the background or came back; does nothing while `mPauseGame` is set.
    void ChangePauseGame(bool pause);
    void PauseLogic(bool pause);
    void HandleLogout() { mPauseLogic = true; }
    void PauseRender() { setAnimationsPaused(true); }
    void RePlayRender() { setAnimationsPaused(false); }

    // End of the battle.
    void SetReviveTimes(int32_t times) { mReviveTimes = mMaxReviveTimes = times; }
    void HandleMajorDie();  ///< offers a revival, or ends the run
    void GameOver();        ///< stops the run; the battle scene, which calls this, reports the end
    void FailGameOver();    ///< ends the run as a defeat: the player has given up
    void WinGameOver();
    void EndGame();         ///< returns to the lobby
    void ClearDatas();  ///< releases everything that belongs to the battle

    // Statistics and loot.
    void AddPick(int32_t id) { ++mPickDataDict[id]; }
    void AddOverMapEvent(int32_t id) { ++mMapEventLst[id]; }
    void AddRelicNum(int32_t count);                                ///< also updates the display
    void AddManaAirNum(int32_t count) { addTo(mRelicNum, count); }  ///< gold, which counts as relics
    std::shared_ptr<MapPropCfgItem> GetBossLoot(int32_t index) const;
    static std::shared_ptr<MapPropCfgItem> GetPropCfgByItemId(int32_t itemId);
    void AddSkillBattleData(const PositiveSkillData& slot, int32_t id);
    void HandleLearnPassive(int32_t skillId, int32_t passiveId);
    void HandleSkillDamage(int32_t skillId, int32_t damage);
    void HandleMonsterDie(int32_t skillId, const LogicMonster& monster);
    int64_t GetTotalDamage() const;  ///< at least 1, because scripts divide by it
    /// Skills that dealt damage: those still in use first, then by damage.
    std::vector<std::shared_ptr<SkillBattleData>> GetSkillBattleDataLst() const;
    PassiveCounts GetQiangHuaDataLst() const;  ///< learned passive skills that do not belong to one active skill
    void RemovePositiveSkill(int32_t id);      ///< the hero gives up an active skill

    void update() override;
    void onAppPause(bool paused) override { ChangePauseGame(paused); }
    void onAppQuit() override;

   private:
    static void setAnimationsPaused(bool pause);
    bool CheckLogOut();
    static LogicHero* spawnHero();  ///< null if there is no hero; the battle is aborted then
    Coroutine handlemajorBorn();
    void endDungeon();
};

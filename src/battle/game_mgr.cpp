#include "battle/game_mgr.h"

#include "assets/audio_manager.h"
#include "assets/pool_mgr.h"
#include "battle/camera_mgr.h"
#include "battle/core/directions.h"
#include "battle/core/game_consts.h"
#include "battle/core/table_rows.h"
#include "battle/core/type_binding.h"
#include "battle/effects/effect_mgr.h"
#include "battle/hud/map_ui_mgr.h"
#include "battle/map/map_mgr.h"
#include "battle/map/scene_grass.h"
#include "battle/run/preload.h"
#include "battle/units/unit_mgr.h"
#include "battle/units/unit_pool_mgr.h"
#include "config/tables/items.h"
#include "config/tables/maps.h"
#include "config/tables/skills.h"
#include "config/tables/units.h"
#include "flow/loading_helper.h"
#include "flow/scene_mgr.h"
#include "foundation/notify_mgr.h"
#include "lobby/guide_data_mgr.h"
#include "lobby/player_data_mgr.h"
#include "net/message.pb.h"
#include "net/router.h"
#include "platform/scene/animator.h"
#include "platform/scene/effect.h"

void GameMgr::update() {
    if (!MapMgr::TryGetInstance() || mPauseGame) return;
    const float dt = loop().time().dt;
    mTime += dt;
    if (!mPauseLogic) {
        GameConsts::sTime += dt;
        UnitMgr::GetInstance().onUpdate(dt);
        MapMgr::GetInstance().onUpdate(dt);
    }
    mChoices.startNextChoice();
}

// ------------------------------------------------------------------ start of the battle

void GameMgr::initData() {
    mPauseGame = mPauseLogic = mGameOver = mReviveAd = false;
    mTime = GameConsts::sTime = 0;
    ++GameConsts::sBattleCount;
    mRelicNum = mExtraKillCount = mReviveTimes = 0;
    mMapEventLst.clear();
    mSkillBattleDataDict.clear();
    mPickDataDict.clear();
    for (const auto prop : MapPropConfig::GetInstance().rows()) mPickDataDict[prop->id] = 0;
    mChoices.clearSkills();
    BulletMgr::GetInstance();  // created now, because a new component is updated from the next frame on
    AudioManager::GetInstance().init3dSource();
}

void GameMgr::InitBattleData(const std::shared_ptr<msg::sDungeonStart>& data) {
    const msg::sDungeonStart& start = data ? *data : msg::sDungeonStart::default_instance();
    if (!data) Log::e("no dungeon data from the server: the battle has no loot and no skill choices");
    mBossLootLst.assign(start.bossloot().begin(), start.bossloot().end());
    mInitHeroSkills.assign(start.heroskills().begin(), start.heroskills().end());
    mChoices.initSkills({start.skills().begin(), start.skills().end()}, PlayerDataMgr::GetInstance().mCurHero->mCfg);
}

/// Preloads the models that the hero and the map's monsters need.
void GameMgr::InitSceneData() {
    GamePreLoadMgr& preload = GamePreLoadMgr::GetInstance();
    const HeroData& hero = *PlayerDataMgr::GetInstance().mCurHero;
    preload.AddPreLoadUnitModel(mChoices.mMajorCfg->modelId);
    preload.AddPreLoadSkill(findRow<SkillConfig>(hero.mSkillId));
    preload.AddPreEffect(mChoices.mMajorCfg->bornEffect);
    preload.AddPreLoadPositiveSkill(findRow<PositiveSkillConfig>(mChoices.mMajorCfg->dashSkill));
    for (const int32_t property : hero.GetPropertys())
        if (const auto row = findRow<AttrColourConfig>(property))
            preload.AddPreLoadPassiveSkill(findRow<PassiveSkillConfig>(row->skillLink));
    UnitMgr::GetInstance().mSpawner.PreLoadMonsters();
    preload.BeginPreLoad([] { GameMgr::GetInstance().HandleGameInit(); });
}

void GameMgr::HandleGameInit() {
    if (CameraController* camera = CameraMgr::GetInstance().Controller())
        camera->SetCameraPos(MapMgr::GetInstance().mCenterPos);
    mPauseLogic = true;
    if (GuideDataMgr::GetInstance().CheckInBattle()) return raiseEvent(GameEvent::OpenBattleVideoUI);
    LoadingHelper::GetInstance().CloseLoading([] { GameMgr::GetInstance().BeginCommonGame(); });
}

void GameMgr::abortBattle(const std::string& reason) {
    Log::e("cannot start the battle: ", reason);
    Loop::get().post([] { SceneMgr::GetInstance().SendMsg(ESceneEvent::ExitBattle); });
}
LogicHero* GameMgr::spawnHero() {
    LogicHero* hero = nullptr;
    tryRun("the hero", [&] {
        hero = UnitMgr::GetInstance().AddMajor(MapMgr::GetInstance().mCenterPos, *PlayerDataMgr::GetInstance().mCurHero);
    });
    if (!hero) abortBattle("there is no hero");
    return hero;
}

void GameMgr::BeginGame() {
    if (mMap) MapMgr::GetInstance().PlayNormalAudio();
    const Vec3 entry = MapMgr::GetInstance().mCenterPos;
    LogicHero* const hero = spawnHero();
    UnitMgr::GetInstance().mSpawner.bornPotMonsters();
    const SceneObject* const map = SceneObject::findByTag("Map");
    const SceneMapPoints* const points = map ? map->get<SceneMapPoints>() : nullptr;
    if (!hero || !points || points->mPointsLst.empty()) return;
    const Vec3 firstPoint = points->mPointsLst[0];
    const Vec3 direction = normalise(firstPoint - entry);
    MapMgr::GetInstance().addProps(firstPoint, GameConsts::TutorialPickupId, false);
    hero->SetMoveDirect(direction);
    hero->Rotation(direction);
}

void GameMgr::BeginCommonGame() {
    constexpr int32_t GreetingMonsterCount = 5;
    if (mMap) MapMgr::GetInstance().PlayNormalAudio();
    forEachDirection(turned(Right, 72), 72, GreetingMonsterCount, [](Vec3 direction) {
        UnitMgr::GetInstance().AddMonster(GameConsts::GreetingMonsterId, MapMgr::GetInstance().mCenterPos + direction * 3.5f);
    });
    startCoroutine(*this, handlemajorBorn());
}

/// Spawns the hero while the battle is paused, then starts the battle time.
Coroutine GameMgr::handlemajorBorn() {
    raiseEvent(GameEvent::PreOpenBattleUI);
    co_yield Seconds(0.2f);
    raiseEvent(GameEvent::CloseLoadingUI);
    co_yield Seconds(0.1f);
    if (CheckLogOut()) co_return;
    MapMgr& map = MapMgr::GetInstance();
    spawnEffect(mChoices.mMajorCfg->bornEffect, map.mCenterPos);
    co_yield Seconds(0.2f);
    if (CheckLogOut()) co_return;
    UnitMgr& units = UnitMgr::GetInstance();
    units.mSpawner.minitMap = true;
    if (!spawnHero()) co_return;
    units.RemoveAllBornMonsters();
    CameraMgr::GetInstance().Shake(1);
    co_yield Seconds(1);
    if (CheckLogOut()) co_return;
    mPauseLogic = false;
    units.mSpawner.bornPotMonsters();
    co_yield Seconds(0.2f);
    if (!CheckLogOut()) raiseEvent(GameEvent::OpenBattleUI);
}

bool GameMgr::CheckLogOut() {
    if (!SceneMgr::GetInstance().mInLoginOut) return false;
    mPauseLogic = true;
    Router::GetInstance().CloseSocket();
    Log::e("OpenLogout");
    raiseEvent(GameEvent::OpenErrorView, {1});
    return true;
}

// ------------------------------------------------------------------ pauses

void GameMgr::setAnimationsPaused(bool pause) {
    BulletMgr::GetInstance().mPause = pause;
    const auto visit = [pause](const auto& self, const Transform& transform) -> void {
        if (!transform.object().active()) return;
        for (Component* component : transform.object().components())
            if (auto* node = dynamic_cast<PrefabNode*>(component))
                pause ? node->Pause() : node->RePlay();
            else if (auto* effect = dynamic_cast<Effect*>(component))
                effect->isPaused = pause;  // otherwise a bullet's visual would expire before the bullet flies on
            else if (auto* animator = dynamic_cast<Animator*>(component))
                animator->isPaused = pause;  // the speed of an animator must not be used for this: paralysis sets it to 0
        for (const Transform* child : transform.children()) self(self, *child);
    };
    const Transform* const model = MapMgr::GetInstance().mModel.get();
    if (model && model->parent()) visit(visit, *model->parent());
}

void GameMgr::SetPauseGame(bool pause) {
    if (pause) UnitMgr::GetInstance().OpStopRotation();
    mPauseGame = pause;
    UnitMgr::GetInstance().mCrowd.mIsPaused = pause;
    AudioManager::GetInstance().Pause(pause);
    if (!pause) mPauseLogic = false;
    setAnimationsPaused(pause);
}
void GameMgr::ChangePauseGame(bool pause) {
    if (mPauseGame) return;
    if (pause) UnitMgr::GetInstance().OpStopRotation();
    PauseLogic(pause);
    setAnimationsPaused(pause);
}
void GameMgr::PauseLogic(bool pause) {
    mPauseLogic = pause;
    UnitMgr::GetInstance().mCrowd.mIsPaused = pause;
    AudioManager::GetInstance().Pause(pause);
}

// ------------------------------------------------------------------ end of the battle

void GameMgr::endDungeon() {
    GameOver();
    SceneMgr::GetInstance().SendMsg(ESceneEvent::EndDungeon);
}
void GameMgr::GameOver() {
    mGameOver = true;
    loop().setTimeScale(1);
}

// A battle ends only once. Deaths that are reported after that, such as that of a dying boss, are ignored.

void GameMgr::HandleMajorDie() {
    if (mGameOver) return;
    addTo(mReviveTimes, -1);
    SetPauseGame(true);
    if (mReviveTimes < 0 || GuideDataMgr::GetInstance().CheckInBattle()) return endDungeon();
    raiseEvent(GameEvent::OpenReviveUI);
}
void GameMgr::FailGameOver() {
    if (mGameOver) return;
    mPauseGame = true;
    RePlayRender();
    endDungeon();
}
void GameMgr::WinGameOver() {
    if (mGameOver) return;
    RePlayRender();
    mPauseGame = true;
    const int32_t audio = mChoices.mMajorCfg ? mChoices.mMajorCfg->successaudio : 0;
    if (audio > 0) AudioManager::GetInstance().PlayUI(audio);
    endDungeon();
}
/// Closing the game gives up the run, so that the player keeps what it has earned. The connection closes first: the result is
/// then only stored, and sent after the next sign-in. If it were sent now, the reply would come too late to prevent that.
void GameMgr::onAppQuit() {
    if (UnitMgr::GetInstance().mMajor) {  // before the hero appears nothing is earned, and the player can enter again for free
        Router::GetInstance().CloseSocket();
        FailGameOver();
    }
    ClearDatas();  // now, because the loop frees the objects to which the managers refer
}
void GameMgr::EndGame() {
    RePlayRender();
    SceneMgr::GetInstance().SendMsg(ESceneEvent::ExitBattle);
}

void GameMgr::ClearDatas() {
    stopCoroutines(*this);
    loop().setTimeScale(1);  // leaving during a boss's death must not keep the slow motion
    // Bullets first: they still refer to units, models and effects.
    if (BulletMgr* bullets = BulletMgr::TryGetInstance()) bullets->Release();
    UnitMgr::DoDestroyInstance();
    UnitPoolMgr::GetInstance().Clear();
    MapMgr::DoDestroyInstance();
    if (SceneItemMgr* grass = SceneItemMgr::TryGetInstance()) grass->Clear();
    EffectMgr::DoDestroyInstance();
    MapUIMgr::DoDestroyInstance();
    BulletMgr::DoDestroyInstance();
    PoolDataMgr::DoDestroyInstance();
    PoolMgr::GetInstance().Clear(true);
    GamePreLoadMgr::DoDestroyInstance();
    AudioManager::GetInstance().StopBGM();
    AudioManager::GetInstance().Clear();
}

/// Binds a member of `mChoices` for scripts as a member of `GameMgr`.
template <auto Own>
static Member choicesMember(const char* name) {
    return forwardMember<&GameMgr::mChoices, Own>(name);
}

static ClassBinding<GameMgr, Component> gameMgr("GameMgr", {
    {"GetInstance", property(&GameMgr::GetInstance)},
    {"mGameOver", &GameMgr::mGameOver},
    {"mPauseGame", &GameMgr::mPauseGame}, {"PauseGame", &GameMgr::mPauseGame},
    {"mPauseLogic", &GameMgr::mPauseLogic},
    {"mCameraEffect", &GameMgr::mCameraEffect},
    {"mTime", &GameMgr::mTime},
    {"mMap", &GameMgr::mMap},
    {"mReviveAd", &GameMgr::mReviveAd},
    {"mReviveTimes", &GameMgr::mReviveTimes},
    {"mMaxReviveTimes", &GameMgr::mMaxReviveTimes},
    {"mCurReRollTimes", &GameMgr::mCurReRollTimes},
    {"mReRollTimes", &GameMgr::mReRollTimes},
    {"mSkillSlotsCount", &GameMgr::mSkillSlotsCount},
    {"mExtraKillCount", &GameMgr::mExtraKillCount},
    {"mBossLootLst", &GameMgr::mBossLootLst},
    {"mInitHeroSkills", &GameMgr::mInitHeroSkills},
    {"mMapEventLst", &GameMgr::mMapEventLst},
    {"mPickDataDict", &GameMgr::mPickDataDict},
    {"mSkillBattleDataDict", &GameMgr::mSkillBattleDataDict},
    {"mRelicNum", &GameMgr::mRelicNum}, {"RelicNum", &GameMgr::mRelicNum},

    {"initData", &GameMgr::initData},
    {"InitBattleData", &GameMgr::InitBattleData},
    {"InitSceneData", &GameMgr::InitSceneData},
    {"HandleGameInit", &GameMgr::HandleGameInit},
    {"BeginCommonGame", &GameMgr::BeginCommonGame},
    {"BeginGame", &GameMgr::BeginGame},
    {"SetPauseGame", &GameMgr::SetPauseGame},
    {"ChangePauseGame", &GameMgr::ChangePauseGame},
    {"PauseLogic", &GameMgr::PauseLogic},
    {"PauseRender", &GameMgr::PauseRender},
    {"RePlayRender", &GameMgr::RePlayRender},
    {"HandleLogout", &GameMgr::HandleLogout},
    {"UpdateMap", method([](GameMgr& self, int32_t id) { self.mMap = findRow<MapConfig>(id); })},
    {"SetReRollTimes", method([](GameMgr& self, int32_t times) { self.mReRollTimes = times; })},
    {"SetSkillSlotCount", method([](GameMgr& self, int32_t count) { self.mSkillSlotsCount = count; })},
    {"SetReviveTimes", &GameMgr::SetReviveTimes},
    {"HandleMajorDie", &GameMgr::HandleMajorDie},
    {"GameOver", &GameMgr::GameOver},
    {"FailGameOver", &GameMgr::FailGameOver},
    {"WinGameOver", &GameMgr::WinGameOver},
    {"EndGame", &GameMgr::EndGame},
    {"ClearDatas", &GameMgr::ClearDatas},

    {"ClearMapItems", method([](GameMgr&) { MapMgr::GetInstance().CollectMapItems(); })},
    {"AddPick", &GameMgr::AddPick},
    {"AddOverMapEvent", &GameMgr::AddOverMapEvent},
    {"AddRelicNum", &GameMgr::AddRelicNum},
    {"AddManaAirNum", &GameMgr::AddManaAirNum},
    {"GetBossLoot", &GameMgr::GetBossLoot},
    {"GetPropCfgByItemId", method([](GameMgr&, int32_t id) { return GameMgr::GetPropCfgByItemId(id); })},
    {"AddSkillBattleData", &GameMgr::AddSkillBattleData},
    {"HandleLearnPassive", &GameMgr::HandleLearnPassive},
    {"HandleSkillDamage", &GameMgr::HandleSkillDamage},
    {"HandleMonsterDie", &GameMgr::HandleMonsterDie},
    {"RemovePositiveSkill", &GameMgr::RemovePositiveSkill},
    {"GetTotalDamage", &GameMgr::GetTotalDamage},
    {"GetSkillBattleDataLst", &GameMgr::GetSkillBattleDataLst},
    {"GetQiangHuaDataLst", &GameMgr::GetQiangHuaDataLst},

    choicesMember<&SkillChoices::mInLearn>("mInLearn"),
    choicesMember<&SkillChoices::mInBossDie>("mInBossDie"),
    choicesMember<&SkillChoices::mLearnTimes>("mLearnTimes"),
    choicesMember<&SkillChoices::mTotalLearnTimes>("mTotalLearnTimes"),
    choicesMember<&SkillChoices::mMajorSchType>("mMajorSchType"),
    choicesMember<&SkillChoices::mMajorCfg>("mMajorCfg"),
    choicesMember<&SkillChoices::mAddSchSkillRatio>("mAddSchSkillRatio"),
    choicesMember<&SkillChoices::mHighQualityRatio>("mHighQualityRatio"),
    choicesMember<&SkillChoices::mFirstExtraSkill>("mFirstExtraSkill"),
    choicesMember<&SkillChoices::mFirstStrengthPurPleSkill>("mFirstStrengthPurPleSkill"),
    choicesMember<&SkillChoices::mLearnSkills>("mLearnSkills"),
    choicesMember<&SkillChoices::mSchpositiveskillradio>("mSchpositiveskillradio"),
    choicesMember<&SkillChoices::mPositiveskillradio>("mPositiveskillradio"),
    {"SkillCount", property(+[](GameMgr& self) { return self.mChoices.SkillCount(); })},
    {"StrengthCount", property(+[](GameMgr& self) { return self.mChoices.StrengthCount(); })},
    choicesMember<&SkillChoices::HandleLvUp>("HandleLvUp"),
    choicesMember<&SkillChoices::HandleSelectPositiveSkill>("HandleSelectPositiveSkill"),
    choicesMember<&SkillChoices::HandleRandomPassiveSkill>("HandleRandomPassiveSkill"),
    choicesMember<&SkillChoices::HandleRandomSchSkill>("HandleRandomSchSkill"),
    choicesMember<&SkillChoices::HandleRandomLunPanSkill>("HandleRandomLunPanSkill"),
    choicesMember<&SkillChoices::Random3Skills>("Random3Skills"),
    choicesMember<&SkillChoices::Random3PositiveSkills>("Random3PositiveSkills"),
    choicesMember<&SkillChoices::Random3SchPasstiveSkills>("Random3SchPasstiveSkills"),
    choicesMember<&SkillChoices::Random3SchStengthSkills>("Random3SchStengthSkills"),
    choicesMember<&SkillChoices::Random3StrengthSkills>("Random3StrengthSkills"),
    choicesMember<&SkillChoices::RandomLunPanPositiveSkills>("RandomLunPanPositiveSkills"),
    choicesMember<&SkillChoices::LearnSkill>("LearnSkill"),
    choicesMember<&SkillChoices::SetOutLearn>("SetOutLearn"),
    choicesMember<&SkillChoices::RemoveDefaultSkill>("RemoveDefaultSkill"),
    choicesMember<&SkillChoices::RemoveInitedSkill>("RemoveInitedSkill"),
});

#include "battle/game_mgr.h"

#include "assets/audio_manager.h"
#include "assets/pool_mgr.h"
#include "battle/camera_mgr.h"
#include "battle/define.h"
#include "battle/effects/effect_mgr.h"
#include "battle/hud/map_ui_mgr.h"
#include "battle/map/map_mgr.h"
#include "battle/map/scene_grass.h"
#include "battle/run/preload.h"
#include "battle/strike.h"
#include "battle/units/unit_mgr.h"
#include "battle/units/unit_pool_mgr.h"
#include "config/tables/items.h"
#include "config/tables/maps.h"
#include "config/tables/skills.h"
#include "config/tables/units.h"
#include "flow/loading_helper.h"
#include "flow/scene_mgr.h"
#include "foundation/tell.h"
#include "lobby/guide_data_mgr.h"
#include "lobby/player_data_mgr.h"
#include "net/message.pb.h"
#include "net/router.h"
#include "platform/machine/device.h"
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

// ------------------------------------------------------------------ its start

void GameMgr::initData() {
    mPauseGame = mPauseLogic = mGameOver = mReviveAd = false;
    mTime = GameConsts::sTime = 0;
    ++GameConsts::sBattle;
    mRelicNum = mExtraKillCount = mReviveTimes = 0;
    mMapEventLst.clear();
    mSkillBattleDataDict.clear();
    mPickDataDict.clear();
    for (const auto prop : MapPropConfig::GetInstance().rows()) mPickDataDict[prop->id] = 0;
    mChoices.clearSkills();
    BulletMgr::GetInstance();  // its steps begin a frame after it is made
    AudioManager::GetInstance().init3dSource();
}

void GameMgr::InitBattleData(const std::shared_ptr<msg::sDungeonStart>& data) {
    const msg::sDungeonStart& start = data ? *data : msg::sDungeonStart::default_instance();
    if (!data) Log::e("the run begins without the server's word: no loot, no choices");
    mBossLootLst.assign(start.bossloot().begin(), start.bossloot().end());
    mInitHeroSkills.assign(start.heroskills().begin(), start.heroskills().end());
    mChoices.initSkills({start.skills().begin(), start.skills().end()}, PlayerDataMgr::GetInstance().mCurHero->mCfg);
}

/// Everything that the hero and the map's monsters will show.
void GameMgr::InitSceneData() {
    GamePreLoadMgr& preload = GamePreLoadMgr::GetInstance();
    const HeroData& hero = *PlayerDataMgr::GetInstance().mCurHero;
    preload.AddPreLoadUnitModel(mChoices.mMajorCfg->modelId);
    preload.AddPreLoadSkill(rowOf<SkillConfig>(hero.mSkillId));
    preload.AddPreEffect(mChoices.mMajorCfg->bornEffect);
    preload.AddPreLoadPositiveSkill(rowOf<PositiveSkillConfig>(mChoices.mMajorCfg->dashSkill));
    for (const int32_t property : hero.GetPropertys())
        if (const auto row = rowOf<AttrColourConfig>(property))
            preload.AddPreLoadPassiveSkill(rowOf<PassiveSkillConfig>(row->skillLink));
    UnitMgr::GetInstance().mWaves.PreLoadMonsters();
    preload.BeginPreLoad([] { GameMgr::GetInstance().HandleGameInit(); });
}

void GameMgr::HandleGameInit() {
    if (CameraController* camera = CameraMgr::GetInstance().Controller())
        camera->SetCameraPos(MapMgr::GetInstance().mCenterPos);
    mPauseLogic = true;
    if (GuideDataMgr::GetInstance().CheckInBattle()) return tell(GameEvent::OpenBattleVideoUI);
    LoadingHelper::GetInstance().CloseLoading([] { GameMgr::GetInstance().BeginCommonGame(); });
}

void GameMgr::GiveUp(const std::string& why) {
    Log::e("this map cannot be played: ", why);
    Loop::get().post([] { SceneMgr::GetInstance().SendMsg(ESceneEvent::ExitBattle); });
}
LogicHero* GameMgr::addHero() {
    LogicHero* hero = nullptr;
    guarded("the hero", [&] {
        hero = UnitMgr::GetInstance().AddMajor(MapMgr::GetInstance().mCenterPos, *PlayerDataMgr::GetInstance().mCurHero);
    });
    if (!hero) GiveUp("there is no hero");
    return hero;
}

void GameMgr::BeginGame() {
    constexpr int32_t FirstFind = 102000;
    if (mMap) MapMgr::GetInstance().PlayNormalAudio();
    const Vec3 entry = MapMgr::GetInstance().mCenterPos;
    LogicHero* const hero = addHero();
    UnitMgr::GetInstance().mWaves.bornPotMonsters();
    const SceneObject* const map = SceneObject::findByTag("Map");
    const SceneMapPoints* const points = map ? map->get<SceneMapPoints>() : nullptr;
    if (!hero || !points || points->mPointsLst.empty()) return;
    const Vec3 place = points->mPointsLst[0];
    const Vec3 way = normalise(place - entry);
    MapMgr::GetInstance().addProps(place, FirstFind, false);
    hero->SetMoveDirect(way);
    hero->Rotation(way);
}

void GameMgr::BeginCommonGame() {
    constexpr int32_t Greeter = 100300, Greeters = 5;
    if (mMap) MapMgr::GetInstance().PlayNormalAudio();
    spread(72 * Radian, 72, Greeters, [](Vec3 way) {
        UnitMgr::GetInstance().AddMonster(Greeter, MapMgr::GetInstance().mCenterPos + way * 3.5f);
    });
    startRoutine(*this, handlemajorBorn());
}

/// The hero is born with the battle standing still; only then does its clock begin.
Routine GameMgr::handlemajorBorn() {
    tell(GameEvent::PreOpenBattleUI);
    co_yield Seconds(0.2f);
    tell(GameEvent::CloseLoadingUI);
    co_yield Seconds(0.1f);
    if (CheckLogOut()) co_return;
    MapMgr& map = MapMgr::GetInstance();
    showOnMap(mChoices.mMajorCfg->bornEffect, map.mCenterPos);
    co_yield Seconds(0.2f);
    if (CheckLogOut()) co_return;
    UnitMgr& units = UnitMgr::GetInstance();
    units.mWaves.minitMap = true;
    if (!addHero()) co_return;
    units.RemoveAllBornMonsters();
    CameraMgr::GetInstance().Shake(1);
    co_yield Seconds(1);
    if (CheckLogOut()) co_return;
    mPauseLogic = false;
    units.mWaves.bornPotMonsters();
    co_yield Seconds(0.2f);
    if (!CheckLogOut()) tell(GameEvent::OpenBattleUI);
}

bool GameMgr::CheckLogOut() {
    if (!SceneMgr::GetInstance().mInLoginOut) return false;
    mPauseLogic = true;
    Router::GetInstance().CloseSocket();
    Log::e("OpenLogout");
    tell(GameEvent::OpenErrorView, {1});
    return true;
}

// ------------------------------------------------------------------ pauses

void GameMgr::eachRender(bool pause) {
    BulletMgr::GetInstance().mPause = pause;
    const auto visit = [pause](const auto& self, const Transform& at) -> void {
        if (!at.object().active()) return;
        for (Component* component : at.object().components())
            if (auto* node = dynamic_cast<PrefabNode*>(component))
                pause ? node->Pause() : node->RePlay();
            else if (auto* clock = dynamic_cast<Effect*>(component))
                clock->isPaused = pause;  // or what is seen of a bullet is gone when it flies on
            else if (auto* animator = dynamic_cast<Animator*>(component))
                animator->isPaused = pause;  // its speed is the battle's: who is paralysed stays so
        for (const Transform* child : at.children()) self(self, *child);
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
    eachRender(pause);
}
void GameMgr::ChangePauseGame(bool pause) {
    if (mPauseGame) return;
    if (pause) UnitMgr::GetInstance().OpStopRotation();
    PauseLogic(pause);
    eachRender(pause);
}
void GameMgr::PauseLogic(bool pause) {
    mPauseLogic = pause;
    UnitMgr::GetInstance().mCrowd.mIsPaused = pause;
    AudioManager::GetInstance().Pause(pause);
}

// ------------------------------------------------------------------ its end

void GameMgr::endDungeon() {
    mGameOver = true;
    loop().setTimeScale(1);
    SceneMgr::GetInstance().SendMsg(ESceneEvent::EndDungeon);
}
void GameMgr::GameOver() {
    mGameOver = true;
    loop().setTimeScale(1);
}

// A run ends once. What was on its way by then, a hero's or a boss's last motion, changes nothing any more.

void GameMgr::HandleMajorDie() {
    if (mGameOver) return;
    addTo(mReviveTimes, -1);
    SetPauseGame(true);
    if (mReviveTimes < 0 || GuideDataMgr::GetInstance().CheckInBattle()) return endDungeon();
    tell(GameEvent::OpenReviveUI);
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
    if (mChoices.mMajorCfg && mChoices.mMajorCfg->successaudio > 0) AudioManager::GetInstance().PlayUI(mChoices.mMajorCfg->successaudio);
    endDungeon();
}
void GameMgr::EndGame() {
    RePlayRender();
    SceneMgr::GetInstance().SendMsg(ESceneEvent::ExitBattle);
}

void GameMgr::ClearDatas() {
    stopRoutines(*this);
    loop().setTimeScale(1);  // who leaves while a boss falls takes no slow motion along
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

/// Scripts know the choices' members as the battle's own.
template <auto Own>
static Member ofChoices(const char* name) {
    return through<&GameMgr::mChoices, Own>(name);
}

static Define<GameMgr, Component> gameMgr("GameMgr", {
    {"GetInstance", getter(&GameMgr::GetInstance)},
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
    {"UpdateMap", method([](GameMgr& self, int32_t id) { self.mMap = MapConfig::GetInstance().GetConfigItem(id); })},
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

    ofChoices<&SkillChoices::mInLearn>("mInLearn"),
    ofChoices<&SkillChoices::mInBossDie>("mInBossDie"),
    ofChoices<&SkillChoices::mLearnTimes>("mLearnTimes"),
    ofChoices<&SkillChoices::mTotalLearnTimes>("mTotalLearnTimes"),
    ofChoices<&SkillChoices::mMajorSchType>("mMajorSchType"),
    ofChoices<&SkillChoices::mMajorCfg>("mMajorCfg"),
    ofChoices<&SkillChoices::mAddSchSkillRatio>("mAddSchSkillRatio"),
    ofChoices<&SkillChoices::mHighQualityRatio>("mHighQualityRatio"),
    ofChoices<&SkillChoices::mFirstExtraSkill>("mFirstExtraSkill"),
    ofChoices<&SkillChoices::mFirstStrengthPurPleSkill>("mFirstStrengthPurPleSkill"),
    ofChoices<&SkillChoices::mLearnSkills>("mLearnSkills"),
    ofChoices<&SkillChoices::mSchpositiveskillradio>("mSchpositiveskillradio"),
    ofChoices<&SkillChoices::mPositiveskillradio>("mPositiveskillradio"),
    {"SkillCount", getter(+[](GameMgr& self) { return self.mChoices.SkillCount(); })},
    {"StrengthCount", getter(+[](GameMgr& self) { return self.mChoices.StrengthCount(); })},
    ofChoices<&SkillChoices::HandleLvUp>("HandleLvUp"),
    ofChoices<&SkillChoices::HandleSelectPositiveSkill>("HandleSelectPositiveSkill"),
    ofChoices<&SkillChoices::HandleRandomPassiveSkill>("HandleRandomPassiveSkill"),
    ofChoices<&SkillChoices::HandleRandomSchSkill>("HandleRandomSchSkill"),
    ofChoices<&SkillChoices::HandleRandomLunPanSkill>("HandleRandomLunPanSkill"),
    ofChoices<&SkillChoices::Random3Skills>("Random3Skills"),
    ofChoices<&SkillChoices::Random3PositiveSkills>("Random3PositiveSkills"),
    ofChoices<&SkillChoices::Random3SchPasstiveSkills>("Random3SchPasstiveSkills"),
    ofChoices<&SkillChoices::Random3SchStengthSkills>("Random3SchStengthSkills"),
    ofChoices<&SkillChoices::Random3StrengthSkills>("Random3StrengthSkills"),
    ofChoices<&SkillChoices::RandomLunPanPositiveSkills>("RandomLunPanPositiveSkills"),
    ofChoices<&SkillChoices::LearnSkill>("LearnSkill"),
    ofChoices<&SkillChoices::SetOutLearn>("SetOutLearn"),
    ofChoices<&SkillChoices::RemoveDefaultSkill>("RemoveDefaultSkill"),
    ofChoices<&SkillChoices::RemoveInitedSkill>("RemoveInitedSkill"),
});

#include "battle/game_mgr.h"

#include "assets/audio_manager.h"
#include "assets/pool_mgr.h"
#include "battle/camera_mgr.h"
#include "battle/effects/effect_mgr.h"
#include "battle/hud/map_ui_mgr.h"
#include "battle/map/map_mgr.h"
#include "battle/passives/passive.h"
#include "battle/run/preload.h"
#include "battle/strike.h"
#include "battle/units/unit_mgr.h"
#include "battle/units/unit_pool_mgr.h"
#include "flow/loading_helper.h"
#include "flow/scene_mgr.h"
#include "lobby/guide_data_mgr.h"
#include "lobby/player_data_mgr.h"
#include "net/message.pb.h"
#include "net/router.h"
#include "platform/class_table.h"
#include "platform/machine/device.h"

static void tell(GameEvent event, const Args& args = {}) { NotifyMgr::GetInstance().SendMsg(event, args); }

void GameMgr::update() {
    if (!MapMgr::TryGetInstance() || mPauseGame) return;
    const float dt = loop().time().dt;
    mTime += dt;
    if (!mPauseLogic) {
        GameConsts::sTime += dt;
        UnitMgr::GetInstance().onUpdate(dt);
        MapMgr::GetInstance().onUpdate(dt);
    }
    startNextChoice();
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
    clearSkills();
    BulletMgr::GetInstance();  // its steps begin a frame after it is made
    AudioManager::GetInstance().init3dSource();
}

/// Skills of kinds that no class shows yet are never offered.
static bool isKnown(int32_t id) {
    const auto row = rowOf<SkillConfig>(id);
    if (!row) return false;
    const auto hasSlot = [](int32_t skill) {
        const auto positive = PositiveSkillConfig::GetInstance().GetConfigItem(skill);
        return positive && Kinds<PositiveSkillData>::knows(positive->type);
    };
    if (!row->passive) return hasSlot(row->id);
    const auto passive = PassiveSkillConfig::GetInstance().GetConfigItem(row->id);
    if (!passive) return false;
    if (sizeOf(passive->posiveskills) > 0) return hasSlot(idAt(passive->posiveskills, 0));
    return PassiveKind::find(passive->type) != nullptr;
}

void GameMgr::InitBattleData(const std::shared_ptr<msg::sDungeonStart>& data) {
    mMajorCfg = PlayerDataMgr::GetInstance().mCurHero->mCfg;
    mBossLootLst.clear();
    mInitHeroSkills.clear();
    if (!data) return;
    mBossLootLst.assign(data->bossloot().begin(), data->bossloot().end());
    mInitHeroSkills.assign(data->heroskills().begin(), data->heroskills().end());
    std::vector<int32_t> skills(data->skills().begin(), data->skills().end());
    std::erase_if(skills, [](int32_t id) { return !isKnown(id); });
    initSkills(skills, mMajorCfg);
}

/// Everything that the hero and the map's monsters will show.
void GameMgr::InitSceneData() {
    GamePreLoadMgr& preload = GamePreLoadMgr::GetInstance();
    preload.AddPreLoadUnitModel(mMajorCfg->modelId);
    preload.AddPreLoadPositiveSkill(
        PositiveSkillConfig::GetInstance().GetConfigItem(PlayerDataMgr::GetInstance().mCurHero->mSkillId));
    preload.AddPreEffect(mMajorCfg->bornEffect);
    UnitMgr::GetInstance().PreLoadMonsters();
    preload.BeginPreLoad([] { GameMgr::GetInstance().HandleGameInit(); });
}

void GameMgr::HandleGameInit() {
    if (CameraController* camera = CameraMgr::GetInstance().Controller())
        camera->SetCameraPos(MapMgr::GetInstance().mCenterPos);
    mPauseLogic = true;
    LoadingHelper::GetInstance().CloseLoading([] { GameMgr::GetInstance().BeginCommonGame(); });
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
    showOnMap(mMajorCfg->bornEffect, map.mCenterPos);
    co_yield Seconds(0.2f);
    if (CheckLogOut()) co_return;
    UnitMgr& units = UnitMgr::GetInstance();
    units.minitMap = true;
    const HeroData& hero = *PlayerDataMgr::GetInstance().mCurHero;
    units.AddMajor(map.mCenterPos, hero.mId, hero.mUid, &hero);
    units.RemoveAllBornMonsters();
    co_yield Seconds(1);
    if (CheckLogOut()) co_return;
    mPauseLogic = false;
    units.bornPotMonsters();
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
            if (auto* node = dynamic_cast<PrefabNode*>(component)) pause ? node->Pause() : node->RePlay();
        for (const Transform* child : at.children()) self(self, *child);
    };
    const Transform* const model = MapMgr::GetInstance().mModel.get();
    if (model && model->parent()) visit(visit, *model->parent());
}

void GameMgr::SetPauseGame(bool pause) {
    mPauseGame = pause;
    AudioManager::GetInstance().Pause(pause);
    if (!pause) mPauseLogic = false;
    eachRender(pause);
}
void GameMgr::PauseLogic(bool pause) {
    mPauseLogic = pause;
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

void GameMgr::HandleMajorDie() {
    --mReviveTimes;
    SetPauseGame(true);
    if (mReviveTimes < 0 || GuideDataMgr::GetInstance().CheckInBattle()) return endDungeon();
    tell(GameEvent::OpenReviveUI);
}
void GameMgr::FailGameOver() {
    mPauseGame = true;
    RePlayRender();
    endDungeon();
}
void GameMgr::WinGameOver() {
    RePlayRender();
    mPauseGame = true;
    if (mMajorCfg && mMajorCfg->successaudio > 0) AudioManager::GetInstance().PlayUI(mMajorCfg->successaudio);
    endDungeon();
}
void GameMgr::EndGame() {
    RePlayRender();
    SceneMgr::GetInstance().SendMsg(ESceneEvent::ExitBattle);
}

void GameMgr::ClearDatas() {
    stopRoutines(*this);
    if (BulletMgr* bullets = BulletMgr::TryGetInstance()) bullets->Release();
    UnitMgr::DoDestroyInstance();
    UnitPoolMgr::GetInstance().Clear();
    MapMgr::DoDestroyInstance();
    EffectMgr::DoDestroyInstance();
    MapUIMgr::DoDestroyInstance();
    BulletMgr::DoDestroyInstance();
    PoolDataMgr::DoDestroyInstance();
    PoolMgr::GetInstance().Clear(true);
    GamePreLoadMgr::DoDestroyInstance();
    AudioManager::GetInstance().StopBGM();
    AudioManager::GetInstance().Clear();
}

// ------------------------------------------------------------------ what is counted

void GameMgr::AddRelicNum(int32_t count) {
    mRelicNum += count;
    tell(GameEvent::UpdateRelic);
}
std::shared_ptr<MapPropCfgItem> GameMgr::GetBossLoot(int32_t index) const {
    if (static_cast<size_t>(index) >= mBossLootLst.size()) return nullptr;
    for (const auto prop : MapPropConfig::GetInstance().rows())
        if (prop->itemId == mBossLootLst[size_t(index)]) return prop;
    return nullptr;
}

void GameMgr::AddSkillBattleData(const PositiveSkillData& slot) {
    const auto data = std::make_shared<SkillBattleData>();
    data->mId = slot.mCfg->id;
    for (const int32_t passive : slot.mPassiveIdLst) data->AddPassive(passive);
    mSkillBattleDataDict[data->mId] = data;
}
void GameMgr::HandleSkillDamage(int32_t skillId, int32_t damage) {
    if (const auto known = mSkillBattleDataDict.find(skillId); known != mSkillBattleDataDict.end())
        known->second->AddDamage(damage);
}
void GameMgr::HandleMonsterDie(int32_t skillId, const LogicMonster& monster) {
    if (const auto known = mSkillBattleDataDict.find(skillId); known != mSkillBattleDataDict.end())
        known->second->AddKill(monster);
    else if (skillId < 0)
        ++mExtraKillCount;
}
int64_t GameMgr::GetTotalDamage() const {
    int64_t total = 0;
    for (const auto& [id, data] : mSkillBattleDataDict) total += data->mDamage;
    return std::max<int64_t>(total, 1);
}
std::vector<std::shared_ptr<SkillBattleData>> GameMgr::GetSkillBattleDataLst() const {
    std::vector<std::shared_ptr<SkillBattleData>> all;
    for (const auto& [id, data] : mSkillBattleDataDict)
        if (data->mDamage > 0) all.push_back(data);
    std::ranges::stable_sort(all, std::greater(), [](const auto& data) {
        return std::tuple(data->mIsUsing, data->mDamage, data->mKill);
    });
    return all;
}

static Define<GameMgr, SkillChoices> gameMgr("GameMgr", {
    {"GetInstance", getter(&GameMgr::GetInstance)},
    {"mGameOver", &GameMgr::mGameOver},
    {"mPauseGame", &GameMgr::mPauseGame},
    {"mTime", &GameMgr::mTime},
    {"mMap", &GameMgr::mMap},
    {"mReviveTimes", &GameMgr::mReviveTimes},
    {"mCurReRollTimes", &GameMgr::mCurReRollTimes},
    {"mReRollTimes", &GameMgr::mReRollTimes},
    {"mSkillSlotsCount", &GameMgr::mSkillSlotsCount},
    {"RelicNum", getter(+[](GameMgr& self) { return self.mRelicNum; })},
    {"mMapEventLst", &GameMgr::mMapEventLst},
    {"SetPauseGame", &GameMgr::SetPauseGame},
    {"PauseLogic", &GameMgr::PauseLogic},
    {"FailGameOver", &GameMgr::FailGameOver},
    {"EndGame", &GameMgr::EndGame},
    {"GetTotalDamage", &GameMgr::GetTotalDamage},
    {"GetSkillBattleDataLst", &GameMgr::GetSkillBattleDataLst},
});

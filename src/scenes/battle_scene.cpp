#include "scenes/battle_scene.h"

#include "battle/camera_mgr.h"
#include "battle/game_mgr.h"
#include "battle/map/map_mgr.h"
#include "battle/units/unit_mgr.h"
#include "config/language_utils.h"
#include "flow/loading_helper.h"
#include "flow/scene_mgr.h"
#include "foundation/notify_mgr.h"
#include "lobby/lobby_message_mgr.h"
#include "net/message.pb.h"
#include "net/protobuf_extention.h"
#include "net/request.h"
#include "net/router.h"
#include "platform/class_binding.h"
#include "scenes/battle_report.h"
#include "scenes/lobby_world.h"

void BattleScene::regNotifies() {
    regNetNotify(messageID::SdungeonEnd, [this](const std::string& body) { S2CEndDungeon(body); });
    regNetNotify(messageID::SdungeonRebirth, [this](const std::string& body) { S2CRevive(body); });
    regNetNotify(messageID::SdungeonRefresh, [this](const std::string& body) { S2CReRoll(body); });
}

static std::shared_ptr<msg::sDungeonStart> dungeonStartArgument(const Args& body) {
    return body.size() > 1 ? arg<std::shared_ptr<msg::sDungeonStart>>(body, 1) : nullptr;
}

void BattleScene::validateArguments(const Args& body) const {
    intArgument(body, 0);
    dungeonStartArgument(body);
}

void BattleScene::onEnable(const Args& body) {
    SceneBase::onEnable(body);
    mSendRevive = mSendDungeon = mSendReRoll = mHasEnded = false;
    mMapId = intArgument(body, 0);
    mDungeonData = dungeonStartArgument(body);
    LoadingHelper::GetInstance().BeginLoading(1700);
    GameMgr::GetInstance().initData();
    MapMgr::GetInstance().initScene(mMapId, [this] {
        if (!GameMgr::TryGetInstance()) return;  // the player left the battle while the map was loading
        GameMgr::GetInstance().InitBattleData(mDungeonData);
        if (!SceneMgr::GetInstance().mInLoginOut) return MapMgr::GetInstance().InitData();
        GameMgr::GetInstance().HandleLogout();
        Router::GetInstance().CloseSocket();
        raiseEvent(GameEvent::OpenErrorView, {1});  // 1: the session has ended
    });
}

/// Destroys the battle. Runs again if a script has recreated `GameMgr` since, but opens the loading screen only once:
/// nothing would close a second one.
void BattleScene::tearDown() {
    GameMgr* const game = GameMgr::TryGetInstance();
    if (!game) return;
    game->ClearDatas();
    if (!std::exchange(mHasEnded, true)) LoadingHelper::GetInstance().BeginLoading(1000);
    GameMgr::DoDestroyInstance();
    CameraMgr::GetInstance().HideMainCamera();
}

void BattleScene::onDisable() {
    tearDown();
    SceneBase::onDisable();
}

void BattleScene::onEvent(ESceneEvent id, const Args& body) {
    if (id == ESceneEvent::ExitBattle) ExitBattle();
    if (id == ESceneEvent::EndDungeon) C2SEndDungeon();
    // A repeated click must not use up a second revival or reroll. `onRefresh` repeats the request if the connection was lost.
    if (id == ESceneEvent::MajorRevive && !(mSendRevive && mReviveType == intArgument(body, 0))) C2SRevive(intArgument(body, 0));
    if (id == ESceneEvent::ReRoll && !mSendReRoll) C2SReRoll();
}

void BattleScene::onRefresh() {
    if (mSendRevive) C2SRevive(mReviveType);
    if (mSendDungeon) sendReport();
    if (mSendReRoll) C2SReRoll();
}

// ------------------------------------------------------------------ battle report

/// Adds the hero's values to the battle report. Adds nothing if the run ends before the hero has spawned.
static void addRole(msg::pDungeonRole& role) {
    const LogicHero* const unit = UnitMgr::GetInstance().mMajor.get();
    if (!unit) return;
    const UnitHeroData& hero = *unit->mHeroData;
    role.set_lv(GameMgr::GetInstance().mChoices.mLearnTimes);
    const auto add = [&role](msg::eAttr kind, int32_t value) {
        msg::pAttr& attribute = *role.add_attrs();
        attribute.set_attr(kind);
        attribute.set_value(value);
    };
    add(msg::hpMax, static_cast<int32_t>(hero.mMaxHp));
    add(msg::speed, toInt(hero.Speed() * 1000));
    add(msg::collect, toInt(MapMgr::GetInstance().mSearchRange * 100));
    add(msg::attack, toInt(static_cast<float>(hero.Attack()) * 100));
    add(msg::defense, toInt(hero.mWoundMult * 1000));
    add(msg::crit, toInt(hero.Crit() * 10));
    add(msg::critHarm, toInt(hero.CritHarm() * 1000));
    add(msg::qi, static_cast<int32_t>(hero.mMaxQiHp));
    add(msg::qiSpeed, toInt(hero.mQiSpeed * 1000));
    add(msg::qiTime, toInt(hero.mMaxQiCd));
    add(msg::recovery, toInt((1 - hero.mRecoverMult) * 1000));
    role.set_hphurt(toInt(hero.mHpDamageNum));
    role.set_hpheal(toInt(hero.mHpRecoverNum));
    role.set_qihurt(toInt(hero.mQiDamageNum));
    role.set_qiheal(toInt(hero.mQiRecoverNum));
    role.set_hp(static_cast<int32_t>(hero.HP()));
    role.set_qi(static_cast<int32_t>(hero.mQiHp));
}
static void addSkill(const SkillBattleData& data, msg::pDungeonSkill& skill) {
    skill.set_skill(data.mId);
    for (const auto& passive : data.mPassiveLst) skill.add_passiveskills(passive->id);
    skill.set_damage(data.mDamage);
    skill.set_kill(data.mKill);
    skill.set_killnormal(data.mKillNormal);
    skill.set_killelite(data.mKillElite);
    skill.mutable_killboss()->Assign(data.mKillBoss.begin(), data.mKillBoss.end());
}

void BattleScene::C2SEndDungeon() {
    if (!GameMgr::TryGetInstance()) return;
    const GameMgr& game = GameMgr::GetInstance();
    const UnitMgr& units = UnitMgr::GetInstance();
    mDungeonEndData = makeRecord<msg::cDungeonEnd>();
    msg::cDungeonEnd& report = *mDungeonEndData;
    report.set_id(mMapId);
    report.set_relic(game.mRelicNum);
    report.set_time(toInt(game.mTime));
    report.set_destorypot(units.mSpawner.mKillPotCount);
    report.set_killextra(game.mExtraKillCount);
    report.mutable_killbosses()->Assign(units.mSpawner.mBossLst.begin(), units.mSpawner.mBossLst.end());
    report.mutable_openbosses()->Assign(units.mSpawner.mLookBossLst.begin(), units.mSpawner.mLookBossLst.end());
    for (const auto& [id, count] : game.mMapEventLst) {
        msg::pDungeonEvent& event = *report.add_events();
        event.set_id(id);
        event.set_count(count);
    }
    for (const auto& [id, data] : game.mSkillBattleDataDict) addSkill(*data, *report.add_skills());
    report.mutable_allskills()->Assign(game.mChoices.mLearnSkills.begin(), game.mChoices.mLearnSkills.end());
    addRole(*report.mutable_role());
    for (const auto& [id, count] : game.mPickDataDict) {
        if (count < 1) continue;
        msg::pDungeonPick& pick = *report.add_picks();
        pick.set_id(id);
        pick.set_count(count);
    }
    mSendDungeon = true;
    storeBattleReport(ProtobufExtention::Deserialize(report));
    sendReport();
}
void BattleScene::sendReport() const {
    Router::GetInstance().SendMsg(messageID::CdungeonEnd, ProtobufExtention::Deserialize(*mDungeonEndData));
}
void BattleScene::S2CEndDungeon(const std::string& body) {
    mSendDungeon = false;
    if (GameMgr::TryGetInstance()) raiseEvent(GameEvent::OpenBattleResultUI, Args{Value(parseMessage<msg::sDungeonEnd>(body))});
}

// ------------------------------------------------------------------ revival and reroll of the skill choice

void BattleScene::C2SRevive(int32_t type) {
    constexpr int32_t ReviveForVideo = 1;
    mReviveType = type;
    mSendRevive = true;
    if (GameMgr* const game = GameMgr::TryGetInstance(); game && type == ReviveForVideo) game->mReviveAd = true;
    sendRequest(messageID::CdungeonRebirth, {"type"}, {int64_t{type}});
}
void BattleScene::S2CRevive(const std::string& body) {
    mSendRevive = false;
    const bool isRefused = parseMessage<msg::sDungeonRebirth>(body)->result() != 0;
    GameMgr* const game = GameMgr::TryGetInstance();
    if (!game || game->mGameOver) return;  // the battle ended while the request was running
    if (isRefused)
        game->GameOver();
    else
        raiseEvent(GameEvent::MajorRivive);
    raiseEvent(GameEvent::CloseReviveUI);
    if (isRefused)
        SceneMgr::GetInstance().SendMsg(ESceneEvent::EndDungeon);
    else
        raiseEvent(GameEvent::OpenBattleUI);
}

void BattleScene::C2SReRoll() {
    mSendReRoll = true;
    sendRequest(messageID::CdungeonRefresh, {}, {});
}
void BattleScene::S2CReRoll(const std::string& body) {
    constexpr int32_t RefusedTextId = 211;
    mSendReRoll = false;
    if (parseMessage<msg::sDungeonRefresh>(body)->result() == 0)
        raiseEvent(GameEvent::HandleReRoll);
    else
        raiseEvent(GameEvent::ShowMsg, {LanguageUtils::GetStr(RefusedTextId).value_or("")});
}

// ------------------------------------------------------------------ return to the lobby

void BattleScene::ExitBattle() {
    tearDown();
    raiseEvent(GameEvent::CloseBattleResultUI);
    loadLobbyWorld([] {
        LobbyMessageMgr::GetInstance().mIsExitBattle = true;
        raiseEvent(GameEvent::CloseLoadingUI);
        raiseEvent(GameEvent::OpenLobbyUI, {2});  // 2: from a battle
        SceneMgr::GetInstance().SendMsg(ESceneEvent::EnterLobby);
        SceneMgr::GetInstance().SendMsg(ESceneEvent::SignInfo);  // only the lobby gets the push that a new day has begun
    });
}

static ClassBinding<BattleScene, SceneBase> battleScene("BattleScene", {});

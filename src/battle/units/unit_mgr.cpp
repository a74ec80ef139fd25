#include "battle/units/unit_mgr.h"

#include "battle/bullets/bullet.h"
#include "battle/bullets/types.h"
#include "battle/core/directions.h"
#include "battle/core/limits.h"
#include "battle/core/random.h"
#include "battle/core/table_rows.h"
#include "battle/core/type_binding.h"
#include "battle/game_mgr.h"
#include "battle/hud/map_ui_mgr.h"
#include "battle/map/map_mgr.h"
#include "battle/passives/script_actions.h"
#include "battle/units/unit_pool_mgr.h"
#include "config/tables/bullets.h"
#include "config/tables/maps.h"
#include "config/tables/units.h"
#include "foundation/log.h"
#include "foundation/notify_mgr.h"
#include "foundation/utils.h"
#include "lobby/player_data_mgr.h"

using Event = PassiveActions::PassiveEvent;

/// Updates the units from the newest to the oldest, so that a unit that is removed during its own update does not make the loop
/// skip another one. An exception ends only this unit's update.
template <class Unit>
static void updateAll(std::vector<Unit*>& units, float dt) {
    for (size_t i = units.size(); i-- > 0;) {
        if (i >= units.size()) continue;
        Unit& unit = *units[i];
        try {
            if (unit.onUpdate(dt) == UpdateResult::Continue) continue;
            if (i >= units.size() || units[i] != &unit) continue;  // the unit was removed during its update
            if (unit.MapType() == EMapType::Pet) std::erase(units, &unit);
            unit.HandleDie();
        } catch (const std::exception& error) {
            logUpdateError(unit, unit.rowId(), error);
        }
    }
}
void UnitMgr::onUpdate(float dt) {
    MapUIMgr::GetInstance().onUpdate(dt);
    mCrowd.onUpdate(dt);
    notifyPassives(Event::Update, &PassiveAction::onUpdate, dt);
    mSpawner.onUpdate(dt);
    if (mSpawner.mInBossState)
        mSpawner.handleBossState(dt);
    else
        updateAll(mMonsterLst, dt);
    if (mSpawner.mInBoss) mSpawner.mPoisonourHandler.UpdatePoisonous(dt);
    updateAll(mTeamLst, dt);
    startDueEvent(dt);
    mEventLst.update(dt, mSpawner.mKillCount);
}
/// Starts at most one event per frame, from the end of the list. The timers of the events before it are not updated in that
/// frame.
void UnitMgr::startDueEvent(float dt) {
    for (size_t i = mEventDataLst.size(); i-- > 0;) {
        const std::shared_ptr<MapEventData> event = mEventDataLst[i];
        if (!event->onUpdate(dt, mSpawner.mKillCount)) continue;
        mEventDataLst.erase(mEventDataLst.begin() + static_cast<ptrdiff_t>(i));
        if (event->ApplyEvent()) HandleMapEventStart();
        return;
    }
}

// ------------------------------------------------------------------ adding and removing units

/// Attributes come before skills, because skills copy them.
LogicHero* UnitMgr::AddMajor(Vec3 pos, const HeroData& data) {
    const auto row = findRow<HeroConfig>(data.mId);
    LogicHero* const hero = row ? UnitPoolMgr::GetInstance().Spawn<LogicHero>(row->modelId) : nullptr;
    if (!hero) {
        Log::e("there is no hero ", data.mId);
        return nullptr;
    }
    mMajor = hero;
    hero->transform().setParent(MapMgr::GetInstance().mModel.get());
    hero->initHeroData(data);
    hero->initData(data.mUid, data.mId, pos, 1);
    hero->initEquipSkills(data);
    hero->initInitSkills(std::vector(GameMgr::GetInstance().mInitHeroSkills));  // a copy, because learning a skill calls scripts
    mTeamLst.push_back(hero);
    return hero;
}
void UnitMgr::RemoveTeamItem(LogicUnit& unit) { std::erase(mTeamLst, &unit); }

void UnitMgr::RemoveAllBornMonsters() {
    for (LogicMonster* monster : std::exchange(mMonsterLst, {})) {
        monster->SetDie(true);
        monster->HandleDie();
    }
}

void UnitMgr::OpMove(float dx, float dy) {
    if (mMajor && !GameMgr::GetInstance().mPauseGame) mMajor->OpMove(dx, dy);
}
void UnitMgr::OpRotation(float dx, float dy) {
    if (mMajor && !GameMgr::GetInstance().mPauseGame) mMajor->OpRotation(dx, dy);
}
void UnitMgr::OpStopRotation() {
    if (mMajor && !GameMgr::GetInstance().mPauseGame) mMajor->OpStopRotation();
}
void UnitMgr::OpStop() {
    if (mMajor && !GameMgr::GetInstance().mPauseGame) mMajor->OpStop();
}

/// Monsters spawn on whole metres.
LogicMonster* UnitMgr::AddMonster(int32_t id, Vec3 pos) { return addAt(id, {std::trunc(pos.x), 0.1f, std::trunc(pos.z)}); }
void UnitMgr::AddGuideMonsters(int32_t id, float radius, int32_t count) {
    if (!findRow<MonsterConfig>(id)) return Log::e("MonsterCfg is Null id=", id);
    for (; count > 0; --count) addAt(id, MapMgr::GetInstance().mCenterPos + randomDirection() * radius);
}
LogicMonster* UnitMgr::addAt(int32_t id, Vec3 pos) {
    if (!findRowOrLog<MonsterConfig>(id)) return nullptr;
    auto& data = PoolDataMgr::GetInstance().Spawn<UnitMonsterData>(PoolEnum::MonsterData);
    data.initData(pos, id, sUid);
    ++sUid;
    LogicMonster* const monster = add(data);
    if (!monster) data.Release();
    return monster;
}
LogicMonster* UnitMgr::AddMonster(const RecordPtr<UnitMonsterData>& data) {
    if (data->mUnit) throw ArgumentError("the data belongs to another monster");
    LogicMonster* const monster = add(*data);
    if (monster) monster->SetMonsterData(data);
    return monster;
}
LogicMonster* UnitMgr::add(UnitMonsterData& data) {
    if (mMonsterLst.size() >= MaxAlive) logErrorThrottled("there are too many monsters");
    if (mMonsterLst.size() >= MaxAlive || !isInsideWorld(data.mInitPos)) return nullptr;
    if (data.mCfg->boss || data.mCfg->elite) data.mMultHit = mSpawner.mEliteBossHitMult;
    auto* const monster = UnitPoolMgr::GetInstance().Spawn<LogicMonster>(data.mCfg->modelId);
    if (!monster) return nullptr;
    Utils::AddChild(MapMgr::GetInstance().mModel.get(), &monster->transform(), false);
    monster->SetMonsterData(data);
    monster->initData(data.mUid, data.mResId, data.mInitPos, 0);
    mMonsterLst.push_back(monster);
    mSpawner.updateMonsterCount();
    return monster;
}

bool UnitMgr::removeFromLists(LogicUnit& unit) {
    RemoveTeamItem(unit);
    return std::erase(mMonsterLst, &unit) > 0;
}

void UnitMgr::RemoveMonster(LogicMonster& monster, int32_t skillId, EAttackType dieType) {
    if (removeFromLists(monster)) {
        notifyPassives(Event::Kill, &PassiveAction::onKill, dieType, monster.Pos(), monster);
        mSpawner.handleKill(monster, skillId);
    }
    monster.Release();
}
void UnitMgr::RemoveMonsterBoom(LogicMonster& monster) {
    removeFromLists(monster);
    monster.RemoveBoom();
}

void UnitMgr::RemoveEventMonster(LogicMonster& monster) {
    removeFromLists(monster);
    monster.Release();
}

MapEvent* UnitMgr::AddMapEvent(int32_t id) {
    BattleObjectPtr<MapEvent> event = MapEvent::create(id);
    return event ? &mEventLst.add(std::move(event)) : nullptr;
}

void UnitMgr::HandleMapEventStart() { notifyPassives(Event::EventBegin, &PassiveAction::onEventBegin); }
void UnitMgr::HandleMapEventSuccess(MapEvent& event) {
    notifyPassives(Event::EventSuccess, &PassiveAction::onEventSuccess, event);
}

void UnitMgr::onCreate() {
    NotifyMgr::GetInstance().OnMsg(GameEvent::MajorRivive, [this](const Args&) {
        GameMgr::GetInstance().SetPauseGame(false);
        if (mMajor) return mMajor->HanleMajorRevive();
        AddMajor(MapMgr::GetInstance().mCenterPos, *PlayerDataMgr::GetInstance().mCurHero);
        for (const GameEvent event : {GameEvent::UpdateHp, GameEvent::UpdateQi, GameEvent::UpdateExtraHp})
            raiseEvent(event);
    }, this);
}
void UnitMgr::OnDestory() {
    mEventLst.clear();
    if (!Loop::exists()) return;  // the units were destroyed with the loop
    // Monsters that were cleared for a boss are in no list any more, but still play their death below `model`. Units that a
    // script moved to another parent are only in the lists.
    const Transform* const model = MapMgr::GetInstance().mModel.get();
    std::vector<LogicUnit*> units = mTeamLst;
    units.insert(units.end(), mMonsterLst.begin(), mMonsterLst.end());
    for (size_t i = 0; model && i < model->children().size(); ++i)
        if (LogicUnit* const unit = model->children()[i]->object().get<LogicUnit>()) units.push_back(unit);
    for (LogicUnit* unit : units) {
        unit->Dispose();
        unit->object().destroy();
    }
    mMonsterLst.clear();
    mTeamLst.clear();
}

// ------------------------------------------------------------------ queries

LogicMonster* UnitMgr::GetMonster(int32_t uid) const {
    const auto found = std::ranges::lower_bound(mMonsterLst, uid, {}, &LogicMonster::mUid);
    if (found != mMonsterLst.end() && (*found)->mUid == uid) return *found;
    const auto scripted = std::ranges::find(mMonsterLst, uid, &LogicMonster::mUid);  // monsters of scripts may have any uid
    return scripted == mMonsterLst.end() ? nullptr : *scripted;
}
LogicMonster* UnitMgr::GetOneMonster() const {
    const auto found = std::ranges::find_if(mMonsterLst, [](const LogicMonster* monster) { return !monster->Die(); });
    return found == mMonsterLst.end() ? nullptr : *found;
}
/// Prefers a living boss to a dying one, and that to other monsters: the list may begin with monsters of a map event.
LogicMonster* UnitMgr::GetBoss() const {
    const auto rank = [](const LogicMonster* monster) { return monster->IsBoss() ? monster->Die() ? 1 : 2 : 0; };
    const auto found = std::ranges::max_element(mMonsterLst, {}, rank);
    return found == mMonsterLst.end() ? nullptr : *found;
}
static bool isAtHeight(const LogicMonster& monster, Vec3 pos) {
    return !monster.Die() && std::abs(monster.Pos().y - pos.y) < 0.5f;
}
std::vector<LogicMonster*> UnitMgr::GetNearMonsters(Vec3 pos, float attackDis) const {
    std::vector<LogicMonster*> near;
    std::ranges::copy_if(mMonsterLst, std::back_inserter(near), [&](const LogicMonster* monster) {
        return isAtHeight(*monster, pos) && length(monster->Pos() - pos) <= attackDis;
    });
    return near;
}
LogicMonster* UnitMgr::GetNearestMonster(Vec3 pos, float) const {
    LogicMonster* nearest = nullptr;
    float minDistance = 10000;
    for (LogicMonster* monster : mMonsterLst)
        if (const float distance = length(monster->Pos() - pos); isAtHeight(*monster, pos) && distance < minDistance) {
            nearest = monster;
            minDistance = distance;
        }
    return nearest;
}
int32_t UnitMgr::GetMonsterCount(Vec3 pos, float len) const {
    const auto isNear = [&](const LogicMonster* monster) { return length(monster->Pos() - pos) <= len; };
    return static_cast<int32_t>(std::ranges::count_if(mMonsterLst, isNear));
}

void UnitMgr::HandleMonsterHurt(EAttackType attackType, int32_t skillId, LogicMonster& monster, int32_t damage) {
    GameMgr::GetInstance().HandleSkillDamage(skillId, damage);
    if (const float blood = mMajor ? mMajor->mData->Blood() : 0; blood > 0)
        mMajor->AddBloodHp(toInt(blood * static_cast<float>(damage)));
    notifyPassives(Event::Hit, &PassiveAction::onHit, attackType, monster, damage, skillId);
}
void UnitMgr::HandleBossEliteHurt(EAttackType attackType, int32_t skillId, LogicMonster& monster, int32_t damage) {
    GameMgr::GetInstance().HandleSkillDamage(skillId, damage);
    notifyPassives(Event::EliteHit, &PassiveAction::onEliteHit, attackType, monster, damage, skillId);
}

/// A property of the hero as a fraction; 0 while there is no hero.
template <class Ratio>
static auto heroRatio(Ratio) {
    return property(+[](UnitMgr& self) { return self.mMajor ? static_cast<float>(Ratio()(*self.mMajor->mHeroData)) : 0; });
}
static float ratioOf(int64_t value, int64_t max) { return max > 0 ? static_cast<float>(value) / static_cast<float>(max) : 0; }

static float shieldOf(const UnitHeroData& data) { return std::min(ratioOf(data.mExtraHp, data.mMaxHp), 1.0f); }
static UnitMonsterData* dataOf(const LogicMonster* monster) { return monster ? monster->mMonsterData : nullptr; }

/// Binds a member of `mSpawner` for scripts as a member of `UnitMgr`.
template <auto Own>
static Member spawnerMember(const char* name) {
    return forwardMember<&UnitMgr::mSpawner, Own>(name);
}

/// Adds the monsters near a position to a script's list, without duplicates.
using Monsters = std::vector<Ref<LogicMonster>>;
static std::shared_ptr<Monsters> addNear(UnitMgr& units, Vec3 pos, float attackDis, const std::shared_ptr<Monsters>& ret) {
    if (!ret) throw ArgumentError("a list expected");
    for (LogicMonster* monster : units.GetNearMonsters(pos, attackDis))
        if (std::ranges::find(*ret, monster, &Ref<LogicMonster>::get) == ret->end()) ret->emplace_back(monster);
    return ret;
}

template <Event... Events>
static constexpr auto addsAction = method([](UnitMgr& self, const ScriptValue& table) {
    addScriptAction(self.mActions, table, {Events...});
});
template <Event Of>
static constexpr auto removesAction = method([](UnitMgr& self, const ScriptValue& table) {
    removeScriptAction(self.mActions, Of, table);
});
template <Event... Events>
static constexpr auto actionList = property(+[](UnitMgr& self) {
    Args all = self.mMajor ? listActions(self.mMajor->mActions, {Events...}) : Args();
    std::ranges::move(listActions(self.mActions, {Events...}), std::back_inserter(all));
    return all;
});

static BattleClassBinding<UnitMgr> unitMgr("UnitMgr", {
    {"GetInstance", property(&UnitMgr::GetInstance)},
    {"Major", property(+[](UnitMgr& self) { return self.mMajor.get(); })},
    {"HeroHpRadio", heroRatio([](const UnitHeroData& data) { return ratioOf(data.mHp, data.mCurMaxHp); })},
    {"HeroQiRatio", heroRatio([](const UnitHeroData& data) { return ratioOf(data.mQiHp, data.mMaxQiHp); })},
    {"HeroExtHpRatio", heroRatio([](const UnitHeroData& data) { return shieldOf(data); })},
    {"HeroQiLen", heroRatio([](const UnitHeroData& data) { return 1 - shieldOf(data); })},
    {"HeroExpRadio", heroRatio([](const UnitHeroData& data) { return ratioOf(data.mExp, data.mNextExp); })},
    {"BossHpRatio", property(+[](UnitMgr& self) {
         const LogicMonster* const boss = self.mSpawner.mInBoss ? self.GetBoss() : nullptr;
         return boss && boss->IsBoss() && boss->mData ? ratioOf(boss->mData->mHp, boss->mData->mMaxHp) : 1;
     })},
    {"mMonsterLst", &UnitMgr::mMonsterLst},
    {"mTeamLst", &UnitMgr::mTeamLst},
    {"mPetLst", property(+[](UnitMgr& self) {
         std::vector<LogicUnit*> pets;
         for (LogicUnit* unit : self.mTeamLst)
             if (unit->MapType() == EMapType::Pet) pets.push_back(unit);
         return pets;
     })},
    {"mEventDataLst", &UnitMgr::mEventDataLst},
    {"mEventLst", property(+[](UnitMgr& self) { return self.mEventLst.all(); })},
    {"mPoisonourHandler", property(+[](UnitMgr& self) { return &self.mSpawner.mPoisonourHandler; })},
    {"mRemoveCount", &UnitMgr::mRemoveCount},
    {"sUid", &UnitMgr::sUid},
    spawnerMember<&MonsterSpawner::mEliteBossHitMult>("mEliteBossHitMult"),
    spawnerMember<&MonsterSpawner::mKillCount>("mKillCount"),
    spawnerMember<&MonsterSpawner::mEliteKillCount>("mEliteKillCount"),
    spawnerMember<&MonsterSpawner::mKillPotCount>("mKillPotCount"),
    spawnerMember<&MonsterSpawner::mBossKillCount>("mBossKillCount"),
    spawnerMember<&MonsterSpawner::mMaxKillCount>("mMaxKillCount"),
    spawnerMember<&MonsterSpawner::mBossTriggerCount>("mBossTriggerCount"),
    spawnerMember<&MonsterSpawner::mInBoss>("mInBoss"),
    spawnerMember<&MonsterSpawner::mInBossState>("mInBossState"),
    spawnerMember<&MonsterSpawner::mBossState>("mBossState"),
    spawnerMember<&MonsterSpawner::mLookBossLst>("mLookBossLst"),
    spawnerMember<&MonsterSpawner::mBossLst>("mBossLst"),
    spawnerMember<&MonsterSpawner::GetBossKillProgress>("GetBossKillProgress"),
    spawnerMember<&MonsterSpawner::GetNormalKillProgress>("GetNormalKillProgress"),
    spawnerMember<&MonsterSpawner::initMapData>("initMapData"),
    spawnerMember<&MonsterSpawner::PreLoadMonsters>("PreLoadMonsters"),
    spawnerMember<&MonsterSpawner::SetInitMapFlag>("SetInitMapFlag"),
    spawnerMember<&MonsterSpawner::WaitBornMonsters>("WaitBornMonsters"),
    spawnerMember<&MonsterSpawner::AddMonsters>("AddMonsters"),
    spawnerMember<&MonsterSpawner::AddKill>("AddKill"),
    spawnerMember<&MonsterSpawner::AddBoss>("AddBoss"),
    spawnerMember<&MonsterSpawner::BornBossMonsters>("TriggerBornBoss"),
    spawnerMember<&MonsterSpawner::HandleBossDieState>("HandleBossDieState"),
    spawnerMember<&MonsterSpawner::handleBossLoot>("handleBossLoot"),
    {"onUpdate", &UnitMgr::onUpdate},
    {"onUpdateGuideMonster", method([](UnitMgr& self, float dt) { updateAll(self.mMonsterLst, dt); })},
    {"AddMajor", &UnitMgr::AddMajor},
    {"RemoveTeamItem", &UnitMgr::RemoveTeamItem},
    {"AddPet", &UnitMgr::AddPet},
    {"RemovePet", &UnitMgr::RemoveTeamItem},
    {"OpMove", &UnitMgr::OpMove},
    {"OpRotation", &UnitMgr::OpRotation},
    {"OpStopRotation", &UnitMgr::OpStopRotation},
    {"OpStop", &UnitMgr::OpStop},
    {"AddMonster", overload<int32_t, Vec3>(&UnitMgr::AddMonster)},
    {"AddMonster", overload<const RecordPtr<UnitMonsterData>&>(&UnitMgr::AddMonster)},
    {"AddSummonMonsters", overload<int32_t, Vec3>(&UnitMgr::AddMonster)},
    {"AddGuideMonsters", &UnitMgr::AddGuideMonsters},
    {"DeleteMonsters", method([](UnitMgr&, int32_t) {})},  // has no effect, but scripts may call it
    {"AddMapEvent", &UnitMgr::AddMapEvent},
    {"AddMapEventAction", method([](UnitMgr& self, const ScriptValue& table) {
         addScriptAction(self.mActions, table, {Event::EventBegin, Event::EventSuccess},
                         {"HandleEventBegin", "HandleEventSuccess"});
     })},
    {"mMonsterKillActionLst", actionList<Event::Kill>}, {"mMonsterHurtActionLst", actionList<Event::Hit>},
    {"mBossHurtActionLst", actionList<Event::EliteHit>}, {"mEventActionLst", actionList<Event::EventBegin, Event::EventSuccess>},
    {"AddMonsterKillAction", addsAction<Event::Kill>}, {"RemoveMonsterKillAction", removesAction<Event::Kill>},
    {"GetMonsterKillAction", method([](UnitMgr& self, EPassiveSkillType type) {
         const FoundAction ofHero = self.mMajor ? findAction(self.mMajor->mActions, Event::Kill, type) : FoundAction();
         return ofHero.action ? ofHero : findAction(self.mActions, Event::Kill, type);
     })},
    {"AddMonsterHurtAction", addsAction<Event::Hit, Event::Update>}, {"RemoveMonsterHurtAction", removesAction<Event::Hit>},
    {"AddBossEliteHurtAction", addsAction<Event::EliteHit>}, {"RemoveBossEliteHurtAction", removesAction<Event::EliteHit>},
    {"HandleMonsterHurt", &UnitMgr::HandleMonsterHurt},
    {"HandleBossEliteHurt", &UnitMgr::HandleBossEliteHurt},
    {"mShiSunLst", property(+[](UnitMgr&) {
         std::vector<Ref<IBulletBase>> stalagmites;
         for (IBulletBase* bullet : BulletMgr::GetInstance().bullets())
             if (bullet->mCfg->type == static_cast<int32_t>(EBulletType::Monster_ShiSun)) stalagmites.emplace_back(bullet);
         return stalagmites;
     })},
    {"HandleMapEventStart", &UnitMgr::HandleMapEventStart},
    {"HandleMapEventSuccess", &UnitMgr::HandleMapEventSuccess},
    {"RemoveMonster", &UnitMgr::RemoveMonster},
    {"RemoveMonsterBoom", &UnitMgr::RemoveMonsterBoom},
    {"RemoveEventMonster", &UnitMgr::RemoveEventMonster},
    {"GetMonster", &UnitMgr::GetMonster},
    {"GetMonsterData", method([](UnitMgr& self, int32_t uid) { return dataOf(self.GetMonster(uid)); })},
    {"GetOneMonster", &UnitMgr::GetOneMonster},
    {"GetNearMonsters", &UnitMgr::GetNearMonsters},
    {"GetNearMonsters", method(&addNear)},
    {"GetNearestMonster", &UnitMgr::GetNearestMonster},
    {"GetMonsterCount", &UnitMgr::GetMonsterCount},
    {"GetBoss", &UnitMgr::GetBoss},
    {"GetBossData", method([](UnitMgr& self) { return dataOf(self.GetBoss()); })},
    {"GetMajorPos", method([](UnitMgr&) { return MapMgr::GetInstance().mCenterPos; })},
    {"GetMajorEulerY", method([](UnitMgr& self) { return self.mMajor ? self.mMajor->mEulerY / RadiansPerDegree : 0; })},
});

#include "battle/units/unit_mgr.h"

#include "battle/game_mgr.h"
#include "battle/hud/map_ui_mgr.h"
#include "battle/map/map_mgr.h"
#include "battle/missing.h"
#include "battle/strike.h"
#include "battle/units/unit_pool_mgr.h"
#include "config/tables/maps.h"
#include "config/tables/units.h"
#include "foundation/log.h"
#include "foundation/notify_mgr.h"
#include "foundation/utils.h"
#include "lobby/player_data_mgr.h"
#include "platform/class_table.h"
#include "platform/scripts/script.h"

/// The last come first: whoever leaves during its own step has no one behind it who was not stepped.
template <class Unit>
static void stepAll(std::vector<Unit*>& units, float dt) {
    for (size_t i = units.size(); i-- > 0;) {
        if (i >= units.size()) continue;
        Unit& unit = *units[i];
        try {
            if (unit.onUpdate(dt) == Run::On) continue;
            if (i >= units.size() || units[i] != &unit) continue;  // somebody took it away meanwhile
            if (unit.MapType() == EMapType::Pet) std::erase(units, &unit);
            unit.HandleDie();
        } catch (const std::exception& error) {
            logFailure(unit, error);
        }
    }
}
void UnitMgr::onUpdate(float dt) {
    MapUIMgr::GetInstance().onUpdate(dt);
    mCrowd.onUpdate(dt);
    if (mMajor) mMajor->mActions.tell(PassiveActions::Update, &PassiveAction::onUpdate, dt);
    updateWaves(dt);
    if (mInBossState)
        handleBossState(dt);
    else
        stepAll(mMonsterLst, dt);
    stepAll(mTeamLst, dt);
    beginEvent(dt);
    mEventLst.step(dt, mKillCount);
}
/// One a frame, the last of the list first; the clocks of those before it stand still meanwhile.
void UnitMgr::beginEvent(float dt) {
    for (size_t i = mEventDataLst.size(); i-- > 0;) {
        if (!mEventDataLst[i].onUpdate(dt, mKillCount)) continue;
        const int32_t id = mEventDataLst[i].mId;
        mEventDataLst.erase(mEventDataLst.begin() + static_cast<ptrdiff_t>(i));
        if (AddMapEvent(id)) HandleMapEventStart();
        return;
    }
}

// ------------------------------------------------------------------ who comes and goes

/// What he is worth comes first: his skills begin with it.
LogicHero* UnitMgr::AddMajor(Vec3 pos, const HeroData& data) {
    const auto row = HeroConfig::GetInstance().GetConfigItem(data.mId);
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
    hero->initInitSkills(GameMgr::GetInstance().mInitHeroSkills);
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

/// Monsters are born on whole metres.
LogicMonster* UnitMgr::AddMonster(int32_t id, Vec3 pos) { return addAt(id, {std::trunc(pos.x), 0.1f, std::trunc(pos.z)}); }
void UnitMgr::AddGuideMonsters(int32_t id, float radius, int32_t count) {
    if (!MonsterConfig::GetInstance().GetConfigItem(id)) return Log::e("MonsterCfg is Null id=", id);
    for (; count > 0; --count) addAt(id, MapMgr::GetInstance().mCenterPos + somewhere() * radius);
}
LogicMonster* UnitMgr::addAt(int32_t id, Vec3 pos) {
    if (mMonsterLst.size() >= MostAlive) logRepeating("there are too many monsters");
    if (mMonsterLst.size() >= MostAlive || !isSomewhere(pos) || !needed<MonsterConfig>(id)) return nullptr;
    auto& data = PoolDataMgr::GetInstance().Spawn<UnitMonsterData>(PoolEnum::MonsterData);
    const int32_t uid = sUid++;
    data.initData(pos, id, uid);
    if (data.mCfg->boss || data.mCfg->elite) data.mMultHit = mEliteBossHitMult;
    auto* const monster = UnitPoolMgr::GetInstance().Spawn<LogicMonster>(data.mCfg->modelId);
    if (!monster) {
        data.Release();
        return nullptr;
    }
    Utils::AddChild(MapMgr::GetInstance().mModel.get(), &monster->transform(), false);
    monster->SetMonsterData(data);
    monster->initData(uid, id, data.mInitPos, 0);
    mMonsterLst.push_back(monster);
    return monster;
}

bool UnitMgr::forget(LogicUnit& unit) {
    RemoveTeamItem(unit);
    return std::erase(mMonsterLst, &unit) > 0;
}

void UnitMgr::RemoveMonster(LogicMonster& monster, int32_t skillId, EAttackType dieType) {
    if (forget(monster)) {
        if (mMajor) mMajor->mActions.tell(PassiveActions::Kill, &PassiveAction::onKill, dieType, monster.Pos(), monster);
        countKill(monster, skillId);
    }
    monster.Release();
}
void UnitMgr::RemoveMonsterBoom(LogicMonster& monster) {
    forget(monster);
    monster.RemoveBoom();
}

void UnitMgr::RemoveEventMonster(LogicMonster& monster) {
    forget(monster);
    monster.Release();
}

MapEvent* UnitMgr::AddMapEvent(int32_t id) {
    New<MapEvent> event = MapEvent::create(id);
    return event ? &mEventLst.add(std::move(event)) : nullptr;
}

/// Calls a function of each table by which scripts wait for events. They may add others meanwhile.
static void tellScripts(const std::vector<ScriptValue>& tables, const std::string& name, const Value& what = {}) {
    for (size_t i = 0; i < tables.size(); ++i)
        guarded(name, [&name, &what, table = tables[i]] {
            const Value function = getField(table, name);
            if (const auto* known = std::get_if<ScriptValue>(&function.data)) callFunction(*known, {table, what});
        });
}
void UnitMgr::HandleMapEventStart() {
    if (mMajor) mMajor->mActions.tell(PassiveActions::EventBegin, &PassiveAction::onEventBegin);
    tellScripts(mEventActionLst, "HandleEventBegin");
}
void UnitMgr::HandleMapEventSuccess(MapEvent& event) {
    if (mMajor) mMajor->mActions.tell(PassiveActions::EventSuccess, &PassiveAction::onEventSuccess, event);
    const auto what = std::make_shared<ValueMap>();  // the event itself is about to end
    (*what)["mCfg"] = std::shared_ptr<Object>(event.mCfg);
    tellScripts(mEventActionLst, "HandleEventSuccess", what);
}

void UnitMgr::onCreate() {
    NotifyMgr::GetInstance().OnMsg(GameEvent::MajorRivive, [this](const Args&) {
        GameMgr::GetInstance().SetPauseGame(false);
        if (mMajor) return mMajor->HanleMajorRevive();
        AddMajor(MapMgr::GetInstance().mCenterPos, *PlayerDataMgr::GetInstance().mCurHero);
        for (const GameEvent event : {GameEvent::UpdateHp, GameEvent::UpdateQi, GameEvent::UpdateExtraHp})
            NotifyMgr::GetInstance().SendMsg(event);
    }, this);
}
void UnitMgr::OnDestory() {
    NotifyMgr::GetInstance().UnMsg(GameEvent::MajorRivive, this);
    mEventLst.clear();
    if (!Loop::exists()) return;  // the units went with it
    // Who makes way for a boss is in no list any more, and would play his end in the empty scene.
    const Transform* const model = MapMgr::GetInstance().mModel.get();
    std::vector<LogicUnit*> all;
    for (size_t i = 0; model && i < model->children().size(); ++i)
        if (LogicUnit* const unit = model->children()[i]->object().get<LogicUnit>()) all.push_back(unit);
    for (LogicUnit* unit : all) {
        unit->Dispose();
        unit->object().destroy();
    }
    mMonsterLst.clear();
    mTeamLst.clear();
}

// ------------------------------------------------------------------ who is there

LogicMonster* UnitMgr::GetMonster(int32_t uid) const {
    const auto found = std::ranges::lower_bound(mMonsterLst, uid, {}, &LogicMonster::mUid);
    return found != mMonsterLst.end() && (*found)->mUid == uid ? *found : nullptr;
}
LogicMonster* UnitMgr::GetOneMonster() const {
    const auto found = std::ranges::find_if(mMonsterLst, [](const LogicMonster* monster) { return !monster->Die(); });
    return found == mMonsterLst.end() ? nullptr : *found;
}
/// Others may stand before them in the list: what an event brought while they were on their way, or one that is falling.
LogicMonster* UnitMgr::GetBoss() const {
    const auto rank = [](const LogicMonster* one) { return one->IsBoss() ? one->Die() ? 1 : 2 : 0; };
    const auto found = std::ranges::max_element(mMonsterLst, {}, rank);
    return found == mMonsterLst.end() ? nullptr : *found;
}
static bool isAtHeight(const LogicMonster& one, Vec3 pos) { return !one.Die() && std::abs(one.Pos().y - pos.y) < 0.5f; }
std::vector<LogicMonster*> UnitMgr::GetNearMonsters(Vec3 pos, float attackDis) const {
    std::vector<LogicMonster*> near;
    std::ranges::copy_if(mMonsterLst, std::back_inserter(near), [&](const LogicMonster* one) {
        return isAtHeight(*one, pos) && length(one->Pos() - pos) <= attackDis;
    });
    return near;
}
LogicMonster* UnitMgr::GetNearestMonster(Vec3 pos, float) const {
    LogicMonster* nearest = nullptr;
    float least = 10000;
    for (LogicMonster* one : mMonsterLst)
        if (const float distance = length(one->Pos() - pos); isAtHeight(*one, pos) && distance < least) {
            nearest = one;
            least = distance;
        }
    return nearest;
}
int32_t UnitMgr::GetMonsterCount(Vec3 pos, float len) const {
    return static_cast<int32_t>(std::ranges::count_if(mMonsterLst, [&](const LogicMonster* one) { return length(one->Pos() - pos) <= len; }));
}

void UnitMgr::HandleMonsterHurt(EAttackType attackType, int32_t skillId, LogicMonster& monster, int32_t hurt) {
    GameMgr::GetInstance().HandleSkillDamage(skillId, hurt);
    if (!mMajor) return;
    if (const float blood = mMajor->mData->Blood(); blood > 0) mMajor->AddBloodHp(toInt(blood * static_cast<float>(hurt)));
    mMajor->mActions.tell(PassiveActions::Hit, &PassiveAction::onHit, attackType, monster, hurt, skillId);
}
void UnitMgr::HandleBossEliteHurt(EAttackType attackType, int32_t skillId, LogicMonster& monster, int32_t hurt) {
    GameMgr::GetInstance().HandleSkillDamage(skillId, hurt);
    if (mMajor) mMajor->mActions.tell(PassiveActions::EliteHit, &PassiveAction::onEliteHit, attackType, monster, hurt, skillId);
}

/// A share of the hero's bars; 0 as long as there is none.
template <class Part>
static auto ofHero(Part) {
    return getter(+[](UnitMgr& self) { return self.mMajor ? static_cast<float>(Part()(*self.mMajor->mHeroData)) : 0; });
}
static float share(int64_t of, int64_t whole) { return whole > 0 ? static_cast<float>(of) / static_cast<float>(whole) : 0; }

static float shieldOf(const UnitHeroData& data) { return std::min(share(data.mExtraHp, data.mMaxHp), 1.0f); }
static UnitMonsterData* dataOf(const LogicMonster* monster) { return monster ? monster->mMonsterData : nullptr; }

/// Members of the waves, as the scripts know them: the unit manager's own.
template <class T>
static constexpr T UnitMgr::*own(T Waves::*member) {
    return member;
}

/// Adds to a list that a script has, whoever is not in it.
using Monsters = std::vector<Ref<LogicMonster>>;
static std::shared_ptr<Monsters> addNear(UnitMgr& units, Vec3 pos, float attackDis, const std::shared_ptr<Monsters>& ret) {
    if (!ret) throw ArgumentError("a list expected");
    for (LogicMonster* one : units.GetNearMonsters(pos, attackDis))
        if (std::ranges::find(*ret, one, &Ref<LogicMonster>::get) == ret->end()) ret->emplace_back(one);
    return ret;
}

static Define<UnitMgr> unitMgr("UnitMgr", {
    {"GetInstance", getter(&UnitMgr::GetInstance)},
    {"Major", getter(+[](UnitMgr& self) { return self.mMajor.get(); })},
    {"HeroHpRadio", ofHero([](const UnitHeroData& data) { return share(data.mHp, data.mCurMaxHp); })},
    {"HeroQiRatio", ofHero([](const UnitHeroData& data) { return share(data.mQiHp, data.mMaxQiHp); })},
    {"HeroExtHpRatio", ofHero([](const UnitHeroData& data) { return shieldOf(data); })},
    {"HeroQiLen", ofHero([](const UnitHeroData& data) { return 1 - shieldOf(data); })},
    {"HeroExpRadio", ofHero([](const UnitHeroData& data) { return share(data.mExp, data.mNextExp); })},
    {"BossHpRatio", getter(+[](UnitMgr& self) {
         const LogicMonster* const boss = self.mInBoss ? self.GetBoss() : nullptr;
         return boss && boss->IsBoss() && boss->mData ? share(boss->mData->mHp, boss->mData->mMaxHp) : 1;
     })},
    {"mMonsterLst", &UnitMgr::mMonsterLst},
    {"mTeamLst", &UnitMgr::mTeamLst},
    {"mPetLst", getter(+[](UnitMgr& self) {
         std::vector<LogicUnit*> pets;
         for (LogicUnit* unit : self.mTeamLst)
             if (unit->MapType() == EMapType::Pet) pets.push_back(unit);
         return pets;
     })},
    {"mEventLst", getter(+[](UnitMgr& self) { return self.mEventLst.all(); })},
    {"mPoisonourHandler", getter(+[](UnitMgr& self) { return &self.mPoisonourHandler; })},
    {"mRemoveCount", &UnitMgr::mRemoveCount},
    {"sUid", &UnitMgr::sUid},
    {"mEliteBossHitMult", own(&Waves::mEliteBossHitMult)},
    {"mKillCount", own(&Waves::mKillCount)},
    {"mEliteKillCount", own(&Waves::mEliteKillCount)},
    {"mKillPotCount", own(&Waves::mKillPotCount)},
    {"mBossKillCount", own(&Waves::mBossKillCount)},
    {"mMaxKillCount", own(&Waves::mMaxKillCount)},
    {"mBossTriggerCount", own(&Waves::mBossTriggerCount)},
    {"mInBoss", own(&Waves::mInBoss)},
    {"mLookBossLst", own(&Waves::mLookBossLst)},
    {"mBossLst", own(&Waves::mBossLst)},
    {"GetBossKillProgress", own(&Waves::GetBossKillProgress)},
    {"GetNormalKillProgress", own(&Waves::GetNormalKillProgress)},
    {"initMapData", own(&Waves::initMapData)},
    {"PreLoadMonsters", own(&Waves::PreLoadMonsters)},
    {"SetInitMapFlag", own(&Waves::SetInitMapFlag)},
    {"WaitBornMonsters", own(&Waves::WaitBornMonsters)},
    {"AddMonsters", own(&Waves::AddMonsters)},
    {"AddKill", own(&Waves::AddKill)},
    {"AddBoss", own(&Waves::AddBoss)},
    {"TriggerBornBoss", own(&Waves::BornBossMonsters)},
    {"HandleBossDieState", own(&Waves::HandleBossDieState)},
    {"handleBossLoot", own(&Waves::handleBossLoot)},
    {"onUpdate", &UnitMgr::onUpdate},
    {"onUpdateGuideMonster", method([](UnitMgr& self, float dt) { stepAll(self.mMonsterLst, dt); })},
    {"AddMajor", &UnitMgr::AddMajor},
    {"RemoveTeamItem", &UnitMgr::RemoveTeamItem},
    {"AddPet", &UnitMgr::AddPet},
    {"RemovePet", &UnitMgr::RemoveTeamItem},
    {"OpMove", &UnitMgr::OpMove},
    {"OpRotation", &UnitMgr::OpRotation},
    {"OpStopRotation", &UnitMgr::OpStopRotation},
    {"OpStop", &UnitMgr::OpStop},
    {"AddMonster", &UnitMgr::AddMonster},
    {"AddSummonMonsters", &UnitMgr::AddSummonMonsters},
    {"AddGuideMonsters", &UnitMgr::AddGuideMonsters},
    {"DeleteMonsters", method([](UnitMgr&, int32_t) {})},
    {"AddMapEvent", &UnitMgr::AddMapEvent},
    {"AddMapEventAction", method([](UnitMgr& self, const ScriptValue& action) {
         if (getField(action, "HandleEventBegin").isNull() && getField(action, "HandleEventSuccess").isNull())
             throw ArgumentError("a table with HandleEventBegin or HandleEventSuccess expected");
         self.mEventActionLst.push_back(action);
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
    {"GetMajorEulerY", method([](UnitMgr& self) { return self.mMajor ? self.mMajor->mEulerY / Radian : 0; })},
});

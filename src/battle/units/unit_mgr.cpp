#include "battle/units/unit_mgr.h"

#include "battle/bullets/bullet.h"
#include "battle/bullets/kinds.h"
#include "battle/define.h"
#include "battle/game_mgr.h"
#include "battle/hud/map_ui_mgr.h"
#include "battle/map/map_mgr.h"
#include "battle/missing.h"
#include "battle/passives/script_actions.h"
#include "battle/strike.h"
#include "battle/units/unit_pool_mgr.h"
#include "config/tables/bullets.h"
#include "config/tables/maps.h"
#include "config/tables/units.h"
#include "foundation/log.h"
#include "foundation/notify_mgr.h"
#include "foundation/tell.h"
#include "foundation/utils.h"
#include "lobby/player_data_mgr.h"

using Moment = PassiveActions::Moment;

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
    announce(Moment::Update, &PassiveAction::onUpdate, dt);
    mWaves.onUpdate(dt);
    if (mWaves.mInBossState)
        mWaves.handleBossState(dt);
    else
        stepAll(mMonsterLst, dt);
    if (mWaves.mInBoss) mWaves.mPoisonourHandler.UpdatePoisonous(dt);
    stepAll(mTeamLst, dt);
    beginEvent(dt);
    mEventLst.step(dt, mWaves.mKillCount);
}
/// One a frame, the last of the list first; the clocks of those before it stand still meanwhile.
void UnitMgr::beginEvent(float dt) {
    for (size_t i = mEventDataLst.size(); i-- > 0;) {
        if (!mEventDataLst[i].onUpdate(dt, mWaves.mKillCount)) continue;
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
    for (count = std::min<int32_t>(count, MostAlive); count > 0; --count) addAt(id, MapMgr::GetInstance().mCenterPos + somewhere() * radius);
}
LogicMonster* UnitMgr::addAt(int32_t id, Vec3 pos) {
    if (!needed<MonsterConfig>(id)) return nullptr;
    auto& data = PoolDataMgr::GetInstance().Spawn<UnitMonsterData>(PoolEnum::MonsterData);
    data.initData(pos, id, sUid);
    addTo(sUid);
    LogicMonster* const monster = add(data);
    if (!monster) data.Release();
    return monster;
}
LogicMonster* UnitMgr::AddMonster(const Kept<UnitMonsterData>& data) {
    if (data->mUnit) throw ArgumentError("these values are another monster's");
    LogicMonster* const monster = add(*data);
    if (monster) monster->SetMonsterData(data);
    return monster;
}
LogicMonster* UnitMgr::add(UnitMonsterData& data) {
    if (mMonsterLst.size() >= MostAlive) logRepeating("there are too many monsters");
    if (mMonsterLst.size() >= MostAlive || !isSomewhere(data.mInitPos)) return nullptr;
    if (data.mCfg->boss || data.mCfg->elite) data.mMultHit = mWaves.mEliteBossHitMult;
    auto* const monster = UnitPoolMgr::GetInstance().Spawn<LogicMonster>(data.mCfg->modelId);
    if (!monster) return nullptr;
    Utils::AddChild(MapMgr::GetInstance().mModel.get(), &monster->transform(), false);
    monster->SetMonsterData(data);
    monster->initData(data.mUid, data.mResId, data.mInitPos, 0);
    mMonsterLst.push_back(monster);
    mWaves.countMonsters();
    return monster;
}

bool UnitMgr::forget(LogicUnit& unit) {
    RemoveTeamItem(unit);
    return std::erase(mMonsterLst, &unit) > 0;
}

void UnitMgr::RemoveMonster(LogicMonster& monster, int32_t skillId, EAttackType dieType) {
    if (forget(monster)) {
        announce(Moment::Kill, &PassiveAction::onKill, dieType, monster.Pos(), monster);
        mWaves.countKill(monster, skillId);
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

void UnitMgr::HandleMapEventStart() { announce(Moment::EventBegin, &PassiveAction::onEventBegin); }
void UnitMgr::HandleMapEventSuccess(MapEvent& event) { announce(Moment::EventSuccess, &PassiveAction::onEventSuccess, event); }

void UnitMgr::onCreate() {
    NotifyMgr::GetInstance().OnMsg(GameEvent::MajorRivive, [this](const Args&) {
        GameMgr::GetInstance().SetPauseGame(false);
        if (mMajor) return mMajor->HanleMajorRevive();
        AddMajor(MapMgr::GetInstance().mCenterPos, *PlayerDataMgr::GetInstance().mCurHero);
        for (const GameEvent event : {GameEvent::UpdateHp, GameEvent::UpdateQi, GameEvent::UpdateExtraHp})
            tell(event);
    }, this);
}
void UnitMgr::OnDestory() {
    NotifyMgr::GetInstance().UnMsg(GameEvent::MajorRivive, this);
    mEventLst.clear();
    if (!Loop::exists()) return;  // the units went with it
    // Who makes way for a boss is in no list any more, and would play his end in the empty scene; whom a script hung elsewhere is
    // in the lists alone.
    const Transform* const model = MapMgr::GetInstance().mModel.get();
    std::vector<LogicUnit*> all = mTeamLst;
    all.insert(all.end(), mMonsterLst.begin(), mMonsterLst.end());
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
    if (found != mMonsterLst.end() && (*found)->mUid == uid) return *found;
    const auto numbered = std::ranges::find(mMonsterLst, uid, &LogicMonster::mUid);  // by a script, which may take any number
    return numbered == mMonsterLst.end() ? nullptr : *numbered;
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
    if (const float blood = mMajor ? mMajor->mData->Blood() : 0; blood > 0) mMajor->AddBloodHp(toInt(blood * static_cast<float>(hurt)));
    announce(Moment::Hit, &PassiveAction::onHit, attackType, monster, hurt, skillId);
}
void UnitMgr::HandleBossEliteHurt(EAttackType attackType, int32_t skillId, LogicMonster& monster, int32_t hurt) {
    GameMgr::GetInstance().HandleSkillDamage(skillId, hurt);
    announce(Moment::EliteHit, &PassiveAction::onEliteHit, attackType, monster, hurt, skillId);
}

/// A share of the hero's bars; 0 as long as there is none.
template <class Part>
static auto ofHero(Part) {
    return getter(+[](UnitMgr& self) { return self.mMajor ? static_cast<float>(Part()(*self.mMajor->mHeroData)) : 0; });
}
static float share(int64_t of, int64_t whole) { return whole > 0 ? static_cast<float>(of) / static_cast<float>(whole) : 0; }

static float shieldOf(const UnitHeroData& data) { return std::min(share(data.mExtraHp, data.mMaxHp), 1.0f); }
static UnitMonsterData* dataOf(const LogicMonster* monster) { return monster ? monster->mMonsterData : nullptr; }

/// Scripts know the waves' members as the unit manager's own.
template <auto Own>
static Member ofWaves(const char* name) {
    return through<&UnitMgr::mWaves, Own>(name);
}

/// Adds to a list that a script has, whoever is not in it.
using Monsters = std::vector<Ref<LogicMonster>>;
static std::shared_ptr<Monsters> addNear(UnitMgr& units, Vec3 pos, float attackDis, const std::shared_ptr<Monsters>& ret) {
    if (!ret) throw ArgumentError("a list expected");
    for (LogicMonster* one : units.GetNearMonsters(pos, attackDis))
        if (std::ranges::find(*ret, one, &Ref<LogicMonster>::get) == ret->end()) ret->emplace_back(one);
    return ret;
}

template <Moment... Moments>
static constexpr auto addsAction = method([](UnitMgr& self, const ScriptValue& table) { addScriptAction(self.mActions, table, {Moments...}); });
template <Moment Of>
static constexpr auto removesAction = method([](UnitMgr& self, const ScriptValue& table) { removeScriptAction(self.mActions, Of, table); });

static DefineOfBattle<UnitMgr> unitMgr("UnitMgr", {
    {"GetInstance", getter(&UnitMgr::GetInstance)},
    {"Major", getter(+[](UnitMgr& self) { return self.mMajor.get(); })},
    {"HeroHpRadio", ofHero([](const UnitHeroData& data) { return share(data.mHp, data.mCurMaxHp); })},
    {"HeroQiRatio", ofHero([](const UnitHeroData& data) { return share(data.mQiHp, data.mMaxQiHp); })},
    {"HeroExtHpRatio", ofHero([](const UnitHeroData& data) { return shieldOf(data); })},
    {"HeroQiLen", ofHero([](const UnitHeroData& data) { return 1 - shieldOf(data); })},
    {"HeroExpRadio", ofHero([](const UnitHeroData& data) { return share(data.mExp, data.mNextExp); })},
    {"BossHpRatio", getter(+[](UnitMgr& self) {
         const LogicMonster* const boss = self.mWaves.mInBoss ? self.GetBoss() : nullptr;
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
    {"mPoisonourHandler", getter(+[](UnitMgr& self) { return &self.mWaves.mPoisonourHandler; })},
    {"mRemoveCount", &UnitMgr::mRemoveCount},
    {"sUid", &UnitMgr::sUid},
    ofWaves<&Waves::mEliteBossHitMult>("mEliteBossHitMult"),
    ofWaves<&Waves::mKillCount>("mKillCount"),
    ofWaves<&Waves::mEliteKillCount>("mEliteKillCount"),
    ofWaves<&Waves::mKillPotCount>("mKillPotCount"),
    ofWaves<&Waves::mBossKillCount>("mBossKillCount"),
    ofWaves<&Waves::mMaxKillCount>("mMaxKillCount"),
    ofWaves<&Waves::mBossTriggerCount>("mBossTriggerCount"),
    ofWaves<&Waves::mInBoss>("mInBoss"),
    ofWaves<&Waves::mLookBossLst>("mLookBossLst"),
    ofWaves<&Waves::mBossLst>("mBossLst"),
    ofWaves<&Waves::GetBossKillProgress>("GetBossKillProgress"),
    ofWaves<&Waves::GetNormalKillProgress>("GetNormalKillProgress"),
    ofWaves<&Waves::initMapData>("initMapData"),
    ofWaves<&Waves::PreLoadMonsters>("PreLoadMonsters"),
    ofWaves<&Waves::SetInitMapFlag>("SetInitMapFlag"),
    ofWaves<&Waves::WaitBornMonsters>("WaitBornMonsters"),
    ofWaves<&Waves::AddMonsters>("AddMonsters"),
    ofWaves<&Waves::AddKill>("AddKill"),
    ofWaves<&Waves::AddBoss>("AddBoss"),
    ofWaves<&Waves::BornBossMonsters>("TriggerBornBoss"),
    ofWaves<&Waves::HandleBossDieState>("HandleBossDieState"),
    ofWaves<&Waves::handleBossLoot>("handleBossLoot"),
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
    {"AddMonster", args<int32_t, Vec3>(&UnitMgr::AddMonster)},
    {"AddMonster", args<const Kept<UnitMonsterData>&>(&UnitMgr::AddMonster)},
    {"AddSummonMonsters", &UnitMgr::AddSummonMonsters},
    {"AddGuideMonsters", &UnitMgr::AddGuideMonsters},
    {"DeleteMonsters", method([](UnitMgr&, int32_t) {})},
    {"AddMapEvent", &UnitMgr::AddMapEvent},
    {"AddMapEventAction", method([](UnitMgr& self, const ScriptValue& table) {
         addScriptAction(self.mActions, table, {Moment::EventBegin, Moment::EventSuccess}, {"HandleEventBegin", "HandleEventSuccess"});
     })},
    {"AddMonsterKillAction", addsAction<Moment::Kill>}, {"RemoveMonsterKillAction", removesAction<Moment::Kill>},
    {"GetMonsterKillAction", method([](UnitMgr& self, EPassiveSkillType type) {
         const FoundAction ofHero = self.mMajor ? findAction(self.mMajor->mActions, Moment::Kill, type) : FoundAction();
         return ofHero.action ? ofHero : findAction(self.mActions, Moment::Kill, type);
     })},
    {"AddMonsterHurtAction", addsAction<Moment::Hit, Moment::Update>}, {"RemoveMonsterHurtAction", removesAction<Moment::Hit>},
    {"AddBossEliteHurtAction", addsAction<Moment::EliteHit>}, {"RemoveBossEliteHurtAction", removesAction<Moment::EliteHit>},
    {"HandleMonsterHurt", &UnitMgr::HandleMonsterHurt},
    {"HandleBossEliteHurt", &UnitMgr::HandleBossEliteHurt},
    {"mShiSunLst", getter(+[](UnitMgr&) {
         std::vector<Ref<IBulletBase>> laid;
         for (IBulletBase* bullet : BulletMgr::GetInstance().bullets())
             if (bullet->mCfg->type == static_cast<int32_t>(EBulletType::Monster_ShiSun)) laid.emplace_back(bullet);
         return laid;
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

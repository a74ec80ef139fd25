#include "battle/units/unit_mgr.h"

#include "battle/game_mgr.h"
#include "battle/hud/map_ui_mgr.h"
#include "battle/map/map_mgr.h"
#include "battle/units/unit_pool_mgr.h"
#include "foundation/log.h"
#include "foundation/notify_mgr.h"
#include "foundation/utils.h"
#include "lobby/hero_data.h"
#include "platform/class_table.h"

/// The last come first: whoever leaves during its own step has no one behind it who was not stepped.
template <class Unit>
static void stepAll(const std::vector<Unit*>& units, float dt) {
    for (size_t i = units.size(); i-- > 0;) {
        if (i >= units.size()) continue;
        Unit& unit = *units[i];
        try {
            if (unit.onUpdate(dt) == Run::Over) unit.HandleDie();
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
    mEventLst.step(dt, mKillCount);
}

// ------------------------------------------------------------------ who comes and goes

/// What he is worth comes first: his skills begin with it.
LogicHero* UnitMgr::AddMajor(Vec3 pos, int32_t heroId, int32_t uid, const HeroData* data) {
    const auto row = HeroConfig::GetInstance().GetConfigItem(heroId);
    LogicHero* const hero = row ? UnitPoolMgr::GetInstance().Spawn<LogicHero>(row->modelId) : nullptr;
    if (!hero) return nullptr;
    mMajor = hero;
    hero->transform().setParent(MapMgr::GetInstance().mModel.get());
    if (data) hero->initHeroData(*data);
    hero->initData(uid, heroId, pos, 1);
    if (data) hero->initSkills(*data);
    mTeamLst.push_back(hero);
    return hero;
}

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
void UnitMgr::OpStop() {
    if (mMajor && !GameMgr::GetInstance().mPauseGame) mMajor->OpStop();
}

LogicMonster* UnitMgr::AddMonster(int32_t id, Vec3 pos) {
    if (!MonsterConfig::GetInstance().GetConfigItem(id)) {
        Log::e("there is no monster ", id);
        return nullptr;
    }
    auto& data = PoolDataMgr::GetInstance().Spawn<UnitMonsterData>(PoolEnum::MonsterData);
    const int32_t uid = sUid++;
    data.initData({std::trunc(pos.x), 0.1f, std::trunc(pos.z)}, id, uid);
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

bool UnitMgr::forget(LogicMonster& monster) { return std::erase(mMonsterLst, &monster) > 0; }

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

void UnitMgr::onCreate() {
    NotifyMgr::GetInstance().OnMsg(GameEvent::MajorRivive, [this](const Args&) {
        GameMgr::GetInstance().SetPauseGame(false);
        if (mMajor) mMajor->HanleMajorRevive();
    }, this);
}
void UnitMgr::OnDestory() {
    NotifyMgr::GetInstance().UnMsg(GameEvent::MajorRivive, this);
    mEventLst.clear();
    if (!Loop::exists()) return;  // the units went with it
    for (LogicMonster* monster : std::exchange(mMonsterLst, {})) {
        monster->Dispose();
        monster->object().destroy();
    }
    for (LogicUnit* unit : std::exchange(mTeamLst, {})) {
        unit->Dispose();
        unit->object().destroy();
    }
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
std::vector<LogicMonster*> UnitMgr::GetNearMonsters(Vec3 pos, float attackDis) const {
    std::vector<LogicMonster*> near;
    std::ranges::copy_if(mMonsterLst, std::back_inserter(near), [&](const LogicMonster* one) {
        return !one->Die() && std::abs(one->Pos().y - pos.y) < 0.5f && length(one->Pos() - pos) <= attackDis;
    });
    return near;
}

void UnitMgr::HandleMonsterHurt(EAttackType attackType, int32_t skillId, LogicMonster& monster, int32_t hurt) {
    GameMgr::GetInstance().HandleSkillDamage(skillId, hurt);
    if (mMajor) mMajor->mActions.tell(PassiveActions::Hit, &PassiveAction::onHit, attackType, monster, hurt, skillId);
}
void UnitMgr::HandleBossEliteHurt(EAttackType attackType, int32_t skillId, LogicMonster& monster, int32_t hurt) {
    GameMgr::GetInstance().HandleSkillDamage(skillId, hurt);
    if (mMajor) mMajor->mActions.tell(PassiveActions::EliteHit, &PassiveAction::onEliteHit, attackType, monster, hurt, skillId);
}

/// A part of the hero's bars; 0 as long as there is none.
template <class Part>
static auto ofHero(Part) {
    return getter(+[](UnitMgr& self) { return self.mMajor ? static_cast<float>(Part()(*self.mMajor->mHeroData)) : 0; });
}
static float part(int64_t of, int64_t whole) { return whole > 0 ? static_cast<float>(of) / static_cast<float>(whole) : 0; }

static Define<UnitMgr> unitMgr("UnitMgr", {
    {"GetInstance", getter(&UnitMgr::GetInstance)},
    {"Major", getter(+[](UnitMgr& self) { return self.mMajor.get(); })},
    {"HeroHpRadio", ofHero([](const UnitHeroData& data) { return part(data.mHp, data.mCurMaxHp); })},
    {"HeroQiRatio", ofHero([](const UnitHeroData& data) { return part(data.mQiHp, data.mMaxQiHp); })},
    {"HeroExpRadio", ofHero([](const UnitHeroData& data) { return part(data.mExp, data.mNextExp); })},
    {"BossHpRatio", getter(+[](UnitMgr& self) {
         const LogicMonster* const boss = self.mInBoss ? self.GetBoss() : nullptr;
         return boss && boss->IsBoss() && boss->mData ? part(boss->mData->mHp, boss->mData->mMaxHp) : 1;
     })},
    {"mMonsterLst", &UnitMgr::mMonsterLst},
    {"mTeamLst", &UnitMgr::mTeamLst},
    {"mEventLst", getter(+[](UnitMgr& self) { return self.mEventLst.all(); })},
    {"mEliteBossHitMult", &UnitMgr::mEliteBossHitMult},
    {"mKillCount", getter(+[](UnitMgr& self) { return self.mKillCount; })},
    {"mEliteKillCount", getter(+[](UnitMgr& self) { return self.mEliteKillCount; })},
    {"mKillPotCount", getter(+[](UnitMgr& self) { return self.mKillPotCount; })},
    {"mBossKillCount", getter(+[](UnitMgr& self) { return self.mBossKillCount; })},
    {"mInBoss", getter(+[](UnitMgr& self) { return self.mInBoss; })},
    {"GetBossKillProgress", method([](UnitMgr& self) { return self.GetBossKillProgress(); })},
    {"GetNormalKillProgress", method([](UnitMgr& self) { return self.GetNormalKillProgress(); })},
    {"TriggerBornBoss", method([](UnitMgr& self) { self.BornBossMonsters(); })},
    {"OpMove", &UnitMgr::OpMove},
    {"OpRotation", &UnitMgr::OpRotation},
    {"OpStop", &UnitMgr::OpStop},
    {"AddMonster", &UnitMgr::AddMonster},
    {"AddSummonMonsters", &UnitMgr::AddSummonMonsters},
    {"AddMapEvent", &UnitMgr::AddMapEvent},
    {"RemoveMonster", &UnitMgr::RemoveMonster},
    {"RemoveMonsterBoom", &UnitMgr::RemoveMonsterBoom},
    {"RemoveEventMonster", &UnitMgr::RemoveEventMonster},
    {"GetMonster", &UnitMgr::GetMonster},
    {"GetOneMonster", &UnitMgr::GetOneMonster},
    {"GetNearMonsters", &UnitMgr::GetNearMonsters},
    {"GetBoss", &UnitMgr::GetBoss},
});

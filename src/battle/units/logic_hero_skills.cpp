// `LogicHero`: how skills are learned, cooled down and used, and their targets.
#include <algorithm>

#include "battle/core/countdown.h"
#include "battle/core/table_rows.h"
#include "battle/game_mgr.h"
#include "battle/skills/types.h"
#include "battle/units/unit_mgr.h"
#include "config/tables/items.h"
#include "config/tables/skills.h"
#include "config/tables/units.h"
#include "foundation/log.h"
#include "foundation/notify_mgr.h"
#include "foundation/utils.h"
#include "lobby/hero_data.h"

/// Returns a row, or throws if it is missing.
template <class Table>
static auto requireRow(const char* what, int32_t id) {
    const auto row = findRow<Table>(id);
    if (!row) throw ArgumentError(fmt::format("there is no {} {}", what, id));
    return std::shared_ptr<std::remove_cvref_t<decltype(*row)>>(row);
}

// ------------------------------------------------------------------ initial skills

void LogicHero::initSkills() {
    if (mCfg->dashSkill > 0) createPositiveSkillData(requireRow<PositiveSkillConfig>("positive skill", mCfg->dashSkill));
    if (mDefaultSkillId > 0 && tryLearnSkill(mDefaultSkillId))
        GameMgr::GetInstance().mChoices.RemoveDefaultSkill(mDefaultSkillId);
}
void LogicHero::initEquipSkills(const HeroData& hero) {
    for (const int32_t property : hero.GetPropertys()) {
        const auto row = findRow<AttrColourConfig>(property);
        const std::shared_ptr<PassiveSkillCfgItem> passive = findRow<PassiveSkillConfig>(row ? row->skillLink : 0);
        if (passive) createPassiveSkillData(passive);
    }
}
void LogicHero::initInitSkills(const std::vector<int32_t>& skills) {
    for (const int32_t id : skills)
        if (tryLearnSkill(id)) GameMgr::GetInstance().mChoices.RemoveInitedSkill(id);
}
/// Logs an unknown skill instead of throwing, so that the run can go on without it.
bool LogicHero::tryLearnSkill(int32_t id) {
    try {
        learnSkill(id);
        return true;
    } catch (const ArgumentError& error) {
        Log::e(error.what());
        return false;
    }
}

// ------------------------------------------------------------------ learning

std::shared_ptr<SkillCfgItem> LogicHero::learnSkill(int32_t id) {
    const std::shared_ptr<SkillCfgItem> skill = requireRow<SkillConfig>("skill", id);
    if (skill->passive)
        createPassiveSkillData(requireRow<PassiveSkillConfig>("passive skill", id));
    else
        createPositiveSkillData(requireRow<PositiveSkillConfig>("positive skill", id));
    return skill;
}
void LogicHero::AddSkill(int32_t id) {
    mActions.notify(PassiveActions::SkillGained, &PassiveAction::onSkillGained, *learnSkill(id));
}

PositiveSkillData* LogicHero::createPositiveSkillData(const std::shared_ptr<PositiveSkillCfgItem>& cfg) {
    BattleObjectPtr<PositiveSkillData> slot = TypeRegistry<PositiveSkillData>::create(cfg->type);
    if (!slot) {
        logMissing("class for skills of type", cfg->type);
        return nullptr;
    }
    const bool isDash = cfg->type == static_cast<int32_t>(EHeroSkillType::Dash);
    slot->initData(cfg, *this, isDash ? -1 : static_cast<int32_t>(mSkillDataLst.size()));
    if (isDash) {
        mDashSkill = std::move(slot);
        return mDashSkill.get();
    }
    GameMgr::GetInstance().AddSkillBattleData(*slot, cfg->id);
    return mSkillDataLst.emplace_back(std::move(slot)).get();
}

/// A row with `replace` replaces the current skill of its type.
PassiveSkillData* LogicHero::createPassiveSkillData(const std::shared_ptr<PassiveSkillCfgItem>& cfg) {
    const int32_t id = cfg->id;
    for (int32_t i = 0; i < sizeOf(cfg->posiveskills); ++i) {
        const auto skill = findRow<PositiveSkillConfig>(idAt(cfg->posiveskills, i));
        if (skill && skill->passive && std::ranges::find(*skill->passive, id) != skill->passive->end())
            GameMgr::GetInstance().HandleLearnPassive(skill->id, id);
    }
    const std::shared_ptr<SkillCfgItem> skill = findRow<SkillConfig>(id);
    const auto current = std::ranges::find(mPassiveSkillLst, cfg->type, [](const auto& passive) { return passive->mCfg->type; });
    const bool replacesCurrent = cfg->replace && current != mPassiveSkillLst.end();
    BattleObjectPtr<PassiveSkillData> created(replacesCurrent ? nullptr : new PassiveSkillData);
    PassiveSkillData& passive = replacesCurrent ? **current : *created;
    if (replacesCurrent) {
        passive.replacePassiveSkill(cfg);
    } else {
        passive.initData(skill, cfg, *this);
        mPassiveSkillLst.push_back(std::move(created));
    }

    const auto show = [&](auto& list, GameEvent event) {
        list.push_back(skill);
        raiseEvent(event);
    };
    if (skill && skill->sect == mCfg->schtype) show(mSectSkillLst, GameEvent::HandleUpdaseSectSkills);
    if (skill && cfg->issect) show(mSectPassiveSkillLst, GameEvent::UpdateSectPassive);
    return &passive;
}

void LogicHero::RemoveSkill(int32_t id) {
    const auto current = std::ranges::find(mSkillDataLst, id, [](const auto& slot) { return slot->mCfg->id; });
    if (current != mSkillDataLst.end()) mSkillDataLst.erase(current);
}
bool LogicHero::SwitchSkill(int32_t id, int32_t oldId) {
    GameMgr::GetInstance().RemovePositiveSkill(oldId);
    const size_t before = mSkillDataLst.size();
    RemoveSkill(oldId);
    if (mSkillDataLst.size() == before) return false;
    if (!mSkillDataLst.empty() && std::ranges::all_of(mSkillDataLst, [id](const auto& slot) { return slot->mCfg->id == id; }))
        return false;  // the hero already has the new skill and no other
    AddSkill(id);
    return true;
}
void LogicHero::ClearSkills() {
    mSkillLst.clear();
    mSkillDataLst.clear();
    mPassiveSkillLst.clear();
    mSectPassiveSkillLst.clear();
    mSectSkillLst.clear();
    mActions.removeListeners(PassiveActions::SkillUpdate);
}
void LogicHero::removeAllSkills() {
    ClearSkills();
    mDashSkill.reset();
}

// ------------------------------------------------------------------ queries

PositiveSkillData* LogicHero::findSlot(int32_t id) const {
    return mDashSkill && mDashSkill->mCfg->id == id ? mDashSkill.get() : GetSkill(id);
}
PositiveSkillData* LogicHero::GetSkill(int32_t id) const {
    const auto found = std::ranges::find(mSkillDataLst, id, [](const auto& slot) { return slot->mCfg->id; });
    return found == mSkillDataLst.end() ? nullptr : found->get();
}
PositiveSkillData* LogicHero::GetSkillByIndex(int32_t index) const {
    return static_cast<size_t>(index) < mSkillDataLst.size() ? mSkillDataLst[size_t(index)].get() : nullptr;
}
PassiveSkillData* LogicHero::GetPassiveData(int32_t id) const {
    const auto found = std::ranges::find(mPassiveSkillLst, id, [](const auto& passive) { return passive->mCfg->id; });
    return found == mPassiveSkillLst.end() ? nullptr : found->get();
}
int32_t LogicHero::GetPassiveLv(int32_t id) const {
    return static_cast<int32_t>(std::ranges::count(mPassiveSkillLst, id, [](const auto& passive) { return passive->mCfg->id; }));
}
bool LogicHero::CheckCanUseSkillByIndex(int32_t index, bool checkCurSkill) const {
    const PositiveSkillData* const slot = GetSkillByIndex(index);
    return slot && !(checkCurSkill && !mSkillLst.empty()) && slot->CheckCanUse();
}
bool LogicHero::CheckInUseSkillByIndex(int32_t index) const {
    return mSkillLst.find([index](const HeroSkillBase& cast) { return cast.mIndex == index; }) != nullptr;
}

// ------------------------------------------------------------------ cooldowns

void LogicHero::ChangeCdMult(EAttackType attackType, float mult) {
    for (const auto& slot : mSkillDataLst)
        if (attackType == EAttackType::Common || slot->mAttackType == attackType) slot->mCdMult = mult;
}
/// If the hero has more than `count` skills, the order in which they are considered is random: forward, backward, or from the
/// middle.
void LogicHero::LessSkillCd(float cd, int32_t count, EAttackType attackType) {
    std::vector<PositiveSkillData*> order;
    for (const auto& slot : mSkillDataLst) order.push_back(slot.get());
    const float roll = count < static_cast<int32_t>(order.size()) ? Utils::Range(120) : 0;
    const auto middle = order.begin() + static_cast<ptrdiff_t>((std::max<size_t>(order.size(), 1) - 1) / 2);
    if (roll > 80) {
        std::ranges::reverse(order);
    } else if (roll > 40) {
        std::reverse(order.begin(), middle);
        std::rotate(order.begin(), middle, order.end());
    }
    for (PositiveSkillData* slot : order)
        if (slot->mAttackType == attackType && count-- > 0) slot->ChangeSkillCd(-cd);
}

// ------------------------------------------------------------------ use

void LogicHero::updateSkill(float dt) {
    if (mSkillCdTime > 0) countDown(mSkillCdTime, dt);
    if (mDashSkill) mDashSkill->onUpdate(dt);
    for (size_t i = 0; i < mSkillDataLst.size(); ++i) {  // using a skill may add another one to the list
        PositiveSkillData& slot = *mSkillDataLst[i];
        slot.onUpdate(dt);
        if (slot.mCanUse && slot.CheckCanUse() && mSkillCdTime <= 0) startUse(slot);
    }
    mSkillLst.update(dt);
    mActions.notify(PassiveActions::SkillUpdate, &PassiveAction::onSkillUpdate, dt);
}
void LogicHero::UseSkill(int32_t index) {
    if (PositiveSkillData* slot = Die() ? nullptr : GetSkillByIndex(index)) startUse(*slot);
}
void LogicHero::startUse(PositiveSkillData& slot) {
    SetInteger(EAnimParametor::SkillValue, slot.mIndex);
    SetTrigger(EAnimParametor::Skill);
    slot.beginUse();
    startCoroutine(*this, castAfterDelay(&slot));
}

/// Waits for the animation, then starts the casts: usually one, sometimes several in a row.
Coroutine LogicHero::castAfterDelay(Ref<PositiveSkillData> slot) {
    co_yield Seconds(static_cast<float>(mCfg->skillDelay) / 1000);
    const int32_t count = slot ? slot->rollCastCount() : 0;
    for (int32_t i = 0; i < count && slot; ++i) {
        mSkillLst.add(slot->CreateSkill());
        if (i + 1 < count) co_yield Seconds(static_cast<float>(slot->mMultInterval) / 1000);
    }
}

void LogicHero::UseDashSkill() {
    if (!CanLogic() || Die() || GameMgr::GetInstance().mPauseGame || !mDashSkill || !mDashSkill->CheckCanUse()) return;
    mSkillLst.add(mDashSkill->CreateSkill());
}

HeroSkillBase* LogicHero::startCast(BattleObjectPtr<HeroSkillBase> cast, int32_t id) {
    const auto row = findRow<PositiveSkillConfig>(id);
    if (!row) return nullptr;
    cast->InitData(*this, row);
    return &mSkillLst.add(std::move(cast));
}
HeroSkillBase* LogicHero::CreateSkill(int32_t id) {
    const auto row = findRow<PositiveSkillConfig>(id);
    BattleObjectPtr<HeroSkillBase> cast = row ? TypeRegistry<HeroSkillBase>::create(row->type) : nullptr;
    return cast ? startCast(std::move(cast), id) : nullptr;
}

// ------------------------------------------------------------------ targets

/// Returns a boss during a boss fight, otherwise one of the 20 nearest monsters within 10 m, otherwise any living monster.
template <class Choose>
LogicMonster* LogicHero::chooseEnemy(Choose choose) const {
    const UnitMgr& units = UnitMgr::GetInstance();
    if (units.mSpawner.mInBoss) return units.GetBoss();
    std::array<const Agent*, 20> near;
    const int32_t count = units.mCrowd.findNearest({Pos().x, Pos().z}, 10, near);
    LogicMonster* const monster = count > 0 ? units.GetMonster(near[size_t(choose(count))]->mUid) : nullptr;
    return monster ? monster : units.GetOneMonster();
}
LogicMonster* LogicHero::GetRandomEnemey() const {
    return chooseEnemy([](int32_t count) { return Utils::Random(0, count - 1); });
}
LogicMonster* LogicHero::GetNearestEnemy(int32_t index) const {
    return chooseEnemy([index](int32_t count) { return index > 0 && index < count ? index : 0; });
}
Vec3 LogicHero::aimPos(const LogicMonster* monster) const { return monster ? monster->Pos() : Pos() + mDirect * 4; }

// The skills that the hero holds: how he comes by them, and when they fire.
#include <algorithm>

#include "battle/game_mgr.h"
#include "battle/core/table_rows.h"
#include "battle/skills/types.h"
#include "battle/units/area_query.h"
#include "battle/units/logic_hero.h"
#include "config/tables/items.h"
#include "config/tables/skills.h"
#include "config/tables/units.h"
#include "foundation/log.h"
#include "foundation/tell.h"
#include "lobby/hero_data.h"

template <class Table>
static auto requireRow(const char* what, int32_t id) {
    const auto row = findRow<Table>(id);
    if (!row) throw ArgumentError(fmt::format("there is no {} {}", what, id));
    return std::shared_ptr<std::remove_cvref_t<decltype(*row)>>(row);
}

// ------------------------------------------------------------------ what he brings along

void LogicHero::initSkills() {
    if (mCfg->dashSkill > 0) createPositiveSkillData(requireRow<PositiveSkillConfig>("positive skill", mCfg->dashSkill));
    if (mDefaultSkillId > 0 && tryLearnSkill(mDefaultSkillId)) GameMgr::GetInstance().mChoices.RemoveDefaultSkill(mDefaultSkillId);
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
/// One that the tables do not know costs him that skill, not the run.
bool LogicHero::tryLearnSkill(int32_t id) {
    try {
        learnSkill(id);
        return true;
    } catch (const ArgumentError& error) {
        Log::e(error.what());
        return false;
    }
}

// ------------------------------------------------------------------ what he learns

std::shared_ptr<SkillCfgItem> LogicHero::learnSkill(int32_t id) {
    const std::shared_ptr<SkillCfgItem> skill = requireRow<SkillConfig>("skill", id);
    if (skill->passive)
        createPassiveSkillData(requireRow<PassiveSkillConfig>("passive skill", id));
    else
        createPositiveSkillData(requireRow<PositiveSkillConfig>("positive skill", id));
    return skill;
}
void LogicHero::AddSkill(int32_t id) { mActions.notify(PassiveActions::SkillGained, &PassiveAction::onSkillGained, *learnSkill(id)); }

/// A kind without a class gives no skill.
PositiveSkillData* LogicHero::createPositiveSkillData(const std::shared_ptr<PositiveSkillCfgItem>& cfg) {
    BattleObjectPtr<PositiveSkillData> slot = TypeRegistry<PositiveSkillData>::create(cfg->type);
    if (!slot) {
        logMissing("class for skills of kind", cfg->type);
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

/// A higher level takes the place of the one before it.
PassiveSkillData* LogicHero::createPassiveSkillData(const std::shared_ptr<PassiveSkillCfgItem>& cfg) {
    const int32_t id = cfg->id;
    for (int32_t i = 0; i < sizeOf(cfg->posiveskills); ++i) {
        const auto skill = findRow<PositiveSkillConfig>(idAt(cfg->posiveskills, i));
        if (skill && skill->passive && std::ranges::find(*skill->passive, id) != skill->passive->end())
            GameMgr::GetInstance().HandleLearnPassive(skill->id, id);
    }
    const std::shared_ptr<SkillCfgItem> skill = findRow<SkillConfig>(id);
    const auto held = std::ranges::find(mPassiveSkillLst, cfg->type, [](const auto& passive) { return passive->mCfg->type; });
    const bool isHigher = cfg->replace && held != mPassiveSkillLst.end();
    BattleObjectPtr<PassiveSkillData> made(isHigher ? nullptr : new PassiveSkillData);
    PassiveSkillData& passive = isHigher ? **held : *made;
    if (isHigher) {
        passive.replacePassiveSkill(cfg);
    } else {
        passive.initData(skill, cfg, *this);
        mPassiveSkillLst.push_back(std::move(made));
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
    const auto held = std::ranges::find(mSkillDataLst, id, [](const auto& slot) { return slot->mCfg->id; });
    if (held != mSkillDataLst.end()) mSkillDataLst.erase(held);
}
bool LogicHero::SwitchSkill(int32_t id, int32_t oldId) {
    GameMgr::GetInstance().RemovePositiveSkill(oldId);
    const size_t before = mSkillDataLst.size();
    RemoveSkill(oldId);
    if (mSkillDataLst.size() == before) return false;
    if (!mSkillDataLst.empty() && std::ranges::all_of(mSkillDataLst, [id](const auto& slot) { return slot->mCfg->id == id; }))
        return false;  // he has nothing else already
    AddSkill(id);
    return true;
}
void LogicHero::ClearSkills() {
    mSkillLst.clear();
    mSkillDataLst.clear();
    mPassiveSkillLst.clear();
    mSectPassiveSkillLst.clear();
    mSectSkillLst.clear();
    mDashSkill.reset();
}

// ------------------------------------------------------------------ what he holds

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

void LogicHero::ChangeCdMult(EAttackType school, float mult) {
    for (const auto& slot : mSkillDataLst)
        if (school == EAttackType::Common || slot->mAttackType == school) slot->mCdMult = mult;
}
/// Whose turn it is, is drawn: from the first on, from the last back, or from the middle.
void LogicHero::LessSkillCd(float cd, int32_t count, EAttackType school) {
    std::vector<PositiveSkillData*> order;
    for (const auto& slot : mSkillDataLst) order.push_back(slot.get());
    const float draw = count < static_cast<int32_t>(order.size()) ? Utils::Range(120) : 0;
    const auto middle = order.begin() + static_cast<ptrdiff_t>((std::max<size_t>(order.size(), 1) - 1) / 2);
    if (draw > 80) {
        std::ranges::reverse(order);
    } else if (draw > 40) {
        std::reverse(order.begin(), middle);
        std::rotate(order.begin(), middle, order.end());
    }
    for (PositiveSkillData* slot : order)
        if (slot->mAttackType == school && count-- > 0) slot->ChangeSkillCd(-cd);
}

// ------------------------------------------------------------------ how they fire

void LogicHero::updateSkill(float dt) {
    if (mSkillCdTime > 0) mSkillCdTime -= dt;
    if (mDashSkill) mDashSkill->onUpdate(dt);
    for (size_t i = 0; i < mSkillDataLst.size(); ++i) {  // a use may bring him another one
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

/// The motion comes first; then one cast, or with luck several, one after the other.
Coroutine LogicHero::castAfterDelay(Ref<PositiveSkillData> slot) {
    co_yield Seconds(static_cast<float>(mCfg->skillDelay) / 1000);
    const int32_t count = slot ? slot->rollCastCount() : 0;
    for (int32_t i = 0; i < count && slot; ++i) {
        mSkillLst.add(slot->CreateSkill());
        if (i + 1 < count) co_yield Seconds(static_cast<float>(slot->mMultInterval) / 1000);
    }
}

void LogicHero::UseDashSkill() {
    if (!mCanLogic || Die() || GameMgr::GetInstance().mPauseGame || !mDashSkill || !mDashSkill->CheckCanUse()) return;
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

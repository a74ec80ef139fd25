#include "battle/run/preload.h"

#include <set>

#include "assets/pool_mgr.h"
#include "battle/core/table_rows.h"
#include "battle/game_mgr.h"
#include "battle/passives/types.h"
#include "battle/skills/types.h"
#include "battle/units/unit_pool_mgr.h"
#include "config/tables/bullets.h"
#include "config/tables/effects.h"
#include "config/tables/resources.h"
#include "config/tables/skills.h"
#include "platform/class_binding.h"

void GamePreLoadMgr::add(int32_t id, Kind kind) {
    if (mLoadedDict.emplace(id, kind).second) mLoadQueue.push_back(id);
}
bool GamePreLoadMgr::AddPreEffect(int32_t id) {
    const auto row = findRow<EffectConfig>(id);
    if (id <= 0 || !row) return false;
    AddPreLoadModel(row->modelId);
    return true;
}
void GamePreLoadMgr::AddPreLoadBullet(RowRef<BulletCfgItem> bullet) {
    std::set<int32_t> seen;  // bullets may trigger each other in a loop
    for (; bullet && seen.insert(bullet->id).second; bullet = findRow<BulletConfig>(bullet->triggerbullet)) {
        // In some rows, `modelId` is the id of an effect.
        if (bullet->modelId > 0 && !AddPreEffect(bullet->modelId)) AddPreLoadModel(bullet->modelId);
        AddPreEffect(bullet->effectId);
    }
}

static void addAll(GamePreLoadMgr& preload, const column::Ints& effects, const column::Ints& bullets) {
    for (int32_t i = 0; i < sizeOf(effects); ++i) preload.AddPreEffect(idAt(effects, i));
    for (int32_t i = 0; i < sizeOf(bullets); ++i) preload.AddPreLoadBullet(findRow<BulletConfig>(idAt(bullets, i)));
}
void GamePreLoadMgr::AddPreLoadPositiveSkill(RowRef<PositiveSkillCfgItem> skill) {
    if (skill) addAll(*this, skill->effects, skill->bullets);
}
void GamePreLoadMgr::AddPreLoadMonsterSkill(RowRef<MonsterSkillCfgItem> skill) {
    if (skill) addAll(*this, skill->effects, skill->bullet);
}

void GamePreLoadMgr::AddPreLoadPassiveSkill(RowRef<PassiveSkillCfgItem> skill) {
    using enum EPassiveSkillType;
    using enum ESkillAttrType;
    if (!skill) return;
    const auto valueOf = [&](int32_t i) { return toInt(valueAt(skill->attrvalue, i)); };
    const auto bullet = [&](int32_t i) { AddPreLoadBullet(findRow<BulletConfig>(valueOf(i))); };
    const auto cast = [&](int32_t i) { AddPreLoadPositiveSkill(findRow<PositiveSkillConfig>(valueOf(i))); };
    switch (static_cast<EPassiveSkillType>(skill->type)) {
        case PassiveCommon:
            for (int32_t i = 0; i < sizeOf(skill->attrtype); ++i) {
                const auto type = static_cast<ESkillAttrType>(idAt(skill->attrtype, i));
                if (type == BanBuLeiChi || type == JuXueChenLing || type == BingZui || type == IceBullet || type == DashLuoLei)
                    bullet(i);
                if (type == ShuangHuaJing || type == XuanFeng) cast(i);
            }
            return;
        case PassiveQiHideAreaAttack: return bullet(0);
        case PassiveChuMoShenLei: case PassiveNingJianWeiXin: return bullet(1);
        case PassiveEquipHurtEliteBossSkill: case PssiveShiFuHanJing: case PassiveQiongHuaHanJing: case PassiveDongSuiBingHan:
            return cast(2);
        default: return;
    }
}
void GamePreLoadMgr::AddPreLoadSkill(RowRef<SkillCfgItem> skill) {
    if (!skill) return;
    skill->passive ? AddPreLoadPassiveSkill(findRow<PassiveSkillConfig>(skill->id))
                   : AddPreLoadPositiveSkill(findRow<PositiveSkillConfig>(skill->id));
}

/// Loads in a coroutine of `GameMgr`, so that `callback` is not called if the player leaves the battle meanwhile.
void GamePreLoadMgr::BeginPreLoad(std::function<void()> callback) {
    startCoroutine(GameMgr::GetInstance(), load(std::move(callback)));
}
Coroutine GamePreLoadMgr::load(std::function<void()> callback) {
    while (!mLoadQueue.empty()) {
        const int32_t id = mLoadQueue.front();
        mLoadQueue.pop_front();
        const auto row = findRow<ModelConfig>(id);
        if (!row) continue;
        if (mLoadedDict[id] == Unit)
            UnitPoolMgr::GetInstance().PreLoad(id, row->preload);
        else
            PoolMgr::GetInstance().PreLoadPrefab(id, row->preload);
        co_yield NextFrame();
    }
    if (callback) callback();
    if (const auto action = std::exchange(mOverAction, nullptr)) action();
}
void GamePreLoadMgr::Clear() {
    mLoadedDict.clear();
    mLoadQueue.clear();
}

/// Binds a function that takes a row of a table. Scripts may pass nil, which is ignored.
template <class Table, auto Add>
static auto ofRow() {
    using Row = std::remove_cvref_t<decltype(*findRow<Table>(0))>;
    return method([](GamePreLoadMgr& self, const std::shared_ptr<Row>& row) {
        if (row) (self.*Add)(findRow<Table>(row->id));
    });
}
static ClassBinding<GamePreLoadMgr> gamePreLoadMgr("GamePreLoadMgr", {
    {"GetInstance", property(&GamePreLoadMgr::GetInstance)},
    {"AddPreLoadUnitModel", &GamePreLoadMgr::AddPreLoadUnitModel},
    {"AddPreLoadModel", &GamePreLoadMgr::AddPreLoadModel},
    {"AddPreEffect", &GamePreLoadMgr::AddPreEffect},
    {"AddPreLoadBullet", ofRow<BulletConfig, &GamePreLoadMgr::AddPreLoadBullet>()},
    {"AddPreLoadPositiveSkill", ofRow<PositiveSkillConfig, &GamePreLoadMgr::AddPreLoadPositiveSkill>()},
    {"AddPreLoadMonsterSkill", ofRow<MonsterSkillConfig, &GamePreLoadMgr::AddPreLoadMonsterSkill>()},
    {"AddPreLoadPassiveSkill", ofRow<PassiveSkillConfig, &GamePreLoadMgr::AddPreLoadPassiveSkill>()},
    {"AddPreLoadSkill", ofRow<SkillConfig, &GamePreLoadMgr::AddPreLoadSkill>()},
    {"BeginPreLoad", &GamePreLoadMgr::BeginPreLoad},
    {"AddOverAction", &GamePreLoadMgr::AddOverAction},
    {"Clear", &GamePreLoadMgr::Clear},
});

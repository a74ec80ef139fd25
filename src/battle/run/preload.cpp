#include "battle/run/preload.h"

#include "assets/pool_mgr.h"
#include "battle/strike.h"
#include "battle/units/unit_pool_mgr.h"
#include "foundation/object_mgr.h"

void GamePreLoadMgr::add(int32_t id, Kind kind) {
    if (mLoadedDict.emplace(id, kind).second) mLoadQueue.push_back(id);
}
bool GamePreLoadMgr::AddPreEffect(int32_t id) {
    const auto row = EffectConfig::GetInstance().GetConfigItem(id);
    if (id <= 0 || !row) return false;
    AddPreLoadModel(row->modelId);
    return true;
}
void GamePreLoadMgr::AddPreLoadBullet(RowRef<BulletCfgItem> bullet) {
    for (; bullet; bullet = BulletConfig::GetInstance().GetConfigItem(bullet->triggerbullet)) {
        if (bullet->modelId > 0 && !AddPreEffect(bullet->modelId)) AddPreLoadModel(bullet->modelId);
        AddPreEffect(bullet->effectId);
        if (bullet->triggerbullet < 1) return;
    }
}

static void addAll(GamePreLoadMgr& to, const column::Ints& effects, const column::Ints& bullets) {
    for (int32_t i = 0; i < sizeOf(effects); ++i) to.AddPreEffect(idAt(effects, i));
    for (int32_t i = 0; i < sizeOf(bullets); ++i) to.AddPreLoadBullet(BulletConfig::GetInstance().GetConfigItem(idAt(bullets, i)));
}
void GamePreLoadMgr::AddPreLoadPositiveSkill(RowRef<PositiveSkillCfgItem> skill) {
    if (skill) addAll(*this, skill->effects, skill->bullets);
}
void GamePreLoadMgr::AddPreLoadMonsterSkill(RowRef<MonsterSkillCfgItem> skill) {
    if (skill) addAll(*this, skill->effects, skill->bullet);
}

void GamePreLoadMgr::BeginPreLoad(std::function<void()> over) {
    mOverAction = std::move(over);
    if (ObjectMgr* host = ObjectMgr::GetInstance()) startRoutine(*host, load());
}
Routine GamePreLoadMgr::load() {
    while (!mLoadQueue.empty()) {
        const int32_t id = mLoadQueue.front();
        mLoadQueue.pop_front();
        const auto row = ModelConfig::GetInstance().GetConfigItem(id);
        if (!row) continue;
        if (mLoadedDict[id] == Unit)
            UnitPoolMgr::GetInstance().PreLoad(id, row->preload);
        else
            PoolMgr::GetInstance().PreLoadPrefab(id, row->preload);
        co_yield NextFrame();
    }
    if (const auto over = std::exchange(mOverAction, {})) over();
}
void GamePreLoadMgr::Clear() {
    mLoadedDict.clear();
    mLoadQueue.clear();
    mOverAction = {};
}

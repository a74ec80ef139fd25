#pragma once
#include <fmt/format.h>

#include <filesystem>
#include <fstream>

#include "battle/buffs/types.h"
#include "battle/bullets/bullet.h"
#include "battle/bullets/types.h"
#include "battle/game_mgr.h"
#include "battle/map/map_mgr.h"
#include "battle/map_events/types.h"
#include "battle/monster_skills/types.h"
#include "battle/passives/types.h"
#include "battle/skills/types.h"
#include "battle/units/unit_mgr.h"
#include "config/tables.h"
#include "foundation/object_mgr.h"
#include "lobby/hero_data.h"
#include "platform/system/device.h"

/// A table cell, made from a text, a number, an enumerator or a list: {"type", EBulletType::Round}.
struct Cell : std::string {
    Cell(const char* text) : std::string(text) {}
    Cell(std::string text) : std::string(std::move(text)) {}
    template <class T>
        requires std::is_arithmetic_v<T>
    Cell(T number) : std::string(fmt::to_string(+number)) {}
    template <class T>
        requires std::is_enum_v<T>
    Cell(T value) : Cell(static_cast<int32_t>(value)) {}
    template <class T>
    Cell(const std::vector<T>& list) : std::string(fmt::format("[{}]", fmt::join(list, ","))) {}
};
/// Returns the number of an enumerator as text.
std::string typeId(auto value) { return Cell(value); }

/// A battle on an empty plain of 100 x 100 m, with the tables and models that a test adds. Needs a Loop, and a folder
/// for the model files.
class BattleFixture {
   public:
    explicit BattleFixture(const std::string& folder) {
        device().packagedFolder = folder + "/package/";
        GameConsts::initConsts();
        LogicConsts::InitAnimators();
        SceneObject& keeper = SceneObject::create("keeper");
        keeper.add<ObjectMgr>().mResTrans = &SceneObject::create("unused", &keeper.transform()).transform();
        SceneObject& root = SceneObject::create("sceneRoot");
        for (const char* name : {"model", "effect", "prop"}) SceneObject::create(name, &root.transform());
        MapMgr::GetInstance().initSceneRoot();
        SceneMap plain;
        const auto all = std::make_shared<ReformData>();
        all->size = {100, 100};
        plain.mReformDatas = {all};
        MapMgr::GetInstance().applySceneMap(plain);
        GameMgr::GetInstance().initData();

        motions("monster", R"({"numbers": ["speed"], "triggers": ["hit", "die", "skill"],
            "states": [{"name": "idle", "repeats": true},
                {"name": "walk", "seconds": 0.6, "repeats": true, "pose": {"phase": [0, 6.283]}},
                {"name": "hit", "seconds": 0.2, "behaviours": [{"class": "HitStateBehaviour"}]},
                {"name": "die", "seconds": 0.5, "pose": {"fall": [0, 1.57]}, "behaviours": [{"class": "DieStateBehaviour"}]}],
            "ways": ["* > die: die", "idle > walk: speed > 0.05", "walk > idle: speed < 0.05", "idle > hit: hit",
                "hit > idle: after 1"]})");
        unit(1, "LogicHero", "UnitRender", "Hero");
        unit(2, "LogicRvoMonster", "MonsterRender", "Monster");
        unit(3, "LogicNoRvoMonster", "MonsterRender", "Boss");
        model(10, R"({"name": "effect", "components": [{"class": "EffectItem", "fields": {"totalTime": 0.3}}]})");
        model(11, R"({"name": "arrow", "components": [{"class": "BulletMoveRender"}, {"class": "SphereCollider",
            "fields": {"radius": 0.3, "touches": ["Monster", "Boss"]}}]})");
        model(12, R"({"name": "ring", "components": [
            {"class": "BulletChildrenRender", "fields": {
                "mReleaseByAnim": false, "mChildLst": ["a/sword", "b/sword", "c/sword"]}},
            {"class": "CollisionCollect", "fields": {"mRender": "", "mContain": false}}],
            "children": [)" + ringSword("a") + ", " + ringSword("b") + ", " + ringSword("c") + "]}");
        row<HeroConfig>({{"id", 1}, {"modelId", 1}, {"skillDelay", 100}});
    }
    ~BattleFixture() {
        GameMgr::GetInstance().ClearDatas();
        for (ConfigBase* table : mTables) table->Clear();
        device() = {};
    }

    using Cells = std::vector<std::pair<const char*, Cell>>;
    /// Adds a row to a table. Columns that are left out are empty; cells in `more` replace those in `cells`.
    template <class Table>
    void row(const Cells& cells, const Cells& more = {}) {
        auto map = std::make_shared<ValueMap>();
        for (const Cells& part : {cells, more})
            for (const auto& [column, cell] : part) (*map)[column] = std::string(cell);
        Table::GetInstance().InitData({map});
        mTables.push_back(&Table::GetInstance());
    }
    void model(int32_t id, const std::string& json) {
        const std::string name = "templates/" + std::to_string(id) + ".json";
        write(name, json);
        row<ModelConfig>({{"id", id}, {"bundle", "Resources"}, {"asset", name}});
    }

    void motions(const std::string& name, const std::string& json) const { write("motions/" + name + ".json", json); }

    /// Adds the model of a unit, 1.6 m high, on a collision layer.
    void unit(int32_t id, const std::string& type, const std::string& render, const std::string& layer) {
        model(id, R"({"name": "unit", "layer": ")" + layer + R"(", "components": [
            {"class": ")" + type + R"(", "fields": {"mRender": ""}},
            {"class": ")" + render + R"(", "fields": {"mAnimator": "", "mFsm": "", "mUIPoints": ["head", "head"]}},
            {"class": "Animator", "fields": {"motions": "motions/monster.json"}}, {"class": "Fsm", "fields": {"mAnim": ""}},
            {"class": "BoxFigure"},
            {"class": "CapsuleCollider", "fields": {"radius": 0.4, "height": 1.6, "center": {"x": 0, "y": 0.8, "z": 0}}}],
            "children": [{"name": "head", "transform": {"position": [0, 1.7, 0]}}]})");
    }

    LogicHero& hero(int hp = 1000, int32_t id = 1) {
        HeroData owned;
        owned.mUid = 1;
        owned.mId = id;
        LogicHero& hero = *UnitMgr::GetInstance().AddMajor({}, owned);
        UnitHeroData& data = *hero.mHeroData;
        data.mBaseAttack = data.mAttack = 100;
        data.mMaxHp = data.mCurMaxHp = data.mHp = hp;
        data.mMaxQiHp = data.mQiHp = 0;
        return hero;
    }
    LogicMonster& monster(int32_t id, Vec3 pos) { return *UnitMgr::GetInstance().AddMonster(id, pos); }

   private:
    static std::string ringSword(const std::string& name) {
        return R"({"name": ")" + name + R"(", "children": [{"name": "sword", "components": [
            {"class": "SphereCollider", "fields": {"radius": 0.4, "touches": ["Monster", "Boss"]}},
            {"class": "BulletCollision", "fields": {"mRender": ""}}]}]})";
    }
    void write(const std::string& name, const std::string& text) const {
        const std::filesystem::path file = device().packagedFolder + "Resources/" + name;
        std::filesystem::create_directories(file.parent_path());
        std::ofstream(file) << text;
    }
    std::vector<ConfigBase*> mTables;
};

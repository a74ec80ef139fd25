#include "assets/pool_data_mgr.h"
#include "assets/pool_mgr.h"
#include "assets/prefab_node.h"
#include "assets_test.h"
#include "config/tables/resources.h"

using testing::ElementsAre;

class PoolsTest : public AssetsTest {
   protected:
    PoolsTest() {
        device().packagedFolder = path("package/");
        writeFile(path("package/Resources/templates/a.json"),
                  R"({"name": "a", "transform": {"rotation": [0, 90, 0]}, "components": [{"class": "PrefabNode"}]})");
        ModelConfig::GetInstance().load("id\tbundle\tasset\n-\n-\n1\tResources\ttemplates/a.json\n2\tnone\tb\n");
    }
    PoolMgr& pool = PoolMgr::GetInstance();
};

TEST_F(PoolsTest, ReuseTheOldestObjectFirst) {
    pool.PreLoadPrefab(1, 2);
    EXPECT_EQ(pool.PoolCount(1), 2);
    SceneObject *first = pool.LoadPrefab(1), *second = pool.LoadPrefab(1, {1, 2, 3}), *third = pool.LoadPrefab(1, {4, 5, 6});
    EXPECT_EQ(second->transform().position().y, 2);
    EXPECT_EQ(third->transform().position().y, 5);
    EXPECT_EQ(third->transform().forward().z, 1) << "a new object at a position is not rotated";
    EXPECT_EQ(third->get<PrefabNode>()->mModelId, 1);

    const PooledRef<SceneObject> user(first);
    first->get<PrefabNode>()->Release();
    first->get<PrefabNode>()->Release();
    EXPECT_EQ(pool.PoolCount(1), 1) << "releasing an object twice adds it once";
    EXPECT_FALSE(user || first->activeInHierarchy());
    third->get<PrefabNode>()->Release();
    first->destroy();
    frames(1);
    EXPECT_EQ(pool.LoadPrefab(1), third) << "the first one was destroyed in the pool";
    EXPECT_TRUE(third->activeInHierarchy());

    pool.Clear(true);
    third->get<PrefabNode>()->Release();
    const Ref<SceneObject> gone(third);
    frames(1);
    EXPECT_FALSE(gone) << "an object without a pool is destroyed";
}

TEST_F(PoolsTest, LogAModelErrorOnce) {
    EXPECT_EQ(pool.LoadPrefab(7), nullptr);
    EXPECT_EQ(pool.LoadPrefab(7), nullptr);
    EXPECT_THAT(problems, ElementsAre("模型配置表内id没有  id=7", "asset is Null cfg="));
    problems.clear();
    EXPECT_EQ(pool.LoadPrefab(2), nullptr);
    EXPECT_THAT(problems, ElementsAre(testing::StartsWith("asset is Null cfg={ id:2 bundle:none asset:b")));
}

struct Skill : IPoolData {
    int created = 0;
    void onCreate(PoolEnum) override { ++created; }
    void Release() override { PoolDataMgr::GetInstance().Despawn(PoolEnum::SkillData, *this); }
};
struct Other : IPoolData {
    Skill* skill = nullptr;
    void onCreate(PoolEnum) override { skill = &PoolDataMgr::GetInstance().Spawn<Skill>(PoolEnum::SkillData); }
    void Release() override { PoolDataMgr::GetInstance().Despawn(PoolEnum::SkillData, *this); }
};

TEST_F(PoolsTest, PoolPlainData) {
    PoolDataMgr& data = PoolDataMgr::GetInstance();
    Skill& skill = data.Spawn<Skill>(PoolEnum::SkillData);
    const PooledRef<Skill> user(&skill);
    skill.Release();
    skill.Release();
    EXPECT_FALSE(user);
    EXPECT_THROW(data.Spawn<Other>(PoolEnum::SkillData), CastError);
    EXPECT_EQ(&data.Spawn<Skill>(PoolEnum::SkillData), &skill);
    EXPECT_EQ(skill.created, 1);
    EXPECT_FALSE(data.Contains(PoolEnum::SkillData));
}

TEST_F(PoolsTest, RejectItemsOfOtherPools) {
    Other& other = PoolDataMgr::GetInstance().Spawn<Other>(PoolEnum::MonsterData);
    EXPECT_THROW(other.Release(), ArgumentError) << "an object of another type would block this pool";
    PoolDataMgr::DoDestroyInstance();
    other.skill->Release();
    EXPECT_FALSE(PoolDataMgr::GetInstance().Contains(PoolEnum::SkillData)) << "released after its pool was destroyed";
}

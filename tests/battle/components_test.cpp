// The components that templates and scenes can use, with all their fields, and their use by scripts.
#include <thread>

#include "assets/pool_mgr.h"
#include "battle/battle_test.h"
#include "foundation/notify_mgr.h"
#include "platform/files/json.h"
#include "platform/scene/animator.h"
#include "platform/scene/template.h"
#include "platform/scripts/script.h"
#include "platform/scene/renderables.h"

/// Child objects to which the fields of a tested component refer by name.
static constexpr const char* SiblingObjects = R"(
    {"name": "p"}, {"name": "box", "components": [{"class": "BoxFigure"}, {"class": "BoxCollider"}]},
    {"name": "clock", "components": [{"class": "Effect"}]}, {"name": "line", "components": [{"class": "Ribbon"}]},
    {"name": "moves", "components": [{"class": "Animator"}, {"class": "Fsm"}]},
    {"name": "eye", "components": [{"class": "Camera"}]},
    {"name": "render", "components": [{"class": "BulletRender"}, {"class": "CollisionCollect"}]},
    {"name": "walks", "components": [{"class": "Character"}]}, {"name": "follows", "components": [{"class": "MonsterCharacter"}]},
    {"name": "build", "components": [{"class": "BuildEffect"}]},
    {"name": "door", "components": [{"class": "MapComponent.MapControlled"}]},
    {"name": "lever", "components": [{"class": "MapComponent.MapController"}]})";

// Builds a small template for each component, with its fields filled in, and expects that nothing
// is reported while it is parsed and instantiated. Numbers and booleans are then read back through
// a script, which shows that a field is stored under its name and not just accepted.
TEST_F(BattleTest, TemplatesNameEveryComponentWithAllItsFields) {
    // Fields that several components share. The pieces are joined as text, so a shared piece has
    // no comma at its end and each addition begins with one. Strings such as "clock" or "moves"
    // name child objects from SiblingObjects.
    const std::string effect = R"("loop": true, "totalTime": 3, "time": 2, "mPause": true, "mParticles": ["clock"])";
    const std::string animated = effect + R"(, "mAnimator": "moves", "mHaveEndAnim": true)";
    const std::string bullet = R"("mAnimator": "moves", "mReleaseByAnim": true, "mParticles": ["clock"])";
    const std::string area = R"([{"pos": [1, 0, 2], "size": [3, 4]}])";
    const std::string mover = R"("mCheckPoint": "p", "mRigid": "p", "mColider": "box", "mRoationSpeed": 20, "MaxSlopeAngle": 30,
        "mMoveDir": [1, 0, 0], "mMoveOffset": [0, 0, 0], "maskValue": 256, "hitNormal": [0, 0, 1])";
    const std::string unit = R"("mEffectPoints": ["p"], "mFsm": "moves", "mAnimator": "moves", "mHPTransform": "p", "mLv": 7,
        "mBulletPoints": ["p"])";
    const std::string baked = R"("lightmapScaleOffset": [1, 1, 0, 0], "lightmapIndex": 1, "render": "box")";
    // A new component or field needs an entry here to be covered, as the list is written by hand
    // and not taken from a registry. An empty string stands for a component tested without fields.
    const std::vector<std::pair<const char*, std::string>> all{
        {"CameraController", R"("mCurve": [[0, 0], [1, 1]], "mHalfHeight": 12, "mCameraOffset": [0, 9, 0], "mHpRed": "render",
            "mPosPointLst": [[1, 0, 0]], "mTime": 0.5, "mMaxTime": 2, "mInMove": true, "mPrePos": [1, 0, 0],
            "mNewPos": [2, 0, 0])"},
        {"CameraShake", R"("mShakeLevelLst": [{"mShakeAmount": 1, "mShakeTime": 2}], "mCamera": "eye",
            "mShakeDecreaseSpeed": 4)"},
        {"Fsm", R"("mAnim": "moves", "mCurSatate": 3, "mIgnoreParameters": ["speed"], "mParameterList": [4])"},
        {"HeroFsm", R"("mAnim": "moves")"},
        {"WeaponController", R"("mWeapons": [{"mName": "sword", "mClips": [{"mName": "strike", "mClip": "cut"}]}],
            "mAnim": "moves", "mIndex": 2, "mWeaponHand": "p", "mLumberToolHand": "p", "mMiningToolHand": "p")"},
        {"Character", mover + R"(, "mRotateMult": 2)"},
        {"MonsterCharacter", mover + R"(, "monsterMask": 64)"},
        {"PartnerCharacter", mover},
        {"CharacterMove", R"("mController": "box", "mDirectPos": [1, 0, 0])"},
        {"HeroRender", unit + R"(, "mUIPoints": ["p"], "mPlayerLight": "p", "mMoveController": "walks", "mShadow": "p")"},
        {"MonsterRender", unit + R"(, "mUIPoints": ["p"], "mMeshRender": "box", "mSpeed": 2, "mInHit": false, "mTime": 1,
            "mAutoRotation": false)"},
        {"PetRender", unit + R"(, "mCharacter": "follows", "mSpeed": 2, "mPath": {"corners": [[1, 0, 0]]}, "mHavePath": false,
            "mPathIndex": 1, "destPos": [1, 0, 0], "mNextPos": [2, 0, 0], "mAutoRotation": false)"},
        {"BattleMgr", ""},
        {"RoutineBehavior", ""},
        {"BulletRender", bullet + R"(, "mcollect": "render")"},
        {"BulletChildrenRender", bullet + R"(, "mcollect": "render", "mChildLst": ["p"], "mShowCount": 1)"},
        {"BulletMoveRender", bullet},
        {"BulletAnimRender", R"("mAnimator": "moves")"},
        {"BulletBindRender", ""},
        {"BulletParabolaRender", ""},
        {"BulletCollision", R"("mRender": "render")"},
        {"CollisionCollect", R"("mRender": "render", "mContain": false, "mColliders": ["box"])"},
        {"CollisionSimple", R"("mCollect": "render")"},
        {"EffectItem", effect},
        {"EffectAnimatorItem", animated},
        {"EffectChildItem", animated + R"(, "mChildLst": ["p"])"},
        {"EffectFGUIAnimatorItem", animated},
        {"EffectLineRenderItem", effect + R"(, "mLineRenderer": "line", "mLineRenderer2": "line")"},
        {"EffectShanDianItem", effect + R"(, "mStartTrans": "p", "mEndTrans": "p", "mStartPos": [1, 0, 0],
            "mEndPos": [2, 0, 0])"},
        {"EffectUIItem", effect + R"(, "mAnimator": "moves")"},
        {"EffectUIAnimatorItem", animated},
        {"UIEffectEndItem", effect},
        {"ObjectHideScript", R"("mHideTime": 2, "mTime": 1)"},
        {"Billboard", R"("direction": [0, 0, 0, 1], "mCameraQuaternion": [0, 0, 0, 1])"},
        {"TrailController", R"("mRender": "line", "mCalac": true, "mFrame": 1, "mOldTime": 0.5)"},
        {"BuildEffect", R"("mEffect": "p", "bottomLeft": "p", "topLeft": "p", "bottomRight": "p", "topRight": "p")"},
        {"BuildEffectItem", effect + R"(, "mAllow": "build", "mNotAllow": "build", "allow": false)"},
        {"CornerEffectItem", R"("loop": true, "totalTime": 2, "time": 1, "bottomLeft": "p", "topLeft": "p", "bottomRight": "p",
            "topRight": "p")"},
        {"SceneMap", R"("entryPos": [1, 0, 2], "size": [30, 40], "mReformDatas": )" + area + R"(, "mEventDatas": )" + area +
            R"(, "mBossDatas": )" + area + R"(, "mObstacleDatas": )" + area +
            R"(, "mPotDatas": [[1, 0, 1]], "mPointsLst": [[2, 0, 2]])"},
        {"SceneMapPoints", R"("mPointsLst": [[2, 0, 2]])"},
        {"SceneStatic.SceneGrass", R"("mWidth": 4, "mHeight": 5, "mBound": {"center": [1, 0, 2], "size": [2, 2, 3]},
            "mBuildCount": 1)"},
        {"MapComponent.DoorController", ""},
        {"MapComponent.MapControlled", R"("mControllerLst": [{"mState": 1, "mController": "lever"}])"},
        {"MapComponent.MapController", R"("mDefaultState": 1, "mMaxState": 2, "mLoop": true, "mResetTime": 4,
            "mControlledLst": ["door"])"},
        {"MapComponent.MapObstruct", R"("mType": 1, "mId": 2)"},
        {"ControlledItem", R"("mAnimator": "moves")"},
        {"ControllerItem", R"("mAnimator": "moves")"},
        {"DoorItem", R"("mAnimator": "moves", "mCollider": "box")"},
        {"FenceItem", R"("mDown": "p", "mUp": "p", "mRight": "p", "mLeft": "p")"},
        {"HangPointItem", R"("mHangPoint": "p")"},
        {"MapAnimatorItem", R"("mAnimator": "moves")"},
        {"MapTripwireItem", ""},
        {"PlantItem", R"("mAnimator": "moves")"},
        {"GridItem", R"("mAnimator": "moves")"},
        {"FarmItem", R"("mMature": "p", "mYoung": "p")"},
        {"WeaponItem", R"("mLight": "p")"},
        {"LinkItem", R"("mLinkMapId": 1, "mLinIndex": 2)"},
        {"MapTrigger", R"("plotId": 1, "w": 2, "h": 3)"},
        {"RewardItem", R"("mRewardId": 1)"},
        {"PropItem", ""},
        {"PropAnimItem", R"("mMaxTime": 2)"},
        {"LightMap", R"("meshLights": [{)" + baked + R"(}], "terrainData": {)" + baked + R"(}, "_lightMapHDR": "#FF8040",
            "lightProbs": {}, "lightMapDatas": [{"lightmapColor": ["00", "00"], "lightmapDir": ["8"], "shadowMask": null}])"},
        {"NavMeshSourceTag", R"("id": 4, "shape": 2)"},
    };
    // One engine serves all components. The script keeps its variables local, so nothing carries
    // over from one component to the next.
    ScriptEngine script;
    for (const auto& [name, fields] : all) {
        SCOPED_TRACE(name);
        // Drops what the set-up or the previous component reported, so a failure belongs to the
        // component named in the trace.
        problems.clear();
        const std::string component = R"({"class": ")" + std::string(name) + R"(", "fields": {)" + fields + "}}";
        // The tested component sits on the root, and the objects that its fields name are children
        // of the same template, so the names can be resolved within it.
        const std::string json = R"({"active": false, "components": [)" + component +
                                 R"(], "children": [)" + SiblingObjects + "]}";
        SceneObject& made = Template::parse(json, "test.json")->instantiate();
        EXPECT_THAT(problems, testing::IsEmpty());
        // Reads back numbers and booleans.
        const Value written = parseJson("{" + fields + "}", "test.json");
        // `math.type` gives nil for anything but a number, so strings, lists and references to
        // objects are skipped. Lua compares integers and floats by value, so a written 3 equals a
        // field that holds 3.0. The script returns the names of the fields that differ, and no
        // names join to an empty string.
        const Args wrong = script.run(R"(
            local component, written = ...
            local wrong = {}
            for field, value in pairs(written) do
                local isReadable = math.type(value) or type(value) == "boolean"
                if isReadable and component[field] ~= value then wrong[#wrong + 1] = field end
            end
            return table.unpack(wrong))", "test.lua", {made.components().back(), written});
        // On failure the message shows the names of the wrong fields, not just that something
        // differed.
        EXPECT_EQ(joinValues(wrong), "");
        made.destroy();
        frames(1);
    }
}

// Only parses the state machines and does not run them, so this covers the names and forms of the
// fields, not what the behaviours do.
TEST_F(BattleTest, AnimationsAcceptEveryStateBehaviour) {
    // Cleared once before the loop and checked once after it, so a reported problem may come from
    // any of the behaviours. Only an exception is tied to a name.
    problems.clear();
    const std::string common = R"("mCanMove": false, "mResetLst": ["hit"], "mExitReset": true)";
    const std::string acts = common + R"(, "mActionTime": 0.5, "mHaveAction": false)";
    // Builds on `acts`, which builds on `common`, so a change to a shared piece reaches the
    // behaviours of all later groups that use it.
    const std::string attacks = acts + R"(, "mPreReset": false, "mPreNameLst": ["hit"], "mPreResetTime": 0.1,
        "mAfterResetTime": 0.2, "mAfterNameLst": ["hit"], "mAfterReset": false)";
    for (const auto& [name, fields] : std::vector<std::pair<const char*, std::string>>{
             {"CommonStateBehaviour", common},
             {"AttackStateBehaviour", attacks + R"(, "mAttackIndex": 1)"},
             {"SpecialAttackStateBehaviour", attacks + R"(, "mAttackIndex": 1)"},
             {"BowSpecialBehaviour", attacks + R"(, "mAttackIndex": 1)"},
             {"ToolAttackStateBehaviour", attacks + R"(, "mToolType": 1)"},
             {"BowAttackBehaviour", common},
             {"BoomStateBehaviour", acts},
             {"DieStateBehaviour", acts},
             {"DashStateBehaviour", common},
             {"HitStateBehaviour", common},
             {"SkillBeginStateBehaviour", common + R"(, "mSkillIndex": 1)"},
             {"SkillOverStateBehaviour", common + R"(, "mSkillIndex": 1)"},
             {"SkillStateBehaviour", common + R"(, "mSkillIndex": 1, "mActionTimeLst": [0.2], "mActionIndex": 0)"},
             {"SpecialStateBehaviour", common + R"(, "mSpecialState": 1)"},
             {"WorkStateBehaviour", acts + R"(, "mWorkIndex": 1, "mReset": true, "mResetTime": 0.2, "mHaveReset": false)"},
             {"AttackMachineBehaviour", R"("mCanMove": true, "mAttackIndex": 1, "mExitResetLst": ["hit"], "mActionTime": 0.3,
                 "mHaveAction": false, "mAfterResetTime": 0.6, "mAfterReset": false)"},
             {"BulletEndStateBehaviour", R"("time": 0.5, "mReset": false)"},
             {"EffectEndStateBehaviour", R"("time": 0.5, "mReset": false)"},
             {"ResetBoolBehaviour", R"("mResetLst": ["hit"])"},
             {"ResetParameterBehaviour", R"("mResetLst": ["hit"])"}}) {
        const std::string behaviour = R"({"class": ")" + std::string(name) + R"(", "fields": {)" + fields + "}}";
        // Declares the trigger "hit" because the lists in the fields refer to it.
        const std::string motions = R"({"triggers": ["hit"], "states": [{"name": "one", "behaviours": [)" + behaviour + "]}]}";
        EXPECT_NO_THROW(AnimationStateMachine::parse(motions, "test.json")) << name;
    }
    EXPECT_THAT(problems, testing::IsEmpty());
}

// ------------------------------------------------------------------ use by scripts

class BattleComponentsTest : public BattleTest {
   protected:
    // Runs a chunk and joins its results, each followed by a semicolon, so two values look like
    // "0.25;Lv.4;". Variables that a chunk sets without `local` stay in the engine, and later
    // calls in the same test rely on them, such as `bar` and `bars`.
    std::string run(const std::string& code) { return joinValues(script.run(code, "test.lua")); }
    // As a member of the derived class it is created after the base fixture and destroyed before
    // it. Each test gets a new fixture and so an engine without globals from other tests.
    ScriptEngine script;
};

/// An HP bar uses the component that the script registers, shows the fraction of the HP, and keeps its position in the world when
/// the camera moves.
TEST_F(BattleComponentsTest, HpBarsStayAtTheirPosition) {
    // The bar finds its parts by the child names "hp" and "lv", so these must stay as they are.
    ui::Package::add(ui::Package::parse(R"({"name": "bars", "components": {"Bar": {"size": [0, 0], "children": [
        {"name": "hp", "type": "shape", "w": 40, "h": 5}, {"name": "lv", "type": "text", "w": 40, "h": 20}]}}})", "bars.json"));
    SceneObject& eye = SceneObject::create("eye");
    eye.add<Camera>();
    // The camera looks at the bar from 10 m away. The position of the bar on the screen depends on
    // this camera, which the test moves later.
    eye.transform().setPosition({0, 0, -10});
    battle.hero();
    // Types 1 and 2 are registered with the same component, which lets the test tell apart what
    // belongs to a type and what belongs to the component. 25 of 100 HP must give a fill of 0.25.
    run(R"(bars = MapUIPoolMgr.GetInstance bars.mNameDict[1] = "ui://bars/Bar" bars.mNameDict[2] = "ui://bars/Bar"
        bar = bars:Spawn({x = 0, y = 1, z = 0}, 1) bar:UpdateHp(25, 100) bar:initLv(4) MapUIMgr.GetInstance:AddMapUI(bar))");
    const std::string state =
        "local ui = bar.mUI return ui:GetChild('hp').fillAmount, ui:GetChild('lv').text, ui.x > 0, ui.visible";
    EXPECT_EQ(run(state), "0.25;Lv.4;True;True;");
    // The last value comes from a new bar of type 2 that got no HP yet: it starts full, at 1, and
    // does not take over the 0.25 of the other bar.
    EXPECT_EQ(run("return bar.mHpUI.fillAmount, bar.mLv.text, bars:Spawn({x = 0, y = 0, z = 0}, 2).mHpUI.fillAmount"),
              "0.25;Lv.4;1;");
    const std::string before = run("return bar.mUI.x");
    eye.transform().setPosition({1, 0, -10});
    // Moving the camera alone does not move the UI object; its place on the screen is computed
    // anew in this call.
    run("MapUIMgr.GetInstance:UpdatePos()");
    EXPECT_NE(run("return bar.mUI.x"), before);
    // Moves the bar by the same 1 m as the camera. The offset between them is (0, 1, 10) again, as
    // at the start, so x must return to exactly the old value.
    run("bar:UpdatePos{x = 1, y = 1, z = 0}");
    EXPECT_EQ(run("return bar.mUI.x"), before);
    // Each type has a pool of its own: the released bar comes back for type 1, while a request for
    // type 2 gets a bar of type 2.
    EXPECT_EQ(run("bar:Release() return bars:Spawn({x = 0, y = 0, z = 0}, 1) == bar, bars:Spawn({x = 0, y = 0, z = 0}, 2).Type"),
              "True;2;");
    // No component was registered for type 3, and this must reach the caller as an error of the
    // script.
    EXPECT_THROW(run("bars:Spawn({x = 0, y = 0, z = 0}, 3)"), ScriptError);
    GameMgr::GetInstance().ClearDatas();
    frames(1);
    // The end of a battle frees the UI object of the bar, but the names stay registered, so
    // scripts need not register them again for the next battle.
    EXPECT_EQ(run("return bar.mUI == nil, bars.mNameDict[2]"), "True;ui://bars/Bar;");
}

/// Damage numbers that a script creates outside of a battle are freed only with the UI at the end of the program.
TEST_F(BattleComponentsTest, DamageNumbersCanOutliveTheBattle) {
    ui::Package::add(ui::Package::parse(R"({"name": "lobby", "components": {}})", "lobby.json"));
    EXPECT_EQ(run("HurtPoolMgr.GetInstance:initData() return UI.Root:GetChildAt(0).name"), "HurtRoot;");
}

TEST_F(BattleComponentsTest, PreloadingFillsThePools) {
    // The rows form a chain: monster 7 has skill 1, which uses effect 5, which has model 10.
    // Asking for the monster must therefore also preload the model of the effect.
    battle.row<EffectConfig>({{"id", 5}, {"modelId", 10}});
    battle.row<MonsterSkillConfig>({{"id", 1}, {"effects", "[5]"}});
    battle.row<MonsterConfig>({{"id", 7}, {"modelId", 11}, {"maxNum", 3}, {"skills", "[1]"}});
    // Nine monsters are requested, but `maxNum` limits model 11 to 3. Model 10 follows from the
    // skill with 1, and model 12 is listed with a count of 0, which together gives "310". The
    // listener and the final action are registered before loading begins, so they cannot miss the
    // first message.
    run(R"(heard = ""
        local function hear(args) heard = heard .. ("%.2f "):format(args[0]) end
        NotifyMgr.GetInstance:OnLuaMsg(GameEvent.MapPreProgress, hear, {})
        local all = MapPreLoad() all:AddPreMonsterLoad(7, 9) all:AddPreLoad(0, 12, 4)
        counts = all.mPreLoadLst[11].count .. all.mPreLoadLst[10].count .. all.mPreLoadLst[12].count
        all:BeginPreLoad(function() heard = heard .. "all" end)
        GamePreLoadMgr.GetInstance:AddOverAction(function() isOver = true end) GamePreLoadMgr.GetInstance:BeginPreLoad())");
    // Loading is spread over frames, so the results are read only after enough of them have
    // passed.
    frames(20);
    // Progress counts models and not copies. It is reported before each of the three models, as
    // 0/3, 1/3 and 2/3, and the callback adds "all" in place of a message with 1.00.
    EXPECT_EQ(run("return counts, heard, isOver"), "310;0.00 0.33 0.67 all;True;");
    // The copies lie unused in the pools, as many as were counted for each model.
    EXPECT_EQ(PoolMgr::GetInstance().PoolCount(11), 3);
    EXPECT_EQ(PoolMgr::GetInstance().PoolCount(10), 1);
}

TEST_F(BattleComponentsTest, PickupModelsAreReused) {
    battle.model(20, R"({"name": "jar", "components": [{"class": "PropItem"}]})");
    // `thing` is a plain Lua table that stands in for a pickup and only stores the looks it
    // receives. `seen[1]` is read directly after the call, so the look must arrive at once and not
    // in a later frame. The state is saved in `slept` before the second request, because that
    // wakes the same object again.
    EXPECT_EQ(run(R"(local looks, seen = MapRenderMgr.GetInstance, {}
        local thing = {AddRender = function(_, look) seen[#seen + 1] = look end}
        looks:AddRender(1, 20, nil, 90, thing) looks:AddReleaseRender(1, seen[1])
        local slept = seen[1].gameObject.activeSelf
        looks:AddRender(1, 20, nil, 90, thing)
        return slept, seen[2] == seen[1], seen[2].gameObject.activeSelf)"), "False;True;True;");
}

/// The first unit that enters the circle uses it up. Only heroes get the buff.
TEST_F(BattleComponentsTest, ScriptsCanPlaceBuffCircles) {
    battle.model(20, R"({"name": "circle", "components": [{"class": "PropItem"}]})");
    // The buff lasts 9 s, so it is still active when the attack is checked at the end.
    battle.row<BuffConfig>({{"id", 1}, {"type", EBuffType::BuffAttackMult}, {"time", 9}, {"propertyvalue", 0.5}});
    battle.row<MapPropConfig>({{"id", 9}, {"modelId", 20}, {"pickedRange", 1}, {"buffId", 1}});
    LogicHero& hero = battle.hero();
    // Kept as text because the test runs it twice. The id 900001 can be used again since the first
    // circle is gone by then.
    const std::string placeCircle =
        "local circle = Game.Map.MapLvQuanProp() circle:initData(9, 900001, {x = 5, y = 0, z = 0}, false)";
    const auto circles = [] { return MapMgr::GetInstance().items().size(); };
    run(placeCircle);
    LogicMonster& monster = battle.monster(2, {5, 0, 0});
    // The monster stands in the circle from the start, so the circle is used up in the first frame
    // although a monster gets no buff.
    EXPECT_EQ(countPerFrame(2, circles), "00");
    // The monster must be gone before the next circle is placed, or it would use up that one as
    // well.
    UnitMgr::GetInstance().RemoveEventMonster(monster);
    run(placeCircle);
    // With nobody inside, the circle stays. This shows that the "00" before came from the monster
    // and not from a circle that vanishes by itself.
    EXPECT_EQ(countPerFrame(2, circles), "11");
    hero.SetPos({5, 0, 0});
    frames(8, 0.1f);
    EXPECT_EQ(circles(), 0);
    // The buff adds half of the attack: 100 * (1 + 0.5) = 150.
    EXPECT_EQ(hero.mData->Attack(), 150);
}

TEST_F(BattleComponentsTest, ScriptsCanUseCurvesAndTheNavMesh) {
    // The curve is cubic and its start, which is not set here, is the origin. At 0.5 the four
    // points weigh 1/8, 3/8, 3/8 and 1/8, so x = 3/8 + 1/8 = 0.5 and z = 3/8 + 3/8 = 0.75.
    EXPECT_EQ(run(R"(local curve = Besier3C{mP2 = {x = 1, y = 0, z = 1}, mP1 = {x = 0, y = 0, z = 1}, mP3 = {x = 1, y = 0, z = 0}}
        local middle = curve:calacBezierPoint(0.5) return middle.x, middle.z)"), "0.5;0.75;");
    // Changes by scripts update the nav mesh although no obstacle changed. The result of an update in the background is
    // applied at a fixed time, however long it took.
    run(R"(ways = NavMeshMgr.GetInstance ways.size = 20 ways:AddBox(1, {x = 50, y = -0.5, z = 50}, 0, {x = 100, y = 1, z = 100})
        ways:UpdateNavMesh(false) path = NavMeshPath()
        function leads() return ways:CalacNavMesh({x = 2, y = 0, z = 2}, {x = 60, y = 0, z = 60}, path) end)");
    // The floor reaches to 100 m, but with a size of 20 the mesh does not lead to the target at
    // (60, 60). The same question is asked again once the size is 80.
    EXPECT_EQ(run("return leads()"), "False;");
    for (const bool isSlow : {false, true}) {
        // The first update runs at once and restores the small mesh, so each pass starts without a
        // path. The 20 background updates that follow must count as one change and not delay or
        // repeat the result.
        run("ways.size = 20 ways:UpdateNavMesh(false) ways.size = 80 for _ = 1, 20 do ways:UpdateNavMesh(true) end");
        std::string found;
        for (int i = 0; i < 5; ++i) {
            frames(1, 0.1f);
            found += run("return leads()");
            // Gives the background work more real time in the second pass, while the game time
            // stays the same. Both passes must find the path in the same frame, the fourth, so the
            // result depends on game time alone.
            if (isSlow) std::this_thread::sleep_for(std::chrono::milliseconds(50));
        }
        EXPECT_EQ(found, "False;False;False;True;True;");
    }
    // An absurd size must not raise an error or keep the update from returning. There is no result
    // to compare; a ScriptError would fail the test.
    run("ways.size = 1e20 ways:UpdateNavMesh(false)");
}

#include "foundation/aes_utils.h"
#include "foundation/build_settings.h"
#include "foundation/file_path_mgr.h"
#include "foundation/script_paths.h"
#include "foundation/notify_mgr.h"
#include "game_test.h"
#include "platform/files/storage.h"
#include "platform/system/device.h"
#include "platform/scene/template.h"
#include "ui/lua_behaviour.h"
#include "ui/lua_machine.h"
#include "ui/lua_util.h"

/// Tests scripts in their encrypted form, as they are on a player's device.
class ScriptBridgeTest : public GameTest {
   protected:
    void SetUp() override {
        BuildSettings::get().set("aesKey", "0123456789abcdef");
        device().dataFolder = path("");
        FilePathMgr::GetInstance().PushRootPath(path("AssetBundle"));
        FilePathMgr::GetInstance().PushSearchPathes("Lua");
        addScript("logic.main", "log = {} function note(what) log[#log + 1] = what end");
        addScript("core.dispose", "note('disposed')");
        problems.clear();
    }
    void addScript(const std::string& module, const std::string& source) {
        writeFile(path("AssetBundle/Lua/") + scriptPath(module), Util::AESUtils::AESEncrypt(source));
    }
    /// Returns what the scripts have passed to note() since the last call.
    std::string takeNotes() {
        const Args line = engine().run("local all = table.concat(log, ' ') log = {} return all", "test");
        return line[0].as<std::string>();
    }
    ScriptEngine& engine() { return Lua::LuaMachine::GetInstance().engine(); }
};

TEST_F(ScriptBridgeTest, RunsTheFirstModuleFromItsEncryptedFile) {
    EXPECT_EQ(scriptPath("logic.main"), "logic/l`hm.xxx");
    EXPECT_EQ(scriptSourcePath("logic.main"), "logic/main.lua");
    EXPECT_TRUE(Lua::LuaMachine::GetInstance().hasRunMain());
    EXPECT_THAT(problems, testing::IsEmpty());
    addScript("logic.bag", "note('bag') return {open = function() local x = nil; return x.y end}");
    engine().run("require 'logic.bag' require 'logic.bag'", "test");
    EXPECT_EQ(takeNotes(), "bag");
}

TEST_F(ScriptBridgeTest, ErrorsNameTheSourceFile) {
    addScript("logic.wrong", "local a = 1\nlocal b = = 2");
    addScript("logic.calls", "local f = function()\n  NotifyMgr.GetInstance:SendMsg('Nothing')\nend f()");
    writeFile(path("AssetBundle/Lua/") + scriptPath("logic.plain"), "print('not encrypted')");
    writeFile(path("AssetBundle/Lua/") + scriptPath("logic.binary"), Util::AESUtils::AESEncrypt("\x1bLua..."));
    const std::pair<const char*, const char*> cases[] = {
        {"logic.wrong", "logic/wrong.lua:2: unexpected symbol near '='"},
        {"logic.calls", "logic/calls.lua:2: NotifyMgr.SendMsg: GameEvent has no member \"Nothing\""},
        {"logic.none", "module 'logic.none' not found"},
        {"logic.plain", "logic/plain.lua: "},
        {"logic.binary", "attempt to load a binary chunk"},
        {"../logic.main", "is outside of the script folders"},
        {"/etc/passwd.x", "is outside of the script folders"},
        {"x') os.exit('", "not found"},
    };
    for (const auto& [module, reason] : cases) try {
            engine().run("require(...)", "test", {module});
            ADD_FAILURE() << module;
        } catch (const ScriptError& error) {
            EXPECT_THAT(error.what(), testing::HasSubstr(reason));
        }
}

TEST_F(ScriptBridgeTest, BrokenMainModuleLogsOneError) {
    addScript("logic.main", "error('no lobby')");
    EXPECT_FALSE(Lua::LuaMachine::GetInstance().hasRunMain());
    EXPECT_THAT(problems, testing::ElementsAre(testing::HasSubstr("logic/main.lua:1: no lobby")));
    frames(2);
}

TEST_F(ScriptBridgeTest, ScriptComponentsReceiveLifecycleCalls) {
    addScript("logic.pet", R"(
        pet = {}
        pet.__index = pet
        function pet.new(object, component)
            local self = setmetatable({object = object}, pet)
            component:SetLuaTable(self)
            note(object.name .. ':' .. (self.tail and self.tail.name or '') .. ':' .. tostring(self.none))
            return self
        end
        for _, step in ipairs{'Start', 'Enable', 'Update', 'LateUpdate', 'FixedUpdate', 'Disable'} do
            pet['__on' .. step .. '_'] = function(self) note(step) end
        end
        function pet:__onDestroy_() note('Destroy') error('too late') end)");
    const auto prefab = Template::parse(R"({"name": "cat", "components": [{"class": "Lua.LuaBehaviour", "fields": {
        "luaScript": "logic.pet", "mComponentDataList": [
            {"name": "tail", "type": "SceneObject", "component": "tail"},
            {"name": "none", "type": "Animator", "component": "tail"}]}}],
        "children": [{"name": "tail"}]})", "cat.json");
    SceneObject& cat = prefab->instantiate();
    EXPECT_EQ(takeNotes(), "cat:tail:nil Enable");
    frames(1);
    EXPECT_EQ(takeNotes(), "Start FixedUpdate Update LateUpdate");
    cat.get<Lua::LuaBehaviour>()->mUseLuaUpdate = false;
    frames(1);
    cat.setActive(false);
    cat.destroy();
    frames(1);
    EXPECT_EQ(takeNotes(), "Disable Destroy");
    EXPECT_THAT(problems, testing::IsEmpty());

    Lua::LuaBehaviour::sLuaScript = "logic.pet";  // the module for the next LuaBehaviour that names none
    SceneObject::create("dog").add<Lua::LuaBehaviour>();
    SceneObject::create("nobody").add<Lua::LuaBehaviour>();
    EXPECT_THAT(problems, testing::ElementsAre("ArgumentNullException-------------lusScript is NUll",
                                               testing::HasSubstr("the name of luaScript is , it's invalid")));
}

TEST_F(ScriptBridgeTest, TemplatesCanContainEveryBindableComponent) {
    std::vector<std::string> types{"DragBase", "PlayerDataScript"};
    for (const auto& [name, value] : enumTypeOf<Lua::ComponentType>().members) types.push_back(name);
    for (const char* notBindable : {"SceneObject", "Transform", "Collider", "RawImage", "ImageExt"})
        std::erase(types, notBindable);
    for (const std::string& type : types) {
        SCOPED_TRACE(type);
        const auto prefab = Template::parse(R"({"name": "part", "components": [{"class": ")" + type + "\"}]}", "part.json");
        EXPECT_TRUE(findComponent(prefab->instantiate(), *findClass(type)));
    }
}

TEST_F(ScriptBridgeTest, AnUpdateThatFailsEveryFrameIsLoggedOnceASecond) {
    addScript("logic.bad", "bad = {new = function() return {__onUpdate_ = function() error('again') end,"
                           "__onLateUpdate_ = function() end, __onFixedUpdate_ = function() end} end}");
    Lua::LuaBehaviour::sLuaScript = "logic.bad";
    SceneObject::create("x").add<Lua::LuaBehaviour>();
    problems.clear();
    frames(50);
    EXPECT_THAT(problems, testing::Contains(testing::HasSubstr("e=logic/bad.lua:1: again")).Times(1));
}

TEST_F(ScriptBridgeTest, ScriptsCanUseHelperClasses) {
    const std::pair<const char*, const char*> cases[] = {
        {"local below, above = SceneObject('a'), SceneObject('b') below.transform:SetParent(above.transform) "
         "local button = above:AddComponent('ButtonBase') local find = UIUtil.FindCommponentInParent "
         "return find(below.transform, 'ButtonBase') == button, find(below.transform, 'Camera')",
         "True;;"},
        {"local button, heard = SceneObject('a'):AddComponent('ButtonExt'), '' "
         "local function hear(t, args) heard = heard .. t.name .. (args[0] == button and '!' or '?') end "
         "for _, name in ipairs{'a', 'b'} do Lua.LuaCallbackMgr.ButtonExt_onClick_AddListener(button, hear, {name = name}) end "
         "button:Click() return heard",
         "a!b!;"},
        {"local views = UIManager.GetInstance views.mCanvas = SceneObject('a'):AddComponent('Canvas') "
         "return IsNull(views.mCanvas), views.mUICamera",
         "False;;"},
        {"UIConfigs.Configs:Add(SViewCfg(EUITYPE.BATTLE, 'b', 'p', true, EUILAYER.TOOL)) "
         "local row = UIConfigs.GetUIConfig(EUITYPE.BATTLE) UIConfigs.Configs:Remove(row) "
         "return row.pool, row.layer, SViewCfg{modelId = 4}.modelId, UIConfigs.Configs.Count",
         "True;1;4;3;"},
        {"local go = UI.Component() go:AddChild(TextureLoader()) FguiAdapter.Inst:Register(go, AdaptedType.None, true, nil) "
         "return go.numChildren, FguiAdapter.Inst.RegisterList[0].name",
         "1;AutoName_1;"},
        {"return UIManager.GetInstance:OpenUI(EUITYPE.BATTLE, nil)", ";"},
        {"local tree = SceneObject('a'):AddComponent('TreeTest') "
         "return TreeTest.Morton2(3, 5), TreeTest.UnMorton2(39).y, TreeTest.Moton3d(5, 3, 1), IsNull(tree)",
         "39;5;87;False;"},
        {"local service = SceneObject('a'):AddComponent('AppflyerMgr') service.mGetConversionData = true "
         "return service.mGetConversionData",
         "True;"},
        {"return select(2, pcall(function() SceneObject('a'):AddComponent('LuaComponent'):BindComponents(nil) end))",
         "test:1: LuaComponent.BindComponents: the table must not be null;"},
        {"local component, errors = SceneObject('a'):AddComponent('LuaComponent'), '' "
         "component.mComponentDataList = {{name = 'x'}} "
         "for _, value in pairs{1 << 40, 'text', component, print} do "
         "    local _, problem = pcall(component.BindComponents, component, value) "
         "    errors = errors .. problem:match ': (.*)' .. '\\n' "
         "end return errors",
         "LuaComponent.BindComponents: argument 1: table or function expected, got number\n"
         "LuaComponent.BindComponents: argument 1: table or function expected, got string\n"
         "LuaComponent.BindComponents: argument 1: table or function expected, got LuaComponent\n"
         "LuaComponent.BindComponents: table expected, got function\n;"},
    };
    for (const auto& [code, expected] : cases) {
        std::string line;
        for (const Value& value : engine().run(code, "test")) line += toText(value) + ";";
        EXPECT_EQ(line, expected) << code;
    }
}

/// The second adapter replaces the first one with its scene object, here while a script of that object's engine runs.
TEST_F(ScriptBridgeTest, ScriptsCanReplaceTheScreenAdapter) {
    engine().run("for _, object in ipairs{SceneObject.Find 'LuaMachine', SceneObject()} do object:AddComponent 'FguiAdapter' end "
                 "note 'replaced'",
                 "test");
    EXPECT_EQ(takeNotes(), "replaced");
    frames(2);
}

/// onError receives the clicked element. Errors that a script catches itself are not reported.
TEST_F(ScriptBridgeTest, ScriptErrorsRaiseOnError) {
    const Value button = engine().run(R"(
        UI.Root.onError:Add(function(event)
            note((event.initiator == button and 'button:' or '') .. event.data:match '%a+$')
            error 'one more'
        end)
        button = UI.Button()
        button:SetSize(50, 50)
        UI.Root:AddChild(button)
        button.onClick:Add(function() pcall(error, 'caught') error 'clicked' end)
        NotifyMgr.GetInstance:OnLuaMsg(GameEvent.ShowMsg, function() error 'told' end, {})
        return button)", "test")[0];
    ui::Root::get().click(*button.as<ui::Element*>());
    loop().post([] { NotifyMgr::GetInstance().SendMsg(GameEvent::ShowMsg); });
    frames(3);
    EXPECT_EQ(takeNotes(), "button:clicked told");
}

TEST_F(ScriptBridgeTest, ScriptsCanUseListsCoroutinesAndCallbacks) {
    const std::pair<const char*, const char*> cases[] = {
        {"local l = Utils.CreateIntList() l:Add(7) l:Add(9) local t = Lua.LuaUtil.toLuaTable(l) return #t, t[2]", "2;9;"},
        {"return Lua.LuaUtil.callFuncForTable(function(t, a) return {t.x + a[0]} end, {x = 1}, {4})[1]", "5;"},
        {"return Lua.LuaUtil.callFuncForTable(function(t, a) return a end, nil, nil)", ";"},
        {"Lua.LuaUtil.luaExt = '.lua' local e = Lua.LuaUtil.luaExt Lua.LuaUtil.luaExt = '.xxx' return e", ".lua;"},
        {"return Utils.GetTimeString(3661), Utils.GetIndexByPos(2, 5), Utils.ToString{{x = 1}}", "01:01:01;131077;[,(1, 0, 0)];"},
    };
    for (const auto& [code, expected] : cases) {
        std::string line;
        for (const Value& value : engine().run(code, "test")) line += toText(value) + ";";
        EXPECT_EQ(line, expected) << code;
    }
    engine().run("Utils.StartCoroutine(Utils.timeOnce(0.1, function() note('once') end))\n"
                 "Utils.StartCoroutine(function() note('a') coroutine.yield(0.05) note('b') coroutine.yield() note('c') end)",
                 "test");
    EXPECT_EQ(takeNotes(), "a");
    frames(3);
    EXPECT_EQ(takeNotes(), "b");
    frames(3);
    EXPECT_EQ(takeNotes(), "c once");
    engine().run("Utils.StartCoroutine(function() coroutine.yield(table.unpack({}, 1, 9000)) note('many values') end)", "test");
    frames(3);
    EXPECT_EQ(takeNotes(), "many values");
}

#pragma once
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "foundation/singleton.h"
#include "platform/value.h"
#include "ui/buttons.h"

namespace Lua {
#define COMPONENT_TYPES(X) \
    X(SceneObject, 0) X(Transform, 1) X(RectTransform, 2) X(Text, 3) X(Image, 4) X(RawImage, 5) X(ImageExt, 6) \
    X(Button, 7) X(ButtonExt, 8) X(ButtonExt2, 9) X(DropDown, 11) X(InputField, 12) X(Slider, 13) X(Toggle, 14) \
    X(GridLayoutGroup, 15) X(VerticalLayoutGroup, 16) X(ScrollRect, 17) X(ScrollView, 18) X(BuildHander, 19) \
    X(Joystick, 20) X(Animator, 21) X(Animation, 22) X(CharacterController, 23) X(Rigidbody, 24) X(Collider, 25) \
    X(BoxCollider, 26) X(SphereCollider, 27) X(MeshCollider, 28) X(CapsuleCollider, 29) X(PointerUpHander, 30) \
    X(DragHander, 31) X(PointerDownHander, 32) X(ToggleGroup, 33) X(ToggleExt, 34) X(DragSlider, 35) X(Fsm, 100) \
    X(HeroFsm, 101) X(WeaponController, 102) X(CharacterMove, 103)

/// The type of an entry in a component list: the scene object itself, or the component of this name.
enum class ComponentType : int32_t {
#define X(name, value) name = value,
    COMPONENT_TYPES(X)
#undef X
};
/// An entry of a component list: the name of the field that is set in the script's table, and the component in it.
struct ComponentData : Object {
    std::string name;
    ComponentType type = ComponentType::SceneObject;
    Ref<::SceneObject> component;  ///< the object that has the component
};
using ComponentDataList = std::vector<std::shared_ptr<ComponentData>>;

/// Sets a field of `table` for each entry of the list: nil if the object has no such component. A later entry replaces an
/// earlier one of the same name. Entries of the types `RawImage` and `ImageExt` set no field.
void bindComponents(const ComponentDataList& list, const ScriptValue& table);

/// A component whose behaviour is a script. For the module `logic.pet` it creates a script object by the global function
/// `pet.new(sceneObject, component)` and calls that object's functions `__onStart_`, `__onEnable_`, `__onUpdate_`,
/// `__onLateUpdate_`, `__onFixedUpdate_`, `__onDisable_` and `__onDestroy_` with the object as the only argument.
class LuaBehaviour : public ScriptBehaviour {
   public:
    std::string luaScript;                             ///< name of the module
    static inline std::optional<std::string> sLuaScript;  ///< module of the next component that is created without one
    bool mUseLuaUpdate = true;                         ///< whether to call the script's three update functions
    ComponentDataList mComponentDataList;

    ScriptValue GetLuaObj() const { return mLuaTable; }
    /// Sets the fields of `mComponentDataList` in the table. The script's constructor calls this.
    void SetLuaTable(const ScriptValue& table);
    /// Calls `func(table, {sender})` for each click. A `ButtonExt` has only one such function, a `canvas::Button`
    /// several.
    void AddButtonExtClick(ButtonExt* sender, const ScriptValue& func, const ScriptValue& table);
    void AddButtonClick(canvas::Button* sender, const ScriptValue& func, const ScriptValue& table);

    void fixedUpdate() override;
    void update() override;
    void lateUpdate() override;

   protected:
    void onAwake() override;
    void onStart() override;
    void onEnable() override;
    void onDisable() override;
    void onDestroy() override;

   private:
    void callScriptMethod(const char* function);
    ScriptValue mLuaTable, mLuaObject;  // passed to `SetLuaTable`; returned by the script's constructor
};

/// Adds a listener to a button, which calls `func(t, {sender})` for each click after the listeners that it already has.
struct LuaCallbackMgr : Object {
    static void Button_onClick_AddListener(canvas::Button* sender, const ScriptValue& func, const ScriptValue& t);
    static void ButtonBase_onClick_AddListener(ButtonBase* sender, const ScriptValue& func, const ScriptValue& t);
    static void ButtonExt_onClick_AddListener(ButtonExt* sender, const ScriptValue& func, const ScriptValue& t);
};
}  // namespace Lua

/// Sets the fields of its component list in a table that a script passes.
class LuaComponent : public ScriptBehaviour {
   public:
    Lua::ComponentDataList mComponentDataList;
    void BindComponents(const ScriptValue& table) {
        if (!table) throw ArgumentNullError("the table must not be null");
        Lua::bindComponents(mComponentDataList, table);
    }
};

/// An empty component with which templates give scripts an object to run coroutines on.
class LuaCoroutine : public ScriptBehaviour {};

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

/// What of a scene object a script finds under a name. Each kind but the first is the component of that name.
enum class ComponentType : int32_t {
#define X(name, value) name = value,
    COMPONENT_TYPES(X)
#undef X
};
struct ComponentData : Object {
    std::string name;
    ComponentType type = ComponentType::SceneObject;
    Ref<::SceneObject> component;
};
using ComponentDataList = std::vector<std::shared_ptr<ComponentData>>;

/// Puts what the list names into the table. What an object lacks is nil; a later entry replaces an earlier one.
void bindComponents(const ComponentDataList& list, const ScriptValue& table);

/// A component whose behaviour is a script's. The module `logic.pet` makes its object by the global function
/// `pet.new(sceneObject, component)`; the object's functions `__onStart_`, `__onEnable_`, `__onUpdate_`,
/// `__onLateUpdate_`, `__onFixedUpdate_`, `__onDisable_` and `__onDestroy_` get the object alone.
class LuaBehaviour : public ScriptBehaviour {
   public:
    std::string luaScript;                             ///< the module's name
    static inline std::optional<std::string> sLuaScript;  ///< the next component without a module takes this one
    bool mUseLuaUpdate = true;                         ///< whether the object has the three functions of each frame
    ComponentDataList mComponentDataList;

    ScriptValue GetLuaObj() const { return mLuaTable; }
    /// The script's constructor hands its table over and finds the components in it afterwards.
    void SetLuaTable(const ScriptValue& table);
    /// The function gets the table, and the button in a list. An `ext` button knows one function, the other adds them.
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
    ScriptValue mLuaTable, mLuaObject;
};

/// Calls a function, as above, for each click of a button, after whoever hears of it already.
struct LuaCallbackMgr : Object {
    static void Button_onClick_AddListener(canvas::Button* sender, const ScriptValue& func, const ScriptValue& t);
    static void ButtonBase_onClick_AddListener(ButtonBase* sender, const ScriptValue& func, const ScriptValue& t);
    static void ButtonExt_onClick_AddListener(ButtonExt* sender, const ScriptValue& func, const ScriptValue& t);
};
}  // namespace Lua

/// The same binding for a table that a script brings along.
class LuaComponent : public ScriptBehaviour {
   public:
    Lua::ComponentDataList mComponentDataList;
    void BindComponents(const ScriptValue& table) {
        if (!table) throw ArgumentNullError("there is no table for the components");
        Lua::bindComponents(mComponentDataList, table);
    }
};

/// Hosts routines where a template names it.
class LuaCoroutine : public ScriptBehaviour {};

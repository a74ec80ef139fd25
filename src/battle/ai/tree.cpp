#include "battle/ai/tree.h"

#include <fmt/format.h>

#include "battle/core/table_rows.h"
#include "battle/core/type_binding.h"
#include "battle/units/logic_monster.h"
#include "battle/units/tree_variable_converter.h"
#include "foundation/log.h"
#include "platform/class_binding.h"
#include "platform/log.h"
#include "platform/text.h"

// ------------------------------------------------------------------ running nodes

bool BTTask::CheckConditions() const {
    for (const auto& condition : mConditionLst)
        if (!condition->Check()) return false;
    return true;
}
std::string BTTask::ToString() const {
    static constexpr std::pair<const char*, int> names[] = {ERESULT_MEMBERS(ENUM_NAME)};
    const std::string conditions = mConditionLst.empty() ? "" : fmt::format("  ConditionCount={}", mConditionLst.size());
    return fmt::format("{}{} result={}", mName, conditions, names[static_cast<size_t>(mResult)].first);
}

std::string BTParentTask::ToString() const {
    return mLastTask ? mName + "->" + mLastTask->ToString() : fmt::format("{} ChildCount={}", mName, mChildLst.size());
}
void BTParentTask::Clear() {
    mCurTask = nullptr;
    mCurIndex = 0;
    for (const auto& child : mChildLst) child->Clear();
}

ERESULT BTParentTask::runChildren(ERESULT continueOn, ERESULT resultAtEnd) {
    if (mChildLst.empty()) return resultAtEnd;
    if (!mCurTask) mCurIndex = 0;
    for (;;) {
        if (!mCurTask) {
            mCurTask = mLastTask = mChildLst[mCurIndex].get();
            mCurTask->OnStart();
        }
        const ERESULT result = mCurTask->mResult = mCurTask->OnUpdate();
        if (result == ERESULT::RUNNING) return result;
        std::exchange(mCurTask, nullptr)->OnEnd();
        if (result != continueOn) return result;
        if (++mCurIndex == mChildLst.size()) return resultAtEnd;
    }
}

namespace {
/// Runs its children until one succeeds. That child stays current and runs again in the next tick, until the selector itself
/// ends; the root of a tree never ends.
struct BTSelector : BTParentTask {
    ERESULT OnUpdate() override {
        const ERESULT result = runChildren(ERESULT::FAIL, ERESULT::FAIL);
        if (result == ERESULT::SUCCESS) mCurTask = mLastTask;
        return result;
    }
    void OnEnd() override { mCurTask = nullptr; }
};
/// Runs its children until one fails.
struct BTSequence : BTParentTask {
    ERESULT OnUpdate() override { return runChildren(ERESULT::SUCCESS, ERESULT::SUCCESS); }
};
/// Succeeds only on the first tick, in which it stores the monster in the variable `own`.
struct CheckOwnUnit : BTTask {
    ERESULT OnUpdate() override {
        auto& own = std::get<PooledRef<LogicUnit>>(mTree->find("own")->value);
        if (own) return ERESULT::FAIL;
        own = mTree->mOwner;
        return ERESULT::SUCCESS;
    }
};
/// Runs its children like `BTSequence`, but succeeds even if one fails.
struct BTSequenceExtra : BTSequence {
    ERESULT OnUpdate() override { return BTSequence::OnUpdate() == ERESULT::RUNNING ? ERESULT::RUNNING : ERESULT::SUCCESS; }
};
/// Runs all of its children in one tick. A child that is still running delays the following ones;
/// the next tick continues with it.
struct BTParallel : BTParentTask {
    void OnStart() override {
        for (const auto& child : mChildLst) child->OnStart();
    }
    ERESULT OnUpdate() override {
        ERESULT combined = ERESULT::SUCCESS;
        for (size_t i = mCurIndex; i < mChildLst.size(); ++i) {
            mLastTask = mChildLst[i].get();
            const ERESULT result = mLastTask->mResult = mLastTask->OnUpdate();
            if (result == ERESULT::RUNNING) {
                mCurIndex = i;
                return result;
            }
            if (result == ERESULT::FAIL) combined = result;
        }
        return combined;
    }
    void OnEnd() override {
        mCurIndex = 0;
        for (const auto& child : mChildLst) child->OnEnd();
    }
};
NodeBinding<BTTask> action("BTAction"), conditionAction("BTConditionAction");
NodeBinding<BTSequenceExtra> sequenceExtra("BTSequenceExtra");
NodeBinding<BTParallel> parallel("BTParallel");
ActionBinding log("BTLog", "value", [](const std::string& text) { Log::d(text); });
ActionBinding logError("BTLogError", "value", [](const std::string& text) { Log::e(text); });
NodeBinding<BTSelector> selector("BTSelector");
NodeBinding<BTSequence> sequence("BTSequence");
NodeBinding<CheckOwnUnit> ownUnit("CheckOwnUnit");
}  // namespace
float LongAction::tickSeconds() const { return mNode->mTree->mDelta; }

// ------------------------------------------------------------------ parsing tree texts

std::string_view NodeDefinition::argument(std::string_view parameter) const {
    for (const auto& [key, value] : args)
        if (key == parameter) return value;
    return parameter == "unit" ? "own" : parameter;
}
void NodeDefinition::checkKnown(std::string_view parameters) const {
    for (const auto& [key, value] : args)
        if ((" " + std::string(parameters) + " ").find(" " + key + " ") == std::string::npos)
            throw FormatError(fmt::format("unknown parameter \"{}\"", key));
}

/// Splits a list at its commas, except those in parentheses.
static std::vector<std::string_view> splitList(std::string_view text) {
    std::vector<std::string_view> parts;
    for (int depth = 0; !text.empty();) {
        size_t end = 0;
        for (; end < text.size() && (text[end] != ',' || depth > 0); ++end) depth += (text[end] == '(') - (text[end] == ')');
        parts.push_back(trimmed(text.substr(0, end)));
        text.remove_prefix(std::min(end + 1, text.size()));
    }
    return parts;
}
static void readArgs(std::string_view text, NodeDefinition& node) {
    for (const std::string_view part : splitList(text)) {
        const size_t equals = part.find('=');
        if (equals == std::string_view::npos) throw FormatError(fmt::format("\"{}\" has no value", part));
        node.args.emplace_back(trimmed(part.substr(0, equals)), trimmed(part.substr(equals + 1)));
    }
}

static NodeDefinition readNode(std::string_view line) {
    NodeDefinition node;
    std::string_view conditions;
    if (const size_t semicolon = line.find(';'); semicolon != std::string_view::npos) {
        conditions = line.substr(semicolon + 1);
        line = line.substr(0, semicolon);
    }
    const size_t type = line.find_first_of(" :\"");
    node.type = trimmed(line.substr(0, type));
    if (const size_t open = line.find('"'); open != std::string_view::npos) {
        const size_t close = line.find('"', open + 1);
        node.label = line.substr(open + 1, close - open - 1);
        line = line.substr(std::min(close + 1, line.size()));
    }
    if (const size_t colon = line.find(':'); colon != std::string_view::npos) readArgs(line.substr(colon + 1), node);
    for (const std::string_view part : splitList(conditions)) {
        const size_t open = std::min(part.find('('), part.size());
        NodeDefinition& condition = node.conditions.emplace_back();
        condition.type = part.substr(0, open);
        if (open < part.size()) readArgs(part.substr(open + 1, part.size() - open - 2), condition);
    }
    return node;
}

/// Reads lines into a tree of nodes: a line that is indented further than the one before is its child.
static void readLines(std::vector<std::string_view>& lines, size_t indent, std::vector<NodeDefinition>& nodes) {
    while (!lines.empty()) {
        const size_t lineIndent = lines.front().find_first_not_of(' ');
        if (lineIndent < indent) return;
        if (lineIndent > indent && !nodes.empty()) {
            readLines(lines, lineIndent, nodes.back().children);
            continue;
        }
        nodes.push_back(readNode(trimmed(lines.front())));
        lines.erase(lines.begin());
    }
}

static Vec3 parseVector(std::string_view text, size_t size) {
    if (!text.starts_with('(') || !text.ends_with(')')) throw FormatError(fmt::format("\"{}\" is no vector", text));
    const auto parts = splitList(text.substr(1, text.size() - 2));
    if (parts.size() != size) throw FormatError(fmt::format("\"{}\" has not {} parts", text, size));
    return {parseNumber<float>(parts[0]), parseNumber<float>(parts[1]), size > 2 ? parseNumber<float>(parts[2]) : 0};
}
void readLiteral(std::string_view text, bool& value) {
    if (text != "true" && text != "false") throw FormatError(fmt::format("\"{}\" is neither true nor false", text));
    value = text == "true";
}
void readLiteral(std::string_view text, int32_t& value) { value = toInt(parseNumber<float>(text)); }
void readLiteral(std::string_view text, float& value) { value = parseNumber<float>(text); }
void readLiteral(std::string_view text, Vec2& value) {
    const Vec3 read = parseVector(text, 2);
    value = {read.x, read.y};
}
void readLiteral(std::string_view text, Vec3& value) { value = parseVector(text, 3); }
void readLiteral(std::string_view text, PooledRef<LogicUnit>&) {
    throw FormatError(fmt::format("there is no unit \"{}\"", text));
}
void readLiteral(std::string_view text, std::string& value) { value = text; }
template <class E>
static void parseEnum(std::string_view text, std::initializer_list<std::pair<std::string_view, int>> names, E& value) {
    const auto found = std::ranges::find(names, text, &std::pair<std::string_view, int>::first);
    if (found == names.end()) throw FormatError(fmt::format("unknown comparison \"{}\"", text));
    value = static_cast<E>(found->second);
}
void readLiteral(std::string_view text, ENumberCheckType& value) {
    parseEnum(text, {ENumberCheckType_MEMBERS(ENUM_NAME)}, value);
}
void readLiteral(std::string_view text, NumCheckType& value) { parseEnum(text, {NumCheckType_MEMBERS(ENUM_NAME)}, value); }
void readLiteral(std::string_view text, EAnimParametor& value) {
#define X(member, number, name) if (text == #member) return void(value = EAnimParametor::member);
    ANIMATOR_PARAMETERS(X)
#undef X
    throw FormatError(fmt::format("unknown animator parameter \"{}\"", text));
}

// ------------------------------------------------------------------ registry of node types

struct NodeRegistry::All {
    std::unordered_map<std::string, Make> nodes;
    std::unordered_map<std::string, MakeCondition> conditions;
};
NodeRegistry::All& NodeRegistry::all() {
    static All registry;
    return registry;
}
static void addType(auto& registry, const std::string& type, auto make) {
    if (!registry.emplace(type, std::move(make)).second) throw std::logic_error("two node types named " + type);
}
void NodeRegistry::add(const std::string& type, Make make) { addType(all().nodes, type, std::move(make)); }
void NodeRegistry::addCondition(const std::string& type, MakeCondition make) { addType(all().conditions, type, std::move(make)); }

static auto& findMaker(auto& registry, const std::string& type) {
    const auto found = registry.find(type);
    if (found == registry.end()) throw FormatError("there is no node \"" + type + "\"");
    return found->second;
}
std::unique_ptr<BTTask> NodeRegistry::make(BTTree& tree, const NodeDefinition& text) try {
    auto node = findMaker(all().nodes, text.type)();
    node->mTree = &tree;
    node->mName = text.label;
    node->bind(tree, text);
    for (const NodeDefinition& condition : text.conditions) {
        node->mConditionLst.push_back(findMaker(all().conditions, condition.type)());
        node->mConditionLst.back()->bind(tree, condition);
    }
    auto* const parent = dynamic_cast<BTParentTask*>(node.get());
    if (!parent && !text.children.empty()) throw FormatError("this node type cannot have children");
    for (const NodeDefinition& child : text.children) parent->mChildLst.push_back(make(tree, child));
    return node;
} catch (const FormatError& error) {
    throw FormatError(fmt::format("{} \"{}\": {}", text.type, text.label, error.what()));
}

// ------------------------------------------------------------------ tree templates and variables

struct TreeTemplate {
    std::string text;
    std::vector<SharedVariable> variables;  // `read` adds `CommonVariables`
    std::vector<NodeDefinition> nodes;      // empty until `read` parses the text for the first tree
};

namespace {
std::unordered_map<int32_t, TreeTemplate>& treeTemplates() {
    static std::unordered_map<int32_t, TreeTemplate> all;
    return all;
}

/// Variables that every tree has. Scripts that list the variables of a tree rely on the order.
const SharedVariable CommonVariables[] = {
    {"own", PooledRef<LogicUnit>()}, {"target", PooledRef<LogicUnit>()},
    {"hited", false}, {"targetlock", false}, {"firsttimeslock", true},
    {"faketargetPos", Vec3()}, {"faketarget", false}, {"targetPos", Vec3()},
    {"randomState", 0}, {"runawaypos", Vec3()}, {"firstlowHP", true}, {"moveDis", 0.0f}, {"attackDis", 0.0f},
};

/// Parses the text of a template.
void read(TreeTemplate& tree) {
    std::vector<std::string_view> lines;
    for (std::string_view rest = tree.text; !rest.empty();) {
        const std::string_view line = rest.substr(0, rest.find('\n'));
        rest.remove_prefix(std::min(line.size() + 1, rest.size()));
        if (!trimmed(line).empty()) lines.push_back(line);
    }
    std::vector<NodeDefinition> nodes;
    readLines(lines, 0, nodes);
    if (nodes.size() != 1) throw FormatError("a tree needs exactly one root");
    tree.variables.insert(tree.variables.begin(), std::begin(CommonVariables), std::end(CommonVariables));
    tree.nodes = std::move(nodes);
}
}  // namespace

/// Debug settings of the trees, and functions that create them. Scripts use these with `BTPoolMgr.AddBTTreeCreateFunc`:
/// `RegisterClass.CreateAICrab(100)` creates a crab's tree for the pool 100.
struct RegisterClass : Object {
    static inline bool DebugBTTree = false;  ///< logs the state of the tree after every tick

    /// Binds the function of a tree. The tree definitions call this in any order while the program starts.
    static void add(const char* name, TreeTemplate& tree) {
        static const ClassBinding<RegisterClass> binding("RegisterClass", {{"DebugBTTree", &RegisterClass::DebugBTTree}});
        Member function(name, fieldType<int32_t>, 0);
        function.kind = Member::StaticMethod;
        function.owner = &classOf<RegisterClass>();
        function.pointer = &tree;
        function.call = [](lua_State* L, const Member& member) {
            TreeTemplate& definition = *static_cast<TreeTemplate*>(member.pointer);
            return pushResult(L, BTPoolMgr::GetInstance().create(definition, Converter<int32_t>::get(L, 1)));
        };
        classOf<RegisterClass>().members.push_back(function);
    }
};

TreeDefinition::TreeDefinition(TreeId id, std::string text, std::vector<SharedVariable> variables) {
    const auto [entry, isNew] = treeTemplates().emplace(id.id, TreeTemplate{std::move(text), std::move(variables), {}});
    if (!isNew) exitOnDuplicate(id.id, id.function ? id.function : "a behaviour tree", "another behaviour tree");
    if (id.function) RegisterClass::add(id.function, entry->second);
}

BTTree::BTTree(int32_t id, const NodeDefinition& text, const std::vector<SharedVariable>& variables)
    : mPoolId(id), mVariables(variables.begin(), variables.end()), mRoot(NodeRegistry::make(*this, text)) {}

SharedVariable* BTTree::find(std::string_view name) {
    const auto found = std::ranges::find(mVariables, name, &SharedVariable::name);
    return found == mVariables.end() ? nullptr : &*found;
}
std::vector<SharedVariable*> BTTree::GetVariables() {
    std::vector<SharedVariable*> all;
    for (SharedVariable& variable : mVariables) all.push_back(&variable);
    return all;
}
void* findVariable(BTTree& tree, std::string_view name, const std::type_info& type) {
    SharedVariable* const variable = tree.find(name);
    if (!variable) return nullptr;
    return std::visit([&](auto& value) -> void* { return typeid(value) == type ? &value : nullptr; }, variable->value);
}
void SharedVariable::SetValue(const Data& newValue) {
    if (const float* const number = std::get_if<float>(&newValue); number && std::holds_alternative<int32_t>(value))
        value = toInt(*number);
    else if (value.index() == newValue.index())
        value = newValue;
    else
        throw CastError(fmt::format("wrong type of value for variable \"{}\"", name));
}
void BTTree::set(std::string_view name, const SharedVariable::Data& value) {
    if (SharedVariable* const variable = find(name)) variable->SetValue(value);
}
void BTTree::AddVariable(const std::string& name, const SharedVariable::Data& value) {
    if (find(name)) throw ArgumentError(fmt::format("the variable \"{}\" exists already", name));
    mVariables.emplace_back(name, value);
}
void BTTree::ClearRunTime() {
    mRoot->Clear();
    for (SharedVariable& variable : mVariables)
        if (!variable.keepsValue) variable.ResetValue();
}

// ------------------------------------------------------------------ ticks and pools

void BTTree::BindObject(LogicUnit& unit) { mOwner = &unit; }
void BTTree::Tick(float dt) {
    if (mState != State::InUse) return;
    mState = State::Ticking;
    mDelta = dt;
    try {
        mRoot->OnUpdate();
    } catch (const std::exception& error) {
        if (mState == State::Ticking)  // otherwise the unit removed itself, and later nodes fail because it is gone
            logErrorThrottled(fmt::format("BTTree Error  task={} exception={}", mRoot->ToString(), error.what()),
                              fmt::format("BTTree {} {}", mPoolId, error.what()));
        mRoot->Clear();  // a node that is still running would throw again in every tick
    }
    if (RegisterClass::DebugBTTree && mOwner) logInfo("BTTree  curTask=" + ToString());
    if (mState == State::ReleasedInTick)
        returnToPool();
    else
        mState = State::InUse;
}

std::string BTTree::ToString() const {
    return fmt::format("{} UID:{} AIID={} {}", mOwner ? mOwner->object().name : "", mOwner ? mOwner->mUid : 0, mPoolId,
                       mRoot->ToString());
}

void BTTree::Release() {
    mOwner = nullptr;
    if (mState == State::Ticking) mState = State::ReleasedInTick;
    if (mState == State::InUse) returnToPool();
}
void BTTree::returnToPool() {
    mState = State::InPool;
    ClearRunTime();
    HandleTable::expirePooledRefs(*this);
    BTPoolMgr::GetInstance().mPoolDict[mPoolId].push(this);
}

BTTree* BTPoolMgr::Spawn(int32_t key) {
    auto& pool = mPoolDict[key];
    if (pool.empty()) return create(key);
    BTTree* const tree = pool.pop();
    tree->mState = BTTree::State::InUse;
    return tree;
}
void BTPoolMgr::PreLoad(int32_t key) {
    if (BTTree* const tree = create(key)) tree->Release();
}
bool BTPoolMgr::Contains(int32_t key) const {
    const auto pool = mPoolDict.find(key);
    return pool != mPoolDict.end() && !pool->second.empty();
}
void BTPoolMgr::AddBTTreeCreateFunc(int32_t id, BTTreeCreateFunc function) {
    if (treeTemplates().contains(id) || !mCreateFuncDict.try_emplace(id, std::move(function)).second)
        throw ArgumentError(fmt::format("the tree {} exists already", id));
}

/// Returns null and logs an error if there is no tree with this id.
BTTree* BTPoolMgr::create(int32_t id) {
    if (const auto found = treeTemplates().find(id); found != treeTemplates().end()) return create(found->second, id);
    if (const auto found = mCreateFuncDict.find(id); found != mCreateFuncDict.end()) return found->second(id);
    if (id > 0) logMissing("tree", id);
    return nullptr;
}
BTTree* BTPoolMgr::create(TreeTemplate& tree, int32_t id) {
    if (tree.nodes.empty()) read(tree);
    mAll.push_back(std::make_unique<BTTree>(id, tree.nodes[0], tree.variables));
    return mAll.back().get();
}

// ------------------------------------------------------------------ requirements for the monster table

/// Calls `callable` with every node and condition, depth first.
template <class Callable>
static void forEachNode(const std::vector<NodeDefinition>& nodes, const Callable& callable) {
    for (const NodeDefinition& node : nodes) {
        callable(node);
        forEachNode(node.conditions, callable);
        forEachNode(node.children, callable);
    }
}
std::map<int32_t, TreeRequirements> treeRequirements() {
    std::map<int32_t, TreeRequirements> result;
    for (auto& [id, tree] : treeTemplates()) {
        if (tree.nodes.empty()) read(tree);
        TreeRequirements& requirements = result[id];
        bool attacksFromDistance = false;
        forEachNode(tree.nodes, [&](const NodeDefinition& node) {
            if (node.type == "UnitUseSkill")
                requirements.skillCount =
                    std::max(requirements.skillCount, toInt(parseNumber<float>(node.argument("skillIndex"))) + 1);
            if (node.type == "CheckReachTarget" && node.argument("distance") == "attackDis") attacksFromDistance = true;
            if (node.type == "CheckReachPos" && node.argument("pos") == "targetPos")
                requirements.stopDistance = parseNumber<float>(node.argument("distance"));
        });
        // With several skills only one of them has to reach the target.
        if (requirements.skillCount != 1 || !attacksFromDistance) requirements.stopDistance = 0;
    }
    return result;
}

static BIND_ENUM(ERESULT);
static BIND_ENUM(ENumberCheckType);
static BIND_ENUM(NumCheckType);

static BattleClassBinding<SharedVariable> sharedVariable("SharedVariable", {
    {"Value", property(+[](SharedVariable& self) { return self.value; }, &SharedVariable::SetValue)},
    {"GetValue", method([](SharedVariable& self) { return self.value; })},
    {"SetValue", &SharedVariable::SetValue},
    {"ResetValue", &SharedVariable::ResetValue},
});
static BattleClassBinding<BTTree> btTree("BTTree", {
    {"mPoolId", property(+[](BTTree& self) { return self.mPoolId; })},
    {"mUId", property(+[](BTTree& self) { return self.mOwner ? self.mOwner->mUid : 0; })},
    {"mDelta", property(+[](BTTree& self) { return self.mDelta; })},
    {"BindObject", method([](BTTree& self, SceneObject& object, bool) {
         LogicUnit* const unit = object.get<LogicUnit>();
         if (!unit) throw ArgumentError("the object has no unit");
         self.BindObject(*unit);
     })},
    {"Tick", &BTTree::Tick},
    {"Release", &BTTree::Release},
    {"AddVariable", &BTTree::AddVariable},
    {"SetVariable", method([](BTTree& self, const std::string& name, const SharedVariable::Data& value) {
         self.set(name, value);
     })},
    {"GetVariable", method([](BTTree& self, const std::string& name) { return self.find(name); })},
    {"GetVariableValue", method([](BTTree& self, const std::string& name) {
         const SharedVariable* const variable = self.find(name);
         return variable ? std::optional(variable->value) : std::nullopt;
     })},
    {"GetVariables", &BTTree::GetVariables},
    {"ClearRunTime", &BTTree::ClearRunTime},
    {"ToString", &BTTree::ToString},
});

static BattleClassBinding<BTPoolMgr> poolMgr("BTPoolMgr", {
    {"GetInstance", property(&BTPoolMgr::GetInstance)},
    {"Spawn", &BTPoolMgr::Spawn},
    {"Despawn", method([](BTPoolMgr&, int32_t, BTTree& tree) { tree.Release(); })},
    {"PreLoad", &BTPoolMgr::PreLoad},
    {"Contains", &BTPoolMgr::Contains},
    {"AddBTTreeCreateFunc", &BTPoolMgr::AddBTTreeCreateFunc},
});

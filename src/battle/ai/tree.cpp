#include "battle/ai/tree.h"

#include <fmt/format.h>

#include <charconv>

#include "battle/core/type_binding.h"
#include "battle/core/table_rows.h"
#include "battle/units/logic_monster.h"
#include "battle/units/tree_variable_converter.h"
#include "platform/class_binding.h"
#include "foundation/log.h"
#include "platform/log.h"

// ------------------------------------------------------------------ running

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

ERESULT BTParentTask::runChildren(ERESULT goesOn, ERESULT atEnd) {
    if (mChildLst.empty()) return atEnd;
    if (!mCurTask) mCurIndex = 0;
    for (;;) {
        if (!mCurTask) {
            mCurTask = mLastTask = mChildLst[mCurIndex].get();
            mCurTask->OnStart();
        }
        const ERESULT answer = mCurTask->mResult = mCurTask->OnUpdate();
        if (answer == ERESULT::RUNNING) return answer;
        std::exchange(mCurTask, nullptr)->OnEnd();
        if (answer != goesOn) return answer;
        if (++mCurIndex == mChildLst.size()) return atEnd;
    }
}

namespace {
/// Tries its children until one succeeds, and goes on with that one until it is ended itself. Nobody ends the root of a tree.
struct BTSelector : BTParentTask {
    ERESULT OnUpdate() override {
        const ERESULT answer = runChildren(ERESULT::FAIL, ERESULT::FAIL);
        if (answer == ERESULT::SUCCESS) mCurTask = mLastTask;
        return answer;
    }
    void OnEnd() override { mCurTask = nullptr; }
};
/// Runs its children until one fails.
struct BTSequence : BTParentTask {
    ERESULT OnUpdate() override { return runChildren(ERESULT::SUCCESS, ERESULT::SUCCESS); }
};
/// On its first tick the tree meets its monster, and that is all that happens then.
struct CheckOwnUnit : BTTask {
    ERESULT OnUpdate() override {
        auto& own = std::get<PooledRef<LogicUnit>>(mTree->find("own")->value);
        if (own) return ERESULT::FAIL;
        own = mTree->mOwner;
        return ERESULT::SUCCESS;
    }
};
/// The same, but nobody hears of a failure.
struct BTSequenceExtra : BTSequence {
    ERESULT OnUpdate() override { return BTSequence::OnUpdate() == ERESULT::RUNNING ? ERESULT::RUNNING : ERESULT::SUCCESS; }
};
/// Runs all of its children in one tick. One that goes on holds up those behind it, and the next tick begins with it.
struct BTParallel : BTParentTask {
    void OnStart() override {
        for (const auto& child : mChildLst) child->OnStart();
    }
    ERESULT OnUpdate() override {
        ERESULT all = ERESULT::SUCCESS;
        for (size_t i = mCurIndex; i < mChildLst.size(); ++i) {
            mLastTask = mChildLst[i].get();
            const ERESULT answer = resultOf(*mLastTask) = mLastTask->OnUpdate();
            if (answer == ERESULT::RUNNING) {
                mCurIndex = i;
                return answer;
            }
            if (answer == ERESULT::FAIL) all = answer;
        }
        return all;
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

// ------------------------------------------------------------------ reading

std::string_view NodeDefinition::argument(std::string_view parameter) const {
    for (const auto& [known, value] : args)
        if (known == parameter) return value;
    return parameter == "unit" ? "own" : parameter;
}
void NodeDefinition::checkKnown(std::string_view parameters) const {
    for (const auto& [given, value] : args)
        if ((" " + std::string(parameters) + " ").find(" " + given + " ") == std::string::npos)
            throw FormatError(fmt::format("\"{}\" is none of its parameters", given));
}

static std::string_view trimmed(std::string_view text) {
    const size_t first = text.find_first_not_of(' ');
    return first == std::string_view::npos ? "" : text.substr(first, text.find_last_not_of(' ') - first + 1);
}
/// The parts between commas that stand in no parentheses.
static std::vector<std::string_view> splitList(std::string_view text) {
    std::vector<std::string_view> parts;
    for (int depth = 0; !text.empty();) {
        size_t end = 0;
        for (; end < text.size() && (text[end] != ',' || depth > 0); ++end) depth += text[end] == '(' ? 1 : text[end] == ')' ? -1 : 0;
        parts.push_back(trimmed(text.substr(0, end)));
        text.remove_prefix(std::min(end + 1, text.size()));
    }
    return parts;
}
static void readArgs(std::string_view text, NodeDefinition& node) {
    for (const std::string_view part : splitList(text)) {
        const size_t sign = part.find('=');
        if (sign == std::string_view::npos) throw FormatError(fmt::format("\"{}\" has no value", part));
        node.args.emplace_back(trimmed(part.substr(0, sign)), trimmed(part.substr(sign + 1)));
    }
}

static NodeDefinition readNode(std::string_view line) {
    NodeDefinition node;
    std::string_view conditions;
    if (const size_t at = line.find(';'); at != std::string_view::npos) conditions = line.substr(at + 1), line = line.substr(0, at);
    const size_t type = line.find_first_of(" :\"");
    node.type = trimmed(line.substr(0, type));
    if (const size_t open = line.find('"'); open != std::string_view::npos) {
        const size_t close = line.find('"', open + 1);
        node.name = line.substr(open + 1, close - open - 1);
        line = line.substr(std::min(close + 1, line.size()));
    }
    if (const size_t colon = line.find(':'); colon != std::string_view::npos) readArgs(line.substr(colon + 1), node);
    for (const std::string_view one : splitList(conditions)) {
        const size_t open = std::min(one.find('('), one.size());
        NodeDefinition& condition = node.conditions.emplace_back();
        condition.type = one.substr(0, open);
        if (open < one.size()) readArgs(one.substr(open + 1, one.size() - open - 2), condition);
    }
    return node;
}

/// Where a line stands further in than the one before, it is that one's child.
static void readLines(std::vector<std::string_view>& lines, size_t indent, std::vector<NodeDefinition>& into) {
    while (!lines.empty()) {
        const size_t at = lines.front().find_first_not_of(' ');
        if (at < indent) return;
        if (at > indent && !into.empty()) {
            readLines(lines, at, into.back().children);
            continue;
        }
        into.push_back(readNode(trimmed(lines.front())));
        lines.erase(lines.begin());
    }
}

static float parseNumber(std::string_view text) {
    float value = 0;
    if (std::from_chars(text.data(), text.data() + text.size(), value).ptr != text.data() + text.size() || text.empty())
        throw FormatError(fmt::format("\"{}\" is neither a variable nor a number", text));
    return value;
}
static Vec3 parseVector(std::string_view text, size_t size) {
    if (!text.starts_with('(') || !text.ends_with(')')) throw FormatError(fmt::format("\"{}\" is no vector", text));
    const auto parts = splitList(text.substr(1, text.size() - 2));
    if (parts.size() != size) throw FormatError(fmt::format("\"{}\" has not {} parts", text, size));
    return {parseNumber(parts[0]), parseNumber(parts[1]), size > 2 ? parseNumber(parts[2]) : 0};
}
void readLiteral(std::string_view text, bool& value) {
    if (text != "true" && text != "false") throw FormatError(fmt::format("\"{}\" is neither true nor false", text));
    value = text == "true";
}
void readLiteral(std::string_view text, int32_t& value) { value = toInt(parseNumber(text)); }
void readLiteral(std::string_view text, float& value) { value = parseNumber(text); }
void readLiteral(std::string_view text, Vec2& value) {
    const Vec3 read = parseVector(text, 2);
    value = {read.x, read.y};
}
void readLiteral(std::string_view text, Vec3& value) { value = parseVector(text, 3); }
void readLiteral(std::string_view text, PooledRef<LogicUnit>&) { throw FormatError(fmt::format("there is no unit \"{}\"", text)); }
void readLiteral(std::string_view text, std::string& value) { value = text; }
template <class E>
static void parseEnum(std::string_view text, std::initializer_list<std::pair<std::string_view, int>> names, E& value) {
    const auto found = std::ranges::find(names, text, &std::pair<std::string_view, int>::first);
    if (found == names.end()) throw FormatError(fmt::format("\"{}\" compares nothing", text));
    value = static_cast<E>(found->second);
}
void readLiteral(std::string_view text, ENumberCheckType& value) { parseEnum(text, {ENumberCheckType_MEMBERS(ENUM_NAME)}, value); }
void readLiteral(std::string_view text, NumCheckType& value) { parseEnum(text, {NumCheckType_MEMBERS(ENUM_NAME)}, value); }
void readLiteral(std::string_view text, EAnimParametor& value) {
#define X(member, number, name) if (text == #member) return void(value = EAnimParametor::member);
    ANIMATOR_PARAMETERS(X)
#undef X
    throw FormatError(fmt::format("there is no parameter \"{}\" of animators", text));
}

// ------------------------------------------------------------------ known nodes

struct NodeRegistry::All {
    std::unordered_map<std::string, Make> nodes;
    std::unordered_map<std::string, MakeCondition> conditions;
};
NodeRegistry::All& NodeRegistry::all() {
    static All known;
    return known;
}
static void addTo(auto& known, const std::string& type, auto make) {
    if (!known.emplace(type, std::move(make)).second) throw std::logic_error("two nodes named " + type);
}
void NodeRegistry::add(const std::string& type, Make make) { addTo(all().nodes, type, std::move(make)); }
void NodeRegistry::addCondition(const std::string& type, MakeCondition make) { addTo(all().conditions, type, std::move(make)); }

static auto& findMaker(auto& known, const std::string& type) {
    const auto found = known.find(type);
    if (found == known.end()) throw FormatError("there is no node \"" + type + "\"");
    return found->second;
}
std::unique_ptr<BTTask> NodeRegistry::make(BTTree& tree, const NodeDefinition& text) try {
    auto node = findMaker(all().nodes, text.type)();
    node->mTree = &tree;
    node->mName = text.name;
    node->bind(tree, text);
    for (const NodeDefinition& condition : text.conditions) {
        node->mConditionLst.push_back(findMaker(all().conditions, condition.type)());
        node->mConditionLst.back()->bind(tree, condition);
    }
    auto* const parent = dynamic_cast<BTParentTask*>(node.get());
    if (!parent && !text.children.empty()) throw FormatError("it runs no other nodes, but some stand below it");
    for (const NodeDefinition& child : text.children) parent->mChildLst.push_back(make(tree, child));
    return node;
} catch (const FormatError& error) {
    throw FormatError(fmt::format("{} \"{}\": {}", text.type, text.name, error.what()));
}

// ------------------------------------------------------------------ trees

namespace {
struct TreeTemplate {
    std::string text;
    std::vector<SharedVariable> variables;  // beside the usual ones
    std::vector<NodeDefinition> nodes;            // read on first use
};
std::unordered_map<int32_t, TreeTemplate>& treeTemplates() {
    static std::unordered_map<int32_t, TreeTemplate> all;
    return all;
}

const SharedVariable CommonVariables[] = {
    {"own", PooledRef<LogicUnit>()}, {"target", PooledRef<LogicUnit>()}, {"hited", false},        {"targetlock", false},  {"firsttimeslock", true},
    {"faketargetPos", Vec3()},   {"faketarget", false},          {"targetPos", Vec3()},   {"randomState", 0},     {"runawaypos", Vec3()},
    {"firstlowHP", true},        {"moveDis", 0.0f},              {"attackDis", 0.0f},
};

void read(TreeTemplate& plan) {
    std::vector<std::string_view> lines;
    for (std::string_view rest = plan.text; !rest.empty();) {
        const std::string_view line = rest.substr(0, rest.find('\n'));
        rest.remove_prefix(std::min(line.size() + 1, rest.size()));
        if (!trimmed(line).empty()) lines.push_back(line);
    }
    std::vector<NodeDefinition> nodes;
    readLines(lines, 0, nodes);
    if (nodes.size() != 1) throw FormatError("a tree has one root");
    plan.variables.insert(plan.variables.begin(), std::begin(CommonVariables), std::end(CommonVariables));
    plan.nodes = std::move(nodes);
}
}  // namespace

TreeDefinition::TreeDefinition(int32_t id, std::string text, std::vector<SharedVariable> variables) {
    const auto [known, isNew] = treeTemplates().emplace(id, TreeTemplate{std::move(text), std::move(variables), {}});
    if (!isNew) exitOnDuplicate(id, "a tree", "another one");
}

BTTree::BTTree(int32_t id, const NodeDefinition& text, const std::vector<SharedVariable>& variables)
    : mPoolId(id), mVariables(variables.begin(), variables.end()), mRoot(NodeRegistry::make(*this, text)) {}

SharedVariable* BTTree::find(std::string_view name) {
    const auto found = std::ranges::find(mVariables, name, &SharedVariable::name);
    return found == mVariables.end() ? nullptr : &*found;
}
void* findVariable(BTTree& tree, std::string_view name, const std::type_info& type) {
    SharedVariable* const variable = tree.find(name);
    if (!variable) return nullptr;
    return std::visit([&](auto& value) -> void* { return typeid(value) == type ? &value : nullptr; }, variable->value);
}
void SharedVariable::SetValue(const Data& given) {
    if (const float* const number = std::get_if<float>(&given); number && std::holds_alternative<int32_t>(value))
        value = toInt(*number);
    else if (value.index() == given.index())
        value = given;
    else
        throw CastError(fmt::format("\"{}\" takes another kind of value", name));
}
void BTTree::set(std::string_view name, const SharedVariable::Data& value) {
    if (SharedVariable* const variable = find(name)) variable->SetValue(value);
}
void BTTree::AddVariable(const std::string& name, const SharedVariable::Data& value) {
    if (find(name)) throw ArgumentError(fmt::format("there is a variable \"{}\" already", name));
    mVariables.emplace_back(name, value);
}
void BTTree::ClearRunTime() {
    mRoot->Clear();
    for (SharedVariable& variable : mVariables)
        if (!variable.keepsValue) variable.ResetValue();
}

/// What scripts know of the trees.
struct RegisterClass : Object {
    static inline bool DebugBTTree = false;  ///< every tick writes down what it did
};
static ClassBinding<RegisterClass> registerClass("RegisterClass", {{"DebugBTTree", &RegisterClass::DebugBTTree}});
static DEFINE_ENUM(ERESULT);
static DEFINE_ENUM(ENumberCheckType);
static DEFINE_ENUM(NumCheckType);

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
    {"AddVariable", &BTTree::AddVariable},
    {"SetVariable", method([](BTTree& self, const std::string& name, const SharedVariable::Data& value) { self.set(name, value); })},
    {"GetVariable", method([](BTTree& self, const std::string& name) { return self.find(name); })},
    {"GetVariableValue", method([](BTTree& self, const std::string& name) {
         const SharedVariable* const variable = self.find(name);
         return variable ? std::optional(variable->value) : std::nullopt;
     })},
    {"ClearRunTime", &BTTree::ClearRunTime},
    {"ToString", &BTTree::ToString},
});

void BTTree::Tick(float dt) {
    mDelta = dt;
    mIsTicking = true;
    try {
        mRoot->OnUpdate();
    } catch (const std::exception& error) {
        if (!mReleaseAfterTick)  // else the unit went by what it did itself, and the nodes after that miss it
            logErrorThrottled(fmt::format("BTTree Error  task={} exception={}", mRoot->ToString(), error.what()),
                         fmt::format("BTTree {} {}", mPoolId, error.what()));
        mRoot->Clear();  // a node that goes on would fail for ever
    }
    mIsTicking = false;
    if (RegisterClass::DebugBTTree && mOwner)
        logInfo(fmt::format("BTTree  curTask={} UID:{} AIID={} {}", mOwner->object().name, mOwner->mUid, mPoolId, mRoot->ToString()));
    if (std::exchange(mReleaseAfterTick, false)) returnToPool();
}

/// During a tick its nodes are still at work: it goes back afterwards.
void BTTree::Release() {
    mOwner = nullptr;
    mReleaseAfterTick = mIsTicking;
    if (!mIsTicking) returnToPool();
}
void BTTree::returnToPool() {
    ClearRunTime();
    BTPoolMgr::GetInstance().Despawn(*this);
}

BTTree* BTPoolMgr::Spawn(int32_t key) {
    if (auto& waiting = mPoolDict[key]; !waiting.empty()) return waiting.pop();
    const auto found = treeTemplates().find(key);
    if (found == treeTemplates().end()) {
        if (key > 0) logMissing("tree", key);
        return nullptr;
    }
    TreeTemplate& plan = found->second;
    if (plan.nodes.empty()) read(plan);
    mAll.push_back(std::make_unique<BTTree>(key, plan.nodes[0], plan.variables));
    return mAll.back().get();
}

// ------------------------------------------------------------------ what a row has to have

/// Calls `act` with each node and condition.
template <class Act>
static void forEachNode(const std::vector<NodeDefinition>& nodes, const Act& act) {
    for (const NodeDefinition& node : nodes) {
        act(node);
        forEachNode(node.conditions, act);
        forEachNode(node.children, act);
    }
}
std::map<int32_t, TreeRequirements> treeRequirements() {
    std::map<int32_t, TreeRequirements> all;
    for (auto& [id, plan] : treeTemplates()) {
        if (plan.nodes.empty()) read(plan);
        TreeRequirements& needs = all[id];
        bool strikesFromAfar = false;
        forEachNode(plan.nodes, [&](const NodeDefinition& node) {
            if (node.type == "UnitUseSkill") needs.skillCount = std::max(needs.skillCount, toInt(parseNumber(node.argument("skillIndex"))) + 1);
            if (node.type == "CheckReachTarget" && node.argument("distance") == "attackDis") strikesFromAfar = true;
            if (node.type == "CheckReachPos" && node.argument("pos") == "targetPos") needs.stopDistance = parseNumber(node.argument("distance"));
        });
        if (needs.skillCount != 1 || !strikesFromAfar) needs.stopDistance = 0;  // with several it is one of them that has to reach him
    }
    return all;
}

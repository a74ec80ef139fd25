/*
 * Compiles each script with Lua, reads the dumped byte code back, collects the names that the
 * script reads and those that it defines, and reports reads that no definition matches. add()
 * stores the reads per module but the definitions in sets shared by all modules, so findErrors()
 * has to wait for the last add(). ChunkReader turns a dump into a tree of functions, addFunction()
 * walks that tree, and ProgramNames supplies what the engine, the bound classes and the network
 * messages define. Missing modules end the checks early, and findCircle() relies on that.
 */
#include "content_builder/script_checker.h"

#include <fmt/format.h>
#include <fmt/ranges.h>
#include <google/protobuf/descriptor.h>

#include <lua.hpp>

#include <algorithm>
#include <cstring>
#include <memory>
#include <regex>

#include "net/message.pb.h"
#include "platform/class_binding.h"
#include "platform/class_registry.h"
#include "platform/scripts/script.h"

// The names come from the compiled scripts: only the compiler knows which names are local variables. The format of its output and
// the numbers of the instructions are those of Lua 5.4.
static_assert(LUA_VERSION_NUM == 504);

/// A compiled function.
struct ScriptChecker::Function {
    // Lua 5.4 packs an instruction from the lowest bit: 7 bits of code, 8 of a, 1 of k, 8 of b, 8
    // of c. bx takes the 17 bits of k, b and c together. For 50462862, code() is 14, a() 1, b() 2
    // and c() 3.
    struct Instruction {
        uint32_t bits;
        int line;
        int code() const { return static_cast<int>(bits & 0x7F); }
        size_t a() const { return bits >> 7 & 0xFF; }
        bool k() const { return bits >> 15 & 1; }  ///< true if c is a constant and not a register
        size_t b() const { return bits >> 16 & 0xFF; }
        size_t c() const { return bits >> 24; }
        size_t bx() const { return bits >> 15; }
    };
    bool isMain = false;  ///< the code of the file outside of all its functions
    std::vector<Instruction> instructions;
    std::vector<std::string> constants;  ///< empty for those that are no strings
    std::vector<std::string> upvalues;
    std::vector<Function> functions;
};

namespace {
// Numbers of instructions that use names and other strings.
enum { LoadConstant = 3, GetFromUpvalue = 11, GetField = 14, SetInUpvalue = 15, SetAtKey = 16, SetAtIndex = 17, SetField = 18,
       GetMethod = 20, CompareConstant = 60, Call = 68, ReturnCall = 69 };

/// Reads the output of `lua_dump`.
class ChunkReader {
   public:
    explicit ChunkReader(const std::string& chunk) : mAt(chunk.data()) {
        // The header of Lua 5.4 has 31 bytes if integers and floats have eight; one more byte has
        // the number of upvalues of the main function.
        constexpr size_t HeaderSize = 32;
        mAt += HeaderSize;
    }
    template <class Function>
    Function readFunction(bool isMain) {
        // The parts follow each other without marks between them, so each must be read or skipped
        // in exactly this order, even if nothing uses it.
        Function function;
        function.isMain = isMain;
        readString();  // the file
        int line = static_cast<int>(readSize());
        readSize();  // the last line
        mAt += 3;    // number of parameters, and so on
        function.instructions.resize(readSize());
        for (auto& instruction : function.instructions) instruction.bits = read<uint32_t>();
        function.constants.resize(readSize());
        for (std::string& constant : function.constants) constant = readConstant();
        function.upvalues.resize(readSize());
        mAt += 3 * function.upvalues.size();
        function.functions.resize(readSize());
        for (auto& inner : function.functions) inner = readFunction<Function>(false);

        // Each instruction has the difference to the line before, or a mark if the next absolute line holds.
        constexpr int8_t IsAbsolute = -128;
        // readSize() moves mAt, so the start of the bytes is computed first, past the size itself.
        // The next line relies on C++ evaluating the right side of += before it reads mAt.
        const auto* const changes = reinterpret_cast<const int8_t*>(mAt + sizeOfSize());
        mAt += readSize();
        std::vector<int> absoluteLines(readSize());
        for (int& absolute : absoluteLines) {
            readSize();  // the instruction
            absolute = static_cast<int>(readSize());
        }
        auto nextAbsolute = absoluteLines.begin();
        for (size_t i = 0; i < function.instructions.size(); ++i)
            function.instructions[i].line = line = changes[i] == IsAbsolute ? *nextAbsolute++ : line + changes[i];
        for (size_t locals = readSize(); locals > 0; --locals) {
            readString();
            readSize();
            readSize();
        }
        readSize();  // the number of upvalues again
        for (std::string& upvalue : function.upvalues) upvalue = readString();
        return function;
    }

   private:
    template <class T>
    T read() {
        T value;
        std::memcpy(&value, mAt, sizeof value);
        mAt += sizeof value;
        return value;
    }
    /// Reads seven bits from each byte. The last byte has the highest bit.
    size_t readSize() {
        // The highest bits come first: 300 is stored as 0x02 0xAC, which gives 2 * 128 + 44.
        size_t size = 0;
        for (unsigned char byte = 0; !(byte & 0x80);) {
            byte = read<unsigned char>();
            size = size << 7 | (byte & 0x7F);
        }
        return size;
    }
    size_t sizeOfSize() const {
        size_t count = 1;
        while (!(mAt[count - 1] & 0x80)) ++count;
        return count;
    }
    std::string readString() {
        // The stored number is the length plus one: "abc" has a 4 and then three bytes. A missing
        // text and an empty one both give an empty string.
        const size_t size = readSize();  // 0: none
        std::string text(mAt, size > 0 ? size - 1 : 0);
        mAt += text.size();
        return text;
    }
    std::string readConstant() {
        enum { Integer = 0x03, ShortString = 0x04, Float = 0x13, LongString = 0x14 };
        const auto type = read<unsigned char>();
        if (type == ShortString || type == LongString) return readString();
        // Nil and booleans have no bytes after their type. Numbers are skipped, but their empty
        // text keeps its place in the list, because instructions refer to constants by index.
        if (type == Integer || type == Float) mAt += 8;
        return {};
    }

    const char* mAt;
};

/// Adds the string keys of the table on top of the stack and of all tables that can be reached from it.
void addKeys(lua_State* L, std::set<const void*>& visited, std::set<std::string>& names) {
    if (lua_getmetatable(L, -1)) {
        addKeys(L, visited, names);
        lua_pop(L, 1);
    }
    // C functions can hold tables in their upvalues, which no table lists. After the last upvalue
    // lua_getupvalue() returns null and pushes nothing, so the loop leaves the stack balanced.
    for (int i = 1; lua_iscfunction(L, -1) && lua_getupvalue(L, -1, i); ++i) {
        addKeys(L, visited, names);
        lua_pop(L, 1);
    }
    if (!lua_istable(L, -1) || !visited.insert(lua_topointer(L, -1)).second) return;
    // Each level of nested tables leaves a key and a value on the stack, more than the slots that
    // Lua grants by default.
    luaL_checkstack(L, 8, nullptr);
    for (lua_pushnil(L); lua_next(L, -2); lua_pop(L, 1)) {
        // The type is tested first because lua_tostring() would turn a number into a text in
        // place, and lua_next() would then lose its position.
        if (lua_type(L, -2) == LUA_TSTRING) names.insert(lua_tostring(L, -2));
        addKeys(L, visited, names);
    }
}

/// The names that the program defines for scripts.
struct ProgramNames {
    std::set<std::string> globals, members{"Count", "Length"};  // the size of a list
    ScriptEngine engine;

    ProgramNames() {
        lua_State* const L = engine.state();
        lua_pushglobaltable(L);
        for (lua_pushnil(L); lua_next(L, -2); lua_pop(L, 1)) globals.insert(lua_tostring(L, -2));
        lua_pushvalue(L, LUA_REGISTRYINDEX);
        std::set<const void*> visited;
        addKeys(L, visited, members);
        lua_settop(L, 0);
        for (const Class* type : allClasses())
            for (const Member& member : type->members) members.insert(member.name);
        const google::protobuf::FileDescriptor& messages = *msg::cLogin::descriptor()->file();
        for (int i = 0; i < messages.message_type_count(); ++i)
            for (int j = 0; j < messages.message_type(i)->field_count(); ++j) {
                std::string name = messages.message_type(i)->field(j)->name();
                members.insert(name);
                // Both spellings count: a field `level` adds `level` and `Level`.
                name[0] = static_cast<char>(std::toupper(static_cast<unsigned char>(name[0])));
                members.insert(name);
            }
    }
    /// Returns whether scripts can use `type.name`. Nested classes and enumerations are members, too.
    bool hasMember(const Class& type, const std::string& name) const {
        // Looks in the global table with the name of the class first. The raw access runs no
        // metamethods, so what an `__index` would supply is not found here; type.find() covers the
        // members of the class.
        lua_getglobal(engine.state(), type.name.c_str());
        lua_pushstring(engine.state(), name.c_str());
        const bool isInTable = lua_rawget(engine.state(), -2) != LUA_TNIL;
        lua_settop(engine.state(), 0);
        return isInTable || type.find(name);
    }
};
}  // namespace

void ScriptChecker::add(const std::string& module, const std::string& file, const std::string& source) {
    // The entry exists before the script is compiled, so a module that fails to compile still
    // counts as present when others require it.
    Script& script = mScripts[module];
    script.file = file;
    const std::unique_ptr<lua_State, decltype(&lua_close)> state(luaL_newstate(), &lua_close);
    if (luaL_loadbufferx(state.get(), source.data(), source.size(), file.c_str(), "t") != LUA_OK) return;
    std::string chunk;
    const auto append = [](lua_State*, const void* bytes, size_t size, void* into) {
        static_cast<std::string*>(into)->append(static_cast<const char*>(bytes), size);
        return 0;
    };
    // The last argument keeps the debug information, from which the lines and the names of
    // upvalues are read.
    lua_dump(state.get(), append, &chunk, false);
    addFunction(ChunkReader(chunk).readFunction<Function>(true), script);
    // Inner functions are walked after the code around them, so uses are not in the order of
    // lines. Since findErrors() reports a message once for each script, sorting makes it name the
    // first line.
    for (std::vector<Use>* uses : {&script.globals, &script.members}) std::ranges::stable_sort(*uses, {}, &Use::line);

    // Comments name optional members, which a game need not define.
    static const std::regex comment("--.*"), word("\\w+");
    for (std::sregex_iterator found(source.begin(), source.end(), comment), end; found != end; ++found) {
        const std::string text = found->str();
        for (std::sregex_iterator name(text.begin(), text.end(), word); name != end; ++name) mNames.insert(name->str());
    }
}

// Reads go to the lists of `script`, where findErrors() checks them; definitions and strings go to
// mGlobals and mNames, which excuse reads in every script.
void ScriptChecker::addFunction(const Function& function, Script& script) {
    const auto constant = [&](size_t index) {
        return index < function.constants.size() ? function.constants[index] : std::string();
    };
    // Lua compiles a global `x` as `_ENV.x`, with `_ENV` as an upvalue. Another upvalue is a local
    // variable of an outer function, so its keys are members.
    const auto isGlobal = [&](size_t upvalue) { return function.upvalues[upvalue] == "_ENV"; };
    /// Returns the name of the global variable whose member the instruction `i` reads, or an empty text.
    const auto ownerOf = [&](size_t i) {
        // `Hero.Create` loads `Hero` into a register and reads `Create` from the same register in
        // the next instruction, which gives the owner `Hero`. The first instruction has none
        // before it.
        if (i == 0) return std::string();
        const auto &before = function.instructions[i - 1], &at = function.instructions[i];
        const bool isOwner = before.code() == GetFromUpvalue && isGlobal(before.b()) && before.a() == at.b();
        return isOwner ? constant(before.c()) : std::string();
    };
    for (size_t i = 0; i < function.instructions.size(); ++i) {
        const auto& at = function.instructions[i];
        switch (at.code()) {
            case GetFromUpvalue:
                (isGlobal(at.b()) ? script.globals : script.members).push_back({constant(at.c()), at.line});
                break;
            case GetField: script.members.push_back({constant(at.c()), at.line, ownerOf(i)}); break;
            // Without k, c is the number of a register and must not be used as an index of
            // constants.
            case GetMethod:
                if (at.k()) script.members.push_back({constant(at.c()), at.line, ownerOf(i)});
                break;
            case SetInUpvalue: (isGlobal(at.a()) ? mGlobals : mNames).insert(constant(at.b())); break;
            case SetField: mNames.insert(constant(at.b())); break;
            // A string may later serve as a key, as in `t[name]`, so each one that is loaded
            // counts as a defined name.
            case LoadConstant: mNames.insert(constant(at.bx())); break;
            case CompareConstant: mNames.insert(constant(at.b())); break;
            default: break;
        }
        // Relies on the four numbers from SetInUpvalue to SetField being consecutive. With k the
        // stored value is a constant: `t.kind = "boss"` also adds `boss`.
        const bool setsItem = at.code() >= SetInUpvalue && at.code() <= SetField;
        if (setsItem && at.k()) mNames.insert(constant(at.c()));
        // require "a module"
        if ((at.code() == Call || at.code() == ReturnCall) && i >= 2 && function.instructions[i - 1].code() == LoadConstant) {
            const auto& callee = function.instructions[i - 2];
            if (callee.code() != GetFromUpvalue || constant(callee.c()) != "require") continue;
            const std::string module = constant(function.instructions[i - 1].bx());
            script.modules.push_back({module, at.line});
            // Requiring inside a function is left out, as it can wait until loading is over; that
            // is why findCircle() accepts it.
            if (function.isMain) script.modulesAtStart.insert(module);
        }
    }
    for (const Function& inner : function.functions) addFunction(inner, script);
}

std::vector<std::string> ScriptChecker::findErrors() const {
    const ProgramNames program;
    std::vector<std::string> errors;
    std::set<std::string> reported;
    const auto report = [&](const Script& script, const Use& use, const std::string& message) {  // once for each script
        if (reported.insert(script.file + message).second)
            errors.push_back(fmt::format("{}:{}: {}", script.file, use.line, message));
    };
    for (const auto& [module, script] : mScripts)
        for (const Use& use : script.modules)
            if (!mScripts.contains(use.name)) report(script, use, "there is no module " + use.name);
    if (!errors.empty()) return errors;  // the missing modules may define the names below
    for (const auto& [module, script] : mScripts) {
        for (const Use& use : script.globals)
            if (!mGlobals.contains(use.name) && !program.globals.contains(use.name))
                report(script, use, "there is no variable " + use.name +
                                        "; it may be misspelt, or lack a `local` or `require` above");
        for (const Use& use : script.members) {
            // A member read directly from a class of the program must belong to that class, even
            // if something else has the same name. For other reads the table is unknown, so a name
            // defined anywhere is enough.
            const Class* const owner = findClass(use.owner);
            if (owner && !program.hasMember(*owner, use.name))
                report(script, use,
                       fmt::format("the program's class {} has no {}; one of them is misspelt, or {} lacks a `require` above",
                                   use.owner, use.name, use.owner));
            else if (!mNames.contains(use.name) && !mGlobals.contains(use.name) && !program.members.contains(use.name))
                report(script, use, "nothing has a field or function " + use.name + "; it may be misspelt");
        }
    }
    if (const std::string circle = findCircle(); !circle.empty()) errors.push_back(circle);
    return errors;
}

/// Returns an error if modules require each other while they load, which would never end. Names the shortest circle.
std::string ScriptChecker::findCircle() const {
    std::set<std::string> checked;
    std::vector<std::string> path, shortest;
    const std::function<void(const std::string&)> visit = [&](const std::string& module) {
        const auto start = std::ranges::find(path, module);
        if (start != path.end()) {
            // With the path main, a, b and a `require` of a, the circle is a, b: it starts where
            // the module stands in the path, so main is not part of it. Of two equally long
            // circles the first stays.
            if (shortest.empty() || path.end() - start < std::ssize(shortest)) shortest.assign(start, path.end());
            return;
        }
        if (checked.contains(module)) return;
        path.push_back(module);
        // at() would throw for an unknown module, but findErrors() has returned by then if one is
        // missing.
        for (const std::string& required : mScripts.at(module).modulesAtStart) visit(required);
        path.pop_back();
        checked.insert(module);
    };
    for (const auto& [module, script] : mScripts) visit(module);
    if (shortest.empty()) return {};
    return fmt::format("{}: requires itself: {} > {}; one of these modules must call `require` inside a function",
                       mScripts.at(shortest.front()).file, fmt::join(shortest, " > "), shortest.front());
}

#pragma once
#include <functional>
#include <map>
#include <set>
#include <string>
#include <vector>

/// Checks what the scripts of a game refer to, also in branches that rarely run: modules, global variables, and members of tables
/// and objects.
class ScriptChecker {
   public:
    /// Adds a script without syntax errors. `module` is its name for `require`, `file` its name in errors.
    void add(const std::string& module, const std::string& file, const std::string& source);
    /// Returns an error for each name that nothing defines, neither the program nor any script, and for modules that require
    /// each other. Call it after adding all scripts.
    std::vector<std::string> findErrors() const;

   private:
    struct Use {
        std::string name;
        int line;
        std::string owner = {};  ///< the global variable that has the member, if it is a member of one
    };
    struct Script {
        std::string file;
        std::vector<Use> globals, members, modules;
        std::set<std::string> modulesAtStart;  ///< required while the module loads, not only when one of its functions runs
    };
    struct Function;
    void addFunction(const Function& function, Script& script);
    std::string findCircle() const;

    std::map<std::string, Script> mScripts;  // by module
    std::set<std::string> mGlobals, mNames;  // that scripts define; mNames also has all strings and the words of comments
};

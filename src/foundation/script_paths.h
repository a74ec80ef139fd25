#pragma once
#include <string>
#include <string_view>

// The file paths of script modules, shared by client and content builder. The last part of a module's name is
// scrambled: each byte is reduced by the build setting `scrambleShift`, and by one more if the byte, as a signed
// number, is below `scrambleLimit`.

/// Returns the path of a module's file in the scripts folder: for "logic.main", "logic/" with the scrambled "main" and
/// the extension. A name that leads out of the folder gives a path that `isSafePath` rejects.
std::string scriptPath(std::string_view module, std::string_view extension = ".xxx");

/// Returns the path of the module's source file, for error messages: "logic/main.lua".
std::string scriptSourcePath(std::string_view module);

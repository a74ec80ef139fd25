#pragma once
#include <string>
#include <string_view>

// Under which names the scripts' files lie, shared by the client and the packer. The last part of a module's name is
// scrambled: each of its bytes goes down by the build setting `scrambleShift`, and by one more where the byte, read as
// a signed number, is below `scrambleLimit`.

std::string scrambledName(std::string_view name);

/// The file of a module, relative to the scripts' folder: "logic.main" is "logic/", the scrambled "main" and the
/// extension. A name that steps out of the folder gives a path that `isSafePath` refuses.
std::string scriptPath(std::string_view module, std::string_view extension = ".xxx");

/// The same file as its author knows it, for error lines: "logic/main.lua".
std::string scriptSourcePath(std::string_view module);

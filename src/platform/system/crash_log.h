#pragma once
#include <string>

/// Makes crashes visible in the log: when the program crashes, the signal and the call stack are appended to `logFile`. For each
/// address in brackets, `addr2line -Cfe PROGRAM ADDRESS` prints the function, with a PROGRAM of the same build that has debug
/// information.
void logCrashes(const std::string& logFile);

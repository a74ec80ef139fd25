#pragma once
#include <functional>
#include <string>
#include <vector>

/// A path from the folder of this program; the others were built there, too.
std::string pathBesideProgram(const std::string& name);

/// Another program that runs beside this one and ends with it. Its arguments reach it as they are, no shell reads them.
class Process {
   public:
    /// `command` is the program's path and its arguments. Throws an IoError when it cannot be started.
    explicit Process(const std::vector<std::string>& command);
    Process(Process&& other) noexcept;
    ~Process();

    /// The next line that it prints; empty once it prints no more.
    std::string readLine();
    int wait();  ///< for its end; gives its status
    int id() const { return mId; }

   private:
    int mId, mOutput;
};

/// Starts a program that goes on by itself, also when this one ends. Throws an IoError when it cannot be started. The loop tells `done`
/// whether it went well: it has ended without a fault, or still runs after two seconds.
void startDetached(const std::vector<std::string>& command, std::function<void(bool isFine)> done);

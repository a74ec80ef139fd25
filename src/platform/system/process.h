#pragma once
#include <functional>
#include <string>
#include <vector>

/// Returns the path of a file in this program's folder, where the other programs and libraries of the project are.
std::string pathBesideProgram(const std::string& name);

/// A child process that ends with this one, also if this one is
/// killed. Its arguments are passed unchanged, without a shell.
class Process {
   public:
    /// `command` is the program's path and its arguments. Throws an IoError if the program cannot be started.
    explicit Process(const std::vector<std::string>& command);
    Process(Process&& other) noexcept;
    ~Process();  ///< terminates the process and waits for its end

    /// Waits for the next line of its standard output. Returns an empty string for an empty line and at the end.
    std::string readLine();
    int wait();  ///< waits for the end of the process and returns its exit status
    int id() const { return mId; }

   private:
    int mId, mOutput;  // process id, 0 once it has ended; file descriptor
};

/// Continues this process with another program. Child processes keep running, and end with it. Throws an IoError if the program
/// cannot be started.
[[noreturn]] void replaceProgram(const std::vector<std::string>& command);

/// Starts a program that outlives this one. Throws an IoError if it cannot be started. `done` is called by the frame
/// loop, with true if the program exited with status 0 or still runs after two seconds.
void startDetached(const std::vector<std::string>& command, std::function<void(bool isSuccess)> done);

#pragma once
#include <functional>
#include <string>
#include <string_view>

/// The program's log. All functions can be called from any thread.
enum class LogLevel { Info, Warning, Error };

void writeLog(LogLevel level, std::string_view line);
inline void logInfo(std::string_view line) { writeLog(LogLevel::Info, line); }
inline void logWarning(std::string_view line) { writeLog(LogLevel::Warning, line); }
inline void logError(std::string_view line) { writeLog(LogLevel::Error, line); }

/// Writes all further lines to a new file; the terminal then shows warnings and errors only. The previous log is kept:
/// "log.txt" becomes "log-before.txt". Logs an error if the file cannot be written.
void openLogFile(const std::string& path);

/// Calls `action` and returns true. If it throws, logs the error after `where` and returns false. An error that repeats
/// is logged at most once a second.
bool tryRun(std::string_view where, const std::function<void()>& action);

/// Logs an error that can repeat every frame: at most one line a second for each `key`, with the number of suppressed
/// ones. Without a key, the line itself is the key.
void logErrorThrottled(std::string_view line, std::string_view key = {});

/// Passes every log line to `listener` as well, until it is destroyed. Tests read the log with it.
class LogListener {
   public:
    using Function = std::function<void(LogLevel, std::string_view)>;
    explicit LogListener(Function listener);
    ~LogListener();
    LogListener(const LogListener&) = delete;
    LogListener& operator=(const LogListener&) = delete;

   private:
    Function mListener;
};

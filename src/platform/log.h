#pragma once
#include <functional>
#include <string>
#include <string_view>

/// The log of the platform layer. Any thread may write; lines never mix.
enum class LogLevel { Info, Warning, Error };

void writeLog(LogLevel level, std::string_view line);
inline void logInfo(std::string_view line) { writeLog(LogLevel::Info, line); }
inline void logWarning(std::string_view line) { writeLog(LogLevel::Warning, line); }
inline void logError(std::string_view line) { writeLog(LogLevel::Error, line); }

/// From now on everything goes into this file, made anew, and the terminal gets warnings and errors alone.
void openLogFile(const std::string& path);

/// Runs `act`; what it throws becomes one error line that begins with `where`. Errors that repeat every frame are
/// written once a second at most. True when nothing was thrown.
bool tryRun(std::string_view where, const std::function<void()>& act);

/// Writes an error that may come back every frame: at most one line a second for the same `what`, with the number left
/// out. By default the whole line is what makes it the same.
void logErrorThrottled(std::string_view line, std::string_view what = {});

/// Also hands every line to `listener` as long as this lives; tests read the log with it.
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

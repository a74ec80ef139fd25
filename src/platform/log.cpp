#include "platform/log.h"

#include <spdlog/sinks/basic_file_sink.h>
#include <spdlog/sinks/stdout_color_sinks.h>
#include <spdlog/spdlog.h>

#include <chrono>
#include <filesystem>
#include <mutex>
#include <unordered_map>
#include <vector>

#include "platform/scripts/report_error.h"

namespace {
struct State {
    std::recursive_mutex lock;  // listeners can log, too
    std::vector<const LogListener::Function*> listeners;
    struct Throttle {
        std::chrono::steady_clock::time_point lastWritten;
        int suppressed = 0;
    };
    std::unordered_map<std::string, Throttle> repeats;
    std::string filePath;  // empty: no file
    size_t fileSize = 0;   // bytes of text in the file
};

State& state() {
    static auto& s = *new State;  // never destroyed: static destructors can still log
    return s;
}

constexpr const char* Pattern = "%T.%e %^%L%$ %v";

spdlog::logger& output() {
    static spdlog::logger& logger = []() -> spdlog::logger& {
        auto* newLogger = new spdlog::logger("log", std::make_shared<spdlog::sinks::stderr_color_sink_mt>());
        newLogger->set_pattern(Pattern);
        return *newLogger;
    }();
    return logger;
}
}  // namespace

/// Renames the log of the previous run: "log.txt" becomes "log-before.txt".
static void keepPreviousLog(const std::filesystem::path& file) {
    std::error_code ignored;  // there is none at the first start
    std::filesystem::rename(file, file.parent_path() / (file.stem().string() + "-before" + file.extension().string()), ignored);
}

void openLogFile(const std::string& path) {
    std::lock_guard hold(state().lock);
    state().fileSize = 0;
    const bool isOpen = tryRun("cannot write the log file", [&] {
        keepPreviousLog(path);
        const auto file = std::make_shared<spdlog::sinks::basic_file_sink_mt>(path, true);
        file->set_pattern(fmt::format("%Y-%m-%d {}", Pattern));  // a game may stay open for days
        output().sinks().resize(1);  // the terminal
        output().sinks().push_back(file);
        output().flush_on(spdlog::level::info);  // the last lines before a crash matter most
        state().filePath = path;
    });
    if (isOpen) output().sinks().front()->set_level(spdlog::level::warn);
}

/// Makes control characters visible, except tabs and line breaks: lines contain texts of servers, which must not control the
/// terminal.
static std::string escapeControls(std::string_view line) {
    std::string escaped;
    for (size_t i = 0; i < line.size(); ++i) {
        const auto byte = static_cast<uint8_t>(line[i]), next = static_cast<uint8_t>(i + 1 < line.size() ? line[i + 1] : 0);
        if ((byte < 0x20 && byte != '\t' && byte != '\n') || byte == 0x7F)
            escaped += fmt::format("\\x{:02X}", byte);
        else if (byte == 0xC2 && next >= 0x80 && next < 0xA0)  // U+0080 to U+009F
            escaped += fmt::format("\\u{:04X}", line[++i] & 0xFF);
        else
            escaped += line[i];
    }
    return escaped;
}

void writeLog(LogLevel level, std::string_view text) {
    constexpr size_t MaxFileSize = size_t{64} << 20;  // bytes
    const std::string line = escapeControls(text);
    std::lock_guard hold(state().lock);
    if (!state().filePath.empty() && (state().fileSize += line.size()) > MaxFileSize) openLogFile(state().filePath);
    const auto severity = level == LogLevel::Error ? spdlog::level::err
                          : level == LogLevel::Warning ? spdlog::level::warn
                                                       : spdlog::level::info;
    output().log(severity, "{}", line);
    for (size_t i = 0; i < state().listeners.size(); ++i) (*state().listeners[i])(level, line);
}

void logErrorThrottled(std::string_view line, std::string_view key) {
    std::lock_guard hold(state().lock);
    auto& repeats = state().repeats;
    if (repeats.size() > 1000) repeats.clear();
    const auto now = std::chrono::steady_clock::now();
    const auto [found, isNew] = repeats.try_emplace(std::string(key.empty() ? line : key));
    auto& repeat = found->second;
    if (!isNew && now - repeat.lastWritten < std::chrono::seconds(1)) {
        ++repeat.suppressed;
        return;
    }
    const int suppressed = std::exchange(repeat.suppressed, 0);
    repeat.lastWritten = now;
    logError(suppressed ? fmt::format("{} ({} more suppressed)", line, suppressed) : std::string(line));
}

bool tryRun(std::string_view where, const std::function<void()>& action) {
    try {
        action();
        return true;
    } catch (const std::exception& error) {
        logErrorThrottled(fmt::format("{}: {}", where, error.what()));
        reportScriptError(error);
        return false;
    }
}

LogListener::LogListener(Function listener) : mListener(std::move(listener)) {
    std::lock_guard hold(state().lock);
    state().listeners.push_back(&mListener);
    state().repeats.clear();  // a new listener receives every error, even if it was logged a moment ago
}

LogListener::~LogListener() {
    std::lock_guard hold(state().lock);
    std::erase(state().listeners, &mListener);
}

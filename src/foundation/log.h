#pragma once
#include <string>
#include <type_traits>

#include "platform/log.h"
#include "platform/value.h"

/// Writes log lines: `e` errors, `w` warnings, `d` information. Joins the items without separators; null adds nothing.
struct Log {
    template <class... A>
    static void e(const A&... items) {
        logError(join(items...));
    }
    template <class... A>
    static void w(const A&... items) {
        logWarning(join(items...));
    }
    template <class... A>
    static void d(const A&... items) {
        logInfo(join(items...));
    }
    template <class... A>
    static std::string join(const A&... items) {
        std::string line;
        (append(line, items), ...);
        return line;
    }

   private:
    template <class T>
    static void append(std::string& line, const T& item) {
        if constexpr (std::is_null_pointer_v<T>)
            return;
        else if constexpr (std::is_same_v<T, const char*>)
            line += item ? item : "";
        else if constexpr (std::is_same_v<T, Args>)
            for (const Value& value : item) line += toText(value);
        else if constexpr (std::is_convertible_v<T, std::string_view>)
            line += std::string_view(item);
        else if constexpr (std::is_integral_v<T> && !std::is_same_v<T, bool>)
            line += std::to_string(item);
        else
            line += toText(Value(item));
    }
};

#include "config/cell_parser.h"

#include <locale.h>

#include <algorithm>
#include <charconv>
#include <cmath>
#include <limits>

#include "platform/files/json.h"
#include "platform/math.h"
#include "platform/text.h"

namespace {
bool isDigit(char c) { return c >= '0' && c <= '9'; }

/// The fast path for numbers in simple notation, which nearly all cells have. Parses one at `at` and returns the
/// position behind it, or null if the full parser is needed.
template <class T>
const char* parseSimpleNumber(const char* at, const char* end, T& into) {
    const char* digit = at != end && *at == '-' ? at + 1 : at;
    if (digit == end || !isDigit(*digit)) return nullptr;
    if constexpr (std::is_same_v<T, int32_t>) {  // the most frequent type; 9 digits cannot overflow
        const char* const last = digit + std::min<ptrdiff_t>(end - digit, 9);
        int32_t value = 0;
        const char* next = digit;
        while (next != last && isDigit(*next)) value = value * 10 + (*next++ - '0');
        if (next == end || !isDigit(*next)) {
            into = digit == at ? value : -value;
            return next;
        }
    }
    const auto [rest, error] = std::from_chars(at, end, into);
    return error == std::errc() ? rest : nullptr;
}

template <class T>
T parseInteger(std::string_view text) {
    text = trimmed(text);
    if (text.starts_with('+') && !text.starts_with("+-")) text.remove_prefix(1);
    T value{};
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), value);
    if (error == std::errc::invalid_argument || end != text.data() + text.size()) throw FormatError("is not an integer");
    if (error != std::errc()) throw FormatError("is out of range");
    return value;
}

float parseFloat(std::string_view text) {
    text = trimmed(text);
    std::string simple;  // without thousands separators
    size_t at = 0;
    const auto acceptAny = [&](std::string_view letters) {
        if (at < text.size() && letters.find(text[at]) != letters.npos) simple += text[at++];
    };
    const auto acceptDigits = [&](bool grouped) {
        size_t count = 0;
        for (; at < text.size(); ++at)
            if (isDigit(text[at]))
                simple += text[at], ++count;
            else if (!grouped || count == 0 || text[at] != ',')
                break;
        return count;
    };
    acceptAny("+-");
    size_t digits = acceptDigits(true);
    if (at < text.size() && text[at] == '.') {
        acceptAny(".");
        digits += acceptDigits(false);
    }
    if (digits > 0 && at < text.size() && (text[at] == 'e' || text[at] == 'E')) {
        acceptAny("eE");
        acceptAny("+-");
        digits = acceptDigits(false);
    }
    if (digits == 0 || at != text.size()) throw FormatError("is not a number");
    static const locale_t cLocale = newlocale(LC_ALL_MASK, "C", nullptr);
    const float value = strtof_l(simple.c_str(), nullptr, cLocale);
    if (std::isinf(value)) throw FormatError("is out of range");
    return value;
}

template <class T>
void parseNumber(std::string_view cell, T& into) {
    const char* end = cell.data() + cell.size();
    if (cell.empty())
        into = 0;
    else if (parseSimpleNumber(cell.data(), end, into) == end)
        return;
    else if constexpr (std::is_same_v<T, float>)
        into = parseFloat(cell);
    else
        into = parseInteger<T>(cell);
}

void setRounded(double value, int32_t& into) {
    value = roundEven(value);
    if (!(std::abs(value) <= std::numeric_limits<int32_t>::max()) && value != std::numeric_limits<int32_t>::min())
        throw FormatError("contains a number out of range");
    into = static_cast<int32_t>(value);
}
void setRounded(double value, float& into) {
    if (!(std::abs(value) <= std::numeric_limits<float>::max())) throw FormatError("contains a number out of range");
    into = static_cast<float>(value);
}

template <class T>
void setElement(const Value& element, T& into) {
    if (element.isNull()) return;
    if (const auto* flag = std::get_if<bool>(&element.data)) {
        into = *flag;
    } else if (const auto* text = std::get_if<std::string>(&element.data)) {
        if (text->empty()) throw FormatError("contains an empty string");
        parseNumber(*text, into);
    } else if (std::get_if<int64_t>(&element.data) || std::get_if<double>(&element.data)) {
        setRounded(numberOf(element), into);
    } else {
        throw FormatError("contains other values than numbers");
    }
}

/// The fast path for lists like "[1,2,3]", without a tree of JSON values. Returns false if the full parser is needed.
template <class T>
bool parseSimpleList(std::string_view cell, std::vector<T>& into) {
    const char *at = cell.data(), *end = at + cell.size();
    if (cell == "[]") return true;
    if (cell.size() < 3 || *at != '[') return false;
    into.reserve(static_cast<size_t>(std::ranges::count(cell, ',')) + 1);
    do {
        at = parseSimpleNumber(at + 1, end, into.emplace_back());
    } while (at && at != end && *at == ',');
    return at && at + 1 == end && *at == ']';
}

Value::List parseJsonList(std::string_view cell) {
    const Value all = parseJson(cell, "is not a list");
    const auto* list = std::get_if<Value::List>(&all.data);
    if (!list) throw FormatError("is not a list");
    return *list;
}

/// Allocates lists in blocks, because tables have thousands of them. A block is freed with the last of its lists.
template <class T>
std::shared_ptr<std::vector<T>> allocateList() {
    constexpr size_t ListsPerBlock = 64;
    static std::shared_ptr<std::vector<T>[]> block;
    static size_t used = ListsPerBlock;
    if (used == ListsPerBlock) {
        block = std::make_shared<std::vector<T>[]>(ListsPerBlock);
        used = 0;
    }
    return {block, &block[used++]};
}

template <class T>
void parseList(std::string_view cell, std::shared_ptr<std::vector<T>>& into) {
    auto list = allocateList<T>();
    if (!parseSimpleList(cell, *list)) {
        const auto elements = parseJsonList(cell);
        list->assign(elements->size(), T{});
        for (size_t i = 0; i < elements->size(); ++i) setElement((*elements)[i], (*list)[i]);
    }
    into = std::move(list);
}
}  // namespace

void parseCell(std::string_view cell, column::Int& into) { parseNumber(cell, into); }
void parseCell(std::string_view cell, column::Long& into) { parseNumber(cell, into); }
void parseCell(std::string_view cell, column::Float& into) { parseNumber(cell, into); }
void parseCell(std::string_view cell, column::Bool& into) { into = cell == "1"; }
void parseCell(std::string_view cell, column::Text& into) { into = std::string(cell); }
void parseCell(std::string_view cell, column::Ints& into) { parseList(cell, into); }
void parseCell(std::string_view cell, column::Floats& into) { parseList(cell, into); }
void parseCell(std::string_view cell, column::Objects& into) {
    parseJsonList(cell);  // reports an invalid list now instead of at its first use
    into = JsonList(std::string(cell));
}

const Value::List& JsonList::list() const {
    if (const auto* text = std::get_if<std::string>(&mData)) mData = parseJsonList(*text);
    return std::get<Value::List>(mData);
}

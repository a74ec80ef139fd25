#include "config/dfa_helper.h"

#include "config/config_reader.h"
#include "platform/class_binding.h"

namespace Dfa {
constexpr std::string_view Separator = "，";  // the only separator: line breaks are part of a word

void DfaHelper::initData() {
    const std::string list = readConfigFile("Sensitive.txt").value_or("");  // a damaged file throws: the old words stay
    mForbiddenWords.clear();
    std::set<std::string_view> all;
    for (size_t at = 0; at <= list.size();) {
        const size_t end = std::min(list.find(Separator, at), list.size());
        if (end > at) all.insert(std::string_view(list).substr(at, end - at));
        at = end + Separator.size();
    }
    // Sorted, a word precedes those that begin with it. These are left out, because the short word matches them, too.
    for (const std::string_view word : all) {
        const bool isCovered = !mForbiddenWords.empty() && word.starts_with(*mForbiddenWords.rbegin());
        if (!isCovered) mForbiddenWords.emplace_hint(mForbiddenWords.end(), word);
    }
}

bool DfaHelper::CheckBadWord(const std::string& text) const {
    // No word is a prefix of another. So only the last word that sorts before the remaining text can be at its start.
    for (std::string_view rest = text; !rest.empty(); rest.remove_prefix(1)) {
        const auto after = mForbiddenWords.upper_bound(rest);
        if (after != mForbiddenWords.begin() && rest.starts_with(*std::prev(after))) return true;
    }
    return false;
}

static ClassBinding<DfaHelper> dfaHelper("Dfa.DfaHelper", {
    {"GetInstance", property(&DfaHelper::GetInstance)},
    {"initData", &DfaHelper::initData},
    {"CheckBadWord", method([](DfaHelper& self, std::optional<std::string> text) {
         return text && self.CheckBadWord(*text);
     })},
});
}  // namespace Dfa

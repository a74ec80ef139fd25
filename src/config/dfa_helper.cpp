#include "config/dfa_helper.h"

#include "config/config_reader.h"
#include "platform/class_binding.h"

namespace Dfa {
constexpr std::string_view Separator = "，";  // nothing else parts the words, no line end either

void DfaHelper::initData() {
    const std::string list = readConfigFile("Sensitive.txt").value_or("");  // one that is broken throws, and the old words stay
    mForbiddenWords.clear();
    std::set<std::string_view> all;
    for (size_t at = 0; at <= list.size();) {
        const size_t end = std::min(list.find(Separator, at), list.size());
        if (end > at) all.insert(std::string_view(list).substr(at, end - at));
        at = end + Separator.size();
    }
    // Sorted, a word comes right before those that begin with it; the short one finds them all.
    for (const std::string_view word : all)
        if (mForbiddenWords.empty() || !word.starts_with(*mForbiddenWords.rbegin())) mForbiddenWords.emplace_hint(mForbiddenWords.end(), word);
}

bool DfaHelper::CheckBadWord(const std::string& text) const {
    // Whatever lies between a word and a text that begins with it begins with it too, so one word can fit each place.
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

#pragma once
#include <set>
#include <string>

#include "foundation/singleton.h"

namespace Dfa {
/// The profanity filter for texts that players enter, named after the automaton (DFA) that many such filters use. The
/// comparison is exact: upper and lower case or full-width letters are different characters.
class DfaHelper : public SingletonBase<DfaHelper> {
   public:
    /// Loads the list of forbidden words. If the file is missing, nothing is forbidden.
    void initData();
    bool CheckBadWord(const std::string& text) const;

   private:
    std::set<std::string, std::less<>> mForbiddenWords;  ///< no word is a prefix of another
};
}  // namespace Dfa

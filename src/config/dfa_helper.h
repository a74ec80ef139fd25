#pragma once
#include <set>
#include <string>

#include "foundation/singleton.h"

namespace Dfa {
/// Tells whether a text that a player wrote has a forbidden word in it. Letters count as they are: no other case, no
/// other width.
class DfaHelper : public SingletonBase<DfaHelper> {
   public:
    /// Reads the list anew. Without its file nothing is forbidden.
    void initData();
    bool CheckBadWord(const std::string& text) const;

   private:
    std::set<std::string, std::less<>> mForbiddenWords;  ///< none of them begins with another one
};
}  // namespace Dfa

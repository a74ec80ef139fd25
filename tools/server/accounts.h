#pragma once
#include <map>
#include <string>
#include <string_view>

#include "server/account.pb.h"

namespace server {

/// The players' files. A file is named after a digest of the login code and this folder's own salt: nothing that a
/// client sends gets into a path, and no file tells a code.
class AccountFiles {
   public:
    explicit AccountFiles(std::string folder);
    std::string nameFor(std::string_view code) const;
    /// All accounts by name. A damaged file is put aside with a log line.
    std::map<std::string, Account> load() const;
    void save(const std::string& name, const Account& account) const;
    void remove(const std::string& name) const;

   private:
    std::string pathOf(const std::string& name) const { return mFolder + "/" + name + ".json"; }
    std::string mFolder, mSalt;
};

}  // namespace server

#pragma once
#include <filesystem>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "server/account.pb.h"

namespace server {

/// The players' files. A file is named after a digest of the login code and this folder's own salt: nothing that a
/// client sends gets into a path, and no file tells a code.
class AccountFiles {
   public:
    explicit AccountFiles(std::string folder);
    std::string nameFor(std::string_view code) const;
    std::vector<std::string> names() const;
    bool has(const std::string& name) const;
    /// The account when its file is another than this object wrote or read last: people change files, too. A damaged
    /// one is put aside with a log line and gives nothing, as does one that is not there.
    std::optional<Account> readChanged(const std::string& name);
    void save(const std::string& name, const Account& account);
    void remove(const std::string& name);

   private:
    std::string pathOf(const std::string& name) const { return mFolder + "/" + name + ".json"; }
    std::string mFolder, mSalt;
    std::map<std::string, std::filesystem::file_time_type> mKnown;
};

}  // namespace server

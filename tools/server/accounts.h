#pragma once
#include <filesystem>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/files/storage.h"
#include "server/account.pb.h"

namespace server {

/// Reads and writes the account files of a folder, which no other server can use meanwhile. A file is named by a digest of the
/// login code and the folder's salt, so paths contain no input of clients and files do not reveal login codes.
class AccountFiles {
   public:
    explicit AccountFiles(const std::string& folder);
    std::string nameFor(std::string_view code) const;
    std::vector<std::string> names() const;
    /// Returns the account if its file has changed since this object last read or wrote it, because files can be edited by hand.
    /// Returns nothing for an unchanged, missing or damaged file; a damaged file is logged and renamed.
    std::optional<Account> readChanged(const std::string& name);
    void save(const std::string& name, const Account& account);  ///< writes the file if it has another content
    void remove(const std::string& name);

   private:
    std::string pathOf(const std::string& name) const { return mFolder + "/" + name + ".json"; }
    const std::string mFolder;
    const FolderLock mLock;
    std::string mSalt;
    std::map<std::string, std::filesystem::file_time_type> mFileTimes;  ///< of the last read or write, by name
};

}  // namespace server

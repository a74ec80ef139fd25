#pragma once
#include <cstdint>
#include <cstdio>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "server/account.pb.h"

namespace server {

/// Reads and writes the account files of a folder. A file is named by a digest of the login code and the folder's salt, so
/// paths contain no input of clients and files do not reveal login codes.
class AccountFiles {
   public:
    explicit AccountFiles(std::string folder);
    /// Lets other servers with the same folder wait. Hold it from reading an account until it is saved: otherwise one of two
    /// changes at the same time would be lost.
    class Lock {
       public:
        explicit Lock(const AccountFiles& files);
        Lock(const Lock&) = delete;
        ~Lock();

       private:
        const int mFile;
    };
    std::string nameFor(std::string_view code) const;
    std::vector<std::string> names() const;
    bool has(const std::string& name) const;
    /// Returns the account if its file has changed since this object last read or wrote it, because files can be edited by hand.
    /// Returns nothing for an unchanged, missing or damaged file; a damaged file is logged and renamed. Ignores unknown fields,
    /// which the account loses when it is saved, and keeps a copy of the file.
    std::optional<Account> readChanged(const std::string& name);
    /// Copies the file of an account that is about to lose data to NAME.json.before, with a number if that exists already.
    void keepCopy(const std::string& name, const std::string& reason) const;
    void save(const std::string& name, const Account& account);
    void remove(const std::string& name);

   private:
    void readSalt();
    std::string pathOf(const std::string& name) const { return mFolder + "/" + name + ".json"; }
    std::string mFolder, mSalt;
    std::unique_ptr<FILE, int (*)(FILE*)> mLockFile{nullptr, std::fclose};  ///< null in a folder that cannot be written
    /// Identifies one version of a file. Each save creates another file, so versions also differ within one tick of the clock.
    struct Version {
        int64_t seconds = 0, nanoseconds = 0;  ///< time of the last change
        uint64_t inode = 0;                    ///< 0 if there is no file
        bool operator==(const Version&) const = default;
    };
    Version versionOf(const std::string& name) const;
    std::map<std::string, Version> mVersions;  ///< after the last read or write, by name
};

}  // namespace server

#include "launcher/account_storage.h"

#include <filesystem>

#include "foundation/build_settings.h"
#include "foundation/log.h"
#include "platform/files/cipher.h"
#include "platform/files/storage.h"

namespace fs = std::filesystem;

void moveAccountsToUserData(const std::string& folder) {
    tryRun("cannot move the accounts out of " + folder, [&] {
        if (fs::is_symlink(folder)) {  // moved by an earlier run
            fs::create_directories(fs::read_symlink(folder));
            return;
        }
        const fs::path source = fs::absolute(folder);
        const std::string uniqueName = source.filename().string() + "-" + md5Hex(source.string()).substr(0, 8);
        const fs::path target = fs::path(gameDataFolder()) / uniqueName;
        if (fs::exists(folder)) {
            if (fs::exists(target)) throw IoError("accounts exist in both places, see " + target.string());
            const fs::path copy = target.string() + ".new";
            fs::remove_all(copy);  // of an interrupted attempt
            fs::create_directories(copy);
            fs::copy(folder, copy, fs::copy_options::recursive);
            fs::rename(copy, target);
            // The old folder gets another name first: one that is removed in part would seem to be in use.
            const fs::path old = source.string() + ".old";
            fs::remove_all(old);
            fs::rename(source, old);
            fs::remove_all(old);
        }
        fs::create_directories(target);
        fs::create_directories(source.parent_path());
        fs::create_symlink(target, folder);
    });
}

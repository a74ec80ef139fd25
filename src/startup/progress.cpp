/*
 * Moves a progress folder into the user's data folder and leaves a symbolic link in its place, so
 * the game goes on using the old path. Later runs find the link and only make sure that its target
 * exists.
 */
#include "startup/progress.h"

#include <cstdlib>
#include <filesystem>

#include "foundation/log.h"
#include "platform/files/cipher.h"

namespace fs = std::filesystem;

static fs::path dataOfTheUser() {
    const char *data = std::getenv("XDG_DATA_HOME"), *home = std::getenv("HOME");
    // A variable that is set but empty counts as unset.
    if (data && *data) return data;
    if (home && *home) return fs::path(home) / ".local/share";
    throw IoError("the user has no folder of his own");
}

void keepProgress(const std::string& folder) {
    guarded("the players' progress stays in " + folder, [&] {
        if (fs::is_symlink(folder)) {
            fs::create_directories(fs::read_symlink(folder));
            return;
        }
        const fs::path place = fs::absolute(folder);
        // Part of the digest of the whole path keeps folders of the same name in different places
        // apart.
        const fs::path safe = dataOfTheUser() / "game.client" / (place.filename().string() + "-" + md5Hex(place.string()).substr(0, 8));
        if (fs::exists(folder)) {
            if (fs::exists(safe)) throw IoError("there is progress in " + safe.string() + ", too");
            const fs::path copy = safe.string() + ".new";
            fs::remove_all(copy);  // from a try that was cut off
            fs::create_directories(copy);
            fs::copy(folder, copy, fs::copy_options::recursive);
            // The rename makes the copy appear only when complete, and the original is removed
            // after that, so an interrupted copy loses nothing.
            fs::rename(copy, safe);
            fs::remove_all(folder);
        }
        fs::create_directories(safe);
        fs::create_directories(place.parent_path());
        fs::create_symlink(safe, folder);
    });
}

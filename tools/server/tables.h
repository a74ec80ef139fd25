#pragma once
#include <string>

#include "config/tables.h"

namespace server {

/// The game's data as this server reads it. A copy of its own: the client that may run in the same program drops and
/// reloads its tables when it likes.
struct Tables {
    explicit Tables(const std::string& folder);

    ItemConfig items;
    HeroConfig heroes;
    MapConfig maps;
    HeadConfig heads;
};

}  // namespace server

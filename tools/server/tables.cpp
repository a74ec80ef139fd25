#include "server/tables.h"

#include "platform/storage.h"

namespace server {

Tables::Tables(const std::string& folder) {
    for (ConfigBase* table : std::initializer_list<ConfigBase*>{&heads}) {
        const std::string path = folder + "/" + table->fileName() + ".txt";
        const auto text = readFile(path);
        if (!text) throw IoError(path + " is missing");
        try {
            table->load(*text);
        } catch (const std::exception& error) {
            throw FormatError(path + ": " + error.what());
        }
    }
}

}  // namespace server

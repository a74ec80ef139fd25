#include "server/tables.h"

#include <google/protobuf/util/json_util.h>

#include "platform/files/json.h"
#include "platform/files/storage.h"
#include "platform/log.h"
#include "server/unknown_ids.h"

namespace server {

/// Replaces missing lists by empty ones. Rows that end early lack them, and the request handlers read them without a check.
static void fillMissingLists(const ConfigBase& table) {
    const auto isMissing = [](const auto* list) { return list && !*list; };
    for (const auto& [id, row] : table.mCfgDict)
        for (const Column& column : row->columns())
            if (isMissing(column.get<column::Ints>(*row)) || isMissing(column.get<column::Floats>(*row)) ||
                isMissing(column.get<column::Objects>(*row)))
                column.type->read("[]", column.addressIn(*row));
}

Tables::Tables(const std::string& folder) {
    ConfigBase* const all[] = {
        &items,    &equipment,     &enhancements,  &sets,  &heads,      &playerLevels, &buildings,   &heroes,
        &levels,   &acupoints,     &heroAcupoints, &pills, &holeCounts, &holeEffects,  &pillBuffs,   &recipes,
        &furnaces, &furnaceLevels, &seeds,         &plots, &springs,    &relics,       &relicLevels, &relicSteps,
        &draws,    &upItems,       &steps,         &shop,  &stores,     &powers,       &tasks,       &sevenTasks,
        &signs,    &guides,        &missions,      &npcs,  &npcTasks,   &maps,         &props,       &skills,
        &tiers};
    for (ConfigBase* table : all) {
        const std::string path = folder + "/" + table->fileName() + ".txt";
        try {
            const auto text = readFile(path);
            text ? table->load(*text) : logWarning(path + " is missing, using an empty table");
            fillMissingLists(*table);
        } catch (const FormatError& error) {
            throw FormatError(path + ": " + error.what());
        }
    }
    if (heroes.mCfgDict.empty()) throw FormatError(folder + ": HeroConfig has no rows");
    const std::string path = folder + "/server.json";
    // Parsing removes the comments, which protobuf does not accept.
    const std::string plain = toJson(parseJson(readRequiredFile(path), path));
    const auto status = google::protobuf::util::JsonStringToMessage(plain, &offers);
    if (!status.ok()) throw FormatError(path + ": " + status.ToString());
    removeUnknownIds(offers, *this, path);
}

}  // namespace server

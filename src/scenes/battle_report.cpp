#include "scenes/battle_report.h"

#include "lobby/player_data_mgr.h"
#include "net/router.h"
#include "platform/files/storage.h"
#include "platform/system/device.h"

static std::string reportPath() {
    return device().dataFolder + "UnsentReports/" + std::to_string(PlayerDataMgr::GetInstance().mUid);
}

void storeBattleReport(std::string_view report) {
    tryRun("the result of the battle cannot be stored", [&] { writeFile(reportPath(), report); });
}

void removeStoredBattleReport() { removeFiles(reportPath()); }

void sendStoredBattleReport() {
    tryRun("the stored result of a battle cannot be sent", [] {
        const auto report = readFile(reportPath());
        if (!report) return;
        removeStoredBattleReport();
        Router::GetInstance().SendMsg(messageID::CdungeonEnd, *report);
    });
}

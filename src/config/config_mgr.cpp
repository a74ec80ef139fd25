#include "config/config_mgr.h"

#include "config/config_reader.h"
#include "config/dfa_helper.h"
#include "config/tables.h"

void ConfigMgr::initConfigs(Component& host, std::function<void()> loaded) {
    makeBattleLists();
    ConfigRes::CreateConfigRes();
    startCoroutine(host, initDfa());
    startCoroutine(host, loadConfigs(std::move(loaded)));
}

// A routine of its own: a broken word list is logged and does not stop the tables.
Coroutine ConfigMgr::initDfa() {
    Dfa::DfaHelper::GetInstance().initData();
    co_return;
}

Coroutine ConfigMgr::loadConfigs(std::function<void()> loaded) {
    for (const auto& [name, table] : ConfigRes::configRes()) {
        mFailed = true;  // in case the next line throws
        table->Clear();  // scripts may load them once more
        if (const auto text = readConfigFile(name + ".txt")) table->load(*text);
        mFailed = false;
        co_yield NextFrame();
    }
    if (loaded) loaded();
}

#include "config/config_mgr.h"

#include "config/config_reader.h"
#include "config/dfa_helper.h"
#include "config/tables.h"

void ConfigMgr::initConfigs(Component& host, std::function<void()> loaded) {
    initBattleConstants();
    ConfigRes::CreateConfigRes();
    startCoroutine(host, initDfa());
    startCoroutine(host, loadConfigs(std::move(loaded)));
}

// A separate coroutine: an error in the list of forbidden words is logged and does not stop the tables.
Coroutine ConfigMgr::initDfa() {
    Dfa::DfaHelper::GetInstance().initData();
    co_return;
}

Coroutine ConfigMgr::loadConfigs(std::function<void()> loaded) {
    for (const auto& [name, table] : ConfigRes::configRes()) {
        mFailed = true;  // stays set if an exception ends the coroutine
        table->Clear();  // the data may be loaded more than once
        if (const auto text = readConfigFile(name + ".txt")) table->load(*text);
        mFailed = false;
        co_yield NextFrame();
    }
    if (loaded) loaded();
}

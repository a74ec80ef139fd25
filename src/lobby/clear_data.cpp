#include "lobby/clear_data.h"

#include "lobby/alchemy_mgr.h"
#include "lobby/drug_role_mgr.h"
#include "lobby/farm_plant_mgr.h"
#include "lobby/good_data_mgr.h"
#include "lobby/guide_data_mgr.h"
#include "lobby/mail_mgr.h"
#include "lobby/mission_mgr.h"
#include "lobby/npc_data_mgr.h"
#include "lobby/player_data_mgr.h"
#include "lobby/raffle_mgr.h"
#include "lobby/relic_mgr.h"
#include "lobby/seven_mgr.h"
#include "lobby/shop_mgr.h"
#include "lobby/sign_mgr.h"
#include "lobby/store_data_mgr.h"
#include "lobby/task_mgr.h"

void clearSessionData() {
    TaskMgr::DoDestroyInstance();
    MissionMgr::DoDestroyInstance();
    MailMgr::DoDestroyInstance();
    GoodDataMgr::DoDestroyInstance();
    FarmPlantMgr::DoDestroyInstance();
    PlayerDataMgr::DoDestroyInstance();
    SevenMgr::DoDestroyInstance();
    RelicMgr::DoDestroyInstance();
    DrugRoleMgr::DoDestroyInstance();
}

void clearAccountData() {
    AlchemyMgr::DoDestroyInstance();
    GuideDataMgr::DoDestroyInstance();
    NpcDataMgr::DoDestroyInstance();
    RaffleMgr::DoDestroyInstance();
    ShopMgr::DoDestroyInstance();
    SignMgr::DoDestroyInstance();
    Game::StoreDataMgr::DoDestroyInstance();
}

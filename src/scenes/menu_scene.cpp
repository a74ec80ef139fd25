#include "scenes/menu_scene.h"

#include "flow/scene_mgr.h"
#include "lobby/player_data_mgr.h"
#include "net/message.pb.h"
#include "net/protobuf_extention.h"
#include "net/request.h"

void MenuScene::regNotifies() {
    mMapId.reset();
    mWaitingStarts = 0;
    regNetNotify(messageID::SdungeonStart, [this](const std::string& body) { S2CDungeonStart(body); });
}

void MenuScene::C2SCDungeonStart(const Args& body) {
    const int32_t map = intArgument(body, 0);
    Log::d("C2SCDungeonStart msgId=", messageID::CdungeonStart);
    sendRequest(messageID::CdungeonStart, {"id"}, body);
    mMapId = map;
    ++mWaitingStarts;
}

void MenuScene::S2CDungeonStart(const std::string& body) {
    const auto reply = parseMessage<msg::sDungeonStart>(body);
    Log::d("SDungeonStart   data=", reply);
    mWaitingStarts = std::max(mWaitingStarts - 1, 0);
    if (reply->result() != msg::ok) {
        if (mWaitingStarts == 0) mMapId.reset();  // otherwise it belongs to a later request
        return;
    }
    if (!mMapId) return;  // not requested by this scene
    const auto& hero = PlayerDataMgr::GetInstance().mCurHero;
    if (!hero || !hero->mCfg) return Log::e("cannot enter the dungeon: the player has no hero");
    SceneMgr::GetInstance().SendMsg(ESceneEvent::EnterBattle, {*std::exchange(mMapId, {}), reply});
}

std::string MenuScene::C2SCreateName(const Args& body) {
    const auto request = sendRequest(messageID::CcreateName, {"nickName"}, body);
    Log::d("CreateName  name=", textArgument(body, 0));
    return ProtobufExtention::Deserialize(*request);
}

#include "lobby/guide_data_mgr.h"

#include "foundation/notify_mgr.h"
#include "lobby/records.h"

static constexpr Records<GuideData, msg::pGuide> records{&GuideData::initData};

void GuideData::initData(const Shared<msg::pGuide>& data) {
    mId = data->id();
    mSteps.insert(mSteps.end(), data->steps().begin(), data->steps().end());
}

bool GuideData::CheckHaveStep(int32_t step) const { return std::find(mSteps.begin(), mSteps.end(), step) != mSteps.end(); }

std::string GuideData::ToString() const { return fmt::format("GuideData id={} stepCount={}", mId, mSteps.size()); }

void GuideDataMgr::InitGuideData(const Shared<msg::sGuideList>& data) {
    Log::d("初始化新手引导。。。。。data=", data.get());
    mCurLst.clear();
    for (const auto& guide : recordsOf<msg::pGuide>({data, msg::sGuideList::kGuidesFieldNumber}))
        mCurLst.push_back(records.make(guide));
    NotifyMgr::GetInstance().SendMsg(GameEvent::GuideInit);
}

void GuideDataMgr::UpdateGuideData(const Shared<msg::sGuideUpdate>& data) {
    for (const auto& guide : recordsOf<msg::pGuide>({data, msg::sGuideUpdate::kGuidesFieldNumber}))
        if (!CheckInCur(guide->id())) mCurLst.push_back(records.make(guide));
    NotifyMgr::GetInstance().SendMsg(GameEvent::GuideUpdate);
}

void GuideDataMgr::DeleteGuide(int32_t id) {
    const auto found = std::find_if(mCurLst.rbegin(), mCurLst.rend(), [&](const auto& guide) { return guide->mId == id; });
    if (found != mCurLst.rend()) mCurLst.erase(std::next(found).base());
}

void GuideDataMgr::HandleComplateGuide(int32_t id) {
    DeleteGuide(id);
    NotifyMgr::GetInstance().SendMsg(GameEvent::GuideUpdate);
}

bool GuideDataMgr::CheckInCur(int32_t id) const {
    return placeOf(mCurLst, [&](const GuideData& guide) { return guide.mId == id; }) < mCurLst.size();
}

static Define<GuideData> guideData("GuideData", {
    {"mId", &GuideData::mId},
    {"mSteps", &GuideData::mSteps},
    {"initData", &GuideData::initData},
    {"CheckHaveStep", &GuideData::CheckHaveStep},
    {"ToString", &GuideData::ToString},
});
static Define<GuideDataMgr> guideDataMgr("GuideDataMgr", {
    {"GetInstance", getter(&GuideDataMgr::GetInstance)},
    {"mCurLst", &GuideDataMgr::mCurLst},
    {"InitGuideData", &GuideDataMgr::InitGuideData},
    {"UpdateGuideData", &GuideDataMgr::UpdateGuideData},
    {"DeleteGuide", &GuideDataMgr::DeleteGuide},
    {"HandleComplateGuide", &GuideDataMgr::HandleComplateGuide},
    {"CheckComplate", &GuideDataMgr::CheckComplate},
    {"CheckInCur", &GuideDataMgr::CheckInCur},
    {"CheckInBattle", &GuideDataMgr::CheckInBattle},
});

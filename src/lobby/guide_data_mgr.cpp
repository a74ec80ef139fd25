/*
 * Holds the player's open guides in one list, which the server's messages fill and scripts
 * shorten. The first message replaces the list, later ones only append guides whose id is not in
 * it yet. After each such change an event goes out through `NotifyMgr`, so that listeners read the
 * list again. The bindings at the end give scripts access to both classes.
 */
#include "lobby/guide_data_mgr.h"

#include "foundation/notify_mgr.h"
#include "lobby/record_merger.h"

static constexpr RecordMerger<GuideData, msg::pGuide> recordMerger{&GuideData::initData};

// Appends the steps without clearing the old ones, so it expects a fresh object: calling it twice
// with steps 1 and 2 leaves 1, 2, 1, 2.
void GuideData::initData(const NonNullPtr<msg::pGuide>& data) {
    mId = data->id();
    mSteps.insert(mSteps.end(), data->steps().begin(), data->steps().end());
}

bool GuideData::CheckHaveStep(int32_t step) const { return std::find(mSteps.begin(), mSteps.end(), step) != mSteps.end(); }

std::string GuideData::ToString() const { return fmt::format("GuideData id={} stepCount={}", mId, mSteps.size()); }

void GuideDataMgr::InitGuideData(const NonNullPtr<msg::sGuideList>& data) {
    Log::d("初始化新手引导。。。。。data=", data.get());
    // The message carries the whole list, so the old one has to go first; otherwise a repeated
    // message would double the guides.
    mCurLst.clear();
    for (const auto& guide : recordsOf<msg::pGuide>({data, msg::sGuideList::kGuidesFieldNumber}))
        mCurLst.push_back(recordMerger.make(guide));
    NotifyMgr::GetInstance().SendMsg(GameEvent::GuideInit);
}

// A guide already in the list keeps its object and steps: with guide 3 held, a message with 3 and
// 5 only adds 5. The event is sent even if nothing was added.
void GuideDataMgr::UpdateGuideData(const NonNullPtr<msg::sGuideUpdate>& data) {
    for (const auto& guide : recordsOf<msg::pGuide>({data, msg::sGuideUpdate::kGuidesFieldNumber}))
        if (!CheckInCur(guide->id())) mCurLst.push_back(recordMerger.make(guide));
    NotifyMgr::GetInstance().SendMsg(GameEvent::GuideUpdate);
}

void GuideDataMgr::DeleteGuide(int32_t id) {
    const auto found = std::find_if(mCurLst.rbegin(), mCurLst.rend(), [&](const auto& guide) { return guide->mId == id; });
    // `base()` of a reverse iterator points one element further on, hence the step with
    // `std::next`. For the ids 4, 7, 4, deleting 4 removes the last entry. An unknown id changes
    // nothing.
    if (found != mCurLst.rend()) mCurLst.erase(std::next(found).base());
}

// `DeleteGuide` alone is silent; this variant also tells the listeners, even if the id was not in
// the list.
void GuideDataMgr::HandleComplateGuide(int32_t id) {
    DeleteGuide(id);
    NotifyMgr::GetInstance().SendMsg(GameEvent::GuideUpdate);
}

// An index equal to the size of the list stands for no match.
bool GuideDataMgr::CheckInCur(int32_t id) const {
    return findIndex(mCurLst, [&](const GuideData& guide) { return guide.mId == id; }) < mCurLst.size();
}

static ClassBinding<GuideData> guideData("GuideData", {
    {"mId", &GuideData::mId},
    {"mSteps", &GuideData::mSteps},
    {"initData", &GuideData::initData},
    {"CheckHaveStep", &GuideData::CheckHaveStep},
    {"ToString", &GuideData::ToString},
});
static ClassBinding<GuideDataMgr> guideDataMgr("GuideDataMgr", {
    {"GetInstance", property(&GuideDataMgr::GetInstance)},
    {"mCurLst", &GuideDataMgr::mCurLst},
    {"InitGuideData", &GuideDataMgr::InitGuideData},
    {"UpdateGuideData", &GuideDataMgr::UpdateGuideData},
    {"DeleteGuide", &GuideDataMgr::DeleteGuide},
    {"HandleComplateGuide", &GuideDataMgr::HandleComplateGuide},
    {"CheckComplate", &GuideDataMgr::CheckComplate},
    {"CheckInCur", &GuideDataMgr::CheckInCur},
    {"CheckInBattle", &GuideDataMgr::CheckInBattle},
});

#pragma once
#include <string>

#include "foundation/singleton.h"
#include "lobby/record_pointers.h"

namespace msg {
class pGuide;
class sGuideList;
class sGuideUpdate;
}  // namespace msg

/// A guide: a tutorial of several steps.
struct GuideData : Object {
    int32_t mId = 0;
    std::vector<int32_t> mSteps;

    void initData(const NonNullPtr<msg::pGuide>& data);
    bool CheckHaveStep(int32_t step) const;
    std::string ToString() const;
};

/// The guides that the player has not finished yet. Only scripts remove a guide from the list.
class GuideDataMgr : public SingletonBase<GuideDataMgr> {
   public:
    std::vector<NonNullPtr<GuideData>> mCurLst;

    void InitGuideData(const NonNullPtr<msg::sGuideList>& data);
    void UpdateGuideData(const NonNullPtr<msg::sGuideUpdate>& data);
    void DeleteGuide(int32_t id);  ///< removes the last one with this id
    void HandleComplateGuide(int32_t id);
    bool CheckComplate(int32_t /*id*/) const { return false; }  ///< always false: finished guides are not stored
    bool CheckInCur(int32_t id) const;
    bool CheckInBattle() const { return CheckInCur(1); }  ///< guide 1, the first battle, is unfinished
};

#pragma once
#include <string>

#include "foundation/singleton.h"
#include "lobby/record_pointers.h"
#include "platform/value.h"

namespace msg {
class pItem;
class pMail;
}  // namespace msg

/// A mail with its texts.
struct MailData : Object {
    int32_t mId = 0;
    std::string mTitle, mContent, mSender;
    std::shared_ptr<msg::pMail> mMail;  ///< has the time, the items and whether they were claimed

    void InitData(const NonNullPtr<msg::pMail>& mail);
    void Update(const NonNullPtr<msg::pMail>& mail);
    std::shared_ptr<msg::pItem> GetTopQuality() const;  ///< first item of the highest quality, or null
    bool CheckTime() const;  ///< whether the mail has a time
};

/// The player's mailbox. Mails are shown for seven days.
class MailMgr : public SingletonBase<MailMgr> {
   public:
    using Mails = std::vector<NonNullPtr<MailData>>;

    OrderedMap<int32_t, NonNullPtr<MailData>> mMails;

    void Update(const MessageList& mails);
    Mails GetMails() const;        ///< the latest first
    Mails GetNotReadMail() const;  ///< mails whose items are not claimed
};

#pragma once
#include <string>

#include "foundation/singleton.h"
#include "lobby/shared.h"
#include "platform/value.h"

namespace msg {
class pItem;
class pMail;
}  // namespace msg

struct MailData : Object {
    int32_t mId = 0;
    std::string mTitle, mContent, mSender;
    std::shared_ptr<msg::pMail> mMail;  ///< time, items, and whether they were claimed

    void InitData(const Shared<msg::pMail>& mail);
    void Update(const Shared<msg::pMail>& mail);
    std::shared_ptr<msg::pItem> GetTopQuality() const;  ///< the first of the best items; null without items
    bool CheckTime() const;
};

/// The player's mailbox. A mail is shown for seven days.
class MailMgr : public SingletonBase<MailMgr> {
   public:
    using Mails = std::vector<Shared<MailData>>;

    OrderedMap<int32_t, Shared<MailData>> mMails;

    void Update(const MessageList& mails);
    Mails GetMails() const;  ///< the latest first
    Mails GetNotReadMail() const;
};

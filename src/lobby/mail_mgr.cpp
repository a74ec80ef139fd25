/*
 * Holds the player's mails by id and answers which of them to show. Messages of the server go
 * through `MailMgr::Update` into `mMails`; the queries then filter this map anew on each call,
 * against the server's time in `LobbyMessageMgr`. Nothing here deletes expired mails, they are
 * only left out of the results.
 */
#include "lobby/mail_mgr.h"

#include "config/tables/items.h"
#include "foundation/notify_mgr.h"
#include "lobby/lobby_message_mgr.h"
#include "lobby/record_merger.h"
#include "platform/stable_sort.h"
#include "platform/text.h"

static constexpr RecordMerger<MailData, msg::pMail> recordMerger{&MailData::InitData, &MailData::Update};

void MailData::InitData(const NonNullPtr<msg::pMail>& mail) {
    mId = mail->id();
    Update(mail);
}

void MailData::Update(const NonNullPtr<msg::pMail>& mail) {
    mMail = mail;
    mSender = toValidUtf8(mail->sender());
    mTitle = toValidUtf8(mail->title());
    mContent = toValidUtf8(mail->context());
}

// The quality in the message wins if it is positive; otherwise the item table decides, and an item
// without a row counts as 0.
static int32_t qualityOf(const msg::pItem& item) {
    if (item.quality() > 0) return item.quality();
    const auto row = ItemConfig::GetInstance().GetConfigItem(item.id());
    return row ? row->quality : 0;
}

// Only a strictly higher quality replaces the candidate, so qualities 3, 5, 5 give the second
// item. Null without a message or without items.
std::shared_ptr<msg::pItem> MailData::GetTopQuality() const {
    if (!mMail) return nullptr;
    std::shared_ptr<msg::pItem> best;
    for (const auto& item : recordsOf<msg::pItem>({mMail, msg::pMail::kItemsFieldNumber}))
        if (!best || qualityOf(*item) > qualityOf(*best)) best = item;
    return best;
}

bool MailData::CheckTime() const { return mMail && mMail->time() > 0; }

// The merge stands before `&&`, so it also runs for mails that are not claimed. The event follows
// the loop, so it is sent at most once per message and its listeners find all mails merged.
void MailMgr::Update(const MessageList& mails) {
    bool claimed = false;
    for (const auto& mail : recordsOf<msg::pMail>(mails))
        if (recordMerger.merge(mMails, mail, MergeMode::AddOrUpdate) && mail->isget() > 0) claimed = true;
    if (claimed) NotifyMgr::GetInstance().SendMsg(GameEvent::RefreshMails);
}

// A mail expires at exactly seven days: with the server's time at 1000000, a mail of 395200 gives
// -604800 and is hidden, one of 395201 is shown.
static bool isShown(const MailData& mail) {
    constexpr int64_t SevenDays = 604800;
    return mail.mMail && LobbyMessageMgr::GetInstance().secondsUntil(mail.mMail->time()) > -SevenDays;
}

MailMgr::Mails MailMgr::GetMails() const {
    Mails all = filterRecords(mMails, [](const MailData& mail) {
        return isShown(mail) && (mail.mMail->isget() == 0 || mail.mMail->isget() == 1);  // any other value hides the mail
    });
    // The comparison can read `mMail` without a test, because `isShown` has dropped mails without
    // a message.
    stableSort(all, [](const auto& a, const auto& b) { return a->mMail->time() > b->mMail->time(); });
    return all;
}

MailMgr::Mails MailMgr::GetNotReadMail() const {
    return filterRecords(mMails, [](const MailData& mail) { return isShown(mail) && mail.mMail->isget() == 0; });
}

static ClassBinding<MailData> mailData("MailData", {
    {"mId", &MailData::mId},
    {"mTitle", &MailData::mTitle},
    {"mContent", &MailData::mContent},
    {"mSender", &MailData::mSender},
    {"mMail", &MailData::mMail},
    {"InitData", &MailData::InitData},
    {"Update", &MailData::Update},
    {"GetTopQuality", &MailData::GetTopQuality},
    {"CheckTime", &MailData::CheckTime},
});
static ClassBinding<MailMgr> mailMgr("MailMgr", {
    {"GetInstance", property(&MailMgr::GetInstance)},
    {"mMails", &MailMgr::mMails},
    {"Update", &MailMgr::Update},
    {"GetMails", &MailMgr::GetMails},
    {"GetNotReadMail", &MailMgr::GetNotReadMail},
});

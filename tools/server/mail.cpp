#include "server/features.h"

namespace server {

void sendMail(AccountContext& turn, const Letter& letter) {
    const auto text = [&](const Text& texts) {
        return turn.account.language() == 0 ? texts.en() : turn.account.language() == 1 ? texts.tw() : texts.cn();
    };
    msg::pMail& mail = *turn.account.mutable_mails()->add_mails();
    mail.set_id(newUid(turn.account));
    mail.set_time(turn.now);
    mail.set_title(text(letter.title()));
    mail.set_sender(text(letter.sender()));
    mail.set_context(text(letter.text()));
    *mail.mutable_items() = letter.items();
}

void mailPurchaseGift(AccountContext& turn, const Items& items) {
    Letter letter = turn.tables.offers.thanks();
    *letter.mutable_items() = items;
    sendMail(turn, letter);
}

/// Mails whose items he has already are passed over, so that a list may name them all.
static void takeItems(AccountContext& turn, const msg::cMailGet& request, msg::sMailGet& reply) {
    for (const int32_t id : request.ids()) {
        msg::pMail& mail =
            requireRecord(turn.account.mutable_mails()->mutable_mails(), &msg::pMail::id, id, eResult::NotFoundItem);
        if (mail.isget() != 0) continue;
        mail.set_isget(1);
        reply.mutable_items()->MergeFrom(grant(turn, mail.items()));
    }
}

static void settleMail(AccountContext& turn) {
    removeIf(turn.account.mutable_mails()->mutable_mails(),
             [&](const msg::pMail& mail) { return mail.time() + 7 * Day <= turn.now; });
}

const Feature Mail{settleMail, [](RequestHandlers& rules) { rules.add(messageID::CmailGet, takeItems); }};

}  // namespace server

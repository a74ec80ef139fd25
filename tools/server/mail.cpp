#include "server/features.h"

namespace server {

void sendMail(AccountContext& context, const Letter& letter) {
    const auto text = [&](const Text& texts) {
        return context.account.language() == 0 ? texts.en() : context.account.language() == 1 ? texts.tw() : texts.cn();
    };
    msg::pMail& mail = *context.account.mutable_mails()->add_mails();
    mail.set_id(newUid(context.account));
    mail.set_time(context.now);
    mail.set_title(text(letter.title()));
    mail.set_sender(text(letter.sender()));
    mail.set_context(text(letter.text()));
    *mail.mutable_items() = letter.items();
}

void mailPurchaseGift(AccountContext& context, const Items& items) {
    Letter letter = context.tables.offers.thanks();
    *letter.mutable_items() = items;
    sendMail(context, letter);
}

/// Takes the items of the listed mails. Mails without remaining items are skipped, so clients can list all of them.
static void takeItems(AccountContext& context, const msg::cMailGet& request, msg::sMailGet& reply) {
    for (const int32_t id : request.ids()) {
        msg::pMail& mail =
            requireRecord(context.account.mutable_mails()->mutable_mails(), &msg::pMail::id, id, eResult::NotFoundItem);
        if (mail.isget() != 0) continue;
        mail.set_isget(1);
        reply.mutable_items()->MergeFrom(grant(context, mail.items()));
    }
}

static void updateMail(AccountContext& context) {
    removeIf(context.account.mutable_mails()->mutable_mails(),
             [&](const msg::pMail& mail) { return mail.time() + 7 * Day <= context.now; });
}

const Feature Mail{updateMail, [](RequestHandlers& handlers) { handlers.add(messageID::CmailGet, takeItems); }};

}  // namespace server

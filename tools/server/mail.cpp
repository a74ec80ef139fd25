#include "server/features.h"

namespace server {

static const std::string& textIn(int32_t language, const Text& texts) {
    return language == 0 ? texts.en() : language == 1 ? texts.tw() : texts.cn();
}

static void setTexts(msg::pMail& mail, const Letter& letter, int32_t language) {
    mail.set_title(textIn(language, letter.title()));
    mail.set_sender(textIn(language, letter.sender()));
    mail.set_context(textIn(language, letter.text()));
}

void sendMail(AccountContext& context, const Letter& letter) {
    msg::pMail& mail = *context.account.mutable_mails()->add_mails();
    mail.set_id(newUid(context.account));
    mail.set_time(context.now);
    setTexts(mail, letter, context.account.language());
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

/// Translates a mail into the player's language if it was created from this letter.
static void translate(msg::pMail& mail, const Letter& letter, int32_t playerLanguage) {
    for (const int32_t language : {0, 1, 2})
        if (mail.title() == textIn(language, letter.title()) && mail.context() == textIn(language, letter.text()))
            return setTexts(mail, letter, playerLanguage);
}

/// Removes old mails. Translates the others, because the player may have changed the language.
static void updateMail(AccountContext& context) {
    removeIf(context.account.mutable_mails()->mutable_mails(),
             [&](const msg::pMail& mail) { return mail.time() + 7 * Day <= context.now; });
    const Offers& offers = context.tables.offers;
    for (msg::pMail& mail : *context.account.mutable_mails()->mutable_mails()) {
        for (const Letter& letter : offers.letters()) translate(mail, letter, context.account.language());
        translate(mail, offers.thanks(), context.account.language());
    }
}

const Feature Mail{updateMail, [](RequestHandlers& handlers) { handlers.add(messageID::CmailGet, takeItems); }};

}  // namespace server

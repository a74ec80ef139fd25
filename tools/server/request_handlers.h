#pragma once
#include <functional>
#include <map>
#include <string>
#include <string_view>

#include "net/message_id.h"
#include "platform/math.h"
#include "server/account.pb.h"
#include "server/tables.h"

namespace server {

class SessionManager;
constexpr int64_t Hour = 3600, Day = 24 * Hour;  // seconds

/// What a rule throws to refuse a request: the account stays as it was, and the reply carries the result alone.
struct Refused {
    eResult result;
};
inline void require(bool allowed, eResult otherwise) {
    if (!allowed) throw Refused{otherwise};
}

/// What a rule works on. Rules only change the account; the pushes that follow come from comparing it with what the
/// player's client knows.
struct AccountContext {
    Account& account;
    const Tables& tables;
    Random& random;
    int64_t now;
    bool newDay;   ///< the first turn of this account on this day
    SessionManager& sessions;  ///< what the players share
};

/// What each request does, by its number.
class RequestHandlers {
   public:
    struct Handler {
        std::function<std::string(AccountContext& turn, std::string_view body)> run;  ///< gives the reply's body
        std::function<std::string(eResult result)> refusal;                   ///< the same for a refusal
    };
    using List = std::function<std::string(const Account& account)>;

    /// A request that changes something, or whose answer has to be worked out.
    template <class Request, class Reply>
    void add(messageID id, void (*act)(AccountContext& turn, const Request& request, Reply& reply)) {
        mRules[id] = {[act](AccountContext& context, std::string_view body) {
                          Request request;
                          Reply reply;
                          require(request.ParseFromArray(body.data(), static_cast<int>(body.size())), eResult::Fail);
                          act(context, request, reply);
                          return reply.SerializeAsString();
                      },
                      [](eResult result) {
                          Reply reply;
                          if constexpr (requires { reply.set_result(msg::ok); })
                              reply.set_result(static_cast<msg::eResult>(result));
                          return reply.SerializeAsString();
                      }};
    }
    /// A request without fields whose reply stands in the account.
    template <class Reply>
    void list(messageID id, const Reply& (Account::*part)() const) {
        mLists[id] = [part](const Account& account) { return (account.*part)().SerializeAsString(); };
    }
    const Handler* rule(messageID id) const { return find(mRules, id); }
    const List* list(messageID id) const { return find(mLists, id); }

   private:
    template <class Kind>
    static const Kind* find(const std::map<messageID, Kind>& all, messageID id) {
        const auto found = all.find(id);
        return found == all.end() ? nullptr : &found->second;
    }
    std::map<messageID, Handler> mRules;
    std::map<messageID, List> mLists;
};

/// One feature of the game. `settle` brings an account up to the present: it gives what a new one lacks, does what time
/// has done since, and works out what follows from the rest. It runs before and after every request and once a second.
struct Feature {
    void (*update)(AccountContext& turn);
    void (*addHandlers)(RequestHandlers& rules);
};

}  // namespace server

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

/// Thrown by a handler to refuse a request. The account is restored, and the reply contains only the result.
struct Refused {
    eResult result;
};
/// Refuses the request with this result unless the condition holds.
inline void require(bool allowed, eResult otherwise) {
    if (!allowed) throw Refused{otherwise};
}

/// The account that a handler may change, with the tables, the time and the sessions. Handlers send no pushes:
/// SessionManager compares the account with what the client knows.
struct AccountContext {
    Account& account;
    const Tables& tables;
    Random& random;
    int64_t now;               ///< server time, seconds since 1970
    bool newDay;               ///< true for the first update of this account on a day
    SessionManager& sessions;  ///< data that accounts share: names, prizes, fastest runs
};

/// The handlers of all requests, by message id.
class RequestHandlers {
   public:
    struct Handler {
        std::function<std::string(AccountContext& context, std::string_view body)> run;  ///< returns the reply's body
        std::function<std::string(eResult result)> refusal;  ///< returns the reply's body for a refused request
    };
    using List = std::function<std::string(const Account& account)>;

    /// Adds the handler of a request that changes the account or needs a computed reply.
    template <class Request, class Reply>
    void add(messageID id, void (*function)(AccountContext& context, const Request& request, Reply& reply)) {
        mHandlers[id] = {[function](AccountContext& context, std::string_view body) {
                             Request request;
                             Reply reply;
                             require(request.ParseFromArray(body.data(), static_cast<int>(body.size())), eResult::Fail);
                             function(context, request, reply);
                             return reply.SerializeAsString();
                         },
                         [](eResult result) {
                             Reply reply;
                             if constexpr (requires { reply.set_result(msg::ok); })
                                 reply.set_result(static_cast<msg::eResult>(result));
                             return reply.SerializeAsString();
                         }};
    }
    /// Adds a request without fields whose reply is a part of the account.
    template <class Reply>
    void list(messageID id, const Reply& (Account::*part)() const) {
        mLists[id] = [part](const Account& account) { return (account.*part)().SerializeAsString(); };
    }
    /// Returns the handler of a request, or null.
    const Handler* handler(messageID id) const { return find(mHandlers, id); }
    const List* list(messageID id) const { return find(mLists, id); }

   private:
    template <class Kind>
    static const Kind* find(const std::map<messageID, Kind>& all, messageID id) {
        const auto found = all.find(id);
        return found == all.end() ? nullptr : &found->second;
    }
    std::map<messageID, Handler> mHandlers;
    std::map<messageID, List> mLists;
};

/// One feature of the game. `update` brings an account up to date: it adds what a new account lacks, applies the time that
/// has passed, and computes derived values. It runs before and after every request and once a second. Either function may
/// be null.
struct Feature {
    void (*update)(AccountContext& context);
    void (*addHandlers)(RequestHandlers& handlers);
};

}  // namespace server

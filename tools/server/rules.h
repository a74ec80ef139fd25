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

class World;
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
struct Turn {
    Account& account;
    const Tables& tables;
    Random& random;
    int64_t now;
    bool newDay;  ///< the first turn of this account on this day
    World& world;  ///< what the players share
};

/// One function for each request that changes or asks something.
class Rules {
   public:
    /// Works on the account and gives the reply's body.
    using Rule = std::function<std::string(Turn& turn, std::string_view body)>;

    template <class Request, class Reply>
    void on(messageID id, void (*rule)(Turn& turn, const Request& request, Reply& reply)) {
        mRules[id] = [rule](Turn& turn, std::string_view body) {
            Request request;
            Reply reply;
            const eResult result = attempt(turn, [&] {
                require(request.ParseFromArray(body.data(), static_cast<int>(body.size())), eResult::Fail);
                rule(turn, request, reply);
            });
            if (result != eResult::Ok) {
                reply.Clear();
                if constexpr (requires { reply.set_result(msg::ok); }) reply.set_result(static_cast<msg::eResult>(result));
            }
            return reply.SerializeAsString();
        };
    }
    /// A request without fields whose reply stands in the account.
    template <class Reply>
    void list(messageID id, const Reply& (Account::*part)() const) {
        mRules[id] = [part](Turn& turn, std::string_view) { return (turn.account.*part)().SerializeAsString(); };
    }
    const Rule* find(messageID id) const {
        const auto found = mRules.find(id);
        return found == mRules.end() ? nullptr : &found->second;
    }

   private:
    /// Runs the rule; when it refuses or fails, the account is put back.
    static eResult attempt(Turn& turn, const std::function<void()>& rule);
    std::map<messageID, Rule> mRules;
};

/// One feature of the game. `settle` brings an account up to the present: it gives what a new one lacks and does what
/// time has done since. It runs before every request and once a second.
struct Feature {
    void (*settle)(Turn& turn);
    void (*rules)(Rules& rules);
};

}  // namespace server

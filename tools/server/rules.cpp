#include "server/rules.h"

#include "platform/log.h"

namespace server {

eResult Rules::attempt(Turn& turn, const std::function<void()>& rule) {
    const Account before = turn.account;
    eResult result = eResult::Fail;
    try {
        rule();
        return eResult::Ok;
    } catch (const Refused& refused) {
        result = refused.result;
    } catch (const std::exception& error) {
        logError(std::string("server: a rule failed: ") + error.what());
    }
    turn.account = before;
    return result;
}

}  // namespace server

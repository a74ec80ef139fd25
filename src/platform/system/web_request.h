#pragma once
#include <memory>
#include <string>
#include <string_view>

#include "platform/coroutine.h"

/// An address of http or https. No other kind is opened, whoever names it.
bool isWebUrl(std::string_view address);

/// A path of files as it stands in an address.
std::string percentEncodePath(std::string_view path);

/// One file from the web, or one that came with the program. It goes on whenever somebody asks whether it is done,
/// which a routine that waits for it does every frame. Whoever drops it gives it up. Main thread only.
///
/// Certificates are checked. Plain http is for this machine alone, also where a redirect leads.
class WebRequest : public Waitable {
   public:
    enum class Result {
        Running,
        Success,
        ConnectionError,  ///< nobody answered, or the address was refused
        ProtocolError,    ///< the answer was an error
        DataError,        ///< the answer was cut short or too long
    };
    /// Given up after `longest` seconds, if there is such a limit.
    static std::shared_ptr<WebRequest> get(const std::string& address, int timeoutSeconds = 0);
    static std::shared_ptr<WebRequest> postJson(const std::string& address, const std::string& json);
    static std::shared_ptr<WebRequest> fromFile(const std::string& path);
    /// Plain http to other machines too, for a build that has no certificate yet.
    static void allowPlainHttp(bool allow);
    /// Waits for news of the requests that are under way, for tests that let time run faster than servers answer.
    static void waitForActivity();

    ~WebRequest() override;
    bool done() const override;
    Result result() const { return mResult; }
    const std::string& error() const { return mError; }  ///< why there is no answer
    bool timedOut() const { return mTimedOut; }          ///< 10 seconds without a line, or 30 in which next to nothing came

    std::string bytes;  ///< the answer

   private:
    WebRequest() = default;
    void start(const std::string& address, const std::string* json, int timeoutSeconds = 0);
    void end(Result result, std::string error);
    struct Transfer;
    std::unique_ptr<Transfer> mTransfer;
    Result mResult = Result::Running;
    std::string mError;
    bool mTimedOut = false;
};

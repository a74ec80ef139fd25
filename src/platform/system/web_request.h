#pragma once
#include <memory>
#include <string>
#include <string_view>

#include "platform/coroutine.h"

/// True for http and https URLs, the only ones that a `WebRequest` accepts.
bool isWebUrl(std::string_view url);
std::string urlError(const std::string& url);  ///< why a URL must not be requested, or an empty string

/// Escapes a file path for use in a URL. Slashes stay.
std::string percentEncodePath(std::string_view path);

/// Loads one file over http or https, or from the installed content. The request advances only when `done()` is called,
/// as a waiting coroutine does every frame. Releasing the last pointer cancels it. Main thread only.
///
/// Certificates are checked. Plain http is accepted for this machine only, also in redirects; see `allowPlainHttp`.
class WebRequest : public Waitable {
   public:
    enum class Result {
        Running,
        Success,
        ConnectionError,  ///< there was no response, or the URL was rejected
        ProtocolError,    ///< the response has an error status, or the file does not exist
        DataError,        ///< the response was truncated, or the file cannot be read
    };
    static std::shared_ptr<WebRequest> get(const std::string& url);
    static std::shared_ptr<WebRequest> postJson(const std::string& url, const std::string& json);
    /// Reads a local file. The request is done when this function returns.
    static std::shared_ptr<WebRequest> fromFile(const std::string& path);
    /// Accepts plain http for other machines, too. For builds whose server has no certificate yet.
    static void allowPlainHttp(bool allow);
    /// Blocks until a running request has received data, at most a second.
    /// For tests in which game time runs faster than servers respond.
    static void waitForActivity();

    ~WebRequest() override;
    bool done() const override;
    Result result() const { return mResult; }
    const std::string& error() const { return mError; }  ///< why the request failed; empty on success
    /// True after 10 seconds without a connection, or after 30 seconds with hardly any data.
    bool timedOut() const { return mTimedOut; }

    std::string bytes;  ///< the response's body or the file's content

   private:
    WebRequest() = default;
    void start(const std::string& url, const std::string* json);
    void end(Result result, std::string error);
    struct Transfer;
    std::unique_ptr<Transfer> mTransfer;
    Result mResult = Result::Running;
    std::string mError;
    bool mTimedOut = false;
};

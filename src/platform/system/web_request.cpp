#include "platform/system/web_request.h"

#include <curl/curl.h>

#include "platform/files/storage.h"
#include "platform/log.h"
#include "platform/system/url.h"

namespace {
bool sPlainHttp = false;

/// Returns the handle that runs all requests. Sharing it lets later requests reuse open connections.
CURLM* curlMulti() {
    static CURLM* const handle = [] {
        curl_global_init(CURL_GLOBAL_DEFAULT);
        return curl_multi_init();
    }();
    return handle;
}

bool isLocalHost(std::string_view host) { return host == "localhost" || host == "127.0.0.1" || host == "[::1]"; }
}  // namespace

std::string urlError(const std::string& url) {
    const Url parts(url);
    if (parts.scheme.empty()) return "invalid URL";
    if (parts.scheme == "https") return {};
    if (parts.scheme != "http") return "only http and https URLs are supported";
    if (isLocalHost(parts.host)) return {};
    if (!sPlainHttp) return "plain http is allowed for this machine only";
    static bool warned = false;
    if (!std::exchange(warned, true)) logWarning("files are loaded over plain http, so others in the network can change them");
    return {};
}

std::string percentEncodePath(std::string_view path) {
    std::string escaped;
    for (const unsigned char byte : path) {
        const bool isPlain = byte < 128 && (std::isalnum(byte) || std::string_view("/-._~").find(char(byte)) != path.npos);
        escaped += isPlain ? std::string(1, char(byte)) : fmt::format("%{:02X}", byte);
    }
    return escaped;
}

bool isWebUrl(std::string_view url) { return url.starts_with("https://") || url.starts_with("http://"); }

/// The state of a running request in libcurl.
struct WebRequest::Transfer {
    CURL* handle = curl_easy_init();
    curl_slist* headers = nullptr;
    char reason[CURL_ERROR_SIZE] = "";
    std::string rejection;  // why a redirect was not followed; see `urlError`
    ~Transfer() {
        curl_multi_remove_handle(curlMulti(), handle);
        curl_easy_cleanup(handle);
        curl_slist_free_all(headers);
    }
    static size_t appendBytes(const char* data, size_t, size_t size, void* request) {
        static_cast<WebRequest*>(request)->bytes.append(data, size);
        return size;
    }
    /// Called by libcurl before each request, so that the URLs of redirects are checked, too.
    static int check(void* transfer, char*, char*, int, int) {
        auto& self = *static_cast<Transfer*>(transfer);
        char* url = nullptr;
        curl_easy_getinfo(self.handle, CURLINFO_EFFECTIVE_URL, &url);
        self.rejection = urlError(url ? url : "");
        return self.rejection.empty() ? CURL_PREREQFUNC_OK : CURL_PREREQFUNC_ABORT;
    }
};

std::shared_ptr<WebRequest> WebRequest::get(const std::string& url) {
    const std::shared_ptr<WebRequest> request(new WebRequest);
    request->start(url, nullptr);
    return request;
}

std::shared_ptr<WebRequest> WebRequest::postJson(const std::string& url, const std::string& json) {
    const std::shared_ptr<WebRequest> request(new WebRequest);
    request->start(url, &json);
    return request;
}

std::shared_ptr<WebRequest> WebRequest::fromFile(const std::string& path) {
    const std::shared_ptr<WebRequest> request(new WebRequest);
    try {
        auto found = readFile(path);
        if (found) request->bytes = std::move(*found);
        request->end(found ? Result::Success : Result::ProtocolError, found ? "" : "there is no such file");
    } catch (const IoError& error) {
        request->end(Result::DataError, error.what());
    }
    return request;
}

void WebRequest::allowPlainHttp(bool allow) { sPlainHttp = allow; }

void WebRequest::waitForActivity() {
    constexpr int MaxWait = 1000;  // milliseconds
    curl_multi_wait(curlMulti(), nullptr, 0, MaxWait, nullptr);  // returns at once if no request is running
}

WebRequest::~WebRequest() = default;

void WebRequest::start(const std::string& url, const std::string* json) {
    if (auto reason = urlError(url); !reason.empty()) return end(Result::ConnectionError, std::move(reason));
    mTransfer = std::make_unique<Transfer>();
    CURL* handle = mTransfer->handle;
    curl_easy_setopt(handle, CURLOPT_URL, url.c_str());
    curl_easy_setopt(handle, CURLOPT_PRIVATE, this);
    curl_easy_setopt(handle, CURLOPT_WRITEFUNCTION, &Transfer::appendBytes);
    curl_easy_setopt(handle, CURLOPT_WRITEDATA, this);
    curl_easy_setopt(handle, CURLOPT_ERRORBUFFER, mTransfer->reason);
    curl_easy_setopt(handle, CURLOPT_NOSIGNAL, 1L);
    curl_easy_setopt(handle, CURLOPT_QUICK_EXIT, 1L);  // a request that ends does not wait for its DNS look-up
    if (isLocalHost(Url(url).host)) curl_easy_setopt(handle, CURLOPT_NOPROXY, "*");  // otherwise as in the environment
    curl_easy_setopt(handle, CURLOPT_CONNECTTIMEOUT, 10L);
    curl_easy_setopt(handle, CURLOPT_LOW_SPEED_LIMIT, 200L);  // gives up below this many bytes per second …
    curl_easy_setopt(handle, CURLOPT_LOW_SPEED_TIME, 30L);    // … for this many seconds
    curl_easy_setopt(handle, CURLOPT_FOLLOWLOCATION, 1L);
    curl_easy_setopt(handle, CURLOPT_MAXREDIRS, 5L);
    curl_easy_setopt(handle, CURLOPT_PROTOCOLS_STR, "http,https");
    curl_easy_setopt(handle, CURLOPT_REDIR_PROTOCOLS_STR, "http,https");
    curl_easy_setopt(handle, CURLOPT_PREREQFUNCTION, &Transfer::check);
    curl_easy_setopt(handle, CURLOPT_PREREQDATA, mTransfer.get());
    if (json) {
        mTransfer->headers = curl_slist_append(nullptr, "Content-Type: application/json");
        curl_easy_setopt(handle, CURLOPT_HTTPHEADER, mTransfer->headers);
        curl_easy_setopt(handle, CURLOPT_POSTFIELDSIZE_LARGE, static_cast<curl_off_t>(json->size()));
        curl_easy_setopt(handle, CURLOPT_COPYPOSTFIELDS, json->data());
    }
    curl_multi_add_handle(curlMulti(), handle);
    done();  // sends the request in this frame
}

bool WebRequest::done() const {
    if (mResult != Result::Running) return true;
    int running = 0, left = 0;
    curl_multi_perform(curlMulti(), &running);
    while (const CURLMsg* message = curl_multi_info_read(curlMulti(), &left)) {
        if (message->msg != CURLMSG_DONE) continue;
        const CURLcode code = message->data.result;
        WebRequest* request = nullptr;
        long status = 0;
        curl_easy_getinfo(message->easy_handle, CURLINFO_PRIVATE, &request);
        curl_easy_getinfo(message->easy_handle, CURLINFO_RESPONSE_CODE, &status);
        request->mTimedOut = code == CURLE_OPERATION_TIMEDOUT;
        const Transfer& transfer = *request->mTransfer;
        const std::string reason = !transfer.rejection.empty() ? transfer.rejection
                                   : transfer.reason[0]      ? transfer.reason
                                                             : curl_easy_strerror(code);
        if (code == CURLE_PARTIAL_FILE || code == CURLE_BAD_CONTENT_ENCODING)
            request->end(Result::DataError, reason);
        else if (code != CURLE_OK)
            request->end(Result::ConnectionError, reason);
        else if (status < 200 || status > 299)
            request->end(Result::ProtocolError, "the server answers " + std::to_string(status));
        else
            request->end(Result::Success, {});
    }
    return mResult != Result::Running;
}

void WebRequest::end(Result result, std::string error) {
    mResult = result;
    mError = std::move(error);
    mTransfer.reset();
}

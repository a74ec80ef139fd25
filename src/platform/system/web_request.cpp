#include "platform/system/web_request.h"

#include <curl/curl.h>

#include "platform/files/storage.h"
#include "platform/log.h"

namespace {
constexpr size_t SizeLimit = size_t{256} << 20;
bool sPlainHttp = false;

/// All requests run in one place, so that the next one finds the line to its server still open.
CURLM* curlMulti() {
    static CURLM* const all = [] {
        curl_global_init(CURL_GLOBAL_DEFAULT);
        return curl_multi_init();
    }();
    return all;
}

bool isLocalHost(std::string_view host) { return host == "localhost" || host == "127.0.0.1" || host == "[::1]"; }

/// What is wrong with an address; empty for a good one.
std::string urlError(const std::string& address) {
    const std::unique_ptr<CURLU, decltype(&curl_url_cleanup)> url(curl_url(), &curl_url_cleanup);
    const auto part = [&](CURLUPart which) {
        char* text = nullptr;
        if (curl_url_get(url.get(), which, &text, 0) != CURLUE_OK) return std::string();
        const std::string copy = text;
        curl_free(text);
        return copy;
    };
    if (curl_url_set(url.get(), CURLUPART_URL, address.c_str(), 0) != CURLUE_OK) return "this is no web address";
    const std::string scheme = part(CURLUPART_SCHEME);
    if (curl_strequal(scheme.c_str(), "https")) return {};
    if (!curl_strequal(scheme.c_str(), "http")) return "only http and https are answered";
    if (isLocalHost(part(CURLUPART_HOST))) return {};
    if (!sPlainHttp) return "plain http is for this machine only";
    static bool warned = false;
    if (!std::exchange(warned, true)) logWarning("files come over plain http: anybody on the way can change them");
    return {};
}
}  // namespace

std::string percentEncodePath(std::string_view path) {
    std::string escaped;
    for (const unsigned char letter : path) {
        const bool isPlain = letter < 128 && (std::isalnum(letter) || std::string_view("/-._~").find(char(letter)) != path.npos);
        escaped += isPlain ? std::string(1, char(letter)) : fmt::format("%{:02X}", letter);
    }
    return escaped;
}

bool isWebUrl(std::string_view address) { return address.starts_with("https://") || address.starts_with("http://"); }

struct WebRequest::Transfer {
    CURL* handle = curl_easy_init();
    curl_slist* headers = nullptr;
    char reason[CURL_ERROR_SIZE] = "";
    std::string refused;  // why a redirect was not followed
    ~Transfer() {
        curl_multi_remove_handle(curlMulti(), handle);
        curl_easy_cleanup(handle);
        curl_slist_free_all(headers);
    }
    static size_t appendBytes(const char* data, size_t, size_t size, void* request) {
        std::string& bytes = static_cast<WebRequest*>(request)->bytes;
        if (bytes.size() + size > SizeLimit) return 0;
        bytes.append(data, size);
        return size;
    }
    /// Before each request, so that every address on the way is looked at.
    static int check(void* transfer, char*, char*, int, int) {
        auto& self = *static_cast<Transfer*>(transfer);
        char* address = nullptr;
        curl_easy_getinfo(self.handle, CURLINFO_EFFECTIVE_URL, &address);
        self.refused = urlError(address ? address : "");
        return self.refused.empty() ? CURL_PREREQFUNC_OK : CURL_PREREQFUNC_ABORT;
    }
};

std::shared_ptr<WebRequest> WebRequest::get(const std::string& address, int timeoutSeconds) {
    const std::shared_ptr<WebRequest> made(new WebRequest);
    made->start(address, nullptr, timeoutSeconds);
    return made;
}

std::shared_ptr<WebRequest> WebRequest::postJson(const std::string& address, const std::string& json) {
    const std::shared_ptr<WebRequest> made(new WebRequest);
    made->start(address, &json);
    return made;
}

std::shared_ptr<WebRequest> WebRequest::fromFile(const std::string& path) {
    const std::shared_ptr<WebRequest> made(new WebRequest);
    try {
        auto found = readFile(path);
        if (found) made->bytes = std::move(*found);
        made->end(found ? Result::Success : Result::ProtocolError, found ? "" : "there is no such file");
    } catch (const IoError& error) {
        made->end(Result::DataError, error.what());
    }
    return made;
}

void WebRequest::allowPlainHttp(bool allow) { sPlainHttp = allow; }

void WebRequest::waitForActivity() {
    constexpr int MaxWait = 1000;  // milliseconds
    curl_multi_wait(curlMulti(), nullptr, 0, MaxWait, nullptr);  // returns at once when there are none
}

WebRequest::~WebRequest() = default;

void WebRequest::start(const std::string& address, const std::string* json, int timeoutSeconds) {
    if (auto reason = urlError(address); !reason.empty()) return end(Result::ConnectionError, std::move(reason));
    mTransfer = std::make_unique<Transfer>();
    CURL* line = mTransfer->handle;
    curl_easy_setopt(line, CURLOPT_URL, address.c_str());
    curl_easy_setopt(line, CURLOPT_PRIVATE, this);
    curl_easy_setopt(line, CURLOPT_WRITEFUNCTION, &Transfer::appendBytes);
    curl_easy_setopt(line, CURLOPT_WRITEDATA, this);
    curl_easy_setopt(line, CURLOPT_ERRORBUFFER, mTransfer->reason);
    curl_easy_setopt(line, CURLOPT_NOSIGNAL, 1L);
    curl_easy_setopt(line, CURLOPT_NOPROXY, "localhost,127.0.0.1,::1");
    curl_easy_setopt(line, CURLOPT_CONNECTTIMEOUT, 10L);
    curl_easy_setopt(line, CURLOPT_LOW_SPEED_LIMIT, 200L);  // bytes a second, for so many seconds
    curl_easy_setopt(line, CURLOPT_LOW_SPEED_TIME, 30L);
    curl_easy_setopt(line, CURLOPT_TIMEOUT, static_cast<long>(timeoutSeconds));
    curl_easy_setopt(line, CURLOPT_FOLLOWLOCATION, 1L);
    curl_easy_setopt(line, CURLOPT_MAXREDIRS, 5L);
    curl_easy_setopt(line, CURLOPT_PROTOCOLS_STR, "http,https");
    curl_easy_setopt(line, CURLOPT_REDIR_PROTOCOLS_STR, "http,https");
    curl_easy_setopt(line, CURLOPT_PREREQFUNCTION, &Transfer::check);
    curl_easy_setopt(line, CURLOPT_PREREQDATA, mTransfer.get());
    if (json) {
        mTransfer->headers = curl_slist_append(nullptr, "Content-Type: application/json");
        curl_easy_setopt(line, CURLOPT_HTTPHEADER, mTransfer->headers);
        curl_easy_setopt(line, CURLOPT_POSTFIELDSIZE_LARGE, static_cast<curl_off_t>(json->size()));
        curl_easy_setopt(line, CURLOPT_COPYPOSTFIELDS, json->data());
    }
    curl_multi_add_handle(curlMulti(), line);
    done();  // the request leaves in this frame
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
        const std::string reason = !transfer.refused.empty() ? transfer.refused
                                   : transfer.reason[0]      ? transfer.reason
                                                             : curl_easy_strerror(code);
        if (code == CURLE_PARTIAL_FILE || code == CURLE_WRITE_ERROR || code == CURLE_BAD_CONTENT_ENCODING)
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

#include "platform/system/url.h"

#include <curl/curl.h>

#include <memory>

Url::Url(const std::string& text) {
    const std::unique_ptr<CURLU, decltype(&curl_url_cleanup)> url(curl_url(), &curl_url_cleanup);
    if (curl_url_set(url.get(), CURLUPART_URL, text.c_str(), CURLU_NON_SUPPORT_SCHEME) != CURLUE_OK) return;
    for (const auto& [part, into] : {std::pair(CURLUPART_SCHEME, &scheme), {CURLUPART_HOST, &host}, {CURLUPART_PORT, &port}}) {
        char* found = nullptr;
        if (curl_url_get(url.get(), part, &found, CURLU_DEFAULT_PORT) == CURLUE_OK) *into = found;
        curl_free(found);
    }
}

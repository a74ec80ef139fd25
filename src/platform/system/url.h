#pragma once
#include <string>

/// The parts of a URL of any scheme. All are empty if it is invalid.
struct Url {
    std::string scheme, host, port;  ///< the scheme's usual port if the URL has none; an IPv6 address is in brackets
    explicit Url(const std::string& text);
};

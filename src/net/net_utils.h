#pragma once
#include <string>
#include <vector>

#include "platform/ref.h"

struct NetUtils : Object {
    /// Returns the IPv4 address of this device, which the sign-in sends, or an empty string.
    static std::string GetIP();
};

struct InterfaceAddress {
    enum Kind { WiFi, Ethernet, Other } kind;
    bool isUp;
    std::string ipv4;
};
/// Returns the last address of a Wi-Fi interface that is up, or of an Ethernet interface in any state. Empty if there is
/// none.
std::string chooseAddress(const std::vector<InterfaceAddress>& addresses);

#pragma once
#include <string>
#include <vector>

#include "platform/ref.h"

struct NetUtils : Object {
    /// The device's own IPv4 address, for the sign-in; empty without one.
    static std::string GetIP();
};

struct InterfaceAddress {
    enum Kind { WiFi, Ethernet, Other } kind;
    bool isUp;
    std::string ipv4;
};
/// The last address of a Wi-Fi that is up, or of any Ethernet, in the system's order.
std::string chooseAddress(const std::vector<InterfaceAddress>& addresses);

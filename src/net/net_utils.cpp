#include "net/net_utils.h"

#include <arpa/inet.h>
#include <ifaddrs.h>
#include <net/if.h>

#include "platform/class_binding.h"
#include "platform/files/storage.h"

static InterfaceAddress::Kind kindOfInterface(const std::string& interface) {
    const std::string folder = "/sys/class/net/" + interface;
    if (fileExists(folder + "/phy80211/name")) return InterfaceAddress::WiFi;
    return readFile(folder + "/type").value_or("") == "1\n" ? InterfaceAddress::Ethernet : InterfaceAddress::Other;
}

std::string chooseAddress(const std::vector<InterfaceAddress>& addresses) {
    std::string chosen;
    for (const auto& [kind, isUp, ipv4] : addresses)
        if ((kind == InterfaceAddress::WiFi && isUp) || kind == InterfaceAddress::Ethernet) chosen = ipv4;
    return chosen;
}

std::string NetUtils::GetIP() {
    ifaddrs* all = nullptr;
    if (getifaddrs(&all) != 0) return {};
    const std::unique_ptr<ifaddrs, void (*)(ifaddrs*)> owner(all, freeifaddrs);
    std::vector<InterfaceAddress> addresses;
    for (const ifaddrs* at = all; at; at = at->ifa_next) {
        if (!at->ifa_addr || at->ifa_addr->sa_family != AF_INET) continue;
        char text[INET_ADDRSTRLEN] = {};
        inet_ntop(AF_INET, &reinterpret_cast<const sockaddr_in*>(at->ifa_addr)->sin_addr, text, sizeof text);
        addresses.push_back({kindOfInterface(at->ifa_name), (at->ifa_flags & IFF_UP) != 0, text});
    }
    return chooseAddress(addresses);
}

static ClassBinding<NetUtils> netUtils("NetUtils", {{"GetIP", &NetUtils::GetIP}});

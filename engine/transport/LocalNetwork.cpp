#include "engine/transport/LocalNetwork.h"

#include "engine/transport/DatagramSocket.h"

#include <algorithm>
#include <fstream>
#include <ifaddrs.h>
#include <net/if.h>
#include <netdb.h>
#include <netinet/in.h>

namespace {
std::string ToText(const sockaddr* address) {
    return Address{ntohl(reinterpret_cast<const sockaddr_in*>(address)->sin_addr.s_addr), 0}.Host();
}
}

std::string InterfaceAddress::Broadcast() const {
    uint32_t ip = Address::ParseIp(address).value_or(0);
    uint32_t mask = Address::ParseIp(netmask).value_or(0);
    return Address{ip | ~mask, 0}.Host();
}

std::vector<NetworkInterface> NetworkInterfaces() {
    std::vector<NetworkInterface> interfaces;
    ifaddrs* first = nullptr;
    if (getifaddrs(&first) != 0) return interfaces;
    // The system lists addresses, each with its interface.
    for (ifaddrs* entry = first; entry; entry = entry->ifa_next) {
        auto known = std::find_if(interfaces.begin(), interfaces.end(),
                                  [&](auto& other) { return other.name == entry->ifa_name; });
        if (known == interfaces.end()) {
            bool isUp = entry->ifa_flags & IFF_UP, isLoopback = entry->ifa_flags & IFF_LOOPBACK;
            known = interfaces.insert(known, {entry->ifa_name, isUp, isLoopback});
        }
        if (!entry->ifa_addr || !entry->ifa_netmask || entry->ifa_addr->sa_family != AF_INET) continue;
        known->addresses.push_back({ToText(entry->ifa_addr), ToText(entry->ifa_netmask)});
    }
    freeifaddrs(first);
    return interfaces;
}

std::vector<std::string> Neighbours() {
    std::ifstream table("/proc/net/arp");
    std::vector<std::string> neighbours;
    std::string address, kind, state, rest;
    std::getline(table, rest); // the headings
    while (table >> address >> kind >> state && std::getline(table, rest))
        if (state != "0x0") neighbours.push_back(address); // the others don't answer
    return neighbours;
}

std::optional<std::vector<std::string>> ResolveHost(const std::string& name) {
    addrinfo wanted{};
    wanted.ai_socktype = SOCK_DGRAM; // otherwise each address comes once for every kind of socket
    addrinfo* first = nullptr;
    if (getaddrinfo(name.c_str(), nullptr, &wanted, &first) != 0) return std::nullopt;
    std::vector<std::string> addresses;
    for (addrinfo* entry = first; entry; entry = entry->ai_next) {
        if (entry->ai_family == AF_INET) addresses.push_back(ToText(entry->ai_addr));
    }
    freeaddrinfo(first);
    return addresses;
}

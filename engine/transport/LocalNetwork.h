// This computer's place on the network: its interfaces and their addresses, and those of others. All
// addresses are IPv4.
#pragma once

#include <optional>
#include <string>
#include <vector>

struct InterfaceAddress {
    std::string address; // such as "192.168.1.37"
    std::string netmask; // "255.255.255.0"

    // Reaches all computers on this network: "192.168.1.255".
    std::string Broadcast() const;
};

struct NetworkInterface {
    std::string name;
    bool isUp = false;
    bool isLoopback = false;
    std::vector<InterfaceAddress> addresses;
};

// In the system's order.
std::vector<NetworkInterface> NetworkInterfaces();

// The computers on the same networks that have lately been in touch with this one. Whoever answers a broadcast is
// among them, even if a firewall here keeps the answer out.
std::vector<std::string> Neighbours();

// The addresses that belong to a name, which may have no IPv4 ones. Without a value if the name can't be
// resolved. May wait for a name server.
std::optional<std::vector<std::string>> ResolveHost(const std::string& name);

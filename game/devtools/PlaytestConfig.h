// Where playtest reports are sent: two addresses in preferences.json. Without them they stay on this machine.
#pragma once

#include <string>

namespace PlaytestConfig {

constexpr const char* EndpointKey = "PlaytestEndpointUrl";   // has to accept each report
constexpr const char* DashboardKey = "PlaytestDashboardUrl"; // optional; its address holds an access key

std::string EndpointUrl();
std::string DashboardUrl();
}

#include "game/session/Version.h"

#include "engine/objects/Peer.h"

namespace {
struct Version {
    std::string text = "0.1.0";
};
PeerLocal<Version> s_version;
}

const std::string& ApplicationVersion() { return s_version->text; }

void SetApplicationVersion(std::string version) { s_version->text = std::move(version); }

#include "engine/services/VoiceChat.h"

namespace {
struct Installed {
    std::unique_ptr<VoiceChat> chat = std::make_unique<VoiceChat>();
};
PeerLocal<Installed> s_installed;
}

VoiceChat& VoiceChat::Current() { return *s_installed->chat; }

void VoiceChat::Install(std::unique_ptr<VoiceChat> chat) { s_installed->chat = std::move(chat); }

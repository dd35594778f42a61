// A stranger's game that anybody can join.
#pragma once

#include "engine/ui/canvas/UiText.h"

class PublicJoinItem : public Component {
    COMPONENT(PublicJoinItem, Component);

public:
    void Bind(uint64_t lobbyId, const std::string& hostName, const std::string& details);
    void Join();

private:
    Ref<UiText> _name, _details; // set in content
    uint64_t _lobbyId = 0;
};

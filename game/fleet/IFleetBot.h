#pragma once

#include <string>

// A robot of the crew, as others command it.
class IFleetBot {
public:
    virtual ~IFleetBot() = default;
    virtual bool AtPad() const = 0;
    virtual void ServerRecallHome(const std::string& reason) = 0;
};

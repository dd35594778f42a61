// Waits for the player to press the new control for a binding.
//
// It accepts buttons, keys, triggers and a wheel's notches. The press that it accepts, or that cancels it,
// reaches nothing else. Only one can wait at a time: a new one cancels the last.
#pragma once

#include "engine/input/ActionSet.h"

class Rebinding {
public:
    struct Options {
        std::string only;                   // "<Gamepad>"; empty: any device
        std::vector<std::string> excluding; // including everything below them
        std::string cancel;                 // the control that cancels
    };

    // One of the two functions is called, at most once, and can destroy this.
    Rebinding(InputAction& action, size_t binding, Options options, std::function<void()> completed,
              std::function<void()> canceled);
    ~Rebinding(); // calls neither
    Rebinding(const Rebinding&) = delete;

    void Cancel();

private:
    friend class Input;
    bool Takes(const InputControl& control);

    InputAction& _action;
    size_t _binding;
    Options _options;
    std::function<void()> _completed, _canceled;
};

// Waits for the player to press the new control of a binding.
//
// It takes buttons, keys, triggers and the notches of a wheel. The press that it takes, or that cancels it,
// reaches nothing else. Only one waits at a time: a new one cancels the last.
#pragma once

#include "engine/input/ActionSet.h"

class Rebinding {
public:
    struct Options {
        std::string only;                   // "<Gamepad>"; empty: any device
        std::vector<std::string> excluding; // with all that is below them
        std::string cancel;                 // the control that cancels
    };

    // One of the two functions is called, at most once, and may destroy this.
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

// The graphics device: OpenGL 4.2 with direct state access, off-screen or behind a window. A process has one,
// and peers take turns with it. A peer that never opened it keeps all state and draws nothing.
#pragma once

#include <stdexcept>
#include <string>

// One sentence for the player: what is missing and what to do about it.
struct GraphicsError : std::runtime_error {
    using std::runtime_error::runtime_error;
};

namespace Graphics {

// Gives the device to the current peer. Without a window it is opened off-screen. Throws GraphicsError.
void Open();
void Close(); // the current peer stops drawing; the process keeps the device for others
bool IsOpen();

// The device for a peer that only needs it now and then: its frames still aren't drawn. Throws as Open does.
class Loan {
public:
    Loan() { Open(); }
    ~Loan() {
        if (!_wasOpen) Close();
    }
    Loan(const Loan&) = delete;

private:
    const bool _wasOpen = IsOpen();
};

struct Device {
    std::string name, vendor, version;
    int memoryMB = 0;        // 0: unknown
    bool isSoftware = false; // the processor does its work
};
const Device& GetDevice(); // empty texts if the peer has none
}

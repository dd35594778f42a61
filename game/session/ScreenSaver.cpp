// Desktops don't notice gamepads, and would lock the screen of whoever plays with one. So the game keeps it on, until
// nobody has touched anything for a while. Then the computer may sleep, unless that would end a session with others.
#include "engine/input/Input.h"
#include "engine/net/NetworkClient.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/FrameOrder.h"
#include "engine/objects/Time.h"
#include "engine/window/Window.h"

static FrameHook s_screenSaver(FrameStep::Update, "Screen saver", [] {
    constexpr double Patience = 600; // seconds; longer than any cutscene
    Window* window = Window::Current();
    if (!window) return;
    bool isUsed = Time::Unscaled() < Input::Current().LastUse() + Patience;
    bool isGuest = NetworkClient::IsActive() && !NetworkServer::IsActive();
    window->KeepScreenOn(isUsed || isGuest || NetworkServer::HasGuests());
});

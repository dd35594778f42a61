// How this machine's player likes to look and walk. The settings set it.
#pragma once

struct PlayerOptions {
    static PlayerOptions& Current();

    static constexpr float MinFov = 90, MaxFov = 150;
    static constexpr float MinCursorSpeedScale = 0.25f, MaxCursorSpeedScale = 4;

    float LookSensitivity = 0.1f; // degrees a pixel
    float CursorSpeedScale = 1;   // of the pointers on computers' screens
    bool InvertY = false;
    float HorizontalFov = 120; // degrees, on a screen of 16:9
    bool LookSmoothingEnabled = true;
    bool ReduceCameraMotion = false;                              // the view doesn't sway with the body
    bool ToggleSprintEnabled = false, ToggleCrouchEnabled = true; // otherwise the button is held
};

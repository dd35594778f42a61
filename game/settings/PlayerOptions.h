// How this machine's player likes to look and walk. The settings write it.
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
    bool ReduceCameraMotion = false;                              // the view does not sway with the body
    bool ToggleSprintEnabled = false, ToggleCrouchEnabled = true; // else the button is held
};

// What a room does to sound, as 12 numbers. Levels are in millibels: a hundredth of a decibel.
#pragma once

#include "engine/data/Type.h"

#include <cstdint>

struct ReverbSettings {
    int room = -10000;          // the whole effect
    int roomHF = 0;             // the same for high frequencies, relative to `room`
    float decayTime = 1;        // seconds until the late reverb has dropped by 60 dB
    float decayHFRatio = 0.5f;  // how long high frequencies last, relative to that
    int reflections = -10000;   // early reflections, relative to `room`
    float reflectionsDelay = 0; // seconds
    int reverb = 0;             // late reverb, relative to `room`
    float reverbDelay = 0.04f;  // seconds after the first reflection
    float hfReference = 5000;   // hertz: what counts as a high frequency
    float lfReference = 250;    // hertz; nothing here treats low frequencies separately
    float diffusion = 100;      // percent: when low, single echoes can be told apart
    float density = 100;        // percent: when low, the room rings hollow

    bool IsSilent() const { return room <= -10000 || (reflections <= -10000 && reverb <= -10000); }
    bool operator==(const ReverbSettings&) const = default;
    RECORD(ReverbSettings);
};

// The order is fixed, since saved profiles hold the number.
enum class ReverbPreset : int32_t {
    Off,
    Generic,
    PaddedCell,
    Room,
    Bathroom,
    Livingroom,
    Stoneroom,
    Auditorium,
    Concerthall,
    Cave,
    Arena,
    Hangar,
    CarpetedHallway,
    Hallway,
    StoneCorridor,
    Alley,
    Forest,
    City,
    Mountains,
    Quarry,
    Plain,
    ParkingLot,
    SewerPipe,
    Underwater,
    Drugged,
    Dizzy,
    Psychotic,
    User
};
ENUM(ReverbPreset);

ReverbSettings SettingsOf(ReverbPreset preset); // silence for Off and User
ReverbSettings Lerp(const ReverbSettings& a, const ReverbSettings& b, float t);

#include "engine/audio/Reverb.h"

DESCRIBE_RECORD(ReverbSettings, room, roomHF, decayTime, decayHFRatio, reflections, reflectionsDelay, reverb,
                reverbDelay, hfReference, lfReference, diffusion, density)

DESCRIBE_ENUM(ReverbPreset, Off, Generic, PaddedCell, Room, Bathroom, Livingroom, Stoneroom, Auditorium,
              Concerthall, Cave, Arena, Hangar, CarpetedHallway, Hallway, StoneCorridor, Alley, Forest, City,
              Mountains, Quarry, Plain, ParkingLot, SewerPipe, Underwater, Drugged, Dizzy, Psychotic, User)

ReverbSettings SettingsOf(ReverbPreset preset) {
    // The environments from the interactive 3-D audio guidelines, from Generic on.
    static const ReverbSettings presets[] = {
        {-1000, -100, 1.49f, 0.83f, -2602, 0.007f, 200, 0.011f, 5000, 250, 100, 100},
        {-1000, -6000, 0.17f, 0.10f, -1204, 0.001f, 207, 0.002f, 5000, 250, 100, 100},
        {-1000, -454, 0.40f, 0.83f, -1646, 0.002f, 53, 0.003f, 5000, 250, 100, 100},
        {-1000, -1200, 1.49f, 0.54f, -370, 0.007f, 1030, 0.011f, 5000, 250, 100, 60},
        {-1000, -6000, 0.50f, 0.10f, -1376, 0.003f, -1104, 0.004f, 5000, 250, 100, 100},
        {-1000, -300, 2.31f, 0.64f, -711, 0.012f, 83, 0.017f, 5000, 250, 100, 100},
        {-1000, -476, 4.32f, 0.59f, -789, 0.020f, -289, 0.030f, 5000, 250, 100, 100},
        {-1000, -500, 3.92f, 0.70f, -1230, 0.020f, -2, 0.029f, 5000, 250, 100, 100},
        {-1000, 0, 2.91f, 1.30f, -602, 0.015f, -302, 0.022f, 5000, 250, 100, 100},
        {-1000, -698, 7.24f, 0.33f, -1166, 0.020f, 16, 0.030f, 5000, 250, 100, 100},
        {-1000, -1000, 10.05f, 0.23f, -602, 0.020f, 198, 0.030f, 5000, 250, 100, 100},
        {-1000, -4000, 0.30f, 0.10f, -1831, 0.002f, -1630, 0.030f, 5000, 250, 100, 100},
        {-1000, -300, 1.49f, 0.59f, -1219, 0.007f, 441, 0.011f, 5000, 250, 100, 100},
        {-1000, -237, 2.70f, 0.79f, -1214, 0.013f, 395, 0.020f, 5000, 250, 100, 100},
        {-1000, -270, 1.49f, 0.86f, -1204, 0.007f, -4, 0.011f, 5000, 250, 100, 100},
        {-1000, -3300, 1.49f, 0.54f, -2560, 0.162f, -613, 0.088f, 5000, 250, 79, 100},
        {-1000, -800, 1.49f, 0.67f, -2273, 0.007f, -2217, 0.011f, 5000, 250, 50, 100},
        {-1000, -2500, 1.49f, 0.21f, -2780, 0.300f, -2014, 0.100f, 5000, 250, 27, 100},
        {-1000, -1000, 1.49f, 0.83f, -10000, 0.061f, 500, 0.025f, 5000, 250, 100, 100},
        {-1000, -2000, 1.49f, 0.50f, -2466, 0.179f, -2514, 0.100f, 5000, 250, 21, 100},
        {-1000, 0, 1.65f, 1.50f, -1363, 0.008f, -1153, 0.012f, 5000, 250, 100, 100},
        {-1000, -1000, 2.81f, 0.14f, 429, 0.014f, 648, 0.021f, 5000, 250, 80, 60},
        {-1000, -4000, 1.49f, 0.10f, -449, 0.007f, 1700, 0.011f, 5000, 250, 100, 100},
        {-1000, 0, 8.39f, 1.39f, -115, 0.002f, 985, 0.030f, 5000, 250, 50, 100},
        {-1000, -400, 17.23f, 0.56f, -1713, 0.020f, -613, 0.030f, 5000, 250, 60, 100},
        {-1000, -151, 7.56f, 0.91f, -626, 0.020f, 774, 0.030f, 5000, 250, 50, 100},
    };
    if (preset <= ReverbPreset::Off || preset >= ReverbPreset::User) return {};
    return presets[int(preset) - 1];
}

ReverbSettings Lerp(const ReverbSettings& a, const ReverbSettings& b, float t) {
    auto level = [t](int from, int to) { return int(Lerp(float(from), float(to), t)); };
    return {level(a.room, b.room),
            level(a.roomHF, b.roomHF),
            Lerp(a.decayTime, b.decayTime, t),
            Lerp(a.decayHFRatio, b.decayHFRatio, t),
            level(a.reflections, b.reflections),
            Lerp(a.reflectionsDelay, b.reflectionsDelay, t),
            level(a.reverb, b.reverb),
            Lerp(a.reverbDelay, b.reverbDelay, t),
            Lerp(a.hfReference, b.hfReference, t),
            Lerp(a.lfReference, b.lfReference, t),
            Lerp(a.diffusion, b.diffusion, t),
            Lerp(a.density, b.density, t)};
}

/*
 * Ties each of the six sound filter components to the list of its settings, one line per class.
 */
#include "engine/audio/SourceFilters.h"

COMPONENT_CLASS(LowPassFilter) { FIELDS(cutoff, resonance); }
COMPONENT_CLASS(HighPassFilter) { FIELDS(cutoff, resonance); }
COMPONENT_CLASS(DistortionFilter) { FIELDS(level); }
COMPONENT_CLASS(ChorusFilter) { FIELDS(dryMix, wetMix1, wetMix2, wetMix3, delay, rate, depth); }
COMPONENT_CLASS(EchoFilter) { FIELDS(delay, decayRatio, wetMix, dryMix); }
COMPONENT_CLASS(ReverbFilter) { FIELDS(preset, settings); }

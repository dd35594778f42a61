/*
 * Converts aims to directions and works out the way between two of them, with both axes in
 * degrees.
 */
#include "game/scanner/ScanAim.h"

DESCRIBE_RECORD(ScanAim, azimuth, latitude)

Vector3 ScanAim::Direction() const {
    // Latitude 0 to 1 spans half a turn, so 0.2 is 54 degrees below the equator.
    float up = latitude * Pi - Pi / 2, round = azimuth * DegToRad;
    return {Cos(round) * Cos(up), Sin(up), Sin(round) * Cos(up)};
}

Vector2 ScanAim::WayTo(ScanAim other) const {
    return {DeltaAngle(azimuth, other.azimuth), (other.latitude - latitude) * 180};
}

ScanAim ScanAim::Moved(Vector2 degrees) const {
    // Only the azimuth wraps round; the latitude is left unlimited.
    return {Repeat(azimuth + degrees.x, 360), latitude + degrees.y / 180};
}

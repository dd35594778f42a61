#include "game/terrain/CarvePrimitive.h"

DESCRIBE_ENUM(CarvePrimitiveType, Sphere, Box, Capsule)
DESCRIBE_RECORD(CarvePrimitive, type, center, rotation, size)

float CarvePrimitive::BoundingRadius() const {
    switch (type) {
    case CarvePrimitiveType::Sphere: return size.x;
    case CarvePrimitiveType::Box: return size.Length() / 2;
    case CarvePrimitiveType::Capsule: return Max(size.x, size.y / 2);
    default: return 0;
    }
}

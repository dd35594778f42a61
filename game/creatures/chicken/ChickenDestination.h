// A place that takes the chicken, and ends the story with it. After somebody has put the chicken down near one, it
// walks there by itself.
#pragma once

#include "engine/math/Vector.h"

class Chicken;
class Transform;

class IChickenDestination {
public:
    virtual ~IChickenDestination() = default;
    virtual const Transform* ChickenNavPoint() const = 0; // where it must walk to; none: it is never chosen
    virtual Vector3 ApproachCentre() const = 0;           // from which one counts how near it is
    virtual bool AcceptingChicken() const = 0;
    virtual void ServerReceiveChicken(Chicken& chicken) = 0; // it has arrived, and belongs to this place now
};

// A place that takes the chicken, and ends the story with it. Once somebody has put the chicken down near one, it walks
// there by itself.
#pragma once

#include "engine/math/Vector.h"

class Chicken;
class Transform;

class IChickenDestination {
public:
    virtual ~IChickenDestination() = default;
    virtual const Transform* ChickenNavPoint() const = 0; // where it must walk to; if null, this place is never chosen
    virtual Vector3 ApproachCentre() const = 0;           // the point from which its distance is measured
    virtual bool AcceptingChicken() const = 0;
    virtual void ServerReceiveChicken(Chicken& chicken) = 0; // it has arrived, and now belongs to this place
};

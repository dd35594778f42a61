// What several chores are made of. Like all that workers do, it may not come about.
#pragma once

#include "engine/math/Vector.h"
#include "engine/objects/Routine.h"

#include <string>

class Worker;

Routine SolvePuzzle(Worker& me);                      // that is on the screen; or gives it up after a while
Routine Buy(Worker& me, std::string item, bool& has); // "Toolbox", from the shop into the hands
Routine Unlock(Worker& me, std::string id, bool& isOpen); // what a terminal sells: a door, a robot
Routine BlowUp(Worker& me, Vector3 stand, Vector3 aim, bool& hasThrown); // with dynamite
Routine ClimbScaffold(Worker& me, bool& isThere);                        // to where it reaches out to the egg

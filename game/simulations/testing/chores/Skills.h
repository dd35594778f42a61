// What several chores are made of. Like all that workers do, it may not come about.
#pragma once

#include "engine/math/Vector.h"
#include "engine/objects/Routine.h"

#include <functional>
#include <string>

class Worker;

Routine SolvePuzzle(Worker& me);                      // that is on the screen; or gives it up after a while
Routine Buy(Worker& me, std::string item, bool& has); // "Toolbox", from the shop into the hands
Routine Unlock(Worker& me, std::string id, bool& isOpen); // what a terminal sells: a door, a robot
Routine BlastPlating(Worker& me, bool& hasBlown);         // with dynamite, from below
Routine ClimbScaffold(Worker& me, bool& isThere);         // to where it reaches out to the egg

// At the egg
Routine TakeDiggingTools(Worker& me, bool& has);           // a pickaxe and a shovel
bool FindStand(Worker& me, Vector3 place, Vector3& stand); // on the pit's floor, as near as one gets
Routine Bore(Worker& me, Vector3 stand, Vector3 place, double seconds,
             std::function<bool()> isDone);  // from there
bool IsInEgg(const Worker& me);              // on its cup, or on what has been left standing there
Routine EnterEgg(Worker& me, bool& isThere); // onto its cup
Routine ClearRoom(Worker& me, Vector3 feet, double seconds); // so that somebody can stand there
Routine Shred(Worker& me);                                   // what it holds, or what lies about

// What several chores are made of. Like all that workers do, it may not come about.
#pragma once

#include "engine/math/Vector.h"
#include "engine/objects/Routine.h"

#include <functional>
#include <optional>
#include <string>

class Worker;
enum class ResourceType;

inline constexpr Vector3 Eyes{0, 1.6f, 0}; // above the feet

Routine SolvePuzzle(Worker& me);                      // that is on the screen; or gives it up after a while
Routine Buy(Worker& me, std::string item, bool& has); // "Toolbox", from the shop into the hands
Routine Unlock(Worker& me, std::string id, bool& isOpen); // what a terminal sells: a door, a robot
Routine BlastPlating(Worker& me, bool& hasBlown);         // with dynamite, from below
bool IsAtScaffoldsEdge(const Worker& me);
Routine ClimbScaffold(Worker& me, bool& isThere); // to where it reaches out to the egg
bool IsInReachOfScaffold(Vector3 place);          // from there
bool IsInSightOfScaffold(Vector3 place);
bool IsNearerFromScaffold(Vector3 place);         // than from the egg's cup

// At the egg
Routine TakeDiggingTools(Worker& me, bool& has);           // a pickaxe and a shovel
bool FindStand(Worker& me, Vector3 place, Vector3& stand); // on the pit's floor, as near as one gets
Routine Bore(Worker& me, Vector3 stand, Vector3 place, double seconds,
             std::function<bool()> isDone);  // from there
bool IsInEgg(const Worker& me);              // on its cup, or on what has been left standing there
bool IsCupHeaped();                          // with loose pieces: nobody gets up there then
Vector3 WayInto();                           // a direction; each has their own, and nobody stands in it
Routine EnterEgg(Worker& me, bool& isThere); // onto its cup
Routine LeaveEgg(Worker& me);                // from wherever it is in there
bool IsInFlesh(const Worker& me);            // in the egg, where no map leads
Routine ClearRoom(Worker& me, Vector3 feet, double seconds); // so that somebody can stand there
bool IsNearSleeper(const Worker& me, Vector3 place);         // a grub that is better left alone for now
bool HasDiggingTools(const Worker& me);
Routine TakeWhatShows(Worker& me, bool& has);                              // of what is wanted
Routine TunnelTo(Worker& me, Vector3 place, std::function<bool()> isDone); // until it is in reach
std::optional<Vector3> KnowsFind(const Worker& me);                        // that the order asks for
Routine SearchEgg(Worker& me, std::function<bool()> isDone);      // up through its flesh, round and round
Routine Shred(Worker& me);                                        // what it holds, or what lies about
Routine FillBucket(Worker& me, std::optional<ResourceType> type); // with such pieces, or with any

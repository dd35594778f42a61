// What several chores are made of. Like everything that workers do, these can fail.
#pragma once

#include "engine/math/Vector.h"
#include "engine/objects/Routine.h"

#include <functional>
#include <optional>
#include <string>

class Worker;
enum class ResourceType;

inline constexpr Vector3 Eyes{0, 1.6f, 0}; // above the feet

Routine SolvePuzzle(Worker& me);                      // the one on the screen; gives up after a while
Routine Buy(Worker& me, std::string item, bool& has); // "Toolbox", from the shop into the hands
Routine Unlock(Worker& me, std::string id, bool& isOpen); // whatever a terminal sells: a door, a robot
Routine BlastPlating(Worker& me, bool& hasBlown);         // with dynamite, from below
bool IsAtScaffoldsEdge(const Worker& me);
Routine ClimbScaffold(Worker& me, bool& isThere); // to where it reaches out to the egg
bool IsInReachOfScaffold(Vector3 place);          // from there
bool IsInSightOfScaffold(Vector3 place);
bool IsNearerFromScaffold(Vector3 place);         // than from the egg's cup

// At the egg
Routine TakeDiggingTools(Worker& me, bool& has);           // a pickaxe and a shovel
bool FindStand(Worker& me, Vector3 place, Vector3& stand); // on the pit's floor, as near as the worker can get
Routine Bore(Worker& me, Vector3 stand, Vector3 place, double seconds,
             std::function<bool()> isDone);  // from there
bool IsInEgg(const Worker& me);              // on its cup, or on the remains there
bool IsCupHeaped();                          // with loose pieces, so that nobody can get up there
Vector3 WayInto();                           // a direction; each worker has their own, and nobody stands in it
Routine EnterEgg(Worker& me, bool& isThere); // onto its cup
Routine LeaveEgg(Worker& me);                // from anywhere inside
bool IsInFlesh(const Worker& me);            // in the egg, beyond the navigation map
Routine ClearRoom(Worker& me, Vector3 feet, double seconds); // so that somebody can stand there
bool IsNearSleeper(const Worker& me, Vector3 place);         // a grub that is better left alone for now
bool HasDiggingTools(const Worker& me);
Routine TakeWhatShows(Worker& me, bool& has);                              // if it is wanted
Routine TunnelTo(Worker& me, Vector3 place, std::function<bool()> isDone); // until it is within reach
std::optional<Vector3> KnowsFind(const Worker& me);                        // one that the order asks for
Routine SearchEgg(Worker& me, std::function<bool()> isDone);      // up through its flesh, round and round
Routine Shred(Worker& me);                                        // what it holds, or what is lying around
Routine FillBucket(Worker& me, std::optional<ResourceType> type); // with such pieces, or with any

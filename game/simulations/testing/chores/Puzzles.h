// How workers solve the puzzle that is on the screen before them, or give it up after a while.
#pragma once

#include "engine/objects/Routine.h"

class Worker;

Routine SolvePuzzle(Worker& me);

// Leaves out of a picture whatever is completely behind other things, such as the rooms behind a wall. Nobody
// can tell: things that were covered in the last picture are tested again in each, with a box around them
// against the depth of everything else, and drawn at once if any pixel of that box would show.
//
// The test waits for the device's answers. That pays off if the processor draws, since they come at once.
#pragma once

#include "engine/math/Shapes.h"

#include <vector>

class DrawList;
class Renderer;
struct View;

class CoveredThings {
public:
    // Asks whether a thing is covered. `isCovered` holds the last answer; if true, the thing isn't in the
    // picture yet.
    void Test(const Renderer& renderer, const Bounds& box, bool& isCovered);

    // Once the depth of the list has been drawn: gets the answers, and adds things that show after all, with
    // their depth.
    void AddWhatShows(const View& view, DrawList& list);

private:
    struct Thing {
        const Renderer* renderer;
        Bounds box;
        bool* isCovered;
    };
    std::vector<Thing> _things;
};

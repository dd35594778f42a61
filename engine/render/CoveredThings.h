// Leaves out of a picture what lies wholly behind other things, such as the rooms behind a wall. Nobody can
// tell: what was covered in the last picture is tested again in each, by a box around it against the depth of
// all else, and drawn at once if any pixel of that would show.
//
// The test waits for the device's answers. That pays off where the processor draws, since these come at once.
#pragma once

#include "engine/math/Shapes.h"

#include <vector>

class DrawList;
class Renderer;
struct View;

class CoveredThings {
public:
    // Asks whether a thing is covered. `isCovered` tells what was found last; if true, it isn't in the picture yet.
    void Test(const Renderer& renderer, const Bounds& box, bool& isCovered);

    // Once the depth of the list has been drawn: answers, and adds what shows after all, with its depth.
    void AddWhatShows(const View& view, DrawList& list);

private:
    struct Thing {
        const Renderer* renderer;
        Bounds box;
        bool* isCovered;
    };
    std::vector<Thing> _things;
};

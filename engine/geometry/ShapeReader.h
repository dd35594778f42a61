// Meshes as text, in content/Meshes or wherever a file names a mesh.
//
// A mesh is a part or a list of parts. A part has one shape, and any of the other keys:
//
//     {"box": [2, 0.4, 1], "at": [0, 0.3, 0], "round": 0.02, "color": "oak"}
//
// Lengths are metres and angles degrees. Shapes stand on the origin:
//     "box": [width, height, depth]            "round": radius of the edges, "steps": 1 (cut straight) or more
//     "cylinder": [radius, height]             "round": cuts the rims
//     "cone": [radius below, above, height]
//     "dome": [radius, height]
//     "ball": radius                           its middle is the origin
//     "ring": [radius, thickness]              a ring lying round the origin
//     "lathe": [[radius, height], …]           a profile turned round y; "closed": true for a ring's section,
//                                              "arc": degrees, if less than a full turn
//     "tube": [[x, y, z], …]                   "radius": one or a list, "round": of its bends, "closed"
//     "extrude": [[x, y], …]                   an outline, "depth": along z, centred; "round" cuts the edges
//     "slab": [[x, z], …]                      a ground plan, "height": upward
//     "hull": [[x, y, z], …]                   the convex solid round these points
//     "walls": [[x, z], …]                     round a room with this ground plan, "height", "thick": outward
//                                              "bands": [[up to, color], …]
//                                              "openings": [{"at": [x, z], "width", "height", "sill": 0}, …]
//     "rail": [[x, y, z], …]                   a handrail with posts along the edge it guards, "height": 1
//     "block": [width, height, depth]          invisible, but solid in physics
//     "mesh": "Meshes/Wheel"                   another file's mesh
//     "group": [part, …]
// Round shapes take "sides"; without it they choose a number that suits their size.
//
// Keys for every part, in the order in which they apply:
//     "color": "#c08040" or a name from Settings/Colors.json
//     "material": "Materials/Glass"
//     "crease": faces that meet at less than these degrees are shaded as one
//     "taper": width at the top, as a share of the width at the bottom, or [x, z]
//     "solid": true     the box round the part stands in for it in physics; walls are always solid
//     "scale", "turn": [x, y, z], "at": [x, y, z]
//     "mirror": "x"     adds its mirror image; or "y", "z"
//     "repeat": {"count": 5, "by": [0.5, 0, 0], "turn": [0, 60, 0]}, each copy relative to the last; or a list
// A group's parts inherit its colour, material and crease, and "round", "steps" and "sides".
//
// A body that moves has a "skeleton": a list of {"bone": "LeftFoot", "of": "LeftLowerLeg", "at": [x, y, z]},
// optionally with a "turn", or the path of a file with such a list. Its parts name the "bones" that move
// them; mirror images use those of the other side. "shapes" are poses of the bones that renderers can blend
// in, even without a skeleton: {"Open": {"Jaw": {"turn": [30, 0, 0], "move": [x, y, z], "scale": 1.2}}}.
#pragma once

#include "engine/geometry/Mesh.h"

class Json;

// Throws JsonError with line and reason for any mistake.
std::shared_ptr<Mesh> ReadShapes(const Json& json);

// Whether the player sits at a computer: what is written over the view keeps clear of its screen then.
#pragma once

bool ComputerInView();

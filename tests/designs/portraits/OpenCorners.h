#pragma once

class ADocument;

// Whether a hair decides how the treads of a winder narrow: a riser passes a corner as near as it may to count as
// before it, or a tread is just as wide as it must be. Any riser may have moved by so many feet. A hair never decides
// of their number.
bool hasOpenCorner(const ADocument& document, double moved);

#pragma once

class ADocument;

// Whether a hair decides of a winder which of its treads lies at a corner, and with it how all others narrow: a riser
// passes the corner on the walking line as near as it may to count as before it. Any riser may have moved by so many
// feet.
bool hasOpenCorner(const ADocument& document, double moved);

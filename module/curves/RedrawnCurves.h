#pragma once
#include <vector>

#include "Lumora/GCurve.h"

// A curve of a side or outline, as it was before that was drawn again or got other pieces, or as it is now.
struct RedrawnCurve {
  explicit RedrawnCurve(const GCurve& curve)
      : id(static_cast<int>(curve.getId())), start(curve.getEnd(0)), end(curve.getEnd(1)) {}

  int id;
  XYZ start, end;
};

// Which curve is which: the id of one that was there and of the one that is there now. The nearest ones go first. Where
// the ends lie further apart than half the lengths of the two, it is another curve.
std::vector<std::pair<int, int>> matchRedrawnCurves(const std::vector<RedrawnCurve>& before,
                                                    const std::vector<RedrawnCurve>& after);

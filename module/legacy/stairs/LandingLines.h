#pragma once
#include <map>
#include <optional>

#include "Lumora/GCurve.h"
#include "TolvaneDB/Element.h"

class CurveElem;
class Stairs_Legacy;

// The boundary lines of a sketched stairs or ramp from a run to the next one, on one side. Those that lie as the system
// lays them out follow their runs; what the user has changed is only dragged by its ends.
struct LandingSide {
  ElementId runLine;  // of the lower run
  bool isLeft;
  auto operator<=>(const LandingSide&) const = default;
};

// From the lower run to the upper one, without the lines that belong to them.
struct LaidOutLines {
  Arr<ElementId> ids;
  Arr<XYZ> hairs;         // by which the end of each lies off its place, so that it comes back exactly
  bool isDriven = false;  // one of the two runs changes
};
using LandingLines = std::map<LandingSide, LaidOutLines>;

// None unless they lie where they would be laid out between the runs as these are now. Those of the others are taken.
std::optional<LaidOutLines> findLaidOutLines(const Stairs_Legacy& stairs, const LandingSide& side,
                                             const LandingLines& others);
bool areLaidOut(const Stairs_Legacy& stairs, const LandingSide& side, const LaidOutLines& lines);

// Moves, adds and deletes the lines of those that are driven. Only between the rounds of a regeneration. Where there is
// no room for a landing, the runs come apart.
void layOut(Stairs_Legacy& stairs, LandingLines& landings);

#pragma once
#include <array>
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

// A point beside a run, which keeps its place whatever length and width the run has.
struct PlaceBesideRun {
  double share = 0, treads = 0;  // so many treads behind the start (0), the middle (0.5) or the end (1) of the run line
  double side = 0, aside = 0;    // so far to the left of the run line (0), its left side (1) or its right one (-1)
  XYZ atRest{};                  // where that was when it was noted
};

// Where the lines lie when a regeneration has ended. What follows a run that changes is laid out from there.
struct LinesAtRest {
  std::optional<double> treadDepth;
  // Start, middle and end of a line, by its run line and itself.
  std::map<std::pair<ElementId, ElementId>, std::array<PlaceBesideRun, 3>> besideRuns;
  LandingLines landings;
};

// None unless they lie where they would be laid out between the runs as these are now. Those of the others are taken.
std::optional<LaidOutLines> findLaidOutLines(const Stairs_Legacy& stairs, const LandingSide& side,
                                             const LandingLines& others);
bool areLaidOut(const Stairs_Legacy& stairs, const LandingSide& side, const LaidOutLines& lines);

// Moves, adds and deletes the lines of those that are driven. Only between the rounds of a regeneration. Where there is
// no room for a landing, the runs come apart.
void layOut(Stairs_Legacy& stairs, LandingLines& landings);

#pragma once
#include <array>
#include <functional>

#include "Tarvek/Set.h"
#include "TolvaneDBCore/FailureDefinitionId.h"
#include "layout/BdryCurveInfo.h"

class CurveElem;
class Stairs_Legacy;

// The lines of the sketch of a stairs or ramp: two chains of boundaries, and the risers between them.

// Which failures name a bad sketch: those of the sketch mode, or those of a regeneration.
struct SketchFailureSet {
  FailureDefinitionId noBoundary, oneBoundary, tooFewRisers, tooManyBoundaries, closedBoundary;
  static SketchFailureSet whileSketching();
  static SketchFailureSet whileRegenerating();
};

struct SketchChainOptions {
  bool orient = false;  // lines that run against their chain are flipped
  // Called before the joint at that end of a line is followed, with the lines that are in no chain yet.
  std::function<void(CurveElem& line, int end, const Arr<CurveElem*>& remaining)> beforeJoint;
};

struct SketchChains {
  // Each from its far end back to its start. The first holds the first boundary of a run, else of the sketch.
  std::array<Arr<BdryCurveInfo>, 2> chains;
  Arr<CurveElem*> boundaries, risers;            // in the order of the sketch
  bool startsAtRun = false, followRuns = false;  // the chains, from the side of each run to that of the next
  FailureDefinitionId failure;                   // of the first thing that is wrong
  ElementIdSet failing;
  bool failed = false;

  bool hasClosedChain() const;  // for the caller to refuse
};

// Boundaries that go straight on, or turn back beside a flight without a well, are drawn on one line but for a hair.
// The solids along them are to have one plane there, so their joints are put onto that line.
void putInLine(Arr<BdryCurveInfo>& chain);

SketchChains findSketchChains(const Stairs_Legacy& stairs, const SketchFailureSet& failures,
                              const SketchChainOptions& options = {});

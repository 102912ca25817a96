#pragma once

#include "Orbisk/Relations.h"
#include "TolvaneDB/DocAccess.h"
#include "Velkin/CurveElem.h"
#include "layout/BdryCurveInfo.h"
#include "layout/MultiSegmentCurve.h"
#include "layout/RunBoundaryInfo.h"

class StairsCurveData;
class Stairs_Legacy;

// The lines in the sketch of an older stairs or ramp: their marks, and how risers are put together from them.

Arr<CurveElem*> findSketchLines(const Element& user, const Arr<ElementId>& ids);  // those that are one, with a curve
const GCurve* findSketchCurve(const Element& user, ElementId line);

const StairsCurveData* getStairsCurveData(const CurveElem* line);  // null for other data
StairsCurveData* getStairsCurveDataForWrite(CurveElem* line);
// Null unless the line belongs to that run.
const CurveElem* findLineOfRun(const Element& user, ElementId line, ElementId runLine);

void setCurveElemRunAndSide(CurveElem& line, int runIndex, bool isLeft);
void setCurveElemIsRiser(CurveElem& line, bool isRiser);
void setCurveElemRunIndex(CurveElem& line, int runIndex);
void setCurveElemRiserNumber(CurveElem& line, int number);
int getCurveElemRunAndSide(const CurveElem& line, bool* isLeft);
bool isCurveElemRiser(const CurveElem& line);
int getCurveElemRunIndex(const CurveElem& line);

// The other risers that are joined to an end of a riser line; none count where a boundary is joined too.
struct RiserJoins {
  int count = 0;
  EndInfo last;
};
RiserJoins countRiserJoinsAtEnd(const CurveElem& riser, int end);

// Takes the chains out of the lines, which must run head to tail.
void buildMultiSegmentRisers(const ControlledDocAccess& access, Arr<CurveElem*>& lines, Arr<MultiSegmentCurve>& risers);

// Whether the first boundary lies on the left when it is walked. None when no riser meets both.
std::optional<bool> determineIfLeadBoundaryIsLeftComplex(const Arr<CurveElem*>& risers, const Arr<BdryCurveInfo>& first,
                                                         const Arr<BdryCurveInfo>& second, bool unbounded);

// The same for lines that are each taken as a riser.
std::optional<bool> isLeadBoundaryLeftSimple(const Arr<CurveElem*>& risers, const Arr<BdryCurveInfo>& first,
                                             const Arr<BdryCurveInfo>& second);

// The piece of the run's side on that boundary that lies nearest to an end of a riser; -1 for none.
int findSideBesideRiser(const Arr<BdryCurveInfo>& boundary, const Stairs_Legacy& stairs, const RunBoundaryInfo& run,
                        const std::array<XYZ, 2>& riserEnds);

struct RiserOrientation {
  ElementId failingRiser;  // it misses a boundary; the work ended there
  bool boundariesAreOpposed = false;
};
// Makes every riser run from the one boundary to the other. With `extend`, risers that end short of them count.
RiserOrientation orientRiserCurves(const Arr<CurveElem*>& risers, const Stairs_Legacy& stairs,
                                   const Arr<BdryCurveInfo>& from, const Arr<BdryCurveInfo>& to, bool extend);

namespace StairsStringerRailUtil {
// Where the curve, brought to their height, meets the first of the sketch lines that it meets at all.
CurveMeetings intersectWithCurveElems(const ControlledDocAccess& access, const Arr<ElementId>& lines,
                                      const GCurve& curve);
}  // namespace StairsStringerRailUtil

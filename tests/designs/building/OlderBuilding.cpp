#include "TolvaneDB/SymbolIdMgr.h"
#include "designs/building/Building.h"
#include "designs/building/FlightLines.h"
#include "fixtures/OlderStairs.h"
#include "frame/BuiltInParameters.h"
#include "frame/TypeKind.h"
#include "legacy/ramp/Ramp.h"
#include "legacy/ramp/RampAttributes.h"

namespace {

ElementId typeOf(const ADocument& document, const Design& design) {
  const TypeKind& kind = design.element == Design::Ramp ? TypeKinds::ramp : TypeKinds::legacyStairs;
  return getSymbolIdMgr(&document)->getDefaultElementTypeId(kind.group);
}

void setSizes(StairsAttributes& type, const Design& design) {
  const Construction& with = design.construction;
  const bool isMirrored = design.place.isMirrored, isCast = with.method != Construction::Assembled;
  type.setMaxRiserHeight(design.height / design.numRisers * (1 + 1e-9));
  type.setMinTreadDepth(design.treadDepth);
  if (with.treadThickness > 0) type.setTreadThickness(with.treadThickness);
  type.setNosingLength(with.nosing);
  type.setMonolithicStairs(isCast);
  if (isCast) type.setStairsBottomSurfaceType(with.method != Construction::CastStepped);
  type.setLeftSideStringerType(isMirrored ? with.right : with.left);
  type.setRightSideStringerType(isMirrored ? with.left : with.right);
  type.setNumMidStringers(with.numMiddleSupports);
  type.setStringerThickness(with.supportWidth);
  type.setStringerHeight(with.supportDepth);
}

void setSizes(RampAttributes& type, const Design& design) {
  double length = 0;
  for (const Flight& flight : design.flights) length += flight.length - flight.movedBy;
  type.setRunPerRise(length / design.height);
  type.setMaxInclineLength(0);
  type.setThickness(design.construction.depth);
  type.setShape(design.construction.method == Construction::CastStepped ? RampAttributes::Solid : RampAttributes::Slab);
}

// A run by its centre line, as the tool does, or all its lines.
void drawInto(const StairsSketcher& sketcher, const Flight& flight, const Place& place) {
  const FlightLines lines = drawFlight(flight, place);
  if (flight.kind == Flight::Straight || flight.kind == Flight::Round) {
    sketcher.run(*lines.path.first());
    return;
  }
  for (const CurveLoop* side : {&lines.left, &lines.right})
    for (const Owner<GCurve>& curve : side->getCurveArray()) sketcher.draw(StairsCurveData::Boundary, *curve);
  for (const Owner<GCurve>& riser : lines.risers) sketcher.draw(StairsCurveData::Riser, *riser);
}

void moveRiserLine(const Stairs_Legacy& stairs, const Flight& flight, const Place& place) {
  Flight before = flight;
  before.movedBy = 0;
  const auto lineOf = [&](const Flight& each) {
    return drawFlight(each, place).risers[static_cast<std::size_t>(flight.movedRiser)]->copy();
  };
  const Owner<GCurve> old = lineOf(before), target = lineOf(flight);
  const Arr<CurveElem*> lines = stairs.getSketchLines(StairsCurveData::Riser);
  CurveElem& line = **std::ranges::min_element(lines, {}, [&](const CurveElem* each) {
    return vecDist(each->getGeomCurve()->evaluate(0.5, true), old->evaluate(0.5, true));
  });
  const auto [left, right] = target->getEnds();
  const bool isReversed = vecDist(line.getGeomCurve()->getEnd(0), old->getEnd(0)) > flight.width / 2;
  CDUtil::setLineEnds(line, isReversed ? right : left, isReversed ? left : right);
}

}  // namespace

void setOlderTypes(ADocument& document, const Design& design) {
  const bool isRamp = design.element == Design::Ramp;
  if (!typeOf(document, design).isValid())
    (isRamp ? Ramp::addDefaultRampType : Stairs_Legacy::addDefaultStairsType)(&document);
  const ElementId id = typeOf(document, design);
  isRamp ? setSizes(*document.get<RampAttributes>(id), design) : setSizes(*document.get<StairsAttributes>(id), design);
}

void addOlderStairs(ADocument& document, const Design& design, const Storey& storey) {
  edit(document, "sketch", [&] {
    const bool isRamp = design.element == Design::Ramp;
    const ElementId type = typeOf(document, design);
    Sketch* sketch = createSketch(&document, document.get<Level>(storey.ground)->getOrCreateSketchPlaneId());
    Stairs_Legacy& stairs = isRamp ? *createRamp(&document, type, sketch->getId(), storey.ground)
                                   : *createStairs(&document, type, sketch->getId(), storey.ground);
    stairs.setParameterValue(ElementId(StairsParameter::topLevel), ElementIdParameterValue(storey.upper));
    stairs.setTreadWidth(design.flights.front().width);
    sketch->startEditing();
    const StairsSketcher sketcher(stairs);
    for (const Flight& flight : design.flights) drawInto(sketcher, flight, design.place);
    if (sketcher.finish() != ErrCode::ok) throw RefusedDesign("the sketch cannot be finished");
  });
  for (const Flight& flight : design.flights)
    if (flight.movedRiser >= 0)
      edit(document, "riser moved by hand", [&] {
        const Stairs_Legacy& stairs = *document.all<Stairs_Legacy>()[0];
        stairs.getSketch()->startEditing();
        moveRiserLine(stairs, flight, design.place);
        if (StairsSketcher(const_cast<Stairs_Legacy&>(stairs)).finish() != ErrCode::ok)
          throw RefusedDesign("the sketch cannot be finished");
      });
}

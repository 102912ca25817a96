#include "TolvaneDB/Command.h"
#include "TolvaneDB/ParamEditing.h"
#include "TolvaneDB/SymbolIdMgr.h"
#include "curves/CurveArrays.h"
#include "designs/building/Building.h"
#include "designs/building/FlightLines.h"
#include "fixtures/House.h"
#include "fixtures/ShapedRuns.h"
#include "frame/TypeKind.h"
#include "stairs/element/StairsType.h"
#include "stairs/element/StairsUtils.h"
#include "stairs/landing/StairsLandingType.h"
#include "stairs/multistory/MultistoryStairs.h"
#include "stairs/run/StairsRunType.h"
#include "stairs/run/winder/StairsWinderRunCell.h"
#include "stairs/support/StairsSupportType.h"

namespace {

StairsSupportStyle::Enum styleOf(Construction::Support support) {
  return static_cast<StairsSupportStyle::Enum>(support);  // none, stringer, carriage
}

// The default type of that method, with the sizes of the design.
ElementId makeType(ADocument& document, const Design& design) {
  const Construction& with = design.construction;
  const auto method = with.method == Construction::Assembled ? StairsConstructionMethod::Assembled
                      : with.method == Construction::Precast ? StairsConstructionMethod::Precast
                                                             : StairsConstructionMethod::CastInPlace;
  const auto types = document.all<StairsType>();
  StairsType& type = **std::ranges::find(types, method, &StairsType::getConstructionMethod);
  type.setMaxRiserHeight(design.height / design.numRisers * (1 + 1e-9));
  type.setMinTreadDepth(design.treadDepth);
  type.setMinRunWidth(std::ranges::min(design.flights, {}, &Flight::width).width);
  if (with.notch > 0) {
    type.setGeomUnjoinedEndCutStyle(StairsGeomUnjoinedEndCutStyle::Notch);
    type.setNotchExtension(with.notch);
  }
  if (with.measuresWindersByNosings)
    type.setWinderStepFrontMeasurement(StairsWinderStepFrontMeasurement::ByNosingLines);

  auto& run = *document.get<StairsRunType>(type.getRunTypeId());
  run.setHasTread(with.treadThickness > 0);
  if (with.treadThickness > 0) run.setTreadThickness(with.treadThickness);
  run.setHasRiser(with.riserThickness > 0);
  if (with.riserThickness > 0) run.setRiserThickness(with.riserThickness);
  run.setRiserIsSlanted(with.risersSlant);
  run.setNosingLength(with.nosing);
  run.setNosingPlacement(with.hasSideNosings ? StairsNosingPlacement::FrontLeftAndRight
                                             : StairsNosingPlacement::FrontOnly);
  run.setStructuralDepth(with.depth);
  run.setUndersideSurfaceType(with.method == Construction::CastStepped ? StairsUndersideSurfaceType::Stepped
                                                                       : StairsUndersideSurfaceType::Smooth);
  auto& landing = *document.get<StairsLandingType>(type.getLandingTypeId());
  if (landing.getHasMonolithicSupport()) landing.setThickness(with.depth);

  const bool isMirrored = design.place.isMirrored;
  type.setLeftSupportStyle(styleOf(isMirrored ? with.right : with.left));
  type.setRightSupportStyle(styleOf(isMirrored ? with.left : with.right));
  if (type.isLeftSupportCarriage_()) type.setLeftSupportLateralOffset(with.carriageInset);
  if (type.isRightSupportCarriage_()) type.setRightSupportLateralOffset(with.carriageInset);
  type.setHasIntermediateSupport(with.numMiddleSupports > 0);
  if (with.numMiddleSupports > 0) type.setNumberOfIntermediateSupports(with.numMiddleSupports);
  for (StairsSupportType* support : document.all<StairsSupportType>()) {
    support->setWidth(with.supportWidth);
    support->setTotalDepth(with.supportDepth);
  }
  return type.getId();
}

class FlightBuilder {
 public:
  FlightBuilder(const Design& design, const StairsElement& stairs) : m_place(design.place), m_stairs(stairs) {}

  StairsRun& build(const Flight& flight, double elevation) const {
    ADocument* document = m_stairs.getDocument();
    const auto draw = [&](const XYZ& point) { return atHeight(m_place.draw(point), elevation); };
    const XYZ inPlan(std::cos(flight.heading), std::sin(flight.heading), 0);
    const XYZ start = draw(flight.start), ahead = m_place.trf().transformVector(inPlan);
    const bool turnsLeft = flight.turnsLeft != m_place.isMirrored;
    const auto centred = StairsRunLocationPathJustification::Center;
    StairsRun* run = nullptr;
    switch (flight.kind) {
      case Flight::Straight: {
        const GLine path(start, draw(flight.start + inPlan * flight.length));
        run = StairsRun::createStraightRun(document, m_stairs.getId(), &path, centred);
        break;
      }
      case Flight::Round: {
        const XYZ outwards = vecCross(zAxis, ahead) * (turnsLeft ? -1 : 1);
        run = StairsRun::createSpiralRun(document, m_stairs.getId(), start - outwards * flight.radius, flight.radius,
                                         putInRange(std::atan2(outwards.y, outwards.x), pi, twoPi),
                                         flight.length / flight.radius, !turnsLeft, centred);
        break;
      }
      case Flight::LWinder:
      case Flight::UWinder:
        run = buildWinder(flight, start, ahead, turnsLeft);
        break;
      default:
        run = buildDrawn(flight, elevation);
    }
    if (!run) throw RefusedDesign("no run");
    if (!run->isSketchedRun() && run->getActualRunWidth() != flight.width) run->setActualRunWidthForAPI(flight.width);
    return *run;
  }

  void buildLanding(const Flight& flight, ElementId lower, ElementId upper) const {
    ADocument* document = m_stairs.getDocument();
    if (flight.landing.empty()) {
      StairsLanding::createAutomaticLanding(document, lower, upper);
      return;
    }
    const CurveLoop outline = drawOutline(flight.landing, m_place);
    const double height = document->get<StairsRun>(lower)->getRelativeTopElevation();
    StairsLanding::createSketchedLanding(document, m_stairs.getId(), &outline, height);
  }

 private:
  StairsRun* buildDrawn(const Flight& flight, double elevation) const {
    const FlightLines lines = drawFlight(flight, m_place);
    Arr<const GCurve*> boundaries = pointersTo(lines.left.getCurveArray());
    for (const GCurve* curve : pointersTo(lines.right.getCurveArray())) boundaries.append(curve);
    return StairsRun::createSketchedRun(m_stairs.getDocument(), m_stairs.getId(),
                                        elevation - m_stairs.getStairsBottomElevation(), boundaries,
                                        pointersTo(lines.risers), pointersTo(lines.path.getCurveArray()));
  }

  // Other turns between legs that go as far beyond the round of the walking line as they did at right angles.
  static void bendLegs(OwnerArr<GCurve>& legs, double angle, double width) {
    const double longer = (std::tan(std::abs(angle) / 2) - 1) * width / 2;
    XYZ from = legs[0]->getEnd(0), ahead = legs[0]->unitTangent(0, true);
    for (int i = 0; i < legs.count(); ++i) {
      const bool isBetweenCorners = i > 0 && i + 1 < legs.count();
      const XYZ to = from + ahead * (legs[i]->approxLength() + longer * (isBetweenCorners ? 2 : 1));
      legs[i] = makeOwner<GLine>(std::exchange(from, to), to);
      ahead = rotatePtAboutAxis(ahead, {}, zAxis, angle);
    }
  }

  // The tool lays the legs out along +Y; here they are turned.
  StairsRun* buildWinder(const Flight& flight, const XYZ& start, const XYZ& ahead, bool turnsLeft) const {
    const auto style =
        flight.isSinglePoint && !flight.isRestyled ? StairsWinderStyle::SinglePoint : StairsWinderStyle::Balanced;
    StairsRun* run = createWinder(m_stairs, start, flight.numRisers, flight.kind == Flight::LWinder ? 2 : 3, turnsLeft,
                                  style, StairsRunLocationPathJustification::Center);
    if (!run) return nullptr;
    if (run->getActualRunWidth() != flight.width) {
      run->setActualRunWidthForAPI(flight.width);
      if (run->createWinderLocationPath(run->getRunHeight(), start, flight.kind == Flight::LWinder, turnsLeft) !=
          ErrCode::ok)
        return nullptr;
    }
    StairsWinderRunCell& cell = *run->getWinderRunCellFW();
    if (flight.bend > 0) {
      OwnerArr<GCurve> legs = copyCurves(cell.getLocationPath());
      bendLegs(legs, turnsLeft ? flight.bend : -flight.bend, flight.width);
      if (cell.roundAndResetLocationPaths(legs, true, flight.numTreads()) != ErrCode::ok) return nullptr;
    }
    StairsWinderPattern& pattern = *cell.getWinderPatternForWrite();
    // Two parallel treads at each end would leave few treads no room to turn.
    if (flight.numTreads() < 11) {
      pattern.setNumberOfStraightStepsAtBegin(run, 0);
      pattern.setNumberOfStraightStepsAtEnd(run, 0);
    }
    // The middle leg of a U may be too short for two. With room to spare it takes them however it is rounded.
    const bool hasFillets = flight.innerFillet > 0 && (flight.kind == Flight::LWinder ||
                                                       pattern.isValidFilletRadius(run, 1.02 * flight.innerFillet));
    OwnerArr<GCurve> legs = copyCurves(cell.getLocationPath());
    const GCurve& fixed = flight.isPlacedByTop ? *legs.back() : *legs.front();
    const XYZ from = fixed.getEnd(flight.isPlacedByTop), along = fixed.unitTangent(0, true);
    const double cosine = vecDot(along, ahead), sine = vecCross2d(along, ahead);
    Trf turn{.x = {cosine, sine, 0}, .y = {-sine, cosine, 0}};
    turn.origin = start - turn.transformVector(from);
    for (Owner<GCurve>& leg : legs) {
      leg->transform(turn);
      leg = makeOwner<GLine>(m_place.round(leg->getEnd(0)), m_place.round(leg->getEnd(1)));
    }
    if (run->resetWinderLocationPath(legs) != ErrCode::ok) return nullptr;
    catchUp(*run);  // legs that were rounded end with whole treads again
    if (hasFillets) {
      pattern.setHasFilletAtInnerCorner(run, true);
      pattern.setFilletRadiusAtInnerCorner(run, flight.innerFillet);
    }
    return run;
  }

  const Place& m_place;
  const StairsElement& m_stairs;
};

}  // namespace

void setStairsTypes(ADocument& document, const Design& design) {
  if (design.flights.empty()) return;
  if (design.element != Design::Stairs) return setOlderTypes(document, design);
  StairsUtils::ensureStairsRelatedTypesExist(&document);
  getSymbolIdMgrForWrite(&document)->setDefaultElementTypeId(TypeKinds::stairs.group, makeType(document, design));
}

void addStairs(ADocument& document, const Design& design, const Storey& storey) {
  StairsEditScope scope(&document, "stairs");
  const StairsElement& stairs = *document.get<StairsElement>(scope.start(storey.ground, storey.upper));
  const FlightBuilder builder(design, stairs);
  double foot = design.place.origin.z, top = foot;
  ElementId below;
  for (const Flight& flight : design.flights) {
    if (!flight.isOtherArm) foot = top;
    ElementId id;
    edit(document, "flight", [&] { id = builder.build(flight, foot).getId(); });
    auto& run = *document.get<StairsRun>(id);
    edit(document, "end risers", [&] {
      if (!flight.beginsWithRiser) run.setBeginWithRiser(false);
      if (!flight.endsWithRiser) run.setEndWithRiser(false);
    });
    if (flight.isRestyled)
      edit(document, "style", [&] {
        const IntegerParameterValue style(StairsWinderStyle::SinglePoint);
        if (editParameter(run, ElementId(WinderParameter::style), style) != ErrCode::ok)
          throw RefusedDesign("it does not take the style");
      });
    if (flight.isConverted)
      edit(document, "conversion", [&] {
        if (run.convertToSketched(&document) != ErrCode::ok) throw RefusedDesign("it cannot be converted");
      });
    if (below.isValid() && !flight.isOtherArm)
      edit(document, "landing", [&] { builder.buildLanding(flight, below, id); });
    below = id;
    top = run.getTopElevation();
  }
  document.reportedFailures().clear();
  if (scope.commit() != ErrCode::ok) throw RefusedDesign("the stairs cannot be finished\n");
}

void repeatOnStoreys(ADocument& document, const Design& design) {
  const double upper = document.all<Level>()[1]->getElevation();
  edit(document, "storeys", [&] {
    const ElementIdSet levels{document.addElement(makeOwner<Level>(&document, upper + design.height)),
                              document.addElement(makeOwner<Level>(&document, upper + 2.1 * design.height))};
    MultistoryStairs& tower = *MultistoryStairs::create(document.all<StairsElement>()[0]);
    tower.connectLevels(levels);
    for (const Level* level : document.all<Level>())
      if (tower.findStairsOnLevel(level->getId())) tower.unpin(level->getId());
  });
}

// The other kinds side by side, each with its railings: a spiral, a winder, a monolithic and a sketched stairs, a ramp,
// and a railing on a slope. Writes a plan and a view from outside into the folder that it is given.
#include "Drumvel/Floor.h"
#include "Example.h"
#include "Velkin/CurveElem.h"
#include "Velkin/DBView3d.h"
#include "Velkin/DBViewPlan.h"
#include "Velkin/Level.h"
#include "Velkin/Sketch.h"
#include "curves/CurveArrays.h"
#include "frame/BuiltInParameters.h"
#include "legacy/ramp/Ramp.h"
#include "legacy/ramp/RampAttributes.h"
#include "railing/element/BaseRailing.h"
#include "stairs/component/StairsCurveData.h"
#include "stairs/element/StairsEditScope.h"
#include "stairs/element/StairsElement.h"
#include "stairs/element/StairsType.h"
#include "stairs/landing/StairsLanding.h"
#include "stairs/run/StairsRun.h"

namespace {

constexpr auto centred = StairsRunLocationPathJustification::Center;

XYZ at(double x, double y) { return {x * metre, y * metre, 0}; }
// Where the stairs begins; the lines of runs lie at elevations of the document.
XYZ at(const StairsElement& stairs, double x, double y) {
  return at(x, y) + XYZ(0, 0, stairs.getStairsBottomElevation());
}

OwnerArr<GCurve> linesThrough(const std::vector<XYZ>& points) {
  OwnerArr<GCurve> lines;
  for (std::size_t i = 1; i < points.size(); ++i) lines.append(makeOwner<GLine>(points[i - 1], points[i]));
  return lines;
}

Owner<CurveLoop> loopThrough(const std::vector<XYZ>& points) {
  auto loop = makeOwner<CurveLoop>();
  for (Owner<GCurve>& line : linesThrough(points)) loop->append(std::move(line));
  loop->setIsOpen(points.front() != points.back());
  return loop;
}

ElementId defaultType(const ADocument& document, const TypeKind& kind) {
  return getSymbolIdMgr(&document)->getDefaultElementTypeId(kind.group);
}

// -- The runs of a stairs that is open in its scope

void spiral(ADocument& document, StairsElement& stairs) {
  const double radius = 1.1 * metre, length = (stairs.getDesiredNumberOfRisers() - 1) * stairs.getActualTreadDepth();
  StairsRun::createSpiralRun(&document, stairs.getId(), at(stairs, 1, 1.8), radius, -pi / 2, length / radius, false,
                             centred);
}

// The legs that it is made with only give its kind; the run then finds those that hold its risers.
void winder(ADocument& document, StairsElement& stairs) {
  const OwnerArr<GCurve> legs = linesThrough({at(stairs, 0, 0), at(stairs, 0, 3), at(stairs, 3, 3)});
  StairsRun* run =
      StairsRun::CreateWinderRun(&document, stairs.getId(), legs, centred, StairsWinderStyle::Balanced, false, false);
  run->setTopElevation(stairs.getStairsHeight());
  run->createWinderLocationPath(run->getRunHeight(), at(stairs, 5, 0), true, false);
}

void monolithic(ADocument& document, StairsElement& stairs) {
  for (const StairsType* type : document.all<StairsType>())
    if (type->getConstructionMethod() == StairsConstructionMethod::CastInPlace) stairs.changeTypeId(type->getId());
  const double tread = stairs.getActualTreadDepth();
  const XYZ foot = at(stairs, 10, 0),
            turn = foot + XYZ(0.7 * metre, 7 * tread + 0.7 * metre, 8 * stairs.getActualRiserHeight());
  const GLine lower(foot, foot + XYZ(0, 7 * tread, 0)), upper(turn, turn + XYZ(8 * tread, 0, 0));
  const StairsRun* first = StairsRun::createStraightRun(&document, stairs.getId(), &lower, centred);
  const StairsRun* second = StairsRun::createStraightRun(&document, stairs.getId(), &upper, centred);
  StairsLanding::createAutomaticLanding(&document, first->getId(), second->getId());
}

// Wide at its foot, with bowed risers.
void sketched(ADocument& document, StairsElement& stairs) {
  const int numTreads = stairs.getDesiredNumberOfRisers() - 1;
  const auto point = [&](double side, double step) { return at(1 + side * (1.4 - 0.05 * step), -7 + 0.3 * step); };
  OwnerArr<GCurve> boundaries, risers;
  for (const double side : {-1, 1}) boundaries.append(makeOwner<GLine>(point(side, 0), point(side, numTreads)));
  for (int i = 0; i <= numTreads; ++i) risers.append(GArc::create3PntArc(point(-1, i), point(0, i - 0.6), point(1, i)));
  const OwnerArr<GCurve> path = linesThrough({point(0, -0.6), point(0, numTreads - 0.6)});
  StairsRun::createSketchedRun(&document, stairs.getId(), 0, pointersTo(boundaries), pointersTo(risers),
                               pointersTo(path));
}

// -- What needs no scope

// A ramp is its sketch: two boundaries, and a riser line where each slope begins and ends. Railings bend where the
// boundaries are divided.
void ramp(ADocument& document, ElementId ground, ElementId top) {
  Ramp::addDefaultRampType(&document);
  const ElementId type = defaultType(document, TypeKinds::ramp);
  document.get<RampAttributes>(type)->setTextSize(0.002 * metre);
  Sketch* sketch = createSketch(&document, document.get<Level>(ground)->getOrCreateSketchPlaneId());
  Ramp* ramp = createRamp(&document, type, sketch->getId(), ground);
  ramp->setParameterValue(ElementId(StairsParameter::topLevel), ElementIdParameterValue(top));
  sketch->startEditing();
  const auto draw = [&](int kind, const std::vector<XYZ>& points) {
    for (Owner<GCurve>& line : linesThrough(points))
      StairsCurveData::setStairsCurveType(*sketch->drawCurve(std::move(line)), kind);
  };
  draw(StairsCurveData::Boundary,
       {at(4.5, -7), at(4.5, -3.4), at(4.5, -2.2), at(7.3, -2.2), at(7.3, -3.4), at(7.3, -7)});
  draw(StairsCurveData::Boundary, {at(5.7, -7), at(5.7, -3.4), at(6.1, -3.4), at(6.1, -7)});
  for (const double x : {4.5, 6.1})
    for (const double y : {-7.0, -3.4}) draw(StairsCurveData::Riser, {at(x, y), at(x + 1.2, y)});
  autoJoin(&document, true, sketch->getAllElements());
  sketch->finishEditing();  // gives it its railings
  ramp->setParameterValue(ElementId(LegacyStairsParameter::alwaysUseUp), IntegerParameterValue(1));
  ramp->setUpOffset(XYZ(-0.12, -0.35, 0) * metre);
}

// The path is drawn flat; the host gives it its heights.
void railingOnSlope(ADocument& document, ElementId ground) {
  OwnerArr<CurveLoop> outline;
  outline.append(loopThrough({at(9.5, -7), at(13, -7), at(13, -2.5), at(9.5, -2.5), at(9.5, -7)}));
  Floor* slab = CeilingAndFloor::create<Floor>(&document, ground, outline, 0.2 * metre);
  slab->setSlope({0, 0.05, 0}, at(0, -7));
  Owner<CurveLoop> path = loopThrough({at(9.7, -6.8), at(9.7, -4.2)});
  path->append(GArc::create3PntArc(at(9.7, -4.2), at(11.2, -2.7), at(12.7, -4.2)));
  BaseRailing::create(&document, path.get(), defaultType(document, TypeKinds::railing), ground)
      ->setHostId(slab->getId());
}

}  // namespace

int main(int argc, char** argv) {
  const LoadedModule module;
  const std::filesystem::path folder = argc > 1 ? argv[1] : "out";

  ADocument document(DisplayUnitSystem::Metric);
  ElementId ground, terrace, upper, plan, overview;
  edit(document, "Site", [&] {
    addProjectStandards(document);
    ground = add<Level>(document, 0.0).getId();
    terrace = add<Level>(document, 0.6 * metre).getId();
    upper = add<Level>(document, 3 * metre).getId();
    plan = add<DBViewPlan>(document, ground).getId();
    overview = add<DBView3d>(document, XYZ(-0.35, 1, -0.9)).getId();
  });

  // A new stairs has the type of the one that was finished last.
  for (const auto addRuns : {spiral, winder, sketched, monolithic}) {
    StairsEditScope scope(&document, "Stairs");
    StairsElement& stairs = *document.get<StairsElement>(scope.start(ground, upper));
    edit(document, "Runs", [&] { addRuns(document, stairs); });
    if (!finish(document, scope)) return 1;
  }
  edit(document, "Ramp", [&] { ramp(document, ground, terrace); });
  edit(document, "Slope", [&] { railingOnSlope(document, ground); });

  edit(document, "Tidy up", [&] {
    tidyUp(document);
    for (const ElementId railing : document.all<Ramp>()[0]->getRegisteredRailings())
      document.getElement(railing)->setParameterValue(ElementId(RailingParameter::placementOffset),
                                                      DoubleParameterValue(-0.06 * metre));
  });

  draw(*document.get<DBView>(plan), folder / "kinds-plan.svg");
  draw(*document.get<DBView>(overview), folder / "kinds.svg");
}

// Making and moving curved stairs, each as a multiple of one edit of a U-shaped stairs with two railings.
#include <benchmark/benchmark.h>

#include "Orbisk/CurveLoop.h"
#include "Stopwatch.h"
#include "Tarvek/Trf.h"
#include "TolvaneDB/MoveElements.h"
#include "TolvaneDB/SymbolIdMgr.h"
#include "TwoFlights.h"
#include "Velkin/Level.h"
#include "curves/CurveArrays.h"
#include "fixtures/StairsSketcher.h"
#include "frame/BuiltInParameters.h"
#include "frame/TypeKind.h"
#include "legacy/stairs/StairsAttributes.h"
#include "legacy/symbol/StringerPaths.h"
#include "railing/element/BaseRailing.h"
#include "stairs/element/StairsEditScope.h"
#include "stairs/element/StairsElement.h"
#include "stairs/element/StairsRailings.h"
#include "stairs/element/StairsType.h"
#include "stairs/element/StairsUtils.h"
#include "stairs/landing/StairsLanding.h"
#include "stairs/run/StairsRun.h"

namespace {

// The median, since a single edit may be disturbed.
double secondsOfPlainEdit() {
  // Runs once per process, at the first call; later calls return the same number, so every
  // multiple in this program has the same denominator.
  static const double seconds = [] {
    TwoFlights house(1);
    std::array<double, 11> times{};
    for (double& time : times) {
      // Only the edit is timed. The undo after it brings the document back, so that all eleven
      // edits start from the same stairs.
      time = secondsOf([&] { house.changeTreadDepth(); });
      house.document.undo();
    }
    std::ranges::sort(times);
    // With 11 sorted times the index is 11 / 2 = 5, the sixth, which has five times below it and
    // five above.
    return times[times.size() / 2];
  }();
  return seconds;
}

// A document with a stairs of so many risers, open in its edit mode.
struct Site {
  // The types have to exist before the loop can choose among them, and both levels have to be in
  // the document before the scope starts, since it takes their ids.
  explicit Site(StairsConstructionMethod::Enum method, StairsSupportStyle::Enum supports = StairsSupportStyle::Carriage,
                int numRisers = 18) {
    edit(document, "Levels and types", [&] {
      StairsUtils::ensureStairsRelatedTypesExist(&document);
      setRailingsTypeForStairs(&document, RailingsTypeChoice::none, false);
      ground = document.addElement(makeOwner<Level>(&document, 0.));
      // Keeps the height of a riser the same whatever their number: 18 risers give 10.5, and 26
      // give 26 * 10.5 / 18 = 15.17.
      upper = document.addElement(makeOwner<Level>(&document, numRisers * 10.5 / 18));
      for (StairsType* type : document.all<StairsType>()) {
        // Where several types share the method, the last one visited ends up as the default.
        if (type->getConstructionMethod() != method) continue;
        getSymbolIdMgrForWrite(&document)->setDefaultElementTypeId(TypeKinds::stairs.group, type->getId());
        // Supports are set on assembled types only, so the argument has no effect for a cast
        // stairs.
        if (method != StairsConstructionMethod::Assembled) continue;
        type->setLeftSupportStyle(supports);
        type->setRightSupportStyle(supports);
      }
    });
    scope = std::make_unique<StairsEditScope>(&document, "Stairs");
    stairs = document.get<StairsElement>(scope->start(ground, upper));
  }

  // Counter-clockwise from the X axis.
  StairsRun* addSpiral(int numTreads, double radius = 4) {
    StairsRun* run = nullptr;
    edit(document, "Spiral", [&] {
      // An angle is the length of the arc divided by its radius. With treads 11/12 deep, 17 of
      // them at radius 4 give 17.01 * 0.9167 / 4 = 3.9 radians. The hundredth of a tread on top
      // keeps rounding from leaving the arc short of the last whole tread.
      const double angle = (numTreads + 0.01) * stairs->getActualTreadDepth() / radius;
      run = StairsRun::createSpiralRun(&document, stairs->getId(), {}, radius, 0, angle, false, centred);
    });
    return run;
  }

  static constexpr auto centred = StairsRunLocationPathJustification::Center;
  ADocument document;
  ElementId ground, upper;
  // Declared after the document and therefore destroyed before it, which matters because the scope
  // was given a pointer to the document.
  std::unique_ptr<StairsEditScope> scope;
  // Set at the end of the constructor from the id that the scope returns. The document owns the
  // element, and the pointer must not outlive it.
  StairsElement* stairs;
};

// Throws when the conversion fails, so that a run left unconverted is never reported as a
// measurement.
void convert(Site& site, StairsRun* run) {
  edit(site.document, "Sketch", [&] {
    if (run->convertToSketched(&site.document) != ErrCode::ok) throw std::runtime_error("Not converted");
  });
}

void addConvertedSpiral(Site& site) { convert(site, site.addSpiral(17)); }

// A run has one riser more than it has treads, so 11 treads of spiral and 5 of the straight run
// make 12 + 6 = 18 risers, the number for which the site is made by default.
void addSpiralWithLanding(Site& site) {
  const StairsRun* lower = site.addSpiral(11);
  edit(site.document, "Landing", [&] {
    const auto risers = lower->getOrderedRisers();
    // A riser may consist of several curves, so its ends are the start of the first curve and the
    // end of the last.
    const XYZ left = risers.back()->first()->getEnd(0), right = risers.back()->last()->getEnd(1);
    // Flattened to height 0 first, so that the direction stays horizontal. For a riser that goes
    // from left to right along X the product of Z and X is Y, which is straight on for someone
    // climbing.
    const XYZ ahead = asUnitOrZero(vecCross(zAxis, atHeight(right - left, 0)));
    // Leaves a gap of 4 between the runs for the landing to fill, and starts the second run at the
    // height where the first one ends.
    const XYZ start = atHeight((left + right) / 2, lower->getTopElevation()) + ahead * 4;
    const GLine line(start, start + ahead * 5 * site.stairs->getActualTreadDepth());
    const StairsRun* run = StairsRun::createStraightRun(&site.document, site.stairs->getId(), &line, Site::centred);
    StairsLanding::createAutomaticLanding(&site.document, lower->getId(), run->getId());
  });
}

void addConvertedWinder(Site& site) {
  StairsRun* run = nullptr;
  edit(site.document, "Winder", [&] {
    // Two legs of 9 that meet at a right angle in (0, 9, 0); the second starts exactly where the
    // first ends.
    OwnerArr<GCurve> legs;
    legs.append(makeOwner<GLine>(XYZ(), XYZ(0, 9, 0)));
    legs.append(makeOwner<GLine>(XYZ(0, 9, 0), XYZ(9, 9, 0)));
    run = StairsRun::CreateWinderRun(&site.document, site.stairs->getId(), legs, Site::centred,
                                     StairsWinderStyle::Balanced, false, false);
    // The top has to be set before the path is made, because the next call is given the height of
    // the run.
    run->setTopElevation(18 * run->getActualRiserHeight());
    if (run->createWinderLocationPath(run->getRunHeight(), {}, true, true)) throw std::runtime_error("No winder");
  });
  convert(site, run);
}

void addSketchAlongArcs(Site& site) {
  constexpr int numTreads = 17;
  constexpr double treadAngle = 0.2;
  edit(site.document, "Sketched run", [&] {
    // The path at radius 4 lies midway between the sides at 2.5 and 5.5. All three arcs span 17 *
    // 0.2 = 3.4 radians, and a tread measures 4 * 0.2 = 0.8 along the path.
    CurveLoop sides, path, risers;
    for (const double radius : {2.5, 5.5})
      sides.append(makeOwner<GArc>(XYZ(), radius, XYZ(1, 0, 0), XYZ(0, 1, 0), 0, numTreads * treadAngle));
    path.append(makeOwner<GArc>(XYZ(), 4, XYZ(1, 0, 0), XYZ(0, 1, 0), 0, numTreads * treadAngle));
    // Counts up to and including numTreads, since 17 treads lie between 18 risers. Each riser is a
    // piece of a ray from the centre and ends on both sides.
    for (int i = 0; i <= numTreads; ++i) {
      const XYZ outwards(std::cos(i * treadAngle), std::sin(i * treadAngle), 0);
      risers.append(makeOwner<GLine>(outwards * 2.5, outwards * 5.5));
    }
    StairsRun::createSketchedRun(&site.document, site.stairs->getId(), 0, pointersTo(sides.getCurveArray()),
                                 pointersTo(risers.getCurveArray()), pointersTo(path.getCurveArray()));
  });
}

void addHollowSketch(Site& site) {
  constexpr int numTreads = 17;
  edit(site.document, "Sketched run", [&] {
    CurveLoop sides, path, risers;
    for (const double y : {2., -2.}) sides.append(makeOwner<GLine>(XYZ(0, y, 0), XYZ(numTreads, y, 0)));
    // Riser i starts and ends at x = i but bulges to x = i + 1 in the middle, where the path
    // crosses it. The path therefore runs from 1 to 18 while the sides run from 0 to 17.
    path.append(makeOwner<GLine>(XYZ(1, 0, 0), XYZ(numTreads + 1, 0, 0)));
    for (int i = 0; i <= numTreads; ++i)
      risers.append(GArc::create3PntArc(XYZ(i, 2, 0), XYZ(i + 1, 0, 0), XYZ(i, -2, 0)));
    StairsRun::createSketchedRun(&site.document, site.stairs->getId(), 0, pointersTo(sides.getCurveArray()),
                                 pointersTo(risers.getCurveArray()), pointersTo(path.getCurveArray()));
  });
}

// The making, a level's move and a move in plan, as multiples of the edit.
template <class Make>
void measure(benchmark::State& state, ADocument& document, ElementId stairs, ElementId upper, const Make& make) {
  // Stores the multiple under the name but returns the plain seconds, which the caller needs for
  // the iteration time.
  const auto report = [&](const char* name, const auto& work) {
    const double seconds = secondsOf(work);
    state.counters[name] = seconds / secondsOfPlainEdit();
    return seconds;
  };
  // Called for its effect alone: the reference is measured now, not between the making and the
  // first move, where the first report would otherwise set it off.
  secondsOfPlainEdit();
  // Only the making counts as the time of the iteration; the two moves show up as counters. They
  // come after it because they need the finished stairs.
  state.SetIterationTime(report("making", make));
  report("level", [&] {
    edit(document, "Level", [&] {
      auto& level = *document.get<Level>(upper);
      level.setElevation(level.getElevation() + 0.2);
    });
  });
  report("move", [&] {
    edit(document, "Move", [&] {
      Trf trf;
      trf.setToTranslation({1, 2, 0});
      if (transformElements(document, {stairs}, trf)) throw std::runtime_error("Not moved");
    });
  });
}

void curvedStairs(benchmark::State& state, StairsConstructionMethod::Enum method, void (*build)(Site&)) {
  for (auto _ : state) {
    // A new site for each iteration, made before the clock starts. Building the runs and
    // committing the scope are both part of the making.
    Site site(method);
    measure(state, site.document, site.stairs->getId(), site.upper, [&] {
      build(site);
      site.scope->commit();
    });
  }
}

// More than once round its axis.
void spiralWithRailingsOnStringers(benchmark::State& state) {
  for (auto _ : state) {
    // With treads 11/12 deep, 25 treads at radius 2.8 turn through 25.01 * 0.9167 / 2.8 = 8.19
    // radians, while a full turn is 6.28.
    constexpr int numRisers = 26;
    Site site(StairsConstructionMethod::Assembled, StairsSupportStyle::Stringer, numRisers);
    // Has to come before the lookup of the default type in the next line.
    edit(site.document, "Type of railing", [&] { addDefaultRailingType(site.document); });
    const ElementId type = getSymbolIdMgr(&site.document)->getDefaultElementTypeId(TypeKinds::railing.group);
    measure(state, site.document, site.stairs->getId(), site.upper, [&] {
      site.addSpiral(numRisers - 1, 2.8);
      site.scope->commit();
      // The railings get an edit of their own after the scope is committed, still within the time
      // of the making.
      edit(site.document, "Railings", [&] {
        BaseRailing::create(&site.document, site.stairs->getId(), type, RailingPlacementPosition::Stringer);
      });
    });
  }
}

// Of 18 risers round an axis 6 away, drawn as the application's tool does.
void olderArc(benchmark::State& state, void (*setType)(StairsAttributes&), bool isClockwise) {
  for (auto _ : state) {
    ADocument document;
    ElementId upper, id;
    edit(document, "Levels and type", [&] {
      const ElementId ground = document.addElement(makeOwner<Level>(&document, 0.));
      upper = document.addElement(makeOwner<Level>(&document, 10.5));
      Stairs_Legacy::addDefaultStairsType(&document);
      const ElementId type = getSymbolIdMgr(&document)->getDefaultElementTypeId(TypeKinds::legacyStairs.group);
      setType(*document.get<StairsAttributes>(type));
      Sketch* sketch = createSketch(&document, document.get<Level>(ground)->getOrCreateSketchPlaneId());
      Stairs_Legacy* stairs = createStairs(&document, type, sketch->getId(), ground);
      stairs->setParameterValue(ElementId(StairsParameter::topLevel), ElementIdParameterValue(upper));
      id = stairs->getId();
      sketch->startEditing();
    });
    measure(state, document, id, upper, [&] {
      edit(document, "Run", [&] {
        const StairsSketcher sketcher(*document.get<Stairs_Legacy>(id));
        // Mirrors the second axis of the arc, so that the same range of angles runs clockwise.
        const XYZ quarter(0, isClockwise ? -1 : 1, 0);
        // The arc is as long as 17 treads of 11/12, which at radius 6 is 15.58 / 6 = 2.6 radians.
        sketcher.run(GArc({}, 6, {1, 0, 0}, quarter, 0, 17 * 11. / 12 / 6));
        if (sketcher.finish()) throw std::runtime_error("Not finished");
      });
    });
  }
}
// A template, so that each kind yields a plain function that fits the pointer olderArc takes.
template <SideStringer kind>
void setStringers(StairsAttributes& type) {
  type.setLeftSideStringerType(static_cast<int>(kind));
  type.setRightSideStringerType(static_cast<int>(kind));
}
void setSmoothCast(StairsAttributes& type) {
  type.setMonolithicStairs(true);
  type.setStairsBottomSurfaceType(1);
}

// The time comes from SetIterationTime. The counters are assigned, not summed, so with more
// iterations they would show the last one only.
void once(benchmark::internal::Benchmark* run) { run->UseManualTime()->Iterations(1)->Unit(benchmark::kMillisecond); }
constexpr auto carriages = StairsConstructionMethod::Assembled, cast = StairsConstructionMethod::CastInPlace;
BENCHMARK_CAPTURE(curvedStairs, landingOnCarriageSpiral, carriages, addSpiralWithLanding)->Apply(once);
BENCHMARK_CAPTURE(curvedStairs, convertedCarriageSpiral, carriages, addConvertedSpiral)->Apply(once);
BENCHMARK_CAPTURE(curvedStairs, convertedCastSpiral, cast, addConvertedSpiral)->Apply(once);
BENCHMARK_CAPTURE(curvedStairs, convertedCastWinder, cast, addConvertedWinder)->Apply(once);
BENCHMARK_CAPTURE(curvedStairs, castAlongArcs, cast, addSketchAlongArcs)->Apply(once);
BENCHMARK_CAPTURE(curvedStairs, castWithHollowRisers, cast, addHollowSketch)->Apply(once);
BENCHMARK(spiralWithRailingsOnStringers)->Apply(once);
BENCHMARK_CAPTURE(olderArc, openStringers, setStringers<SideStringer::Open>, false)->Apply(once);
BENCHMARK_CAPTURE(olderArc, openStringersClockwise, setStringers<SideStringer::Open>, true)->Apply(once);
BENCHMARK_CAPTURE(olderArc, closedStringers, setStringers<SideStringer::Closed>, false)->Apply(once);
BENCHMARK_CAPTURE(olderArc, closedStringersClockwise, setStringers<SideStringer::Closed>, true)->Apply(once);
BENCHMARK_CAPTURE(olderArc, smoothCast, setSmoothCast, false)->Apply(once);
BENCHMARK_CAPTURE(olderArc, smoothCastClockwise, setSmoothCast, true)->Apply(once);

}  // namespace

// Bodies made through `Geometry`, beside the same work done by bare kernel calls.
#include <benchmark/benchmark.h>

#include <BRepAlgoAPI_BooleanOperation.hxx>
#include <BRepBuilderAPI_MakeEdge.hxx>
#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_MakePolygon.hxx>
#include <BRepBuilderAPI_MakeWire.hxx>
#include <BRepPrimAPI_MakeBox.hxx>
#include <BRepPrimAPI_MakePrism.hxx>
#include <TopExp_Explorer.hxx>
#include <TopTools_ListOfShape.hxx>
#include <TopoDS_Solid.hxx>
#include <gp_Circ.hxx>

#include "Orbisk/KernelCurves.h"
#include "Orbisk/SweptSolid.h"
#include "Stopwatch.h"
#include "Tarvek/Vectors.h"

namespace {

constexpr double rise = 7. / 12, depth = 11. / 12, width = 3, radius = 0.06;
constexpr int steps = 17;

// Measures our way, and names the part that it takes of the kernel's time.
template <class Own, class Kernel>
void compare(benchmark::State& state, const Own& own, const Kernel& kernel) {
  // Hands the result to the benchmark library, so that the compiler cannot drop work whose result
  // nobody reads.
  const auto timeOf = [](const auto& work) { return secondsOf([&] { benchmark::DoNotOptimize(work()); }); };
  // The best of three, taken before the loop; our side is likewise judged by its fastest run, so
  // both figures are least disturbed ones.
  const double plain = std::min({timeOf(kernel), timeOf(kernel), timeOf(kernel)});
  double fastest = HUGE_VAL;
  for (auto _ : state) fastest = std::min(fastest, timeOf(own));
  state.counters["kernelMs"] = 1000 * plain;
  // Below 1 our way is faster than the bare kernel, above 1 it is slower.
  state.counters["ofKernel"] = fastest / plain;
}

// Turns an error into an exception, so that an operation that gave up early does not pass for a
// fast one.
void require(Err err) {
  if (err) throw std::runtime_error("an operation on solids failed");
}

TopoDS_Shape kernelBoolean(const std::vector<TopoDS_Shape>& first, const std::vector<TopoDS_Shape>& second,
                           BOPAlgo_Operation kind) {
  TopTools_ListOfShape objects, tools;
  // Goes through both operands alike and unpacks each shape into its solids, since the result of
  // an earlier operation may be a compound.
  for (const auto& [shapes, list] : {std::pair{&first, &objects}, {&second, &tools}})
    for (const TopoDS_Shape& shape : *shapes)
      for (TopExp_Explorer solid(shape, TopAbs_SOLID); solid.More(); solid.Next()) list->Append(solid.Current());
  BRepAlgoAPI_BooleanOperation operation;
  operation.SetArguments(objects);
  operation.SetTools(tools);
  operation.SetOperation(kind);
  // Leaves the operands as they are. Callers pass the same shapes again for each of the three
  // timings.
  operation.SetNonDestructive(true);
  operation.Build();
  return operation.Shape();
}

// Keeps the side to which the normal points.
TopoDS_Shape kernelCut(const TopoDS_Shape& shape, const XYZ& point, const XYZ& normal) {
  // The cut removes no more than a box 100 wide and 50 deep, so the shape has to lie within that
  // reach of the point.
  constexpr double size = 50;
  // The box grows along the main direction of its axes. Turning the normal round puts it on the
  // side that is to go.
  gp_Ax2 axes(toPnt(point), toDir(-normal));
  // A box starts at a corner; moving it back by 50 along both of its axes centres its face on the
  // point.
  axes.Translate((gp_Vec(axes.XDirection()) + gp_Vec(axes.YDirection())) * -size);
  return kernelBoolean({shape}, {BRepPrimAPI_MakeBox(axes, 2 * size, 2 * size, size).Solid()}, BOPAlgo_CUT);
}

TopoDS_Shape kernelRod(const XYZ& from, const XYZ& to, const XYZ& startNormal, const XYZ& endNormal) {
  const XYZ along = asUnitOrZero(to - from);
  // The rod starts 1 before its first point and, with the length added below, ends 1 past its
  // last, so that slanting cuts find material all the way across.
  const gp_Circ section(gp_Ax2(toPnt(from - along), toDir(along)), radius);
  const BRepBuilderAPI_MakeFace base(BRepBuilderAPI_MakeWire(BRepBuilderAPI_MakeEdge(section)).Wire(), true);
  const TopoDS_Shape longer = BRepPrimAPI_MakePrism(base.Face(), toVec(to - from + along * 2));
  // Both normals are expected to point along the rod. The second is reversed because kernelCut
  // keeps the side its normal points to, which at the far end has to be the side of the start.
  return kernelCut(kernelCut(longer, from, startNormal), to, -endNormal);
}

// Two half circles, square to the direction.
OwnerArr<CurveLoop> roundProfile(const XYZ& centre, const XYZ& direction) {
  // The direction has to be at right angles to the X axis; otherwise the circle would not be
  // square to it, and a direction along X would give no second axis at all.
  const XYZ x{1, 0, 0}, y = vecCross(asUnitOrZero(direction), x);
  OwnerArr<CurveLoop> profiles;
  profiles.append(makeOwner<CurveLoop>());
  for (double start : {0., pi}) profiles[0]->append(makeOwner<GArc>(centre, radius, x, y, start, start + pi));
  return profiles;
}

// The reference leads into the body of the geometry, so the geometry has to outlive its use.
const TopoDS_Shape& shapeOf(const Geometry& geometry) { return geometry.getSolidBody().getShape()->shape(); }

Owner<CurveLoop> outlineOf(int i) {
  // For i = 0 the outline lies at 0.583 - 3.17 = -2.587, and an extrusion by 3 takes it up to
  // 0.413. The next block is one rise higher and shares the plane y = y1, so neighbours touch over
  // most of their height.
  const double y0 = i * depth, y1 = y0 + depth, z = (i + 1) * rise - 3.17;
  const XYZ corners[] = {{0, y0, z}, {width, y0, z}, {width, y1, z}, {0, y1, z}};
  auto loop = makeOwner<CurveLoop>();
  // The remainder leads from the last corner back to the first, which closes the loop.
  for (int k = 0; k < 4; ++k) loop->append(makeOwner<GLine>(corners[k], corners[(k + 1) % 4]));
  return loop;
}

// Has to give the same box as block does with outlineOf(i); the comparisons only mean something
// while the two agree.
TopoDS_Shape kernelBlock(int i) {
  const double y0 = i * depth, y1 = y0 + depth, z = (i + 1) * rise - 3.17;
  BRepBuilderAPI_MakePolygon wire(gp_Pnt(0, y0, z), gp_Pnt(width, y0, z), gp_Pnt(width, y1, z), gp_Pnt(0, y1, z), true);
  return BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(wire.Wire(), true), gp_Vec(0, 0, 3)).Shape();
}

Owner<Geometry> block(const CurveLoop& outline, int i, GeomGenerator& generator) {
  auto geometry = makeOwner<Geometry>();
  geometry->setGeomGenerator(&generator);
  geometry->extrudeCurveLoop(outline, {0, 0, 1}, 3, 55, 56, i, i, {}, {});
  return geometry;
}

void prism(benchmark::State& state) {
  LocalGeomGenerator generator;
  const Owner<CurveLoop> outline = outlineOf(0);
  compare(
      state, [&] { return block(*outline, 0, generator); }, [] { return kernelBlock(0); });
}
BENCHMARK(prism);

Owner<Geometry> fillerOfSteps(GeomGenerator& generator) {
  OwnerArr<Geometry> blocks;
  for (int i = 0; i < steps; ++i) blocks.append(block(*outlineOf(i), i, generator));
  auto filler = makeOwner<Geometry>();
  filler->setGeomGenerator(&generator);
  // Unites all the blocks in one call, where the kernel's side below joins them one at a time.
  require(uniteSolids(*filler, blocks));
  return filler;
}

void fillerOfSeventeenTreads(benchmark::State& state) {
  LocalGeomGenerator generator;
  // Starts from the first block and adds the other 16 by as many operations, each on the growing
  // result of the last.
  const auto oneByOne = [] {
    TopoDS_Shape filler = kernelBlock(0);
    for (int i = 1; i < steps; ++i) filler = kernelBoolean({filler}, {kernelBlock(i)}, BOPAlgo_FUSE);
    return filler;
  };
  compare(
      state, [&] { return fillerOfSteps(generator); }, oneByOne);
}
BENCHMARK(fillerOfSeventeenTreads)->Unit(benchmark::kMillisecond);

void roundRailOverAUShapedStairs(benchmark::State& state) {
  // Eight corners make seven straight pieces: level, up a flight, level, across, level, up the
  // second flight and level. The first piece runs along Y, the direction for which the profile is
  // made.
  const std::vector<XYZ> corners{{0, -1, 3}, {0, 0, 3}, {0, 8, 8},  {0, 11, 8},
                                 {7, 11, 8}, {7, 8, 8}, {7, 0, 13}, {7, -1, 13}};
  CurveLoop path;
  for (std::size_t i = 1; i < corners.size(); ++i) path.append(makeOwner<GLine>(corners[i - 1], corners[i]));
  const OwnerArr<CurveLoop> profiles = roundProfile(corners[0], {0, 1, 0});
  const auto swept = [&] {
    auto rail = makeOwner<Geometry>();
    require(createSweptSolid(*rail, path, profiles, nullptr, nullptr, {}, {}));
    return rail;
  };
  const auto cutPieces = [&] {
    // Held to the valid range, so that before the first piece and after the last the piece itself
    // stands in for its neighbour, and the two open ends are cut square.
    const auto along = [&](int i) { return path.getCurve(std::clamp(i, 0, path.numCurves() - 1))->unitTangent(0); };
    std::vector<TopoDS_Shape> pieces;
    // The sum of two unit tangents is normal to the plane that halves the corner. Where Y turns
    // into X it is (1, 1, 0), a mitre of 45 degrees, and both pieces meet in the same plane.
    for (int i = 0; i < path.numCurves(); ++i)
      pieces.push_back(kernelRod(path.getCurve(i)->getEnd(0), path.getCurve(i)->getEnd(1), along(i - 1) + along(i),
                                 along(i) + along(i + 1)));
    return pieces;
  };
  compare(state, swept, cutPieces);
}
BENCHMARK(roundRailOverAUShapedStairs)->Unit(benchmark::kMillisecond);

// Each one is built; copies of one would cost still less.
void hundredRoundBalustersWithSlopedEnds(benchmark::State& state) {
  // The slope is the normal of the pitch line: its product with (0, depth, rise) is -rise * depth
  // + depth * rise = 0. The spacing puts three balusters on each tread and climbs along the same
  // line.
  constexpr XYZ slope{0, -rise, depth}, height{0, 0, 3}, spacing{0, depth / 3, rise / 3};
  const auto swept = [&] {
    auto all = makeOwner<Geometry>();
    for (int i = 0; i < 100; ++i) {
      // Foot and head share one normal, so the ends of a baluster are parallel; the path joins the
      // origins of the two planes.
      const Plane foot(spacing * i, slope), head(spacing * i + height, slope);
      CurveLoop path;
      path.append(makeOwner<GLine>(foot.getOrigin(), head.getOrigin()));
      require(createSweptSolid(*all, path, roundProfile(foot.getOrigin(), zAxis), &foot, &head, {}, {}));
    }
    return all;
  };
  const auto cutRods = [&] {
    std::vector<TopoDS_Shape> all;
    for (int i = 0; i < 100; ++i) all.push_back(kernelRod(spacing * i, spacing * i + height, slope, slope));
    return all;
  };
  compare(state, swept, cutRods);
}
BENCHMARK(hundredRoundBalustersWithSlopedEnds)->Unit(benchmark::kMillisecond);

Owner<Geometry> stringer(GeomGenerator& generator) {
  CurveLoop path;
  // Rises along the whole flight, from 0.3 to 17 * 0.583 + 0.3 = 10.22, while y goes from 0 to
  // 15.58.
  path.append(makeOwner<GLine>(XYZ(0, 0, 0.3), XYZ(0, steps * depth, steps * rise + 0.3)));
  // An upright section 0.2 wide and 1.2 high in the plane y = 0, and so not square to the rising
  // path.
  const XYZ corners[] = {{0, 0, 0.3}, {0.2, 0, 0.3}, {0.2, 0, -0.9}, {0, 0, -0.9}};
  OwnerArr<CurveLoop> profiles;
  profiles.append(makeOwner<CurveLoop>());
  for (int k = 0; k < 4; ++k) profiles[0]->append(makeOwner<GLine>(corners[k], corners[(k + 1) % 4]));
  auto body = makeOwner<Geometry>();
  body->setGeomGenerator(&generator);
  createSweptSolid(*body, path, profiles, nullptr, nullptr, {}, {});
  return body;
}

void carriageLessFiller(benchmark::State& state) {
  LocalGeomGenerator generator;
  const Owner<Geometry> filler = fillerOfSteps(generator), carriage = stringer(generator);
  const auto own = [&] {
    // The difference is written into its first operand, so each run needs a fresh copy, whose cost
    // is part of our time. The kernel's side leaves its operands alone and needs none.
    Owner<Geometry> rest = carriage->copy();
    require(booleanSolidsCopySecondOperand(*rest, *filler, BooleanKind::Difference));
    return rest;
  };
  compare(state, own, [&] { return kernelBoolean({shapeOf(*carriage)}, {shapeOf(*filler)}, BOPAlgo_CUT); });
}
BENCHMARK(carriageLessFiller)->Unit(benchmark::kMillisecond);

void helicalRailWithSlantingCaps(benchmark::State& state) {
  CurveLoop path;
  // At radius 5 with a rise of 2 for each radian, the helix sets out in the direction (0, 5, 2),
  // for which the profile below is made. After 3 radians it ends at height 6.
  path.append(GCylindricalHelix::create({}, {1, 0, 0}, zAxis, 5, 2, 0, 3));
  const OwnerArr<CurveLoop> profiles = roundProfile({5, 0, 0}, {0, 5, 2});
  // Neither plane is square to the path: the first is upright although the rail already climbs,
  // and the second is level.
  const Plane start({5, 0, 0}, {0, 1, 0}), end(path.last()->getEnd(1), zAxis);
  for (auto _ : state) {
    Geometry rail;
    require(createSweptSolid(rail, path, profiles, &start, &end, {}, {}));
  }
}
BENCHMARK(helicalRailWithSlantingCaps)->Unit(benchmark::kMillisecond);

void sweep(benchmark::State& state) {
  LocalGeomGenerator generator;
  for (auto _ : state) benchmark::DoNotOptimize(stringer(generator));
}
BENCHMARK(sweep);

// A stringer whose outer wall is that of the wedges under the treads.
void woundStringerLessFlushFiller(benchmark::State& state) {
  LocalGeomGenerator generator;
  constexpr double r0 = 2, r1 = 5, angle = 0.3;
  constexpr int wedges = 6;
  OwnerArr<Geometry> blocks;
  for (int i = 0; i < wedges; ++i) {
    // Each wedge is 2 + rise high, so its top comes to (i + 1) * rise: 0.583 for the first, one
    // rise more for each that follows.
    const XYZ centre{0, 0, i * rise - 2};
    const double a0 = i * angle, a1 = a0 + angle;
    const auto at = [&](double r, double a) { return centre + XYZ(r * std::cos(a), r * std::sin(a), 0); };
    CurveLoop outline;
    outline.append(makeOwner<GLine>(at(r0, a0), at(r1, a0)));
    outline.append(makeOwner<GArc>(centre, r1, XYZ(1, 0, 0), XYZ(0, 1, 0), a0, a1));
    outline.append(makeOwner<GLine>(at(r1, a1), at(r0, a1)));
    outline.append(makeOwner<GArc>(centre, r0, XYZ(1, 0, 0), XYZ(0, 1, 0), a0, a1));
    // The inner arc is made from a0 to a1 like the outer one, but the loop comes back from a1 to
    // a0. Without the flip its curves would not follow end to start.
    outline.last()->flip();
    blocks.append(makeOwner<Geometry>());
    blocks.back()->extrudeCurveLoop(outline, {0, 0, 1}, 2 + rise, 55, 56, i, i, {}, {});
  }
  Geometry filler;
  uniteSolids(filler, blocks);
  // The outer edge lies at r1, exactly the radius of the wedges' outer arcs, so the difference has
  // to deal with walls that coincide.
  const XYZ corners[] = {{r1 - 0.2, 0, -1}, {r1, 0, -1}, {r1, 0, 0.3}, {r1 - 0.2, 0, 0.3}};
  OwnerArr<CurveLoop> profiles;
  profiles.append(makeOwner<CurveLoop>());
  for (int k = 0; k < 4; ++k) profiles[0]->append(makeOwner<GLine>(corners[k], corners[(k + 1) % 4]));
  Geometry wound;
  // Winds through the same angle and height as the six wedges together: 6 * 0.3 = 1.8 radians and
  // 6 * 0.583 = 3.5.
  createHelixSolid({}, {1, 0, 0}, {0, 0, 1}, profiles, 0, wedges * angle, wedges * rise, wound, 1, 1, {}, {});
  for (auto _ : state) {
    Owner<Geometry> rest = wound.copy();
    if (booleanSolidsCopySecondOperand(*rest, filler, BooleanKind::Difference)) state.SkipWithError("failed");
  }
}
BENCHMARK(woundStringerLessFlushFiller)->Unit(benchmark::kMillisecond);

// Treads and risers that touch each other.
void planeCutThroughThirtyFourTreads(benchmark::State& state) {
  Geometry stairs;
  for (int i = 0; i < steps; ++i) {
    require(stairs.extrudeCurveLoop(*outlineOf(i), -zAxis, 0.15, -1, -1, i, i, {}, {}));
    // The third side of the outline ends in the corner (0, y1, z), at the back edge of the tread,
    // where the next step begins.
    const XYZ foot = outlineOf(i)->getCurve(2)->getEnd(1);
    // Stands on the tread and is rise - 0.15 high. The next tread reaches 0.15 down from one rise
    // above, so the riser's top just meets its underside.
    require(stairs.extrudeCurveLoop(*createClosedLoopFromOutlineCorners({foot, foot + XYZ(width, 0.05, 0)}), zAxis,
                                    rise - 0.15, -1, -1, i, i, {}, {}));
  }
  // The treads' tops lie between -2.59 and 6.75, so the plane passes through the flight. At 4 it
  // meets the riser above the twelfth tread, which stands from 3.83 to 4.26.
  constexpr XYZ level{0, 0, 4};
  const auto own = [&] {
    // The cut works in place, so it is given a copy and the stairs stay whole for the next run and
    // for the kernel's side.
    Owner<Geometry> lower = stairs.copy();
    require(lower->cutWithPlaneInPlace(Plane(level, -zAxis)));
    return lower;
  };
  compare(state, own, [&] { return kernelCut(shapeOf(stairs), level, -zAxis); });
}
BENCHMARK(planeCutThroughThirtyFourTreads)->Unit(benchmark::kMillisecond);

// What undo pays for a body that changes.
void copyOfABody(benchmark::State& state) {
  LocalGeomGenerator generator;
  // The united body of all 17 blocks, built once; the loop times nothing but its copying and the
  // release of each copy.
  const Owner<Geometry> filler = fillerOfSteps(generator);
  for (auto _ : state) benchmark::DoNotOptimize(filler->copy());
}
BENCHMARK(copyOfABody);

}  // namespace

// Bodies made through `Geometry`, beside the same work done by bare kernel calls.
#include <benchmark/benchmark.h>

#include <BRepAlgoAPI_BooleanOperation.hxx>
#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_MakePolygon.hxx>
#include <BRepPrimAPI_MakePrism.hxx>
#include <TopExp_Explorer.hxx>
#include <TopTools_ListOfShape.hxx>
#include <TopoDS_Solid.hxx>
#include <gp_Pnt.hxx>

#include "Orbisk/SweptSolid.h"

namespace {

constexpr double rise = 7. / 12, depth = 11. / 12, width = 3;
constexpr int steps = 18;

Owner<CurveLoop> outlineOf(int i) {
  const double y0 = i * depth, y1 = y0 + depth, z = (i + 1) * rise - 3.17;
  const XYZ corners[] = {{0, y0, z}, {width, y0, z}, {width, y1, z}, {0, y1, z}};
  auto loop = makeOwner<CurveLoop>();
  for (int k = 0; k < 4; ++k) loop->append(makeOwner<GLine>(corners[k], corners[(k + 1) % 4]));
  return loop;
}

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

void prismByKernel(benchmark::State& state) {
  for (auto _ : state) benchmark::DoNotOptimize(kernelBlock(0));
}
BENCHMARK(prismByKernel);

void prism(benchmark::State& state) {
  LocalGeomGenerator generator;
  const Owner<CurveLoop> outline = outlineOf(0);
  for (auto _ : state) benchmark::DoNotOptimize(block(*outline, 0, generator));
}
BENCHMARK(prism);

void unionByKernel(benchmark::State& state) {
  for (auto _ : state) {
    TopTools_ListOfShape objects, tools;
    for (int i = 0; i < steps; ++i) (i ? tools : objects).Append(kernelBlock(i));
    BRepAlgoAPI_BooleanOperation operation;
    operation.SetArguments(objects);
    operation.SetTools(tools);
    operation.SetOperation(BOPAlgo_FUSE);
    operation.Build();
    benchmark::DoNotOptimize(operation.Shape());
  }
}
BENCHMARK(unionByKernel)->Unit(benchmark::kMillisecond);

void unionOfBlocks(benchmark::State& state) {
  LocalGeomGenerator generator;
  for (auto _ : state) {
    OwnerArr<Geometry> blocks;
    for (int i = 0; i < steps; ++i) blocks.append(block(*outlineOf(i), i, generator));
    Geometry filler;
    benchmark::DoNotOptimize(uniteSolids(filler, blocks));
  }
}
BENCHMARK(unionOfBlocks)->Unit(benchmark::kMillisecond);

Owner<Geometry> fillerOfSteps(GeomGenerator& generator) {
  OwnerArr<Geometry> blocks;
  for (int i = 0; i < steps; ++i) blocks.append(block(*outlineOf(i), i, generator));
  auto filler = makeOwner<Geometry>();
  filler->setGeomGenerator(&generator);
  uniteSolids(*filler, blocks);
  return filler;
}

Owner<Geometry> stringer(GeomGenerator& generator) {
  CurveLoop path;
  path.append(makeOwner<GLine>(XYZ(0, 0, 0.3), XYZ(0, steps * depth, steps * rise + 0.3)));
  const XYZ corners[] = {{0, 0, 0.3}, {0.2, 0, 0.3}, {0.2, 0, -0.9}, {0, 0, -0.9}};
  OwnerArr<CurveLoop> profiles;
  profiles.append(makeOwner<CurveLoop>());
  for (int k = 0; k < 4; ++k) profiles[0]->append(makeOwner<GLine>(corners[k], corners[(k + 1) % 4]));
  auto body = makeOwner<Geometry>();
  body->setGeomGenerator(&generator);
  createSweptSolid(*body, path, profiles, nullptr, nullptr, {}, {});
  return body;
}

// The same operands for both, with the kernel asked to leave them alone.
TopoDS_Shape kernelBoolean(const Geometry& a, const Geometry& b, BOPAlgo_Operation kind) {
  TopTools_ListOfShape objects, tools;
  for (TopExp_Explorer solid(a.getSolidBody().getShape()->shape(), TopAbs_SOLID); solid.More(); solid.Next())
    objects.Append(solid.Current());
  for (TopExp_Explorer solid(b.getSolidBody().getShape()->shape(), TopAbs_SOLID); solid.More(); solid.Next())
    tools.Append(solid.Current());
  BRepAlgoAPI_BooleanOperation operation;
  operation.SetArguments(objects);
  operation.SetTools(tools);
  operation.SetOperation(kind);
  operation.SetNonDestructive(true);
  operation.Build();
  return operation.Shape();
}

void differenceByKernel(benchmark::State& state) {
  LocalGeomGenerator generator;
  const Owner<Geometry> filler = fillerOfSteps(generator), carriage = stringer(generator);
  for (auto _ : state) benchmark::DoNotOptimize(kernelBoolean(*carriage, *filler, BOPAlgo_CUT));
}
BENCHMARK(differenceByKernel)->Unit(benchmark::kMillisecond);

void difference(benchmark::State& state) {
  LocalGeomGenerator generator;
  const Owner<Geometry> filler = fillerOfSteps(generator), carriage = stringer(generator);
  for (auto _ : state) {
    Owner<Geometry> rest = carriage->copy();
    benchmark::DoNotOptimize(booleanSolidsCopySecondOperand(*rest, *filler, BooleanKind::Difference));
  }
}
BENCHMARK(difference)->Unit(benchmark::kMillisecond);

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
    const XYZ centre{0, 0, i * rise - 2};
    const double a0 = i * angle, a1 = a0 + angle;
    const auto at = [&](double r, double a) { return centre + XYZ(r * std::cos(a), r * std::sin(a), 0); };
    CurveLoop outline;
    outline.append(makeOwner<GLine>(at(r0, a0), at(r1, a0)));
    outline.append(makeOwner<GArc>(centre, r1, XYZ(1, 0, 0), XYZ(0, 1, 0), a0, a1));
    outline.append(makeOwner<GLine>(at(r1, a1), at(r0, a1)));
    outline.append(makeOwner<GArc>(centre, r0, XYZ(1, 0, 0), XYZ(0, 1, 0), a0, a1));
    outline.last()->flip();
    blocks.append(makeOwner<Geometry>());
    blocks.back()->extrudeCurveLoop(outline, {0, 0, 1}, 2 + rise, 55, 56, i, i, {}, {});
  }
  Geometry filler;
  uniteSolids(filler, blocks);
  const XYZ corners[] = {{r1 - 0.2, 0, -1}, {r1, 0, -1}, {r1, 0, 0.3}, {r1 - 0.2, 0, 0.3}};
  OwnerArr<CurveLoop> profiles;
  profiles.append(makeOwner<CurveLoop>());
  for (int k = 0; k < 4; ++k) profiles[0]->append(makeOwner<GLine>(corners[k], corners[(k + 1) % 4]));
  Geometry wound;
  createHelixSolid({}, {1, 0, 0}, {0, 0, 1}, profiles, 0, wedges * angle, wedges * rise, wound, 1, 1, {}, {});
  for (auto _ : state) {
    Owner<Geometry> rest = wound.copy();
    if (booleanSolidsCopySecondOperand(*rest, filler, BooleanKind::Difference)) state.SkipWithError("failed");
  }
}
BENCHMARK(woundStringerLessFlushFiller)->Unit(benchmark::kMillisecond);

void planeCut(benchmark::State& state) {
  LocalGeomGenerator generator;
  const Owner<Geometry> filler = fillerOfSteps(generator);
  for (auto _ : state) {
    Owner<Geometry> half = filler->copy();
    benchmark::DoNotOptimize(half->cutWithPlaneInPlace(Plane({0, 0, 3}, {0, 0, 1})));
  }
}
BENCHMARK(planeCut)->Unit(benchmark::kMillisecond);

// What undo pays for a body that changes.
void copyOfABody(benchmark::State& state) {
  LocalGeomGenerator generator;
  const Owner<Geometry> filler = fillerOfSteps(generator);
  for (auto _ : state) benchmark::DoNotOptimize(filler->copy());
}
BENCHMARK(copyOfABody);

}  // namespace

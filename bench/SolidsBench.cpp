// Bodies made through `Geometry`, beside the same work done by bare kernel calls.
#include <benchmark/benchmark.h>

#include <BRepAlgoAPI_BooleanOperation.hxx>
#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_MakePolygon.hxx>
#include <BRepPrimAPI_MakePrism.hxx>
#include <TopTools_ListOfShape.hxx>
#include <TopoDS_Solid.hxx>
#include <gp_Pnt.hxx>

#include "Orbisk/Geometry.h"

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
  BRepBuilderAPI_MakePolygon wire(gp_Pnt(0, y0, z), gp_Pnt(width, y0, z), gp_Pnt(width, y1, z), gp_Pnt(0, y1, z),
                                        true);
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

}  // namespace

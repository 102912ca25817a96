// A change of the tread depth of a U-shaped stairs, beside its solids made by bare kernel calls, block by block.
#include <benchmark/benchmark.h>

#include <BRepAlgoAPI_Common.hxx>
#include <BRepAlgoAPI_Cut.hxx>
#include <BRepAlgoAPI_Fuse.hxx>
#include <BRepBuilderAPI_MakeEdge.hxx>
#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_MakePolygon.hxx>
#include <BRepBuilderAPI_MakeWire.hxx>
#include <BRepOffsetAPI_MakePipeShell.hxx>
#include <BRepPrimAPI_MakeBox.hxx>
#include <BRepPrimAPI_MakeCylinder.hxx>
#include <BRepPrimAPI_MakePrism.hxx>
#include <gp_Circ.hxx>
#include <gp_Pnt.hxx>

#include "Lumora/GInstance.h"
#include "Sorvik/FamilySymbol.h"
#include "Stopwatch.h"
#include "TolvaneDB/Transaction.h"
#include "TwoFlights.h"
#include "railing/element/BaseRailing.h"
#include "railing/rail/ContinuousRail.h"
#include "railing/symbol/BaseRailingSym.h"
#include "stairs/element/StairsElement.h"
#include "stairs/element/StairsType.h"
#include "stairs/run/StairsRun.h"
#include "stairs/run/StairsRunType.h"

namespace {

// A flight of that stairs, along x from its first riser at the origin; or its landing, as a flight of one deep tread.
class KernelFlight {
 public:
  KernelFlight(const StairsElement& stairs, int numTreads, double depth)
      : m_type(*stairs.getOther<StairsRunType>(stairs.getStairsType()->getRunTypeId())),
        m_numTreads(numTreads),
        m_depth(depth),
        m_riser(stairs.getActualRiserHeight()),
        m_width(stairs.getStairsType()->getMinRunWidth()) {}

  void build() const {
    const double tread = m_type.getTreadThickness(), nosing = m_type.getNosingLength();
    const double behindRiser = nosing + m_type.getRiserThickness();
    TopoDS_Shape filler;
    for (int i = 0; i < m_numTreads; ++i) {
      const double x = i * m_depth, top = (i + 1) * m_riser - tread;
      benchmark::DoNotOptimize(slab(x, x + m_depth + nosing, top, tread));
      if (m_numTreads > 1) benchmark::DoNotOptimize(slab(x + nosing, x + behindRiser, top - m_riser, m_riser));
      const TopoDS_Shape block = slab(x + behindRiser, x + m_depth + behindRiser, top - 5 * m_riser, 5 * m_riser);
      filler = i ? BRepAlgoAPI_Fuse(filler, block).Shape() : block;
    }
    if (!m_type.getHasMonolithicSupport()) return;
    const double length = m_numTreads * m_depth, slope = m_numTreads > 1 ? m_riser / m_depth : 0;
    const TopoDS_Shape aboveFloor = BRepAlgoAPI_Common(filler, slab(-1, length + 1, 0, 100)).Shape();
    const TopoDS_Shape cutter = BRepAlgoAPI_Fuse(slab(0, length + 1, -0.8, 6 * m_riser, slope),
                                                 slab(length + 1, length + m_width, (length + 1) * slope - 0.8, 2))
                                    .Shape();
    benchmark::DoNotOptimize(BRepAlgoAPI_Common(aboveFloor, cutter).Shape());
  }

 private:
  TopoDS_Shape slab(double x0, double x1, double bottom, double height, double slope = 0) const {
    const double end = bottom + slope * (x1 - x0);
    BRepBuilderAPI_MakePolygon base(gp_Pnt(x0, 0, bottom), gp_Pnt(x1, 0, end), gp_Pnt(x1, m_width, end),
                                    gp_Pnt(x0, m_width, bottom), true);
    return BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(base.Wire(), true), gp_Vec(0, 0, height)).Shape();
  }

  const StairsRunType& m_type;
  int m_numTreads;
  double m_depth, m_riser, m_width;
};

// The rail as one mitred pipe, and each baluster as a cylinder, cut where it stands under a slope.
void buildKernelRailing(const BaseRailing& railing) {
  const auto point = [](const XYZ& p) { return gp_Pnt(p.x, p.y, p.z); };
  const OwnerArr<GCurve> path = railing.getOther<ContinuousRail>(railing.getTopRail())->getPath();
  BRepBuilderAPI_MakePolygon spine;
  spine.Add(point(path.front()->getEnd(0)));
  for (const Owner<GCurve>& curve : path) spine.Add(point(curve->getEnd(1)));
  const gp_Ax2 start(point(path.front()->getEnd(0)), point(path.front()->unitTangent(0, true)).XYZ());
  BRepOffsetAPI_MakePipeShell pipe(spine.Wire());
  pipe.SetTransitionMode(BRepBuilderAPI_RightCorner);
  pipe.Add(BRepBuilderAPI_MakeWire(BRepBuilderAPI_MakeEdge(gp_Circ(start, railRadius))).Wire());
  pipe.Build();
  benchmark::DoNotOptimize(pipe.IsDone() && pipe.MakeSolid());

  for (const Owner<GInstance>& baluster : railing.getBaseRailingSym()->getBalusterInsts()) {
    const UprightEnds& ends = railing.getOther<FamilySymbol>(baluster->getGSymbolGRepId().getSymbolId())->getEnds();
    TopoDS_Shape bar = BRepPrimAPI_MakeCylinder(balusterRadius, ends.top - ends.bottom + 0.1).Shape();
    if (const double sine = std::sin(ends.topAngle), cosine = std::cos(ends.topAngle); std::abs(sine) > almostZero) {
      const gp_Ax2 above({-1, -cosine, ends.top - ends.bottom + sine}, {0, sine, cosine}, {1, 0, 0});
      bar = BRepAlgoAPI_Cut(bar, BRepPrimAPI_MakeBox(above, 2, 2, 2).Shape()).Shape();
    }
    benchmark::DoNotOptimize(bar);
  }
}

void solidsOfStairs(benchmark::State& state, StairsConstructionMethod::Enum method, bool withRailings = false) {
  TwoFlights house(1);
  StairsElement& stairs = *house.document.get<StairsElement>(house.firstStairs);
  for (const StairsType* type : house.document.all<StairsType>()) {
    if (type->getConstructionMethod() != method) continue;
    Transaction transaction(&house.document, "Type");
    stairs.changeTypeId(type->getId());
    transaction.commit();
  }
  if (!withRailings) {
    Transaction transaction(&house.document, "No railings");
    for (const BaseRailing* railing : house.document.all<BaseRailing>())
      house.document.deleteElementAndChildren(railing->getId());
    transaction.commit();
  }
  double ofEdit = 0, ofKernel = 0;
  for (auto _ : state) {
    const double time = secondsOf([&] { house.changeTreadDepth(); });
    state.SetIterationTime(time);
    ofEdit += time;
    ofKernel += secondsOf([&] {
      for (ElementId run : stairs.getStairsRuns())
        KernelFlight(stairs, house.document.get<StairsRun>(run)->getNumberOfTreads(), stairs.getActualTreadDepth())
            .build();
      KernelFlight(stairs, 1, stairs.getStairsType()->getMinRunWidth()).build();
      for (const BaseRailing* railing : house.document.all<BaseRailing>()) buildKernelRailing(*railing);
    });
    house.document.undo();
  }
  for (const BaseRailing* railing : house.document.all<BaseRailing>())
    state.counters["balusters"] += railing->getBaseRailingSym()->getBalusterInsts().count();
  state.counters["toKernel"] = ofEdit / ofKernel;
}
BENCHMARK_CAPTURE(solidsOfStairs, assembled, StairsConstructionMethod::Assembled)
    ->UseManualTime()
    ->Iterations(30)
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(solidsOfStairs, withRailings, StairsConstructionMethod::Assembled, true)
    ->UseManualTime()
    ->Iterations(10)
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(solidsOfStairs, castInPlace, StairsConstructionMethod::CastInPlace)
    ->UseManualTime()
    ->Iterations(30)
    ->Unit(benchmark::kMillisecond);

}  // namespace

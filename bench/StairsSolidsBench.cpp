// A change of the tread depth of a U-shaped stairs, beside its solids made by bare kernel calls, block by block.
#include <benchmark/benchmark.h>

#include <BRepAlgoAPI_Common.hxx>
#include <BRepAlgoAPI_Fuse.hxx>
#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_MakePolygon.hxx>
#include <BRepPrimAPI_MakePrism.hxx>
#include <gp_Pnt.hxx>

#include "Stopwatch.h"
#include "TwoFlights.h"
#include "stairs/element/StairsType.h"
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

void solidsOfStairs(benchmark::State& state, StairsConstructionMethod::Enum method) {
  TwoFlights house(1);
  StairsElement& stairs = *house.document.get<StairsElement>(house.firstStairs);
  for (const StairsType* type : house.document.all<StairsType>()) {
    if (type->getConstructionMethod() != method) continue;
    Transaction transaction(&house.document, "Type");
    stairs.changeTypeId(type->getId());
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
    });
    house.document.undo();
  }
  state.counters["toKernel"] = ofEdit / ofKernel;
}
BENCHMARK_CAPTURE(solidsOfStairs, assembled, StairsConstructionMethod::Assembled)
    ->UseManualTime()
    ->Iterations(30)
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(solidsOfStairs, castInPlace, StairsConstructionMethod::CastInPlace)
    ->UseManualTime()
    ->Iterations(30)
    ->Unit(benchmark::kMillisecond);

}  // namespace

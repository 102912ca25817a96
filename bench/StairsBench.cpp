// A stairs of two flights with a landing between them, alone in a document and among a thousand of its kind.
#include <benchmark/benchmark.h>
#include <malloc.h>

#include <chrono>

#include "Tarvek/Trf.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/CopyElements.h"
#include "TolvaneDB/Transaction.h"
#include "Velkin/Level.h"
#include "stairs/element/StairsEditScope.h"
#include "stairs/element/StairsElement.h"
#include "stairs/landing/StairsLanding.h"
#include "stairs/run/StairsRun.h"

namespace {

constexpr double metre = 1 / metresPerFoot;
constexpr int many = 1'000;

ElementId addStairs(ADocument& document, ElementId ground, ElementId upper) {
  StairsEditScope scope(&document, "Stairs");
  const ElementId id = scope.start(ground, upper);
  const auto* stairs = document.get<StairsElement>(id);
  Transaction transaction(&document, "Flights");
  const double tread = stairs->getActualTreadDepth(), half = 8 * stairs->getActualRiserHeight();
  const GLine up({0, 0, 0}, {7 * tread, 0, 0});
  const GLine back({7 * tread, 1.2 * metre, half}, {-tread, 1.2 * metre, half});
  const auto centred = StairsRunLocationPathJustification::Center;
  const StairsRun* first = StairsRun::createStraightRun(&document, id, &up, centred);
  const StairsRun* second = StairsRun::createStraightRun(&document, id, &back, centred);
  StairsLanding::createAutomaticLanding(&document, first->getId(), second->getId());
  transaction.commit();
  scope.commit();
  return id;
}

void copyStairs(ADocument& document, ElementId id, const XYZ& shift) {
  Transaction transaction(&document, "Copy");
  crs::Map<ElementId, ElementId> newIds;
  copyElementsInPlace(&document, {id}, newIds);
  Trf trf;
  trf.setToTranslation(shift);
  const auto* copy = document.get<StairsElement>(newIds[id]);
  for (ElementId run : copy->getStairsRuns()) document.get<StairsRun>(run)->transform_(&trf, {}, nullptr);
  for (ElementId landing : copy->getStairsLandings())
    document.get<StairsLanding>(landing)->transform_(&trf, {}, nullptr);
  transaction.commit();
}

struct House {
  ADocument document{DisplayUnitSystem::Metric};
  ElementId firstStairs;

  explicit House(int numStairs) {
    Transaction transaction(&document, "Levels");
    const ElementId ground = document.addElement(makeOwner<Level>(&document, 0.));
    const ElementId upper = document.addElement(makeOwner<Level>(&document, 3 * metre));
    transaction.commit();
    firstStairs = addStairs(document, ground, upper);
    for (int i = 1; i < numStairs; ++i) copyStairs(document, firstStairs, XYZ(i % 40 * 5, i / 40 * 4, 0) * metre);
  }

  void changeTreadDepth() {
    Transaction transaction(&document, "Deeper treads");
    document.get<StairsElement>(firstStairs)->setActualTreadDepth(0.3 * metre);
    transaction.commit();
  }
};

template <class F>
double secondsOf(F&& work) {
  const auto start = std::chrono::steady_clock::now();
  work();
  return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

std::size_t bytesInUse() {
  const auto info = mallinfo2();
  return info.uordblks + info.hblkhd;
}

// Made once: a thousand stairs take their time.
struct Houses {
  const std::size_t atFirst = bytesInUse();
  House alone{1};
  const std::size_t withOne = bytesInUse();
  House crowded{many};
  const double bytesPerStairs =
      static_cast<double>(bytesInUse() - withOne - (withOne - atFirst)) / static_cast<double>(many - 1);

  static Houses& get() {
    static Houses houses;
    return houses;
  }
};

// One edit among many stairs, beside the same edit where the stairs stands alone and beside its undo.
void changeTreadDepth(benchmark::State& state) {
  auto& [atFirst, alone, withOne, crowded, bytesPerStairs] = Houses::get();
  double timeAlone = 0, timeCrowded = 0, timeOfUndo = 0;
  for (auto _ : state) {
    timeAlone += secondsOf([&] { alone.changeTreadDepth(); });
    alone.document.undo();
    const double time = secondsOf([&] { crowded.changeTreadDepth(); });
    state.SetIterationTime(time);
    timeCrowded += time;
    timeOfUndo += secondsOf([&] { crowded.document.undo(); });
  }
  state.counters["timesAlone"] = timeCrowded / timeAlone;
  state.counters["undoToEdit"] = timeOfUndo / timeCrowded;
  state.counters["KBPerStairs"] = bytesPerStairs / 1024;
}
BENCHMARK(changeTreadDepth)->UseManualTime()->Unit(benchmark::kMillisecond);

}  // namespace

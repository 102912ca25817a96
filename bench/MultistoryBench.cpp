// A change of the tread depth of a stairs on 100 equal storeys, beside the same on 2.
#include <benchmark/benchmark.h>

#include "Stopwatch.h"
#include "TolvaneDB/Transaction.h"
#include "TwoFlights.h"
#include "Velkin/Level.h"
#include "stairs/element/StairsElement.h"
#include "stairs/multistory/MultistoryStairs.h"

namespace {

struct EqualStoreys : TwoFlights {
  explicit EqualStoreys(int count) : TwoFlights(1) {
    Transaction transaction(&document, "Storeys");
    ElementIdSet levels;
    // The levels from 2 up to the count stand 3 metres apart: a count of 2 adds one at 6 metres, a
    // count of 100 adds 99, the last at 300 metres.
    for (int i = 2; i <= count; ++i) levels.insert(document.addElement(makeOwner<Level>(&document, i * 3 * metre)));
    MultistoryStairs::create(document.get<StairsElement>(firstStairs))->connectLevels(levels);
    transaction.commit();
  }

  double timeOfEdit() {
    const double time = secondsOf([&] { changeTreadDepth(); });
    // Outside the timed part; it lets each iteration start from the same tread depth.
    document.undo();
    return time;
  }
};

void editOnHundredStoreys(benchmark::State& state) {
  EqualStoreys low(2), high(100);
  double ofLow = 0, ofHigh = 0;
  for (auto _ : state) {
    // Both houses are edited in turn, so that a slow spell of the machine affects both sums. Only
    // the high house sets the time of the iteration.
    ofLow += low.timeOfEdit();
    const double time = high.timeOfEdit();
    state.SetIterationTime(time);
    ofHigh += time;
  }
  state.counters["toTwoStoreys"] = ofHigh / ofLow;
  state.counters["stairsWithSolids"] = high.document.all<StairsElement>().count();
}

BENCHMARK(editOnHundredStoreys)->UseManualTime()->Iterations(30)->Unit(benchmark::kMillisecond);

}  // namespace

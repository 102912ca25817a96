// A stairs of two flights with a landing between them, alone in a document and among a thousand of its kind.
#include <benchmark/benchmark.h>
#include <malloc.h>
#include <unistd.h>

#include <chrono>
#include <filesystem>
#include <fstream>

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
  ElementId ground, upper, firstStairs;

  explicit House(int numStairs) {
    Transaction transaction(&document, "Levels");
    ground = document.addElement(makeOwner<Level>(&document, 0.));
    upper = document.addElement(makeOwner<Level>(&document, 3 * metre));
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

// By how much the memory of the process grows at most while the work is done.
template <class F>
double peakBytesOf(F&& work) {
  const auto peak = [] {
    std::ifstream status("/proc/self/status");
    for (std::string word; status >> word && word != "VmHWM:";) continue;
    double kilobytes = 0;
    status >> kilobytes;
    return kilobytes * 1024;
  };
  malloc_trim(0);
  std::ofstream("/proc/self/clear_refs") << "5";  // the peak starts anew
  const double before = peak();
  work();
  return peak() - before;
}

// Made once: a thousand stairs take their time.
struct Houses {
  const std::size_t atFirst = bytesInUse();
  House alone{1};
  const std::size_t withOne = bytesInUse();
  const std::chrono::steady_clock::time_point start = std::chrono::steady_clock::now();
  House crowded{many};
  const double secondsToMake = std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
  const double bytesPerStairs =
      static_cast<double>(bytesInUse() - withOne - (withOne - atFirst)) / static_cast<double>(many - 1);

  static Houses& get() {
    static Houses houses;
    return houses;
  }
};

// One edit among many stairs, beside the same edit where the stairs stands alone and beside its undo.
void changeTreadDepth(benchmark::State& state) {
  House &alone = Houses::get().alone, &crowded = Houses::get().crowded;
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
  state.counters["KBPerStairs"] = Houses::get().bytesPerStairs / 1024;
}
BENCHMARK(changeTreadDepth)->UseManualTime()->Unit(benchmark::kMillisecond);

// From the start of the edit mode to its end.
void newStairs(benchmark::State& state) {
  const auto secondsIn = [](House& house) {
    const double time = secondsOf([&] { addStairs(house.document, house.ground, house.upper); });
    house.document.undo();
    return time;
  };
  double timeAlone = 0, timeCrowded = 0;
  Houses& houses = Houses::get();
  for (auto _ : state) {
    timeAlone += secondsIn(houses.alone);
    const double time = secondsIn(houses.crowded);
    state.SetIterationTime(time);
    timeCrowded += time;
  }
  state.counters["timesAlone"] = timeCrowded / timeAlone;
}
BENCHMARK(newStairs)->UseManualTime()->Unit(benchmark::kMillisecond);

// The peaks hold the document itself, and are given as multiples of it.
void saveAndLoadStairs(benchmark::State& state) {
  Houses& houses = Houses::get();
  const double documentBytes = houses.bytesPerStairs * many;
  const auto path = std::filesystem::temp_directory_path() / ("stairs_bench" + std::to_string(getpid()));
  for (auto _ : state) {
    std::unique_ptr<ADocument> loaded;
    const auto save = [&] { state.counters["saveSeconds"] = secondsOf([&] { houses.crowded.document.save(path); }); };
    const auto load = [&] { state.counters["loadSeconds"] = secondsOf([&] { loaded = ADocument::load(path); }); };
    state.counters["savePeak"] = 1 + peakBytesOf(save) / documentBytes;
    state.counters["loadPeak"] = peakBytesOf(load) / documentBytes;
  }
  state.counters["loadToMake"] = state.counters["loadSeconds"] / houses.secondsToMake;
  state.counters["fileMB"] = static_cast<double>(std::filesystem::file_size(path)) / 1e6;
  std::filesystem::remove(path);
}
BENCHMARK(saveAndLoadStairs)->Iterations(1)->Unit(benchmark::kMillisecond);

}  // namespace

// A U-shaped stairs with stringers and two railings, alone in a document and among a thousand of its kind.
#include <benchmark/benchmark.h>
#include <malloc.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>

#include "Lumora/GRep.h"
#include "Stopwatch.h"
#include "TolvaneDB/Islands.h"
#include "TolvaneDB/UndoStack.h"
#include "TwoFlights.h"
#include "Velkin/DBViewPlan.h"
#include "stairs/element/StairsElement.h"

namespace {

// Fewer do for a profile.
const int many = std::getenv("ASCENDRA_BENCH_STAIRS") ? std::stoi(std::getenv("ASCENDRA_BENCH_STAIRS")) : 1'000;

std::size_t bytesOfProcess(const std::string& figure) {
  std::ifstream status("/proc/self/status");
  for (std::string word; status >> word && word != figure;) continue;
  std::size_t kilobytes = 0;
  status >> kilobytes;
  return kilobytes * 1024;
}

// As the system counts them: the allocator's own figure misses much of what the solid kernel takes.
std::size_t bytesInUse() {
  malloc_trim(0);
  return bytesOfProcess("VmRSS:");
}

// By how much the memory of the process grows at most while the work is done.
template <class F>
double peakBytesOf(F&& work) {
  const std::size_t before = bytesInUse();
  std::ofstream("/proc/self/clear_refs") << "5";  // the peak starts anew
  work();
  return static_cast<double>(bytesOfProcess("VmHWM:")) - static_cast<double>(before);
}

// Made once: a thousand stairs take their time.
struct Houses {
  TwoFlights alone{1};
  const std::size_t withOne = bytesInUse();
  const double start = secondsUsed();
  TwoFlights crowded{many};
  const double secondsToMake = secondsUsed() - start;
  const double bytesPerStairs = static_cast<double>(bytesInUse() - withOne) / many;

  static Houses& get() {
    static Houses houses;
    return houses;
  }
};

void repeated(benchmark::internal::Benchmark* run) {
  run->UseManualTime()->Iterations(50)->Unit(benchmark::kMillisecond);
}
void once(benchmark::internal::Benchmark* run) { run->UseManualTime()->Iterations(1)->Unit(benchmark::kMillisecond); }

// A load leaves the solids of each stairs to its first use, so the first edit and all solids are measured too. The
// first drawing needs all. It comes first, while no freed memory hides what a document takes.
void saveAndLoad(benchmark::State& state) {
  Houses& houses = Houses::get();
  const auto path = std::filesystem::temp_directory_path() / ("stairs_bench" + std::to_string(getpid()));
  const auto countPerStairs = [&](const char* name, double bytes) { state.counters[name] = bytes / 1024 / many; };
  for (auto _ : state) {
    const std::size_t withoutLoaded = bytesInUse();
    std::unique_ptr<ADocument> loaded;
    double toSave = 0, toLoad = 0;
    countPerStairs("KBToSave", peakBytesOf([&] { toSave = secondsOf([&] { houses.crowded.document.save(path); }); }));
    countPerStairs("KBLoaded", peakBytesOf([&] { toLoad = secondsOf([&] { loaded = ADocument::load(path); }); }));
    state.SetIterationTime(toLoad);
    state.counters["saveToMake"] = toSave / houses.secondsToMake;
    state.counters["loadToMake"] = toLoad / houses.secondsToMake;
    const double toEdit = secondsOf([&] { deepenTreads(*loaded, houses.crowded.firstStairs); });
    state.counters["firstEditToMake"] = toEdit / houses.secondsToMake;
    state.counters["allSolidsToMake"] = secondsOf([&] { loaded->islands().buildAll(); }) / houses.secondsToMake;
    countPerStairs("KBWithSolids", static_cast<double>(bytesInUse() - withoutLoaded));
  }
  countPerStairs("KBMade", houses.bytesPerStairs * many);
  countPerStairs("KBStored", static_cast<double>(std::filesystem::file_size(path)));
  std::filesystem::remove(path);
}
BENCHMARK(saveAndLoad)->Apply(once);

struct Times {
  double edit = 0, undo = 0, freeing = 0;  // of the undone solids, which no edit is to pay for

  template <class Edit>
  double add(TwoFlights& house, const Edit& work) {
    const double time = secondsOf([&] { std::invoke(work, house); });
    edit += time;
    undo += secondsOf([&] { house.document.undo(); });
    freeing += secondsOf([&] { house.document.undoStack().freeUndoneSolids(); });
    return time;
  }
};

// An edit among many stairs, beside the same edit where the stairs stands alone and beside its undo.
template <class Edit>
void amongMany(benchmark::State& state, const Edit& edit) {
  Houses& houses = Houses::get();
  Times().add(houses.crowded, edit);  // catches up with what the benchmark before has left
  Times alone, crowded;
  for (auto _ : state) {
    alone.add(houses.alone, edit);
    state.SetIterationTime(crowded.add(houses.crowded, edit));
  }
  state.counters["timesAlone"] = crowded.edit / alone.edit;
  state.counters["undoToEdit"] = crowded.undo / crowded.edit;
  state.counters["freeingToEdit"] = crowded.freeing / crowded.edit;
}

BENCHMARK_CAPTURE(amongMany, treadDepth, &TwoFlights::changeTreadDepth)->Apply(repeated);
BENCHMARK_CAPTURE(amongMany, newStairs, [](TwoFlights& house) { house.addStairs(many); })->Apply(repeated);
BENCHMARK_CAPTURE(amongMany, copy, [](TwoFlights& house) { house.copyFirstStairs(many); })->Apply(repeated);
BENCHMARK_CAPTURE(amongMany, deletion, &TwoFlights::deleteFirstStairs)->Apply(repeated);

// The level of all stairs moves, beside single edits that do the same to one stairs after the other. A tenth of them
// is measured, half before and half after.
void moveLevel(benchmark::State& state) {
  TwoFlights& house = Houses::get().crowded;
  const std::vector<ElementId> stairs = house.document.idsOf(StairsElement::s_GetARunTimeClass());
  const int half = std::max(1, many / 20);
  const auto timeOfSingleEdits = [&](int first) {
    // The first edit after an undo asks all that was undone.
    Times().add(house, &TwoFlights::changeTreadDepth);
    const double time = secondsOf([&] {
      for (int i = first; i < first + half; ++i) house.raiseTopOf(stairs.at(i));
    });
    for (int i = 0; i < half; ++i) house.document.undo();
    house.document.undoStack().freeUndoneSolids();
    return time;
  };
  Times level;
  double ofSingleEdits = 0;
  for (auto _ : state) {
    ofSingleEdits += timeOfSingleEdits(0);
    state.SetIterationTime(level.add(house, &TwoFlights::raiseUpperLevel));
    ofSingleEdits += timeOfSingleEdits(half);
  }
  state.counters["toSingleEdits"] = level.edit / (ofSingleEdits / (2 * half) * many);
  state.counters["undoToEdit"] = level.undo / level.edit;
}
BENCHMARK(moveLevel)->Apply(once);

// Of the stairs and its railings, cut in the upper flight, beside the edit after which it is drawn again.
void plan(benchmark::State& state) {
  TwoFlights house(1);
  DBViewPlan view(&house.document, house.ground);
  view.setViewRange({.topClip = 2.5 * metre, .cutPlane = 2 * metre});
  Times().add(house, &TwoFlights::changeTreadDepth);
  double drawing = 0;
  Times edits;
  for (auto _ : state) {
    house.changeTreadDepth();
    const double time = secondsOf([&] { view.draw(); });
    state.SetIterationTime(time);
    drawing += time;
    house.document.undo();
    edits.add(house, &TwoFlights::changeTreadDepth);
  }
  state.counters["toEdit"] = drawing / edits.edit;
}
BENCHMARK(plan)->Apply(repeated);

}  // namespace

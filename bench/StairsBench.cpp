// A stairs of two flights with a landing between them, alone in a document and among a thousand of its kind.
#include <benchmark/benchmark.h>
#include <malloc.h>
#include <unistd.h>

#include <chrono>
#include <filesystem>
#include <fstream>

#include "Stopwatch.h"
#include "TwoFlights.h"

namespace {

using House = TwoFlights;
constexpr int many = 1'000;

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
  House alone{1};
  const std::size_t withOne = bytesInUse();
  const std::chrono::steady_clock::time_point start = std::chrono::steady_clock::now();
  House crowded{many};
  const double secondsToMake = std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
  const double bytesPerStairs = static_cast<double>(bytesInUse() - withOne) / many;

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

/*
 * Measures three operations on a document full of small linked elements: taking back a single
 * change, writing the document to bytes and reading it from them. One function builds the document
 * for each of them, before the timed loop starts. The rollback runs at two sizes a thousandfold
 * apart, so that any dependence on the size shows.
 */
#include <benchmark/benchmark.h>

#include "Tarvek/ADDTable.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/Element.h"
#include "TolvaneDB/Transaction.h"

namespace {

class Brick : public Element {
  RUNTIME_CLASS(Brick, Element)
 public:
  double m_length = 1, m_width = 2;
  ElementId m_below;
};

std::unique_ptr<ADocument> makeWall(std::int64_t numBricks) {
  auto document = std::make_unique<ADocument>();
  // Lives until the function returns, so it covers both the filling and the regeneration, neither
  // of which has a transaction.
  const UnrecordedWrites building(*document);
  for (std::int64_t i = 0; i < numBricks; ++i) {
    auto brick = makeOwner<Brick>();
    // Ids count up from 1, so this is the brick added just before; the first brick refers to id 0.
    brick->m_below = ElementId(i);
    document->addElement(std::move(brick));
  }
  document->regenerate();
  return document;
}

// One change taken back: the time must not grow with the document.
void rollBackOneChange(benchmark::State& state) {
  const auto wall = makeWall(state.range(0));
  Brick& brick = *wall->get<Brick>(ElementId(state.range(0) / 2));
  for (auto _ : state) {
    Transaction transaction(wall.get(), "edit");
    // The rollback restores the length, so each iteration writes 2 over 1 and the write is always
    // a real change.
    brick.setField(brick.m_length, brick.m_length + 1, 901);
    transaction.rollBack();
  }
}
BENCHMARK(rollBackOneChange)->Arg(100)->Arg(100'000);

void saveDocument(benchmark::State& state) {
  const auto wall = makeWall(state.range(0));
  for (auto _ : state) benchmark::DoNotOptimize(wall->toBytes());
  state.counters["bytes"] = static_cast<double>(wall->toBytes().size());
}
BENCHMARK(saveDocument)->Arg(100'000)->Unit(benchmark::kMillisecond);

void loadDocument(benchmark::State& state) {
  const std::string bytes = makeWall(state.range(0))->toBytes();
  for (auto _ : state) benchmark::DoNotOptimize(ADocument::fromBytes(bytes));
}
BENCHMARK(loadDocument)->Arg(100'000)->Unit(benchmark::kMillisecond);

}  // namespace

RUNTIME_CLASS_IMPL(Brick, 1, makeADDEntry("m_length", &Self::m_length), makeADDEntry("m_width", &Self::m_width),
                   makeADDEntry("m_below", &Self::m_below))

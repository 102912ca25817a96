/*
 * Measures how long a document takes to bring dependent values up to date, after one edit and
 * after many additions. Each element has a step that reads two heights and writes a sum, and the
 * elements are linked in a row through their neighbours. The steps name what they read as pairs of
 * a field number and an element id, and the same numbers accompany each write to a field. That
 * shared numbering is what ties an edit to the steps that depend on it.
 */
#include <benchmark/benchmark.h>

#include "Tarvek/ADDTable.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/Element.h"
#include "TolvaneDB/Transaction.h"

namespace {

constexpr int height = 901, top = 902;

// An element with one step, which adds up its own height and that of a neighbour.
class Block : public Element {
  RUNTIME_CLASS(Block, Element)
 public:
  class TopStep;
  void getDetermRegenSteps(OwnerArr<RegenStep>& steps) const override;

  int m_height = 0, m_top = 0;
  ElementId m_neighbour;
};

class Block::TopStep : public RegenStep {
  RUNTIME_CLASS(TopStep, RegenStep)
 public:
  TopStep(ElementId block, ElementId neighbour) : RegenStep(Atom(top, block)), m_neighbour(neighbour) {}
  // Works in two ways: given a list, it only adds the atoms it reads and computes nothing; given
  // null, it does the sum.
  Err execute(const ControlledDocAccess& access, Arr<Atom>* parents) override {
    if (parents) {
      parents->append(Atom(height, getAtom().id));
      // Depends on the neighbour's height and not on its top, so a change does not run on along
      // the row: it concerns the block itself and the one after it.
      parents->append(Atom(height, m_neighbour));
      return ErrCode::ok;
    }
    auto& block = static_cast<Block&>(*access.getElement(getAtom().id));
    const auto* neighbour = static_cast<const Block*>(access.getElement(m_neighbour));
    // A block without a neighbour, such as the first, whose neighbour has id 0, counts 0 for it.
    block.setField(block.m_top, block.m_height + (neighbour ? neighbour->m_height : 0), top);
    return ErrCode::ok;
  }

 private:
  ElementId m_neighbour;
};
using BlockTopStep = Block::TopStep;

void Block::getDetermRegenSteps(OwnerArr<RegenStep>& steps) const {
  steps.append(makeOwner<TopStep>(getId(), m_neighbour));
}

void fill(ADocument& document, std::int64_t numBlocks) {
  const UnrecordedWrites building(document);
  for (std::int64_t i = 0; i < numBlocks; ++i) {
    auto block = makeOwner<Block>();
    block->m_neighbour = ElementId(i);  // the one before
    document.addElement(std::move(block));
  }
}

// One edit among that many elements: the time must not grow with them.
void editOneBlock(benchmark::State& state) {
  ADocument document;
  fill(document, state.range(0));
  document.regenerate();
  const UnrecordedWrites edits(document);
  Block& block = *document.get<Block>(ElementId(state.range(0) / 2));
  // One edit goes ahead of the loop, so that work done only for the first edit stays out of the
  // measurement.
  block.setField(block.m_height, 1, height);
  document.regenerate();
  for (auto _ : state) {
    block.setField(block.m_height, block.m_height + 1, height);
    document.regenerate();
  }
}
BENCHMARK(editOneBlock)->Arg(100)->Arg(100'000);

// All elements new at once.
void regenerateNewBlocks(benchmark::State& state) {
  for (auto _ : state) {
    state.PauseTiming();
    auto document = std::make_unique<ADocument>();
    fill(*document, state.range(0));
    state.ResumeTiming();
    document->regenerate();
    state.PauseTiming();
    // Freeing the document happens while the clock stands still.
    document = nullptr;
    state.ResumeTiming();
  }
}
BENCHMARK(regenerateNewBlocks)->Arg(1'000)->Arg(100'000)->Unit(benchmark::kMillisecond);

}  // namespace

RUNTIME_CLASS_IMPL(Block, 1, makeADDEntry("m_height", &Self::m_height), makeADDEntry("m_top", &Self::m_top),
                   makeADDEntry("m_neighbour", &Self::m_neighbour))
RUNTIME_CLASS_IMPL(BlockTopStep, 1)

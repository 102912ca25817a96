/*
 * Runs the same random edits on two documents, one that keeps the elements' answers about their
 * regeneration steps and one that asks again in each round. Toys form a graph through their links,
 * and their step lists change with links and offsets. After each round the error codes, the traces
 * of steps and the stored values must agree, also when the transaction was not committed.
 */
#include <random>

#include "host/regeneration/Toy.h"

namespace {

constexpr int offset = 900, value = 901, link = 902, late = 903;

// Toys that add up what they are linked to. Steps and parents depend on the toy's own link, and on the link of the toy
// at its other end.
class Model {
 public:
  explicit Model(bool asksEverything) { document.regeneration().setAskEverything(asksEverything); }

  Toy* get(int id) const { return document.get<Toy>(ElementId(id)); }

  void add() {
    auto owned = makeOwner<Toy>();
    Toy& toy = *owned;
    document.addElement(std::move(owned));
    // Set after the toy has been handed over; the reference stays good because the document owns
    // the same object. The id is read when the steps are asked for.
    toy.listsSteps = [this, &toy](OwnerArr<RegenStep>& steps) {
      const ElementId id = toy.getId();
      const Toy* other = get(toy.get(link));
      const Toy* third = other ? get(other->get(link)) : nullptr;
      // Parents cover what sum reads, and also the links that decide which toys it reads.
      Arr<Atom> parents{{offset, id}, {link, id}};
      if (other) parents.append(Atom(value, other->getId()));
      if (other) parents.append(Atom(link, other->getId()));
      if (third) parents.append(Atom(offset, third->getId()));
      const auto sum = [&toy, other, third] {
        const int total = toy.get(offset) + (other ? other->get(value) : 0) + (third ? third->get(offset) : 0);
        toy.set(value, total % 1000);
        return ErrCode::ok;
      };
      steps.append(makeOwner<ToyStep>(Recipe{{value, id}, parents, sum}));
      if (toy.get(offset) % 3 == 0) steps.append(makeOwner<DoNothingStep>(Atom(late, id), Arr<Atom>{{value, id}}));
      // The list depends on the other toy's offset as well: with 6 that toy also lists a step for
      // late, with 4 this step's parent has none.
      if (other && other->get(offset) % 2 == 0)
        steps.append(makeOwner<OtherToyStep>(Recipe{{910, id}, {{late, other->getId()}}, {}, {{value, id}}}));
    };
    // Adds a step while regeneration is already running, so both documents must also agree on late
    // arrivals.
    toy.onFired = [&toy](const Atom& fired, RegenStepRepository& repository) {
      if (fired.kind == late)
        repository.addStep(makeOwner<ToyStep>(Recipe{{920, fired.id}, {}, {}}), toy.getDocAccess());
    };
  }

  std::string state() const {
    std::string text;
    for (const auto& [id, element] : document.elements()) {
      text += std::to_string(id.asInteger64()) + ":";
      for (int kind : {offset, value, link})
        text += std::to_string(get(static_cast<int>(id.asInteger64()))->get(kind)) + ",";
    }
    return text;
  }

  // Must be declared before setUp, which is built from it and destroyed first.
  ADocument document;
  const UnrecordedWrites setUp{document};
};

// Draws from the seed alone, so two models in the same state get the same edit. Of twelve outcomes
// one adds, one deletes, one touches, three set a link and six set an offset. An id whose toy was
// deleted leads to no edit, except when adding.
void edit(Model& model, unsigned seed, int newest) {
  std::mt19937 random(seed);
  const auto below = [&](int n) { return static_cast<int>(random() % static_cast<unsigned>(n)); };
  const int id = 1 + below(newest);
  const int what = below(12);
  if (what == 0) return model.add();
  Toy* toy = model.get(id);
  if (!toy) return;
  if (what == 1)
    model.document.deleteElementAndChildren(ElementId(id));
  else if (what == 2)
    model.document.markAtomTouched(value, ElementId(id));
  else if (what < 6)
    toy->set(link, below(8) ? 1 + below(id) : 1 + below(newest));  // mostly to an older one; else cycles arise
  else
    toy->set(offset, below(20));
}

}  // namespace

// Keeping answers must lead to the same steps, in the same order, as asking every element in each round.
TEST(RegenerationRandomTest, keptAnswersGiveTheSameStepsAsFreshOnes) {
  Model kept(false), fresh(true);
  std::mt19937 random(4711);
  int newest = 30;
  // Edits choose ids from 1 to newest, which relies on the document numbering its elements from 1.
  for (int i = 0; i < newest; ++i)
    for (Model* model : {&kept, &fresh}) model->add();

  for (int round = 0; round < 250; ++round) {
    // Drawn once per round, outside the loop over the models, so that both either commit or drop
    // the edits.
    const bool rollsBack = random() % 4 == 0;
    const unsigned numEdits = 1 + random() % 4, seed = static_cast<unsigned>(random());
    std::array<std::string, 2> traces;
    for (int i = 0; i < 2; ++i) {
      Model& model = i ? fresh : kept;
      Transaction transaction(&model.document, "edit");
      for (unsigned k = 0; k < numEdits; ++k) edit(model, seed + k, newest);
      const Err result = model.document.regenerate();
      // The result code is part of the trace, so a round that fails, as a cycle may cause, has to
      // fail alike in both.
      traces[static_cast<std::size_t>(i)] = std::to_string(result) + model.document.regeneration().trace().toText();
      if (!rollsBack) transaction.commit();
    }
    ASSERT_EQ(traces[0], traces[1]) << "round " << round;
    ASSERT_EQ(kept.state(), fresh.state()) << "round " << round;
    ASSERT_TRUE(kept.document.regeneration().findStaleElements().empty()) << "round " << round;
    // Deletions can lower the highest id present; taking the maximum keeps the range of ids from
    // shrinking.
    newest = std::max(newest, static_cast<int>(kept.document.elements().rbegin()->first.asInteger64()));
  }
}

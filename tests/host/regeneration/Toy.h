/*
 * Provides the elements, steps and fixture for tests of regeneration. A Recipe says what a step
 * makes, reads and does, and ToyStep plays it back. Toy lists such steps and keeps a number for
 * each atom kind, touching the atom when its number changes. The fixture owns the document, adds
 * toys to it and turns the trace of a regeneration into a string, which a test compares after
 * writing values and calling regenerate().
 */
#pragma once
#include <gtest/gtest.h>

#include "Tarvek/DebugLog.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/Element.h"
#include "TolvaneDB/GeomStep.h"
#include "TolvaneDB/Transaction.h"

class Toy;

// What a step of a toy computes, reads and does.
struct Recipe {
  Atom atom;
  Arr<Atom> parents;
  std::function<Err()> work;
  Arr<Atom> orderOnly = {};
  // Lets a run count as a change even when it pre-touches nothing.
  bool alwaysCounts = false;
};

class ToyStep : public RegenStep {
  RUNTIME_CLASS(ToyStep, RegenStep)
 public:
  explicit ToyStep(Recipe recipe) : RegenStep(recipe.atom), m_recipe(std::move(recipe)) {}
  // Called in two ways: with a list it only adds the parents and does no work, without one it does
  // the work. A recipe without work answers ok.
  Err execute(const ControlledDocAccess&, Arr<Atom>* parents) override {
    if (!parents) return m_recipe.work ? m_recipe.work() : ErrCode::ok;
    parents->insert(parents->end(), m_recipe.parents.begin(), m_recipe.parents.end());
    return ErrCode::ok;
  }
  void getOrderOnlyParents(const ControlledDocAccess&, Arr<Atom>& atoms) const override {
    atoms.insert(atoms.end(), m_recipe.orderOnly.begin(), m_recipe.orderOnly.end());
  }
  bool usePretouchAsStepDidNothingCriterion() const override { return !m_recipe.alwaysCounts; }

 private:
  Recipe m_recipe;
};

// The same under another class.
class OtherToyStep : public ToyStep {
  RUNTIME_CLASS(OtherToyStep, ToyStep)
 public:
  using ToyStep::ToyStep;
};

// An element with a number for each atom kind. A test gives it steps, and answers to fired atoms.
class Toy : public Element {
  RUNTIME_CLASS(Toy, Element)
 public:
  int get(int kind) const {
    const int* value = m_values.lookup(kind);
    return value ? *value : 0;
  }
  void set(int kind, int value) {
    // An equal value touches nothing, so a step that sets what is already there counts as having
    // done nothing. Otherwise the pre-touch comes before the write, while the old value is still
    // in place.
    if (get(kind) == value) return;
    preTouchElement();
    m_values[kind] = value;
    markAtomTouched(kind);
  }

  std::function<void(OwnerArr<RegenStep>&)> listsSteps;
  std::function<void(const Atom&, RegenStepRepository&)> onFired;
  std::function<void()> onFinish;
  RegenHelper* regenHelper = nullptr;

  // A step that is listed as it stands.
  void addStep(Recipe recipe) {
    // Keeps the earlier function inside the new one, so steps are listed in the order they were
    // added.
    listsSteps = [before = listsSteps, recipe](OwnerArr<RegenStep>& steps) {
      if (before) before(steps);
      steps.append(makeOwner<ToyStep>(recipe));
    };
  }

  void getDetermRegenSteps(OwnerArr<RegenStep>& steps) const override {
    if (listsSteps) listsSteps(steps);
    Element::getDetermRegenSteps(steps);
  }
  void propagateStep(const Atom& fired, RegenStepRepository& repository, bool flag, int level) override {
    Element::propagateStep(fired, repository, flag, level);
    if (onFired) onFired(fired, repository);
  }
  Err finishOrGetParents(Arr<Atom>* parents) override {
    // A call with a list only asks for parents, and onFinish must not run then.
    if (!parents && onFinish) onFinish();
    return Element::finishOrGetParents(parents);
  }
  RegenHelper* getRegenHelper() override { return regenHelper; }

 private:
  crs::Map<int, int> m_values;
};

// A callback of a test.
class Later : public AfterExecutionCallback {
 public:
  explicit Later(std::function<void()> work) : m_work(std::move(work)) {}
  Err run(ADocument*) override {
    m_work();
    return ErrCode::ok;
  }

 private:
  std::function<void()> m_work;
};

class RegenerationTest : public testing::Test {
 protected:
  void SetUp() override { debugWarnings().clear(); }

  Toy& add() {
    auto toy = makeOwner<Toy>();
    Toy& added = *toy;
    document.addElement(std::move(toy));
    return added;
  }
  void post(std::function<void()> work) { document.postAfterExecutionCallback(makeOwner<Later>(std::move(work))); }

  // What ran, in order, as "kind@element" or "kind.third@element"; a bar stands between two rounds.
  std::string ran() const {
    std::string text;
    int round = 1;
    for (const RegenTrace::Entry& entry : document.regeneration().trace().entries) {
      if (entry.event != RegenTrace::Event::Ran) continue;
      // Adds one bar for each round passed, so a round in which nothing ran still shows.
      for (; round < entry.round; ++round) text += "| ";
      text += std::to_string(entry.atom.kind);
      // -1 marks an atom without a third part.
      if (entry.atom.third != -1) text += "." + std::to_string(entry.atom.third);
      text += "@" + std::to_string(entry.atom.id.asInteger64()) + " ";
    }
    if (!text.empty()) text.pop_back();
    return text;
  }

  // Regenerates and answers what ran. Nothing may be left afterwards, and no kept answer be out of date.
  std::string regenerate(Err expected = ErrCode::ok) {
    EXPECT_EQ(document.regenerate(), expected);
    // Taken before the second call, which replaces the trace.
    const std::string text = ran();
    EXPECT_EQ(document.regenerate(), ErrCode::ok);
    EXPECT_EQ(document.regeneration().trace().rounds, 0);
    EXPECT_TRUE(document.regeneration().findStaleElements().empty());
    return text;
  }

  ADocument document;
  // Declared after document because it is constructed from it.
  UnrecordedWrites setUp{document};
};

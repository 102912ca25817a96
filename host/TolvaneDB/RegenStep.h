#pragma once
#include "Tarvek/AObject.h"
#include "Tarvek/Err.h"
#include "TolvaneDB/Atom.h"
#include "TolvaneDB/DocAccess.h"

// One unit of work of a regeneration: computes one atom from the atoms that it names as parents. It serves one run, and
// is made anew when anything changed on which it may rest. Asking for parents changes nothing.
class RegenStep : public AObject {
  RUNTIME_CLASS(RegenStep, AObject)
 public:
  explicit RegenStep(const Atom& atom) : m_atom(atom) {}
  const Atom& getAtom() const { return m_atom; }

  // With an array: only appends the parents. Without one: does the work.
  virtual Err execute(const ControlledDocAccess& access, Arr<Atom>* parents) = 0;
  // Atoms that this step waits for without being made due by them.
  virtual void getOrderOnlyParents(const ControlledDocAccess&, Arr<Atom>&) const {}
  // A step of the same class on the same atom is offered while this one waits. True when this one does its work, too.
  virtual bool absorb(const RegenStep&) { return false; }
  virtual bool isAboutToDoNothing(const ControlledDocAccess&) const { return false; }
  // A do-nothing step passes a change on from its parents to its atom; it may run more than once in a round.
  virtual bool isDoNothingStep() const { return false; }
  // False for a step whose run always counts as a change unless it sets the did-nothing mark.
  virtual bool usePretouchAsStepDidNothingCriterion() const { return true; }

  bool didNothing() const { return m_didNothing; }
  void setDidNothing(bool didNothing) { m_didNothing = didNothing; }

 private:
  Atom m_atom;
  bool m_didNothing = false;
};

class DoNothingStep : public RegenStep {
  RUNTIME_CLASS(DoNothingStep, RegenStep)
 public:
  DoNothingStep(const Atom& atom, Arr<Atom> parents) : RegenStep(atom), m_parents(std::move(parents)) {}
  Err execute(const ControlledDocAccess&, Arr<Atom>* parents) override {
    if (parents) parents->insert(parents->end(), m_parents.begin(), m_parents.end());
    return ErrCode::ok;
  }
  bool isDoNothingStep() const override { return true; }

 private:
  Arr<Atom> m_parents;
};
using DoNothingPropagationStep = DoNothingStep;

// Copies a parameter of another element; used for phases.
class RegenStepParameterMatchOtherElement : public RegenStep {
  RUNTIME_CLASS(RegenStepParameterMatchOtherElement, RegenStep)
 public:
  RegenStepParameterMatchOtherElement(ElementId own, ElementId other, ElementId parameter)
      : RegenStep(Atom(AtomKind::parameter, own, parameter)), m_other(other) {}
  Err execute(const ControlledDocAccess& access, Arr<Atom>* parents) override;

 private:
  ElementId m_other;
};

// Runs after the steps of a round. Callbacks create, join and delete elements; steps change values.
class AfterExecutionCallback {
 public:
  virtual ~AfterExecutionCallback() = default;
  virtual Err run(ADocument* document) = 0;
};

class TouchAtomCallback : public AfterExecutionCallback {
 public:
  TouchAtomCallback(int kind, ElementId id, std::int64_t third = -1) : m_atom(kind, id, third) {}
  Err run(ADocument* document) override;

 private:
  Atom m_atom;
};

// Takes steps into the running round while changes are passed on; outside one it keeps them for the next.
class RegenStepRepository {
 public:
  virtual ~RegenStepRepository() = default;
  // 0 when taken. A listed step of the same class on the same atom that has not run yet is made due instead (0); one
  // that has run refuses it, and so does an offered one that does not absorb it.
  virtual Err addStep(Owner<RegenStep> step, const ControlledDocAccess& access) = 0;

  // While one of these stands, elements that join the document are not queued.
  class NoSteps {
   public:
    explicit NoSteps(RegenStepRepository& repository) : m_repository(repository) { ++m_repository.m_numNoSteps; }
    ~NoSteps() { --m_repository.m_numNoSteps; }
    NoSteps(const NoSteps&) = delete;

   private:
    RegenStepRepository& m_repository;
  };
  bool queuesNewElements() const { return m_numNoSteps == 0; }

 private:
  int m_numNoSteps = 0;
};

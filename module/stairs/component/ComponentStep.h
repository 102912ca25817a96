#pragma once
#include "TolvaneDB/RegenStep.h"
#include "frame/Warn.h"
#include "stairs/component/StairsRunAndLanding.h"

class StairsRun;

// Journals what a step changes, while the switch for it is on.
void traceChange(const StairsRunAndLanding& component, const char* step, const char* phase);

// What a step answers, after the debug warning if it has one, when its atom names no element that it serves.
struct StepRefusal {
  Err result = ErrCode::failed;
  const char* warning = "Where is the stairs run?";
};

// A step of one run or landing. It is made for one regeneration and keeps ids and numbers only. What goes wrong in its
// work it posts to the document.
template <class Component>
class ComponentStepOf : public RegenStep {
 public:
  Err execute(const ControlledDocAccess& access, Arr<Atom>* parents) final {
    auto* component = as<Component>(access.getElement(getAtom().id));
    if (!component || !serves(*component)) {
      if (m_refusal.warning) warn(m_refusal.warning);
      return m_refusal.result;
    }
    parents ? addParents(*component, *parents) : work(*component);
    return ErrCode::ok;
  }

 protected:
  explicit ComponentStepOf(const Atom& atom, const StepRefusal& refusal = {}) : RegenStep(atom), m_refusal(refusal) {}
  virtual bool serves(const Component&) const { return true; }
  virtual void addParents(const Component&, Arr<Atom>&) const {}
  virtual void work(Component& component) = 0;

  // The change answers whether it came to its end, or nothing.
  template <class Change>
  void traced(const Component& component, const Change& change) const {
    traceChange(component, getRuntimeClass_()->getClassName(), "Before Change");
    if constexpr (std::is_void_v<decltype(change())>)
      change();
    else if (!change())
      return;
    traceChange(component, getRuntimeClass_()->getClassName(), "After Change");
  }

 private:
  StepRefusal m_refusal;
};

// Lifts a riser line of a component because runs below got or lost their first or last riser. The shifts that the runs
// ask for in one round add up.
template <class Component>
class RiserShiftStepOf : public ComponentStepOf<Component> {
 public:
  RiserShiftStepOf(const Atom& atom, int riserIndex, const RiserShift& shift)
      : ComponentStepOf<Component>(atom), m_riserIndex(riserIndex) {
    m_numRisersByRun[shift.run] = shift.numRisers;
  }
  bool absorb(const RegenStep& other) override {
    // A run that asks twice, for its first and its last riser, asked for both the first time.
    for (const auto& [run, numRisers] : static_cast<const RiserShiftStepOf&>(other).m_numRisersByRun)
      if (!m_numRisersByRun.lookup(run)) m_numRisersByRun[run] = numRisers;
    return true;
  }

 protected:
  int getShiftedIndex() const {
    int index = m_riserIndex;
    for (const auto& [run, numRisers] : m_numRisersByRun) index += numRisers;
    return index;
  }

 private:
  int m_riserIndex;  // before the shifts
  crs::Map<ElementId, int> m_numRisersByRun;
};

using ComponentStep = ComponentStepOf<StairsRunAndLanding>;
using RunStep = ComponentStepOf<StairsRun>;
using LandingStep = ComponentStepOf<StairsLanding>;

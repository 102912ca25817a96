#pragma once
#include "Tarvek/DebugLog.h"
#include "TolvaneDB/RegenStep.h"
#include "stairs/run/StairsRun.h"

// Journals what a step changes, while the switch for it is on.
void traceChange(const StairsRunAndLanding& component, const char* step, const char* phase);

// A step of one run, or of one run or landing. It is made for one regeneration and keeps ids and numbers only.
template <class Component>
class ComponentStepOf : public RegenStep {
 public:
  Err execute(const ControlledDocAccess& access, Arr<Atom>* parents) final {
    auto* component = as<Component>(access.getElement(getAtom().id));
    if (!component) return dbgWarnAnd(ErrCode::failed, __FILE__, __LINE__, "Where is the stairs run?");
    parents ? addParents(*component, *parents) : work(*component);
    return ErrCode::ok;
  }

 protected:
  using RegenStep::RegenStep;
  virtual void addParents(const Component&, Arr<Atom>&) const {}
  virtual void work(Component& component) const = 0;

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
};
using RunStep = ComponentStepOf<StairsRun>;

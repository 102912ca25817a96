#pragma once
#include "TolvaneDB/Element.h"
#include "frame/NotBuiltYet.h"

class GGroup;
struct Trf;

// The top rail or a hand rail of a railing.
class ContinuousRail : public Element {
  RUNTIME_CLASS(ContinuousRail, Element)
 public:
  ElementId getSymbolId() const { return m_symbolId; }
  bool isSystemGenerated() const { return m_systemGenerated; }
  Arr<ElementId> getSupportIds() const {
    notBuiltYet("ContinuousRail::getSupportIds");
    return {};
  }
  // Counts the tag on.
  void addTerminationsForSubelement(GGroup&, int& /*tag*/, const Trf&) const {
    notBuiltYet("addTerminationsForSubelement");
  }
  void reset() { notBuiltYet("ContinuousRail::reset"); }
  void resetSupportPosition() { notBuiltYet("ContinuousRail::resetSupportPosition"); }

 private:
  ElementId m_symbolId;
  bool m_systemGenerated = true;
};

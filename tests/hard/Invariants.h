#pragma once
#include <map>
#include <stdexcept>
#include <string>

#include "Orbisk/SolidBody.h"
#include "Tarvek/DebugLog.h"
#include "TolvaneDB/ADocument.h"

// Something that must hold does not.
struct Fault : std::runtime_error {
  using std::runtime_error::runtime_error;
};

inline void require(bool holds, const std::string& otherwise) {
  if (!holds) throw Fault(otherwise);
}

// Looks at documents, and throws a Fault. Remembers the solids that it has seen, since measuring them is slow.
class Inspector {
 public:
  // All that a document stores, and the volumes of the solids that it makes from it.
  struct State {
    struct OfElement {
      std::string name, stored;
      double volume;
    };
    std::map<ElementId, OfElement> elements;
    bool stairsOnly = false;
  };

  State stateOf(const ADocument& document, bool stairsOnly = false);
  void requireState(const ADocument& document, const State& expected, const std::string& otherwise,
                    double tolerance = 0);

  // What findFaults looks for, and closed solids.
  void requireSound(const ADocument& document);

 private:
  double volumeOf(const Element& element);

  std::map<SolidShapePtr, double> m_volumes;
  std::set<std::pair<std::size_t, float>> m_closed;  // by faces and volume, which moves and copies keep
};

void requireAtRest(ADocument& document);  // after a regeneration: another one runs nothing
// None of them tells of a cycle of steps, an exception in one, or rounds without an end.
void requireOrderlyRegeneration(const std::vector<DebugWarning>& warnings);

// Deletes all stairs, ramps and railings, and what they stand on; only types, levels and views may remain.
void requireNothingLeftBehind(ADocument& document);

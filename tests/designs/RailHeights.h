#pragma once
#include <functional>
#include <string>

#include "designs/Treads.h"

// One rail over one curve of its path, as points from which its height is measured, held against the treads there.
class RailHeights {
 public:
  struct Fault {
    std::string text;
    XYZ place;
  };

  // A gooseneck, of that length, is level up to the corner.
  explicit RailHeights(const Treads& treads, double gooseneck) : m_treads(treads), m_gooseneck(gooseneck) {}
  void add(double alongCurve, const XYZ& base);
  // The first one. Beside the treads a rail is right on a level, unless they lie above it within the headroom.
  std::optional<Fault> findFault(const std::function<bool(double z)>& isOnLevel, double headroom) const;

 private:
  struct Footing {
    double position;
    XYZ base;
    std::optional<double> tread;  // its height
  };
  struct Nosing {
    double position, height;
    XYZ base;
  };
  using Nosings = std::vector<Nosing>;

  std::optional<double> findTread(const XYZ& base) const;
  Nosings findNosings() const;
  std::optional<Fault> findFaultInFlight(std::span<const Nosing> flight) const;
  std::optional<Fault> findFaultBetween(const Nosings& nosings) const;

  const Treads& m_treads;
  double m_gooseneck;
  std::vector<Footing> m_footings;
};

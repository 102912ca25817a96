#pragma once
#include <functional>
#include <span>
#include <string>

#include "designs/laws/Treads.h"

// One rail over one curve of its path, held against the treads there.
class RailHeights {
 public:
  // The point from which the height of the rail is measured.
  using Bases = std::function<XYZ(double alongCurve)>;

  struct Fault {
    std::string text;
    XYZ place;
  };

  struct Manner {
    double bend = 0;           // nearer to an end of the curve the rail may turn to the next one, as a gooseneck does
    bool hasOneSlope = false;  // over the curve, as on older stairs: it leads from the first nosing to the last
    double depthOfFaces = 0;   // by which steps without tread boards begin behind the lines over which the rail leads
    bool mayRest = true;       // without landings the deepest tread is one of a winder, over which the rail climbs
    double leeway = 0;         // beside its path a railing on a sloping floor has the height of the path, or its own
    bool isWound = false;      // each side begins or ends on a tread that goes on round the corner
  };
  RailHeights(const Treads& treads, double length, int numSamples, Bases bases, const Manner& manner);
  // The first one. Beside the treads a rail is right on a level, unless they lie above it within the headroom. Where it
  // is away from the curve there is nothing to judge.
  std::optional<Fault> findFault(const std::function<bool(double z)>& isOnLevel, double headroom,
                                 const std::function<bool(double alongCurve)>& isAway) const;

 private:
  struct Footing {
    double position;
    XYZ base;
    std::optional<double> tread;  // its height
  };
  struct Nosing {
    double position, height;
    XYZ base;
    bool isAtEnd;  // of the curve, where the rail may bend: it tells how even the treads are, and no more
  };
  using Nosings = std::vector<Nosing>;

  bool mayPause() const { return !m_manner.hasOneSlope && m_manner.mayRest; }  // between two flights of the curve
  std::optional<double> findTread(const XYZ& base) const;
  Nosings findNosings() const;
  static double findRiserHeight(const Nosings& nosings);  // of at least two
  static double findRiseOfOneSlope(const Nosings& nosings, const Nosing& nosing);
  std::optional<Fault> findFaultInFlight(const Nosings& nosings, std::size_t first, std::size_t end) const;
  std::optional<Fault> findFaultBetween(const Nosings& nosings) const;

  XYZ findBaseOver(const Nosing& nosing, const Nosing& next) const;
  std::optional<double> findClimbOver(std::span<const Nosing> flight, std::size_t nosing) const;

  const Treads& m_treads;
  Bases m_bases;
  double m_length;
  Manner m_manner;
  std::vector<Footing> m_footings;
};

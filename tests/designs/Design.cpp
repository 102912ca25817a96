#include "designs/Design.h"

#include <cmath>
#include <sstream>

#include "Tarvek/Numbers.h"
#include "TolvaneDB/AUnits.h"

Trf Place::trf() const {
  const XYZ ahead(std::cos(turn), std::sin(turn), 0), left(-ahead.y, ahead.x, 0);
  return {.x = ahead, .y = left * (isMirrored ? -1 : 1), .origin = origin};
}

std::string Design::inWords() const {
  static constexpr const char* methods[] = {"assembled", "cast, smooth below", "cast, stepped below", "precast"};
  static constexpr const char* supports[] = {"nothing", "a stringer", "a carriage"};
  static constexpr const char* kinds[] = {"straight", "spiral", "L winder", "U winder"};
  const auto degrees = [](double angle) { return angle * 180 / pi; };
  std::ostringstream text;
  text.precision(10);
  text << shape << (isMetric ? " (metric)" : "") << ": " << numRisers << " risers over " << height << " ft, treads "
       << treadDepth << " deep\n  at (" << place.origin.x << ", " << place.origin.y << ", " << place.origin.z
       << "), turned by " << degrees(place.turn) << " degrees" << (place.isMirrored ? ", mirrored" : "") << "\n";
  const Construction& with = construction;
  text << "  " << methods[with.method] << " (depth " << with.depth << "), treads " << with.treadThickness << " and "
       << (with.risersSlant ? "slanted " : "") << "risers " << with.riserThickness << " thick, nosing " << with.nosing
       << (with.hasSideNosings ? " also at the sides" : "") << "\n  " << supports[with.left] << " on the left, "
       << supports[with.right] << " on the right, " << with.numMiddleSupports << " between, " << with.supportWidth
       << " x " << with.supportDepth << ", carriages " << with.carriageInset << " from the edge\n";
  for (const Flight& flight : flights) {
    text << "  " << kinds[flight.kind] << " flight, " << flight.numRisers << " risers ("
         << (flight.beginsWithRiser ? "begins with one" : "begins with a tread")
         << (flight.endsWithRiser ? "" : ", ends with a tread") << "), " << flight.width << " wide, from ("
         << flight.start.x << ", " << flight.start.y << ") towards " << degrees(flight.heading) << " degrees";
    if (flight.kind != Flight::Straight) text << ", turns " << (flight.turnsLeft ? "left" : "right");
    if (flight.kind == Flight::Spiral) text << ", radius " << flight.radius;
    if (flight.innerFillet > 0) text << ", inner fillet " << flight.innerFillet;
    if (flight.isSinglePoint) text << ", treads to one point";
    text << "\n";
  }
  return text.str();
}

double Dice::between(double low, double high) { return low + (high - low) * pick(1000) / 999; }

double Dice::metres(double low, double high) {
  const double value = between(low, high), round = std::round(value * 20) / 20;
  return (oneIn(2) && round >= low && round <= high ? round : value) / metresPerFoot;
}

#include "designs/building/Design.h"

#include <cmath>
#include <sstream>

#include "Tarvek/Numbers.h"
#include "TolvaneDB/AUnits.h"

Trf Place::trf() const {
  const XYZ ahead(std::cos(turn), std::sin(turn), 0), left(-ahead.y, ahead.x, 0);
  return {.x = ahead, .y = left * (isMirrored ? -1 : 1), .origin = origin};
}

XYZ Place::round(const XYZ& point) const {
  if (roundedTo == 0) return point;
  return {std::round(point.x / roundedTo) * roundedTo, std::round(point.y / roundedTo) * roundedTo, point.z};
}

namespace {

double inDegrees(double angle) { return angle * 180 / pi; }

void tell(std::ostream& text, const Construction& with) {
  static constexpr const char* methods[] = {"assembled", "cast, smooth below", "cast, stepped below", "precast"};
  static constexpr const char* supports[] = {"nothing", "a stringer", "a carriage"};
  text << "  " << methods[with.method];
  if (with.method != Construction::Assembled) text << ", " << with.depth << " thick";
  if (with.notch > 0) text << ", notches of " << with.notch;
  text << ", treads " << with.treadThickness << " and " << (with.risersSlant ? "slanted " : "") << "risers "
       << with.riserThickness << " thick, nosing " << with.nosing << (with.hasSideNosings ? " also at the sides" : "");
  if (with.left || with.right || with.numMiddleSupports)
    text << "\n  " << supports[with.left] << " on the left, " << supports[with.right] << " on the right, "
         << with.numMiddleSupports << " carriages between, " << with.supportWidth << " x " << with.supportDepth;
  if (with.measuresWindersByNosings) text << ", winders measured by nosing lines";
  if (with.left == Construction::Carriage || with.right == Construction::Carriage)
    text << ", carriages " << with.carriageInset << " from the edge";
  text << "\n";
}

void tell(std::ostream& text, const Railing& railing) {
  if (!railing.exists) return;
  text << "  railings " << railing.height << " high, balusters every " << railing.balusterSpacing;
  if (railing.balustersPerTread > 0) text << ", or " << railing.balustersPerTread << " a tread";
  text << (railing.hasPosts ? ", posts" : "") << (railing.hasHandRail ? ", hand rails" : "");
  text << (railing.isSingle ? ", only on the left" : "");
  if (railing.isOnStringers) text << ", on the stringers";
  if (railing.secondSpacing > 0) text << ", others after " << railing.secondSpacing;
  if (railing.numPlainRails > 0) text << ", " << railing.numPlainRails << " rails under the top one";
  if (railing.cornerRadius > 0) text << ", corners of radius " << railing.cornerRadius;
  text << "\n";
}

void tell(std::ostream& text, const XYZ& at) { text << "(" << at.x << ", " << at.y << ")"; }

void tell(std::ostream& text, const std::vector<OutlinePiece>& stretches) {
  for (const OutlinePiece& stretch : stretches) {
    if (stretch.through) text << "round through ", tell(text, *stretch.through), text << " to ";
    tell(text, stretch.to);
    text << (&stretch == &stretches.back() ? "\n" : " ");
  }
}

void tell(std::ostream& text, const DrawnRailing& railing) {
  static constexpr const char* hosts[] = {"storey", "whole stairs", "flight or landing there"};
  text << "  railing drawn " << (railing.isOnLanding ? "before" : "on") << " flight " << railing.flight
       << ", hosted by the " << hosts[railing.host] << ": ";
  tell(text, railing.path);
}

void tell(std::ostream& text, const Flight& flight) {
  static constexpr const char* kinds[] = {"straight", "round", "L winder",    "U winder",
                                          "drawn",    "drawn", "drawn round", "drawn"};
  if (!flight.landing.empty()) text << "  drawn landing ", tell(text, flight.landing);
  text << "  " << kinds[flight.kind] << " flight, " << flight.numRisers << " risers"
       << (flight.beginsWithRiser ? "" : ", begins with a tread") << (flight.endsWithRiser ? "" : ", ends with a tread")
       << ", " << flight.length << " long, " << flight.width << " wide";
  if (flight.widening != 0) text << " and " << flight.widening << " wider at its top";
  text << (flight.isPlacedByTop ? ", up to " : ", from ");
  tell(text, flight.start);
  text << " towards " << inDegrees(flight.heading) << " degrees";
  if (flight.kind != Flight::Straight && flight.kind != Flight::Flaring)
    text << ", turns " << (flight.turnsLeft ? "left" : "right");
  if (flight.bend > 0) text << " by " << inDegrees(flight.bend) << " degrees";
  if (flight.radius > 0) text << ", radius " << flight.radius;
  if (flight.leadIn + flight.leadOut > 0)
    text << " after " << flight.leadIn << " and before " << flight.leadOut << " straight on";
  if (flight.numWinders > 0) text << ", " << flight.numWinders << " winders about a post";
  if (flight.skew != 0) text << ", risers aslant by " << flight.skew;
  if (flight.hollow != 0) text << ", risers bent by " << flight.hollow;
  if (flight.isConverted) text << ", converted to a sketch";
  if (flight.innerFillet > 0) text << ", inner fillet " << flight.innerFillet;
  if (flight.isSinglePoint) text << ", treads to one point";
  if (flight.isRestyled) text << ", laid out for balanced ones";
  if (flight.isOtherArm) text << ", from the same landing as the flight before it";
  if (flight.movedRiser >= 0) text << ", riser line " << flight.movedRiser << " moved up by " << flight.movedBy;
  text << "\n";
}

}  // namespace

std::string Design::inWords() const {
  std::ostringstream text;
  text.precision(10);
  text << shape << (isMetric ? " (metric)" : "") << ": " << numRisers << " risers over " << height << " ft, treads "
       << treadDepth << " deep\n  at (" << place.origin.x << ", " << place.origin.y << ", " << place.origin.z
       << "), turned by " << inDegrees(place.turn) << " degrees" << (place.isMirrored ? ", mirrored" : "");
  if (place.roundedTo > 0) text << ", rounded to " << place.roundedTo * metresPerFoot * 1000 << " mm";
  text << "\n";
  tell(text, construction);
  tell(text, railing);
  for (const Flight& flight : flights) tell(text, flight);
  for (const DrawnRailing& each : drawnRailings) tell(text, each);
  return text.str();
}

double Dice::between(double low, double high) { return low + (high - low) * pick(1000) / 999; }

double Dice::metres(double low, double high) {
  const double value = between(low, high), round = std::round(value * 20) / 20;
  return (oneIn(2) && round >= low && round <= high ? round : value) / metresPerFoot;
}

/*
 * Draws points, motions, loops, arguments and elements from one random generator that is seeded at
 * construction. Every choice comes down to pick, so a draw that is added, dropped or moved changes
 * what follows it. Values and elements that pass through note gather in m_notes until forgetNotes
 * clears them. An operation run by command that answers with an error ends in a thrown Refused.
 */
#include "hard/User.h"

#include "TolvaneDB/Command.h"
#include "TolvaneDB/EditModeMgr.h"
#include "fixtures/Loops.h"
#include "stairs/component/StairsRunAndLanding.h"
#include "stairs/element/StairsElement.h"
#include "stairs/support/StairsSupport.h"

double User::between(double low, double high) {
  const double value = low + (high - low) * pick(1000) / 1000;
  // Half of the values are rounded to a quarter: 4.311 becomes 4.25. The clamp matters where a
  // quarter lies outside the range: between 0 and 0.2, a value of 0.19 rounds to 0.25 and comes
  // back to 0.2.
  return oneIn(2) ? value : std::clamp(std::round(value * 4) / 4, low, high);
}

XYZ User::direction() {
  const double angle = oneIn(2) ? pick(4) * pi / 2 : between(0, 2 * pi);
  return {std::cos(angle), std::sin(angle), 0};
}

Trf User::motion() {
  Trf trf = shift();
  const XYZ place = somewhere() / 4;
  // Kinds 3 and 4 leave the plain shift.
  const int kind = noted(pick(5));
  if (kind == 0) trf.setToRotationAtPoint(place, zAxis, 3 * step());
  if (kind == 1) trf.setToMirror(place, direction());
  if (kind == 2) trf.origin.z = step();
  return trf;
}

CurveLoop User::path(double z) {
  XYZ place = somewhere(z) / 4, ahead = direction();
  place.z = z;
  if (oneIn(6)) return outline(place);
  CurveLoop path;
  for (int i = pick(3); i >= 0; --i) {
    const XYZ aside = vecCross(zAxis, ahead) * (oneIn(2) ? 1 : -1), end = place + ahead * between(1, 6);
    if (drawsCurves && oneIn(2))
      path.append(GArc::create3PntArc(place, (place + end) / 2 + aside * 0.4, end));
    else
      path.append(makeOwner<GLine>(place, end));
    place = end;
    // A factor of 0 turns the path by 90 degrees and a factor of 1 by 45, so it never goes
    // straight on or back.
    ahead = asUnitOrZero(aside + ahead * between(0, 1));
  }
  return path;
}

CurveLoop User::outline(const XYZ& corner) {
  const XYZ along = direction(), across = vecCross(zAxis, along);
  // A skew moves just the third corner, which makes the rectangle a trapezoid.
  const double length = between(3, 6), width = between(3, 6), skew = oneIn(2) ? 0 : step();
  return closedPolyline(
      {corner, corner + along * length, corner + along * (length + skew) + across * width, corner + across * width});
}

double User::number(double low, double high) {
  static constexpr double nonsense[] = {0, -1, 1e-10, 1e12, -1e12, HUGE_VAL, std::numeric_limits<double>::quiet_NaN()};
  return noted(oneIn(15) ? oneOf(nonsense) : between(low, high));
}

int User::whole(int low, int high) {
  static constexpr int nonsense[] = {0, -1, std::numeric_limits<int>::max(), std::numeric_limits<int>::min()};
  return noted(oneIn(15) ? oneOf(nonsense) : low + pick(high - low + 1));
}

ElementId User::wrongId() {
  // An id below the next one may still belong to an element that is gone or of the wrong class.
  return ElementId(noted(oneIn(3) ? -1 : pick(static_cast<int>(document.getNextElementId().asInteger64()))));
}

bool User::isInReach(const Element& element) const {
  if (!document.inStairsEditMode()) return true;
  const ElementId edited = document.getOpenEditMode()->getEditedElemId();
  if (const auto* component = as<StairsRunAndLanding>(&element)) return component->getStairsId() == edited;
  if (const auto* support = as<StairsSupport>(&element)) return support->getHostStairsId() == edited;
  // What is no stairs, run, landing or support stays in reach.
  return !as<StairsElement>(&element) || element.getId() == edited;
}

void User::command(const std::function<Err()>& work) { refuseOn(runCommand(document, work)); }

void User::note(double value) {
  char text[40];
  std::snprintf(text, sizeof text, " %.10g", value);
  m_notes += text;
}

void User::note(const Element& element) { m_notes += " [" + nameOf(element) + "]"; }

#include "designs/laws/RailingEditsLaw.h"

#include "Lumora/CurveTools.h"
#include "Orbisk/Plane.h"
#include "Velkin/SplitHelper.h"
#include "curves/CurveArrays.h"
#include "designs/building/Building.h"
#include "designs/laws/RailingLaw.h"
#include "fixtures/Loops.h"
#include "railing/element/BaseRailing.h"
#include "railing/rail/ContinuousRail.h"

namespace {

OwnerArr<GCurve> collectRails(const ADocument& document) {
  OwnerArr<GCurve> curves;
  for (const ContinuousRail* rail : document.all<ContinuousRail>())
    for (Owner<GCurve>& curve : rail->getPath()) curves.append(std::move(curve));
  return curves;
}

// Where a rail needs not be as it was, seen from above.
struct Gap {
  XYZ middle;
  double radius;
};
constexpr double roomAtCorner = 1;     // more than a rail needs to get round it
constexpr double shortestPiece = 0.2;  // at its end a rail leaves out what is shorter than it is thick
constexpr double besideCorner = 0.3;   // the same, where the rail turns before its path does

struct Stray {
  double distance = 0;
  XYZ point;
};
// The point of the ones that is farthest from all the others, beside the gaps.
Stray findStray(const OwnerArr<GCurve>& curves, const OwnerArr<GCurve>& others, const Arr<Gap>& gaps) {
  Stray farthest;
  for (const Owner<GCurve>& curve : curves)
    for (const double at : {0.01, 0.3, 0.7, 0.99}) {
      Stray here{1e30, curve->evaluate(at, true)};
      if (std::ranges::any_of(gaps, [&](const Gap& gap) { return vecLength2d(gap.middle - here.point) < gap.radius; }))
        continue;
      for (const Owner<GCurve>& other : others)
        here.distance = std::min(here.distance, other->closestPoint(here.point, false).distance);
      if (here.distance > farthest.distance) farthest = here;
    }
  return farthest;
}

// Over them a rail goes as straight as it can, and passes some nosings higher than others. Over a part of a side, that
// looks like a fault.
bool hasUnevenTreads(const Design& design) {
  return std::ranges::any_of(design.flights, [](const Flight& flight) {
    return flight.kind == Flight::LWinder || flight.kind == Flight::UWinder || flight.kind == Flight::Bent ||
           flight.kind == Flight::AtPost || flight.movedRiser > 0;
  });
}

// In plan, from above.
Arr<Gap> split(BaseRailing& railing, const Design& design) {
  const Owner<CurveLoop> path = railing.getPathLoop(false, true);
  Arr<const GCurve*> curves;
  for (const Owner<GCurve>& curve : path->getCurveArray())
    if (curve->approxLength() > 2 * besideCorner) curves.append(curve.get());
  if (curves.empty()) return {};  // about a thin post
  const GCurve& curve = *curves[design.numRisers % curves.count()];
  // Next to an end no piece is cut off. Seen from above, the end of another flight may lie there.
  const auto isNearEnd = [&](const XYZ& place) {
    return std::ranges::any_of(path->getCurveArray(), [&](const Owner<GCurve>& other) {
      return std::ranges::any_of(other->getEnds(),
                                 [&](const XYZ& end) { return vecLength2d(end - place) < besideCorner; });
    });
  };
  std::vector<XYZ> places;
  for (int i = 0; i < 7; ++i) places.push_back(curve.evaluate(((design.numRisers + i) % 7 + 1) / 8., true));
  std::erase_if(places, isNearEnd);
  if (places.empty()) return {};
  const XYZ pick = places.front();
  Arr<Gap> gaps{{pick, shortestPiece}};
  // One of the turns that lie above each other there is split, or a slope that goes on over a landing.
  const double room = std::max(roomAtCorner, 1.1 * design.treadDepth);
  OwnerArr<GCurve> passing = collectRails(*railing.getDocument());
  for (const Owner<GCurve>& side : path->getCurveArray()) passing.append(side->copy());
  const XYZ pickInPlan = atHeight(pick, 0);
  for (const Owner<GCurve>& each : passing)
    if (const Owner<GCurve> inPlan = projectCurveOnToPlane(*each, Plane());
        inPlan && inPlan->closestPoint(pickInPlan, false).distance < shortestPiece / 2)
      for (const XYZ& end : inPlan->getEnds())
        if (vecDist(end, pickInPlan) < room) gaps.append({end, room});
  if (splitElement(railing, {atHeight(pick, 1000)}) != ErrCode::ok) throw RefusedDesign("it cannot be split");
  return gaps;
}

// As beside a U without a well. Drawn from the other end, its plan is the same.
bool turnsBack(const OwnerArr<GCurve>& path) {
  for (int i = 1; i < path.count(); ++i)
    if (vecLength(path[i - 1]->unitTangent(1, true) + path[i]->unitTangent(0, true)) < 1e-3) return true;
  return false;
}

Arr<Gap> drawFromOtherEnd(BaseRailing& railing, const Design&) {
  OwnerArr<GCurve> curves = railing.getPath();
  if (turnsBack(curves)) return {};
  reverseCurves(curves);
  CurveLoop path;
  for (Owner<GCurve>& curve : curves) path.append(std::move(curve));
  if (!BaseRailing::isValidPathForRailing(&path)) return {};  // it passes above itself
  railing.setPath(&path);
  railing.flip();
  return {};
}

// All its lines are new, and the outermost lead on beyond its ends.
Arr<Gap> drawLonger(BaseRailing& railing, const Design& design) {
  constexpr double longer = 0.5;
  OwnerArr<GCurve> curves = railing.getPath();
  if (turnsBack(curves)) return {};
  Arr<Gap> gaps;
  for (const int end : {0, 1})
    if (auto* line = as<GLine>(end ? curves.back().get() : curves.front().get())) {
      const XYZ old = line->getEnd(end);
      gaps.append({old, std::max(roomAtCorner, 1.1 * design.treadDepth)});
      line->setEnd(end, old + line->unitTangent(end, true) * (end ? longer : -longer));
    }
  CurveLoop path;
  for (Owner<GCurve>& curve : curves) path.append(std::move(curve));
  if (!BaseRailing::isValidPathForRailing(&path)) return {};
  railing.setPath(&path);
  return gaps;
}

}  // namespace

std::string findRailsThatMove(const Design& design, const ADocument& document) {
  const OwnerArr<GCurve> before = collectRails(document);
  const std::string known = findRailingFaults(document);
  const struct {
    const char* name;
    Arr<Gap> (*change)(BaseRailing&, const Design&);
    bool keepsSides, staysOnSteps;
  } edits[] = {{"split", split, false, true},
               {"drawn from the other end", drawFromOtherEnd, true, true},
               {"drawn longer", drawLonger, true, false}};
  constexpr double nearness = 2e-3;
  std::string faults;
  for (const auto& [name, change, keepsSides, staysOnSteps] : edits) {
    const std::unique_ptr<ADocument> edited = ADocument::fromBytes(document.toBytes());
    Arr<Gap> gaps;
    try {
      for (BaseRailing* railing : edited->all<BaseRailing>())
        edit(*edited, name, [&] { std::ranges::copy(change(*railing, design), std::back_inserter(gaps)); });
    } catch (const RefusedDesign& refusal) {
      faults += refusal.what();
      continue;
    }
    const OwnerArr<GCurve> after = collectRails(*edited);
    const Stray added = findStray(after, before, gaps), missing = findStray(before, after, gaps);
    const auto tell = [&](const char* what, const Stray& stray) {
      if (stray.distance > nearness)
        faults +=
            std::string(name) + ", " + what + show(stray.point) + ", " + std::to_string(stray.distance) + " off\n";
    };
    tell("a rail is new at ", added);
    tell("there is no rail at ", missing);
    if (known.empty() && staysOnSteps)
      if (const std::string stands = findRailingFaults(*edited, keepsSides || !hasUnevenTreads(design));
          !stands.empty())
        faults += std::string(name) + ":\n" + stands;
  }
  return faults;
}

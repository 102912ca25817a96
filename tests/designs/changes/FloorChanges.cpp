#include "Drumvel/Floor.h"
#include "Tarvek/Vectors.h"
#include "Velkin/CurveElem.h"
#include "Velkin/Sketch.h"
#include "designs/changes/ChangeTools.h"
#include "fixtures/Loops.h"
#include "railing/element/BaseRailing.h"

// Floors that carry a railing.

namespace {

// Under the whole path of the railing and the lines that may be added to it, a little higher than its level.
Floor& addFloorUnder(const BaseRailing& railing, const XYZ& rise) {
  ADocument& document = *railing.getDocument();
  XYZ low = railing.getPath()[0]->getEnd(0), high = low;
  for (const auto& curve : railing.getPath())
    for (const double at : {0., 0.25, 0.5, 0.75, 1.}) {
      const XYZ point = curve->evaluate(at, true);
      low = {std::min(low.x, point.x), std::min(low.y, point.y), 0};
      high = {std::max(high.x, point.x), std::max(high.y, point.y), 0};
    }
  low -= {4, 4, 0};
  high += {4, 4, 0};
  OwnerArr<CurveLoop> outline;
  outline.append(owned(closedPolyline({low, {high.x, low.y, 0}, high, {low.x, high.y, 0}})));
  auto* floor = CeilingAndFloor::create<Floor>(&document, railing.getAssocLevelId(), outline, 1);
  if (!floor) throw RefusedDesign("no floor");
  floor->setOffset(0.5);
  if (rise != XYZ()) floor->setSlope(rise, atHeight(low, floor->getReferenceElevation()));
  refuseOn(document.regenerate());
  return *floor;
}

const Floor* findFloorOf(const BaseRailing* railing) {
  return railing ? railing->getOther<Floor>(railing->getHostId()) : nullptr;
}

MaybeChange putOnFloor(const Situation& situation) {
  const auto* railing = someRailing(situation);
  if (!railing || railing->railingHasHost()) return {};
  const XYZ rise = situation.choice % 2 ? XYZ(0.05, 0.02, 0) : XYZ();
  return change<BaseRailing>(
      railing, [=](BaseRailing& it) { it.setHostId(addFloorUnder(it, rise).getId()); },
      [](BaseRailing& it) {
        const ElementId floor = it.getHostId();
        it.removeHost();
        refuseOn(it.getDocument()->regenerate());
        it.getDocument()->deleteElementAndChildren(floor);
      });
}

// By so much, for it may move up or down meanwhile.
MaybeChange raiseFloor(const Situation& situation) {
  const auto raise = [](double way) { return [=](Floor& it) { it.setOffset(it.getOffset() + way); }; };
  return change<Floor>(findFloorOf(someRailing(situation)), raise(0.4), raise(-0.4));
}

MaybeChange moveFloorAndRailing(const Situation& situation) {
  const auto* railing = someRailing(situation);
  const auto* floor = findFloorOf(railing);
  if (!floor) return {};
  return shift({0.7, -0.4, 0.2},
               [ids = ElementIdSet{floor->getId(), railing->getId()}](ADocument& document, const Trf& by) {
                 refuseOn(transformElements(document, ids, by));
               });
}

// An edge of it, away from the railing.
MaybeChange dragEdgeOfFloor(const Situation& situation) {
  const auto* floor = findFloorOf(someRailing(situation));
  if (!floor) return {};
  const auto drag = [side = situation.choice % 4](double way) {
    return [=](Floor& it) {
      Sketch& sketch = *it.getSketch();
      OwnerArr<CurveLoop> loops;
      refuseOn(it.getProfileLoops(loops));
      const XYZ direction = loops[0]->getCurve(side)->unitTangent(0, true);
      sketch.startEditing();
      refuseOn(transformElements(*it.getDocument(), {sketch.getAllElements()[side]},
                                 {.origin = vecCross(direction, zAxis) * way}));
      refuseOn(sketch.finishEditing());
    };
  };
  return change<Floor>(floor, drag(0.8), drag(-0.8));
}

}  // namespace

void putRailingOnFloor(ADocument& document) {
  for (auto* railing : document.all<BaseRailing>())
    if (!railing->railingHasHost()) return railing->setHostId(addFloorUnder(*railing, {0.03, 0.06, 0}).getId());
}

std::vector<ChangeKind> floorChanges() {
  using enum ChangeKind::Company;
  return {
      {"floor under a railing", putOnFloor, LastBackFirst},
      {"height of a floor", raiseFloor},
      {"place of a floor and its railing", moveFloorAndRailing},
      {"edge of a floor", dragEdgeOfFloor},
  };
}

/*
 * Turns runs and landings into contour loops. Both entry points go through appendComponent, which
 * hands a landing to appendLanding and makes one loop from each tread contour of another
 * component. The version for a whole stairs appends to one list while it walks the components, so
 * the loops keep the order that getOrderedRunAndLanding gives.
 */
#include "stairs/component/TreadContours.h"

#include "stairs/element/StairsElement.h"
#include "stairs/landing/StairsLanding.h"

static void appendLanding(const StairsLanding& landing, OwnerArr<StairsContourLoop>& loops) {
  Arr<LandingContourItem> contour = landing.getStairsTreadContourItems();
  if (contour.empty()) return;
  // A lone item becomes a loop by itself, with the base elevation of the landing beside its own
  // height. Several items are gathered into one loop instead, so a landing adds at most one.
  if (contour.count() == 1) {
    LandingContourItem& only = contour.front();
    loops.append(makeOwner<StairsContourLoop>(only.riser, only.height, only.boundary, landing.getBaseElevation()));
    return;
  }
  OwnerArr<StairsContourItem> items;
  for (LandingContourItem& item : contour)
    items.append(makeOwner<StairsContourItem>(item.riser, item.height, item.boundary));
  loops.append(makeOwner<StairsContourLoop>(items, true, true));
}

static void appendComponent(const StairsRunAndLanding& component, OwnerArr<StairsContourLoop>& loops) {
  if (const auto* landing = as<StairsLanding>(&component)) return appendLanding(*landing, loops);
  for (TreadContour& tread : component.getTreadContours())
    loops.append(makeOwner<StairsContourLoop>(tread.lower, tread.lowerHeight, tread.upper, tread.upperHeight,
                                              tread.right, tread.left, component.isLanding(), true));
}

OwnerArr<StairsContourLoop> getStairsTreadContourLoops(const StairsRunAndLanding& component) {
  OwnerArr<StairsContourLoop> loops;
  appendComponent(component, loops);
  return loops;
}

OwnerArr<StairsContourLoop> getStairsTreadContourLoops(const StairsElement& stairs) {
  OwnerArr<StairsContourLoop> loops;
  Arr<ElementId> components;
  stairs.getOrderedRunAndLanding(&components);
  // An id that yields no run or landing adds nothing, and the walk goes on.
  for (const ElementId id : components)
    if (const auto* component = stairs.getOther<StairsRunAndLanding>(id)) appendComponent(*component, loops);
  return loops;
}

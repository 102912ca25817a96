/*
 * Builds a cross from two lines along the x and y axes through the arc's centre.
 */
#include "Velkin/CenterMark.h"

#include "Lumora/GCurve.h"
#include "Lumora/GRep.h"
#include "Velkin/DBView.h"

void addCenterGroup(GGroup& group, const GArc& arc, const DBView& view, bool isVisible) {
  constexpr double armOnPaper = 1. / 192;  // feet
  auto cross = makeOwner<GGroup>();
  cross->setVisibleType(isVisible ? VisibleType::Shown : VisibleType::ReferenceOnly);
  for (const int axis : {0, 1}) {
    // Dividing by the view scale turns paper size into model size: at a scale of 1/48 the arm is
    // 48/192 = 0.25 feet.
    const XYZ arm = vecBasis(axis) * (armOnPaper / view.getViewScale_());
    cross->attachSubNode(makeOwner<GLine>(arc.getCenter() - arm, arc.getCenter() + arm));
  }
  group.attachSubNode(std::move(cross));
}

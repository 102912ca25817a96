// The outlines of treads, as the builders of their solids take them apart.
#include "Tarvek/Checks.h"
#include "curves/CurveLoopUtils.h"
#include "frame/Warn.h"
#include "stairs/component/StairsRunAndLanding.h"
#include "stairs/component/StairsRunAndLandingUtils.h"
#include "stairs/element/StairsElement.h"
#include "stairs/landing/StairsLanding.h"
#include "stairs/reference/BoundaryExtension.h"
#include "sweep/tread/StairsLoopParts.h"

// Without stairs the copy keeps the height of the loop; with them it is set to their bottom
// elevation. Either way the caller gets a loop of its own, and the one passed in stays as it is.
Owner<CurveLoop> StairsRunAndLanding::copyAtStairsBottom(const CurveLoop& loop) const {
  const StairsElement* stairs = getStairs();
  return stairs ? StairsGRepUtils::copyCurveLoopAtElevation(loop, stairs->getStairsBottomElevation()) : loop.copy();
}

// The leading :: picks the free function; the bare name would find this member first.
int StairsRunAndLanding::getStairsLoopCurveType(const GeomGenerator* pGen, int curveId) const {
  checks(FUNCTION_ID).notNull(pGen, "pGen");
  return static_cast<int>(::getStairsLoopCurveType(pGen, static_cast<CurveId>(curveId)));
}

// Succeeds without filling the flags. extractPartOfStairsLoopInternal then finds fewer flags than
// the loop has curves and returns no parts, so a component without a calculation of its own yields
// nothing rather than an error.
Err StairsRunAndLanding::computePartOfStairsLoop(const CurveLoop*, const GeomGenerator*, bool,
                                                 const crs::Map<ElementId, bool>&, bool, bool, int, Arr<bool>&,
                                                 Arr<ElementId>*) const {
  return ErrCode::ok;
}

OwnerArr<CurveLoop> StairsRunAndLanding::extractPartOfStairsLoop(
    const CurveLoop* loop, const GeomGenerator* generator, bool takeLeft, bool takeFront, bool takeRight, bool takeBack,
    int riser, OwnerArr<Surface>& startSurfaces, OwnerArr<Surface>& endSurfaces, Arr<ElementId>* components) const {
  // Cleared before anything can fail, so a caller never reads ids left over from an earlier call.
  if (components) components->clear();
  Arr<ElementId> atFront;
  // The front of a run belongs to the run itself, that of a landing to the components before it.
  // The one flag is therefore spread over a map by component id.
  if (isRun())
    atFront.append(getId());
  else
    getPrevAndNextComponentIds(&atFront, nullptr);
  crs::Map<ElementId, bool> frontFlags;
  for (ElementId id : atFront) frontFlags[id] = takeFront;
  // Ids are only given for a pure front or back request. With front alone the list is passed on;
  // with front and left it stays empty, since a part could then include side curves.
  const bool isFrontOrBackOnly = !takeLeft && !takeRight && (takeFront || takeBack);
  return extractPartOfStairsLoopInternal(loop, generator, takeLeft, frontFlags, takeRight, takeBack, riser,
                                         startSurfaces, endSurfaces, isFrontOrBackOnly ? components : nullptr);
}

OwnerArr<CurveLoop> StairsRunAndLanding::extractPartOfStairsLoopInternal(
    const CurveLoop* loop, const GeomGenerator* generator, bool takeLeft, const crs::Map<ElementId, bool>& takeFront,
    bool takeRight, bool takeBack, int riser, OwnerArr<Surface>& startSurfaces, OwnerArr<Surface>& endSurfaces,
    Arr<ElementId>* components) const {
  if (!loop || !generator) return warnAnd("Invalid input.", OwnerArr<CurveLoop>());
  Arr<bool> wanted;
  Arr<ElementId> componentOfCurve;
  // There must be one flag for each curve of the loop, because the flags are matched to the curves
  // by index.
  if (computePartOfStairsLoop(loop, generator, takeLeft, takeFront, takeRight, takeBack, riser, wanted,
                              &componentOfCurve) != ErrCode::ok ||
      wanted.count() != loop->numCurves())
    return {};
  StairsLoopParts found = extractStairsLoopParts(*loop, *generator, wanted, riser);
  // A part is credited to the component of its first curve, so componentOfCurve has to reach as
  // far as the highest index in firstCurves.
  if (components && !takeLeft && !takeRight)
    for (int first : found.firstCurves) components->append(componentOfCurve[static_cast<std::size_t>(first)]);
  // Surfaces are added behind those the caller has already; the lists are not emptied here.
  std::ranges::move(found.startSurfaces, std::back_inserter(startSurfaces));
  std::ranges::move(found.endSurfaces, std::back_inserter(endSurfaces));
  return std::move(found.parts);
}

void StairsRunAndLanding::getBdryExtCrvByRiser(int riser, double offset, Owner<CurveLoop>& left,
                                               Owner<CurveLoop>& right, bool firstCurveOnly,
                                               ElementId component) const {
  // Here and at the other early returns before the curves are made, left and right keep what the
  // caller had in them.
  if (offset < almostZero) return;
  Arr<ElementId> next;
  if (isRun()) getPrevAndNextComponentIds(nullptr, &next);
  // For a run the first component after it wins over the argument, which counts only if there is
  // none or this is a landing.
  const auto* other = getOther<StairsRunAndLanding>(next.empty() ? component : next.front());
  if (!other) return;
  if (other == this)
    return warn("Why here, since this function intends to get extra boundary curve from next component?");

  const auto* landing = as<StairsLanding>(other);
  if (!landing) {
    const StairsRunLayoutInfo& layout = other->m_compatibleCrvInfo;
    const ControlledDocAccess access = getDocAccess();
    // Up the run: risers run from left to right, and positive offsets go to the right of a curve.
    layout.getBdryCrvsBetweenRiserAndAOffset(&access, layout.begin(), -offset, left, right);
    for (Owner<CurveLoop>* side : {&left, &right}) StairsRunAndLandingUtils::clearCurveTags(side->get());
    Owner<CurveLoop> riser;
    layout.getRiserCurvesAt(layout.begin(), false, riser);
    // Without a riser there is no corner to measure from, and the sides go back in the direction
    // the layout gave them.
    if (!riser || riser->isEmpty()) return;
    // The right side leads up from the riser and the left one down to it, whichever way the boundaries were drawn.
    const auto orient = [](CurveLoop* side, int endAtRiser, const XYZ& corner) {
      if (!side || side->isEmpty()) return;
      const double distances[2] = {vecLength2d(side->first()->getEnd(0) - corner),
                                   vecLength2d(side->last()->getEnd(1) - corner)};
      // With endAtRiser 1, a side that starts at the corner and ends 3 away has the distances 0
      // and 3, so it is flipped. Equal distances leave it alone.
      if (distances[endAtRiser] > distances[1 - endAtRiser]) side->flip();
    };
    orient(left.get(), 1, riser->first()->getEnd(0));
    orient(right.get(), 0, riser->last()->getEnd(1));
    return;
  }
  // From here on the neighbour is a landing, so this has to be a run, and only now does the riser
  // index matter.
  if (isLanding()) return warn("Landing-landing join?");
  const RiserChain* chain = m_compatibleCrvInfo.getRiserItorAtIdx(riser).get();
  if (!chain) return warn("No riser curve.");
  Owner<CurveLoop> adjacentLeft, adjacentRight;
  landing->getAdjacentBoundaryCurves(getId(), adjacentLeft, adjacentRight);
  BoundaryExtensions extensions =
      extendBoundariesToMovedRiser(*chain, adjacentLeft.get(), adjacentRight.get(), offset, firstCurveOnly);
  // A side that could not be extended keeps the caller's loop instead of becoming null.
  if (extensions.left) left = std::move(extensions.left);
  if (extensions.right) right = std::move(extensions.right);
}

// What a run shows while its stairs or its sketch is edited. At other times it is drawn as part of the stairs.
#include "Lumora/Annotations.h"
#include "Lumora/GVisitor.h"
#include "Orbisk/Geometry.h"
#include "Pintal/TextElementAttributes.h"
#include "Tarvek/Checks.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDBCore/FailureDefinitionId.h"
#include "Velkin/CenterMark.h"
#include "Velkin/CurveElem.h"
#include "Velkin/DBView.h"
#include "Velkin/Sketch.h"
#include "frame/Warn.h"
#include "layout/SketchChains.h"
#include "stairs/component/StairsRunAndLandingUtils.h"
#include "stairs/drawing/StairsCategories.h"
#include "stairs/drawing/StairsGRepGeneratorBase.h"
#include "stairs/drawing/StairsGRepUtils.h"
#include "stairs/drawing/geometry/RunGeomInfo.h"
#include "stairs/element/StairsEditModeMgr.h"
#include "stairs/element/StairsElement.h"
#include "stairs/run/StairsRun.h"
#include "stairs/run/spiral/StairsSpiralRunCell.h"

using namespace StairsGRepUtils;

namespace {

// While this is on, generateGRep adds both paths to the ordinary graphics of the run, but not to
// those of the edit modes.
DebugModes::DebugMode Stairs_ShowRunLocationPathAndBaseLine("Stairs_ShowRunLocationPathAndBaseLine", 2,
                                                            "Show run location path and base line.");

// In feet of the model.
double getCountTextSize(const StairsRun& run, const DBView& view) {
  // Dividing by the scale makes the text larger in the model as the scale gets smaller: a setting
  // of 0.01 at a scale of 0.01 gives 1 foot.
  return annotationSetting(AnnotationSetting::olderStairsText, run.getDocument()->getAUnits_()) / view.getViewScale_();
}

// Rounds to the nearest whole riser: a height of 3.4 with risers of 0.5 is 6.8 risers and gives 7.
// A riser height of zero gives 0 instead of a division by zero.
int countRisersIn(double height, const StairsRun& run) {
  const double riserHeight = run.getActualRiserHeight();
  return riserHeight > almostZero ? static_cast<int>(std::floor(height / riserHeight + 0.5)) : 0;
}

// Counted from the bottom of the stairs; those above its top as a surplus.
AString formatRiserNumber(const StairsRun& run, const StairsElement& stairs, int nosing) {
  // A run that begins with a riser is one riser up at its first nosing. With risers of 0.5 and the
  // bottom at 0, nosing 0 lies at 0.5 and gets number 1.
  const double top = (nosing + run.getBeginWithRiser()) * run.getActualRiserHeight() + run.getRelativeBottomElevation();
  // There is no number 0. A top at the bottom of the stairs gives -1, and one a riser further down
  // gives -2.
  const int number = top > almostZero ? countRisersIn(top, run) : -countRisersIn(-top, run) - 1;
  const int total = countRisersIn(stairs.getStairsTopElevation() - stairs.getStairsBottomElevation(), run);
  // With 20 risers in the stairs, number 20 is written as it is and number 22 as "20 + 2".
  return number <= total ? AString::format("%d", number) : AString::format("%d + %d", total, number - total);
}

// Needs a run that has its stairs, which addNumberedNosings makes sure of. On a counterclockwise
// spiral the number stands at the end of the nosing, otherwise at its start.
Owner<GText> makeRiserNumber(const StairsRun& run, int index, const GCurve& nosing, const DBView& view) {
  constexpr double distance = 0.4;  // feet beyond the end of the nosing
  constexpr double partOfTextSize = 0.25;
  const bool atEnd = run.getSpiralRunCell() && run.getSpiralRunCell()->isCCW();
  XYZ right, up, towardsEye;
  view.getViewDirections(right, up, towardsEye);
  auto text = makeOwner<GText>(formatRiserNumber(run, *run.getStairs(), index),
                               getCountTextSize(run, view) * partOfTextSize, view.getViewScale_(), right, up);
  // The tangent points along the curve, so the step is taken backwards at the start and forwards
  // at the end. Both put the number outside the nosing.
  text->position = nosing.getEnd(atEnd) + nosing.unitTangent(atEnd, true) * (atEnd ? distance : -distance);
  text->align = TextAlign::Centred;
  return text;
}

// The first and the last riser bear their numbers.
void addNumberedNosings(const StairsRun& run, const DBView& view, GGroup& graphics) {
  const Arr<const CurveLoop*> nosings = run.getOrderedNosingCurvesRef();
  // Without a riser at its beginning, nosing 0 has none and the first riser is at 1. Of ten
  // nosings, the last riser is at 9 if the run ends with a riser, otherwise at 8. If both indices
  // fall on one nosing, it is numbered once.
  const int firstRiser = run.getBeginWithRiser() ? 0 : 1, lastRiser = nosings.count() - (run.getEndWithRiser() ? 1 : 2);
  for (int i = 0; i < nosings.count(); ++i) {
    const Owner<CurveLoop> nosing = copyAboveComponent(nosings[static_cast<std::size_t>(i)], run);
    addReferenceableCurves(nosing.get(), graphics);
    if (nosing && run.getStairs() && (i == firstRiser || i == lastRiser))
      graphics.attachSubNode(makeRiserNumber(run, i, *nosing->first(), view));
  }
}

void addCenterOfSpiral(const StairsRun& run, const DBView& view, GGroup& graphics) {
  const StairsSpiralRunCell* cell = run.getSpiralRunCell();
  // Only a base path that starts with a cylindrical helix has a centre to mark; for any other run
  // nothing is added.
  if (const auto* helix =
          cell && !cell->getBasePath().empty() ? as<GCylindricalHelix>(cell->getBasePath()[0].get()) : nullptr)
    addCenterGroup(graphics, *projectCylindricalHelixOntoBasePlane(*helix), view, run.getCenterMarkVisible());
}

void addRunLocationPathToGroup(GGroup& graphics, const StairsRun& run, const DBView& view) {
  if (StairsRunAndLandingUtils::shouldSuppressShapehandle(&view) || !run.getCommonRunCell()) return;
  auto path = makeOwner<GGTag>();
  path->setVisibleType(whileSelected);
  path->setGStyleId(getStyleOfCategory(run, StairsCategory::modelPaths));
  for (Owner<GCurve>& curve : run.getCommonRunCell()->getLocationPath()) path->attachSubNode(std::move(curve));
  // A path without curves leaves no empty node behind.
  if (path->numSubNodes() > 0) graphics.attachSubNode(std::move(path));
}

// While the lines do not join, as many as can be told.
int countSketchedRisers(const StairsRun& run, const Arr<ElementId>& boundaryIds, const Arr<ElementId>& riserIds) {
  const ControlledDocAccess access = run.getDocAccess();
  Arr<BoundaryChain> boundaries;
  Arr<RiserChain> risers;
  FailureDefinitionId failure;
  // The order matters: the risers are joined against the boundary chains that the first call
  // fills, and are not tried if that call fails.
  if (connectBoundaryCurvesPublic(&access, &failure, boundaryIds, boundaries, false) == ErrCode::ok &&
      connectRiserCurvesPublic(&access, &failure, riserIds, boundaries, risers) == ErrCode::ok)
    return risers.count() - !run.getBeginWithRiser() - !run.getEndWithRiser();
  // With risers at both ends, any sketched riser counts as one and none as 0. Otherwise the chains
  // joined so far are counted, which are none if the boundaries failed.
  return run.getBeginWithRiser() && run.getEndWithRiser() ? !riserIds.empty() : risers.count();
}

}  // namespace

// The first case that applies decides: hidden stairs, an open sketch, suppressed documentation,
// stairs being edited, and last the ordinary graphics. Visibility is asked for the stairs, not for
// the run itself.
Owner<GRep> StairsRun::generateGRep(const DBView& view, bool* shown) const {
  if (!shown) return warnAnd("invalid parameter", nullptr);
  if (!view.isElementVisible(getStairsId())) {
    *shown = false;
    return nullptr;
  }
  if (isSketchBeingEdited()) {
    *shown = true;
    // The flag is set before this call because generateSketchPlanGRep only ever clears it.
    return generateSketchPlanGRep(&view, shown);
  }
  if (DebugModes::Stairs_SuppressDocumentation.isOn()) return nullptr;
  // Views that are neither plan-like nor 3D go on to the ordinary graphics, even while the stairs
  // are being edited.
  if (isStairsInEditing(getDocument(), getStairsId())) {
    if (isPlanLike(view)) return generatePlanViewGRepInStairsEditMode(&view, shown);
    if (view.getKind() == DBViewKind::ThreeD) return generate3DViewGRepInStairsEditMode(&view, shown);
  }

  Owner<GRep> graphics = generateComponentGRep(RunGeomInfo(*this), view, *shown);
  if (const StairsCommonRunCell* cell = getCommonRunCell();
      graphics && cell && Stairs_ShowRunLocationPathAndBaseLine.isOn()) {
    for (Owner<GCurve>& curve : cell->getLocationPath()) graphics->attachSubNode(std::move(curve));
    for (const Owner<GCurve>& curve : cell->getBasePath()) graphics->attachSubNode(curve->copy());
  }
  return graphics;
}

Owner<GRep> StairsRun::generatePlanViewGRepInStairsEditMode(const DBView* pDBView, bool* pIsVisible) const {
  checks(FUNCTION_ID).notNull(pDBView, "pDBView").notNull(pIsVisible, "pIsVisible");
  if (!isPlanLike(*pDBView)) return nullptr;
  Owner<GRep> graphics = makeElementGraphics(getStyleOfCategory(*this, getCategoryId()));
  auto treads = makeOwner<Geometry>();
  copyFacesToGeometry(getTreadTopFaces(), *treads);
  graphics->attachSubNode(std::move(treads));
  addNumberedNosings(*this, *pDBView, *graphics);
  for (const CurveLoop* boundary : {getLeftBoundary2D(), getRightBoundary2D()})
    addReferenceableCurves(copyAboveComponent(boundary, *this).get(), *graphics);
  addCurveLoopsToGRep(getAllSupportPathCurveLoops(), *graphics, VisibleType::ReferenceOnly, invalidElementId);
  addWalkingPath(*this, copyAboveComponent(getRunPath2D(), *this).get(), *graphics);
  addCenterOfSpiral(*this, *pDBView, *graphics);
  if (const Face* center = getCenterRefFace()) {
    attachGFaceEnvelope(*graphics, *center, center->getVisibleType());
    // Styles the node added last, so nothing may be attached between the envelope and this call.
    graphics->getSubNode(graphics->numSubNodes() - 1)
        ->setGStyleId(getStyleOfCategory(*this, StairsCategory::centreLines));
  }
  addReferencesToGRep(*graphics);
  addRunLocationPathToGroup(*graphics, *this, *pDBView);
  return graphics;
}

Owner<GRep> StairsRun::generate3DViewGRepInStairsEditMode(const DBView* pDBView, bool* pIsVisible) const {
  checks(FUNCTION_ID).notNull(pDBView, "pDBView").notNull(pIsVisible, "pIsVisible");
  if (pDBView->getKind() != DBViewKind::ThreeD || !getGRep()) return nullptr;
  // The walking path and the location path go into a clone, so the graphics stored with the run do
  // not gather them anew at each call.
  auto graphics = cloneAs<GRep>(*getGRep());
  addWalkingPath(*this, getRunPath3D(), *graphics);
  addRunLocationPathToGroup(*graphics, *this, *pDBView);
  return graphics;
}

Owner<GRep> StairsRun::generateSketchPlanGRep(const DBView* pDBView, bool* pIsVisible) const {
  checks(FUNCTION_ID).notNull(pDBView, "pDBView").notNull(pIsVisible, "pIsVisible");
  const StairsElement* stairs = getStairs();
  const auto* sketch = getOther<Sketch>(getSketchId());
  // The count is laid out for flat views, so a 3D view reports the run as not visible.
  if (!stairs || !sketch || pDBView->getKind() == DBViewKind::ThreeD) {
    *pIsVisible = false;
    return nullptr;
  }

  Arr<ElementId> ids, boundaryIds, riserIds;
  sketch->appendCurveElemIds(ids);
  Outline box;
  for (const ElementId id : ids) {
    const auto* line = getOther<CurveElem>(id);
    if (!line || !line->getGeomCurve()) continue;
    if (line->getCategoryId() == SketchCategory::boundaries) boundaryIds.append(id);
    if (line->getCategoryId() == SketchCategory::risers) riserIds.append(id);
    // The box takes in all curves of the sketch, also those that are neither boundaries nor
    // risers, so that the text clears the whole of it.
    box.grow(line->getGeomCurve()->computeBBox());
  }
  // A sketch without usable curves gives no graphics, but leaves the visibility flag as it was.
  if (box.isEmpty()) return nullptr;

  const double remainingHeight = stairs->getStairsTopElevation() - m_bottomElevation;
  // A run that starts above the top of the stairs has no height left, so the whole height of the
  // stairs is used. With the top at 10, the run at 4 and risers of 0.5, 12 are wanted; 5 sketched
  // ones leave 7.
  const int wanted = countRisersIn(remainingHeight < 0 ? stairs->getStairsHeight() : remainingHeight, *this);
  const int made = countSketchedRisers(*this, boundaryIds, riserIds);
  const double size = getCountTextSize(*this, *pDBView);
  auto graphics = makeOwner<GRep>();
  // The text sits two text sizes below the lower corner of the box.
  graphics->attachSubNode(
      StairsRunAndLandingUtils::generateRiserNumberText(box.getMin() - XYZ(0, 2 * size, 0), size, made, wanted - made,
                                                        pDBView, {"String_Ascendra_NumRemainingRisers", 6012}));
  return graphics;
}

Owner<GText> StairsRunAndLandingUtils::generateRiserNumberText(const XYZ& position, double size, int first, int second,
                                                               const DBView* view, const ResourceId& format) {
  if (!view) return warnAnd("Should not happened", nullptr);
  XYZ right, up, towardsEye;
  view->getViewDirections(right, up, towardsEye);
  auto text = makeOwner<GText>(AString::formatRes(format, first, second), size, view->getViewScale_(), right, up);
  text->position = position;
  text->hasFixedScreenSize = true;
  return text;
}

bool StairsRunAndLandingUtils::shouldSuppressShapehandle(const DBView* view) {
  if (!view || view->getKind() != DBViewKind::ThreeD) return false;
  const XYZ direction = view->getLookingDirection();
  // Suppresses only in slanted 3D views. Looking along (0, 0, -1) or (1, 0, 0) gives false, along
  // (0.6, 0, -0.8) true. A missing view or one of another kind suppresses nothing.
  return !vecsAreParallel(direction, zAxis) && std::abs(direction.z) > almostZero;
}

// What a selected spiral run shows: its handles and its temporary dimensions.
#include "Orbisk/Face.h"
#include "Orbisk/Plane.h"
#include "Velkin/Controls.h"
#include "Velkin/DBView.h"
#include "Velkin/Dimension.h"
#include "frame/Warn.h"
#include "stairs/run/StairsRun.h"
#include "stairs/run/spiral/StairsSpiralRunCell.h"

// A section shows no angle.
Err StairsSpiralRunCell::createSelfDims(ADocument* document, const Pick&, ElementId viewId, int viewType, const DBView*,
                                        OwnerArr<Dimension>* dimensions, Arr<ElementId>*) const {
  if (const Err err = createRunWidthTempDim(document, viewId, dimensions)) return err;
  const StairsRun& run = *getStairsRun();
  const Face* centre = run.getCenterRefFace();
  if (viewType == static_cast<int>(DBViewKind::Section) || !centre || !getBaseHelix()) return ErrCode::ok;
  if (centre->getTag() < 0) return warnAnd("Could not find reference for spiral run temp dim.", ErrCode::ok);
  return createArcSelfDim(document, viewId, *dimensions, run, *getCentreLine(), run.getActualRunWidth(),
                          centre->getTag());
}

void StairsSpiralRunCell::getPicks4KnownShapeHandleCtrls(crs::Set<Pick>& picks) const {
  const StairsRun* run = getStairsRun();
  if (!run) return void(warnAnd("pRun should not be NULL!"));
  for (const Face* face :
       {run->getFrontRefFace(), run->getBackRefFace(), run->getLeftRefFace(0), run->getRightRefFace(0),
        run->getBottomRefFace(), run->getTopRefFace(), run->getCenterRefFace()})
    addHandlePick(face, picks);
  for (int end : {0, 1})
    if (!run->getJoinedStairsComponent(end))
      addHandlePick(end ? run->getBackerRefFace() : run->getFronterRefFace(), picks);
}

bool StairsSpiralRunCell::getShapeHandleControlDataImpl(const ADocument*, const DBView* view, const Pick& pick,
                                                        ShapeHandleControlData* data) const {
  const StairsRun* run = getStairsRun();
  const Face* face = run ? getPickedFace(&pick) : nullptr;
  const Owner<GCylindricalHelix> location = face ? getLocationHelix() : nullptr;
  if (!location) return false;
  const auto answer = [&](RunHandleKind kind, const XYZ& position, const XYZ& arrow = {}) {
    if (data) *data = {position, arrow, static_cast<int>(kind)};
    return true;
  };

  const double bottom = run->getBottomElevation(), height = run->getActualHeight();
  const XYZ middle = atHeight(getBaseHelix()->evaluate(0.5, true), bottom + height / 2);
  if (face == run->getCenterRefFace()) return answer(RunHandleKind::HollowDot, middle);
  if (face == run->getLeftRefFace(0) || face == run->getRightRefFace(0)) {
    const XYZ foot = atHeight(face->projectPntToSurf(middle).point, middle.z);
    return answer(RunHandleKind::Across, foot, foot - middle);
  }
  const auto* plane = as<Plane>(face->getSurface());
  if (!plane) return warnAnd("Where is the plane or surface for the run face reference?", false);
  if (face == run->getTopRefFace() || face == run->getBottomRefFace())
    return !(view && view->getKind() == DBViewKind::FloorPlan) &&
           answer(RunHandleKind::Across, plane->getOrigin(), plane->getNorm());

  for (int end : {0, 1}) {
    const XYZ position =
        atHeight(plane->projectPntToPlane(location->getEnd(end)), end ? bottom + height : run->getHeightAtRiserNew(0));
    if (face == (end ? run->getBackerRefFace() : run->getFronterRefFace()))
      return answer(RunHandleKind::Outwards, position, end ? -plane->getNorm() : plane->getNorm());
    if (face != (end ? run->getBackRefFace() : run->getFrontRefFace())) continue;
    if (!run->getJoinedStairsComponent(end)) return answer(RunHandleKind::Point, position);
    return DebugModes::ECO_EnableRunHollowDotControl.isOn() && answer(RunHandleKind::HollowDot, position);
  }
  return false;
}

/*
 * Answers what the sketch framework asks while the path of a railing is drawn, checked and
 * regenerated. An edit takes a registered railing off its host but keeps its location; the end of
 * the edit puts it back there, or finds its heights on the stairs when that is not possible. A
 * changed sketch is checked, with one attempt at joining its curves, and 9X railings show marks at
 * the ends of the path. On regeneration a registered railing follows its stairs, while another may
 * get a new beginning for its sketch.
 */
#include "railing/sketch/BaseRailingSketchHelper.h"

#include "Lumora/Annotations.h"
#include "Tarvek/Checks.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/StyleSettings.h"
#include "Velkin/CurveElem.h"
#include "Velkin/Sketch.h"
#include "frame/AscendraFailures.h"
#include "frame/AtomKinds.h"
#include "frame/Categories.h"
#include "railing/element/RailingRegenSteps.h"
#include "railing/host/RailingHostHelper.h"
#include "railing/sketch/RailingCurveData.h"
#include "railing/sketch/StairsFollowing.h"

RUNTIME_CLASS_TEST_ONLY(BaseRailingSketchHelper)

namespace {

constexpr int moveBeginningCommand = 35317, reversePathCommand = 35318;

// The copy is flipped for a reversed link, so end 0 of the first link is the start of the path and
// end 1 of the last link its end. The curve in the sketch keeps its own direction.
Owner<GCurve> copyInChainDirection(const Sketch& sketch, const DirectedCurveElem& link) {
  Owner<GCurve> curve = sketch.getCurveElem(link.id)->getGeomCurve()->copy();
  if (link.reversed) curve->flip();
  return curve;
}

Owner<GNode> makeClosedPathMark(const XYZ& centre, const XYZ& normal) {
  constexpr int bitmapType = 149;
  auto bitmap = makeOwner<GBitmap>(bitmapType, centre);
  bitmap->command = moveBeginningCommand;
  bitmap->setTag(moveBeginningCommand);
  auto filter = makeOwner<GFilter>();
  filter->dirConditions.append({0, normal, true});
  filter->attachSubNode(std::move(bitmap));
  return filter;
}

// Half a foot before the start (end 0) or past the end of the path.
Owner<GNode> makeDirectionArrow(const GCurve& curve, int end, ADocument& document) {
  constexpr int arrowStyle = 10;
  constexpr double pixels = 16;
  // The tangent is not negated at the start, so both arrows point along the path. On a line from
  // (0, 0, 0) to (10, 0, 0) they stand at x = -0.5 and x = 10.5.
  const XYZ tangent = curve.unitTangent(end, true);
  auto arrow = makeOwner<GFlipControl>(curve.getEnd(end) + tangent * (end ? 0.5 : -0.5), tangent,
                                       document.getStyleSettings().getCategoryTable().getGStyleId(
                                           SketchCategory::directionControls, GStyleKind::Projection),
                                       reversePathCommand, arrowStyle, pixels, end ? 0 : -pixels);
  arrow->setTag(reversePathCommand);
  return arrow;
}

}  // namespace

SketchHelper* BaseRailing::getSketchHelper() { return keepHelper<BaseRailingSketchHelper>(); }

// The cast is unchecked: the helper must belong to a railing, as the one from getSketchHelper
// does.
BaseRailing& BaseRailingSketchHelper::getBaseRailing() const { return static_cast<BaseRailing&>(*getElement()); }
ElementId BaseRailingSketchHelper::getSketchId(int) const { return getBaseRailing().getSketchId(); }
ResourceId BaseRailingSketchHelper::getSketchBasedElementNameIDS() const { return {"IDS_STAIRS_RAILING", 38613}; }

bool BaseRailingSketchHelper::allowSketchPlane(const Sketch&, PlaneValidator* validator) const {
  // Below version 3 the caller's validator is left as it came.
  if (validator && getBaseRailing().getBaseRailingVersion() >= 3) *validator = newAnyLevelPlaneValidator();
  return true;
}

void BaseRailingSketchHelper::getSketchPlanePatchInfoImpl(int documentVersion, SketchPlanePatchInfo& info) const {
  if (documentVersion < 1357) info.patchesPlane = true;
}

// -- An edit by the user

void BaseRailingSketchHelper::startEditingUpdate() {
  BaseRailing& railing = getBaseRailing();
  // The location has to be stored before makeRegistered(-1) gives it up, since endEditingUpdate
  // has only this backup to go by.
  railing.backupLocation();  // none for one that has left its path, whatever an earlier edit kept
  if (railing.isRegisteredRailing() && RailingHostHelper::create(&railing)->canRegisterRailing())
    railing.makeRegistered(-1);
}

void BaseRailingSketchHelper::endEditingUpdate(ADocument*, bool) {
  BaseRailing& railing = getBaseRailing();
  const int location = railing.getRegisteredLocationBackup();
  if (location >= 0 && RailingHostHelper::create(&railing)->canRegisterRailing()) {
    // The railing is first put back at its old location and its sketch judged there. If the sketch
    // is not up to date, it is unregistered again and falls through to the heights, like a railing
    // without a stored location.
    railing.makeRegistered(location);
    if (railing.isSketchUpToDate()) return;
    railing.unregisterRailing();
  }
  railing.findHeightsOnStairs();
}

void BaseRailingSketchHelper::updateCurveAuxData(const UserElemCurveDataAccess& curve) const {
  const UserElemCurveData* data = curve.getUserData();
  // Data that is already valid for the railing stays, so a beginning chosen earlier is not reset
  // by a later call.
  if (getBaseRailing().is9XRailing() && !(data && data->isAuxDataValidForUser(getElement(), &curve.getSketch())))
    curve.setUserData(makeOwner<RailingSketchCurveData>());
}

TrueFalseMaybe::Enum BaseRailingSketchHelper::allowCurveType_SH_impl(ElementId, CurveType type, bool isBound,
                                                                     ResourceId* message) const {
  if (!isBound && getBaseRailing().shouldUse51code()) {
    assignOutput(message, {"IDS_NO_FULL_CIRCLES", 40483});
    return TrueFalseMaybe::False;
  }
  // Type 0 is left undecided; of the other types only lines and arcs pass.
  if (type == CurveType(0)) return TrueFalseMaybe::Maybe;
  return type == CurveType::Line || type == CurveType::Arc ? TrueFalseMaybe::True : TrueFalseMaybe::False;
}

Err BaseRailingSketchHelper::updateForChangedSketch(ADocument* document, Sketch* sketch, Arr<GeomRef>*,
                                                    FailureDefinitionId* failure) {
  const BaseRailing& railing = getBaseRailing();
  Arr<ElementId> ids;
  sketch->appendCurveElemIds(ids);
  const auto isCircle = [&](ElementId id) { return !sketch->getCurveElem(id)->getGeomCurve()->isBound(); };
  if (railing.getBaseRailingVersion() < 4 && railing.shouldUse51code() && std::ranges::any_of(ids, isCircle)) {
    assignOutput(failure, SketchFailures::RailingDoublyConnected);
    return ErrCode::failed;
  }
  // A sketch that passes at once is not touched. Otherwise its curves are joined and the check is
  // repeated, and only the second result reaches the user as a failure.
  if (!railing.checkSketchValidity(*sketch)) return ErrCode::ok;
  if (DocumentJoinHandler::forceAutojoin(document, ids)) return ErrCode::failed;
  const Err err = railing.checkSketchValidity(*sketch);
  if (err) assignOutput(failure, BaseRailing::getErrorMsg(err));
  return err;
}

// Matches getEditingSketchGraphics, which has nothing to draw for other railings.
bool BaseRailingSketchHelper::shouldCreateEditingViewSpecificGRep(ElementId) const {
  return getBaseRailing().is9XRailing();
}

Owner<GRep> BaseRailingSketchHelper::getEditingSketchGraphics(const DBView&) const {
  const BaseRailing& railing = getBaseRailing();
  const auto ends = railing.is9XRailing() ? railing.calculateFirstLastCurveElems() : std::nullopt;
  if (!ends) return nullptr;
  const Sketch& sketch = *railing.getSketch();
  const Owner<GCurve> first = copyInChainDirection(sketch, ends->first),
                      last = copyInChainDirection(sketch, ends->last);
  if (first->isDegenerate() && last->isDegenerate()) return nullptr;
  auto graphics = makeOwner<GRep>();
  // The path counts as closed when the start of its first curve meets the end of its last. The two
  // arrows are drawn in that case too.
  if (vecAlmostEqual(first->getEnd(0), last->getEnd(1)))
    graphics->attachSubNode(makeClosedPathMark(ends->centre, sketch.getTrf().z));
  graphics->attachSubNode(makeDirectionArrow(*first, 0, *railing.getDocument()));
  graphics->attachSubNode(makeDirectionArrow(*last, 1, *railing.getDocument()));
  return graphics;
}

// -- The step of the sketch

Err BaseRailingSketchHelper::getUserParents(Arr<Atom>& parents) const {
  const BaseRailing& railing = getBaseRailing();
  const auto host = RailingHostHelper::create(&railing);
  if (!isStairsOrRampHost(*host) || !railing.isRegisteredRailing()) return ErrCode::notApplicable;
  parents.append(Atom(RailingAtom::sketch, railing.getId()));
  parents.append(Atom(RailingAtom::registration, railing.getId()));
  // Only stairs add the location update; a railing on a ramp depends on the sketch and the
  // registration alone.
  if (host->getHostType().kind == HostKind::Stairs) parents.append(Atom(RailingAtom::locationUpdate, railing.getId()));
  return ErrCode::ok;
}

// The list is thrown away. Only the result matters: it is ok just for a registered railing on
// stairs or a ramp.
bool BaseRailingSketchHelper::userWantsConstraintsOff() const {
  Arr<Atom> parents;
  return getUserParents(parents) == ErrCode::ok;
}

Err BaseRailingSketchHelper::railingRegenHack() {
  BaseRailing& railing = getBaseRailing();
  if (railing.isRegisteredRailing()) return followStairsPath(railing);
  // The new beginning is not set here but posted, to be applied after execution. A railing locked
  // by its group gets none, and the result is notApplicable whether or not a callback was posted.
  if (const auto beginning = railing.isLockedByGroupMembership() ? std::nullopt : railing.findNewSketchBegining())
    railing.getDocument()->postAfterExecutionCallback(
        makeOwner<UpdateSketchBeginingCallback>(railing.getId(), *beginning));
  return ErrCode::notApplicable;
}

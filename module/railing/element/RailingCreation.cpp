/*
 * Makes railings along a drawn path, on a whole stairs or ramp, on one level of a multistory
 * stairs, or singly on one side of a host. The public ways in check their arguments first. The
 * path and the single railing then go through one helper that adds the element, its symbol and its
 * sketch, while the sets of railings are left to StairsUtils with a key for the instance. A path
 * must pass the loop checks at the end before it is handed to a railing.
 */
#include "Lumora/CurveTools.h"
#include "Orbisk/CurveLoop.h"
#include "Orbisk/Relations.h"
#include "Tarvek/Checks.h"
#include "TolvaneDB/Command.h"
#include "TolvaneDB/DocumentValidation.h"
#include "TolvaneDB/SymbolIdMgr.h"
#include "Velkin/Level.h"
#include "Velkin/Sketch.h"
#include "Velkin/SketchPlane.h"
#include "curves/CurveArrays.h"
#include "curves/CurveBranching.h"
#include "frame/DocumentTypes.h"
#include "frame/Warn.h"
#include "railing/element/BaseRailing.h"
#include "railing/element/RailingErrorHandling.h"
#include "railing/element/RailingValidation.h"
#include "railing/host/StairsRailingHostHelper.h"
#include "railing/symbol/BaseRailingSym.h"
#include "railing/type/StairsRailingAttr.h"
#include "stairs/component/StairsRunAndLanding.h"
#include "stairs/element/StairsElement.h"
#include "stairs/element/StairsUtils.h"
#include "stairs/multistory/MultistoryStairs.h"

namespace {

// The 1.0 keeps the division in floating point; 1 / 12 would be 0.
constexpr double offsetOnTreads = 1.0 / 12;
const char* const notARailingType = "The railingTypeId is not a railing type.";

// With its symbol and an empty sketch on a plane of its own. Null, with nothing added, when one cannot be made.
BaseRailing* addRailing(ADocument& document, ElementId hostId, ElementId levelId, ElementId typeId, bool flipped,
                        const PlaneRef& plane) {
  // The element goes in first, because its symbol and its sketch are both tied to its id. The
  // document takes ownership, so the railing is fetched again by that id.
  const ElementId id =
      document.addElement(makeOwner<BaseRailing>(&document, hostId, invalidElementId, levelId, typeId));
  auto* railing = document.get<BaseRailing>(id);
  if (!railing) return warnAnd("Failed to create BaseRailing", nullptr);
  // Without a valid symbol no sketch is tried, so a null sketch stands for either failure and both
  // are undone in one place.
  Sketch* sketch = createBaseRailingSymbol(&document, id, flipped).isValid() ? createSketch(&document, plane) : nullptr;
  if (!sketch) {
    document.deleteElementAndChildren(id);
    return warnAnd("Failed to create Sketch", nullptr);
  }
  // The link is set in both directions: the railing finds its sketch, and the sketch knows its
  // user.
  railing->setSketchId(sketch->getId());
  sketch->setUserId(id);
  return railing;
}

// A host without a sketch plane gets a horizontal one at the elevation of its level.
PlaneRef getPlaneOfRailingSketch(const StairsRailingHostHelper& host) {
  if (const SketchPlane* plane = host.getHostSketchPlane()) return plane->getPlaneRef();
  return DummyPlaneRef(Plane({0, 0, host.getHostLevelElevation()}, zAxis));
}

// On a stringer the railing stands in its middle.
double getDefaultPlacementOffset(const StairsRailingHostHelper& host, bool left,
                                 RailingPlacementPosition::Enum position) {
  // A ramp has no offset whatever position was asked for, so this test must come before those for
  // treads and stringer.
  if (host.getHostType().kind == HostKind::Ramp || position == RailingPlacementPosition::Undefined) return 0;
  if (position == RailingPlacementPosition::Treads) return offsetOnTreads;
  const std::optional<double> width = host.getStringerWidth(left);
  // A stringer 0.2 wide gives -0.1, to the other side than the offset on treads. Where there is no
  // stringer, an old host gets 0 and a newer one the offset on treads.
  return width ? -*width / 2 : isOldStairsOrRampHost(host) ? 0 : offsetOnTreads;
}

// A key of -1 means no single instance, as for a stairs or ramp given by its own id. The ids are
// gathered in an array and returned as a set.
ElementIdSet createRailingsOnInstance(ADocument* document, ElementId stairsId, int key, ElementId typeId,
                                      RailingPlacementPosition::Enum position) {
  Arr<ElementId> created;
  StairsUtils::createRailingsForStairs(document, stairsId, key, typeId, &created, position, nullptr);
  ElementIdSet ids;
  for (ElementId id : created) ids.insert(id);
  return ids;
}

}  // namespace

// -- Along a path

BaseRailing* BaseRailing::create(ADocument* document, const CurveLoop* curveLoop, ElementId railingTypeId,
                                 ElementId baseLevelId) {
  // The order counts: the later checks read the document and the loop, so both are tested for null
  // first. The level check also carries the step below, which dereferences the level to get its
  // plane.
  checks(FUNCTION_ID)
      .notNull(document, "document")
      .notNull(curveLoop, "curveLoop")
      .by(DocumentValidation::validate_isDocumentModifiable_, document, "document")
      .by(validate_isValidPathForRailing_, curveLoop)
      .that(isValidRailingType(document, railingTypeId), "railingTypeId", notARailingType)
      .that(Level::isValidLevelId(document, baseLevelId), "baseLevelId", "The ElementId baseLevelId is not a Level.");
  return guarded(FUNCTION_ID, [&] {
    // A railing along a path has no host and is not flipped; it takes its height from the level.
    // If it cannot be made, the path is not set and the caller gets null.
    BaseRailing* railing = addRailing(*document, invalidElementId, baseLevelId, railingTypeId, false,
                                      newOnDatumPlaneRef(*document->get<Level>(baseLevelId)));
    if (railing) railing->setPathInternal(curveLoop);
    return railing;
  });
}

// -- On stairs

ElementIdSet BaseRailing::create(ADocument* document, ElementId stairsOrRampId, ElementId railingTypeId,
                                 RailingPlacementPosition::Enum placePosition) {
  catchUp(document);
  checks(FUNCTION_ID)
      .notNull(document, "document")
      .inEnum<RailingPlacementPosition>(placePosition, "placePosition")
      .by(DocumentValidation::validate_isDocumentModifiable_, document, "document")
      .that(RailingValidation::isANewOrLegacyStairs(document, stairsOrRampId), "stairsOrRampId",
            "The stairsOrRampId is not a stairs or ramp element.")
      .that<InvalidOperationException>(isValidHostForNewRailing(document, stairsOrRampId),
                                       "The stairsOrRampId already has associated railings or is in editing mode so "
                                       "association of railings is not permitted.")
      .that(isValidRailingType(document, railingTypeId), "railingTypeId", notARailingType);
  return guarded(FUNCTION_ID,
                 [&] { return createRailingsOnInstance(document, stairsOrRampId, -1, railingTypeId, placePosition); });
}

ElementIdSet BaseRailing::create(ADocument* document, ElementId multistoryStairsId, ElementId levelId,
                                 ElementId railingTypeId, RailingPlacementPosition::Enum placePosition) {
  catchUp(document);
  checks(FUNCTION_ID)
      .notNull(document, "document")
      .inEnum<RailingPlacementPosition>(placePosition, "placePosition")
      .by(DocumentValidation::validate_isDocumentModifiable_, document, "document")
      .that<InvalidOperationException>(isValidHostForNewRailing(document, multistoryStairsId),
                                       "The multistoryStairsId already has associated railings or is in editing mode "
                                       "so association of railings is not permitted.")
      .that(isValidRailingType(document, railingTypeId), "railingTypeId", notARailingType)
      .that(Level::isValidLevelId(document, levelId), "levelId", "The ElementId levelId is not a Level.")
      .that(RailingValidation::isValidLevelOfMulitistoryStairsInstance(document, multistoryStairsId, levelId),
            "levelId",
            "The levelId is not a level of <see cref=\"Pelmont::Tolvane::DB::Architecture::MultistoryStairs\"/> stairs "
            "element.");
  return guarded(FUNCTION_ID, [&] {
    // The level is turned into what the shared helper needs: the stairs that stands on it, and the
    // tag of its instance there.
    const StairsElement* stairs = document->get<MultistoryStairs>(multistoryStairsId)->getStairsOnLevel(levelId);
    const int key = stairs->getGTagOfInstanceOnLevel(levelId);
    // The key -1 would be taken for the stairs as a whole, so it ends here with a warning and an
    // empty set.
    if (key == -1) return warnAnd("Not valid subelement key", ElementIdSet());
    return createRailingsOnInstance(document, stairs->getId(), key, railingTypeId, placePosition);
  });
}

// Only a null document or a position outside the enum fails a check. An id that finds no host or
// no railing type gives a warning and an invalid id, so the caller must test the result.
ElementId BaseRailing::createDefaultRailingFromStairs(ADocument* document, ElementId hostId, ElementId railingTypeId,
                                                      bool leftSide, int location, RailingPlacementPosition::Enum pos) {
  checks(FUNCTION_ID).notNull(document, "document").inEnum<RailingPlacementPosition>(pos, "pos");
  Element* host = document->getElement(hostId);
  if (!host) return warnAnd("Invalid Stairs Host", invalidElementId);
  const auto* type = document->get<BaseRailingAttr>(railingTypeId);
  if (!type) return warnAnd("Invalid Railing Type", invalidElementId);
  return createDefaultRailingFromStairsImpl(document, host, type, leftSide, location, pos);
}

ElementId BaseRailing::createDefaultRailingFromStairsImpl(ADocument* document, Element* host,
                                                          const BaseRailingAttr* type, bool leftSide, int location,
                                                          RailingPlacementPosition::Enum pos) {
  // A railing cannot host another railing. This case and null arguments end without a warning,
  // unlike the refusals that follow.
  if (!document || !host || !type || as<BaseRailing>(host)) return invalidElementId;
  const auto* component = as<StairsRunAndLanding>(host);
  if (component && !document->get<StairsElement>(component->getStairsId()))
    return warnAnd("The stairs component is expected to be hosted by stairs element.", invalidElementId);
  auto helper = RailingHostHelper::create(host);
  StairsRailingHostHelper* stairs = StairsRailingHostHelper::from(helper);
  if (!stairs) return warnAnd("Invalid Railing HostHelper.", invalidElementId);
  const bool isOld = isOldStairsOrRampHost(*stairs);
  // Valid locations run from 0 to one less than the number the host registers. Nothing here
  // compares the location with leftSide, so the caller must pass two that belong together.
  if (location < 0 || location >= stairs->getNumRegisterLocations())
    return warnAnd(isOld ? "Invalid location on the legacy stairs, it only support 0 (left) and 1 (right)"
                         : "Out of range : location",
                   invalidElementId);

  // The sides are reversed on a ramp: on stairs the left railing is flipped and the right one is
  // not, on a ramp the right one is flipped and the left one is not.
  const bool flipped = leftSide != (stairs->getHostType().kind == HostKind::Ramp);
  // The refusals above come before this step, so they leave the document as it was.
  BaseRailing* railing =
      addRailing(*document, host->getId(), invalidElementId, type->getId(), flipped, getPlaneOfRailingSketch(*stairs));
  if (!railing) return invalidElementId;
  if (component) railing->setHostId_(host->getId());  // also names the stairs
  stairs->setRailingsCreated();
  railing->makeRegistered(location);
  // The offset is stored as a parameter of the railing itself, worked out for the side and
  // position asked for.
  railing->setParameterValue(ElementId(RailingParameter::placementOffset),
                             DoubleParameterValue(getDefaultPlacementOffset(*stairs, leftSide, pos)));
  // A missing stringer does not stop the creation. The railing stays, its id is returned, and the
  // failure is posted against it.
  if (!isOld && pos == RailingPlacementPosition::Stringer && !stairs->getStringerWidth(leftSide))
    RailingErrorHandling::postFailureForElement(document, railing->getId(), RailingFailureKind::CannotPlaceOnStringer);
  return railing->getId();
}

void BaseRailing::addDefaultStairsRailingType(ADocument* document) {
  checks(FUNCTION_ID).notNull(document, "document");
  const AUnits& units = document->getAUnits_();
  auto type = makeOwner<StairsRailingAttr>(document, units.getUniversalUnits_(3.0, 0.9), StairsRailingAttr::BySpacing,
                                           units.getUniversalUnits_(5.5 / 12, 0.14), 1, 0.0, false);
  // The name has to be set now, since the type is moved into the document next and can then be
  // reached only by its id.
  type->setName(AString::formatRes({"String_Ascendra_CommonRailingXxx", 6039}, 1));
  const ElementId id = document->addSymbol(std::move(type));
  // From here on the new type is the default of the railing group.
  getSymbolIdMgrForWrite(document)->setDefaultElementTypeId(TypeKinds::railing.group, id);
}

// -- Checks

bool BaseRailing::isValidRailingType(const ADocument* document, ElementId typeId) {
  // An id that finds nothing, or an element of another kind, gives null and so false.
  checks(FUNCTION_ID).notNull(document, "document");
  return document->get<BaseRailingAttr>(typeId);
}

bool BaseRailing::isValidHostForNewRailing(const ADocument* document, ElementId hostId) {
  checks(FUNCTION_ID).notNull(document, "document");
  return RailingValidation::canCreateRailingForStairsOrRamp(document, hostId);
}

// Takes the id of the calling function, so that a bad path is reported under the operation the
// user called and not under this helper.
void BaseRailing::validate_isValidPathForRailing_(const FunctionId& operation, const CurveLoop* curveLoop) {
  checks(operation).that(isValidPathForRailing(curveLoop), "curveLoop",
                         "The curveLoop must be a single connected path, located on the same horizontal plane and "
                         "defined using lines or arcs only. It also has to have maximum two curves meet in one end "
                         "point.");
}

bool BaseRailing::isValidPathForRailing(const CurveLoop* curveLoop) {
  checks(FUNCTION_ID).notNull(curveLoop, "curveLoop");
  return examineCurveLoop(curveLoop, true);
}

bool BaseRailing::examineCurveLoop(const CurveLoop* curveLoop, bool checkEndJoins) {
  checks(FUNCTION_ID).notNull(curveLoop, "curveLoop");
  // Emptiness must be tested on its own, because the tests for curve kind and for the plane both
  // hold for a loop without curves. The kind test also comes before the plane test, which asks the
  // first curve for an end point and so needs it bounded.
  if (curveLoop->isEmpty() || !curveLoopContainOnlyBoundedLinesAndArcs(curveLoop) ||
      !GNodeInputValidation::canBeSketched_(pointersTo(curveLoop->getCurveArray())) ||
      !curveLoopCurvesAllOnXYPlane(curveLoop))
    return false;
  bool continuous = false, closed = false;
  curveLoop->computeContinuityAndClosure(continuous, closed);
  // Whether the loop is closed is not looked at, so an open path passes as well as a closed one.
  // With checkEndJoins a path is also refused when it branches, as when three curves meet in one
  // point.
  return continuous &&
         (!checkEndJoins || StairsRailingGeometryUtils::isNonBranchingCurveSet(pointersTo(curveLoop->getCurveArray())));
}

bool BaseRailing::curveLoopContainOnlyBoundedLinesAndArcs(const CurveLoop* curveLoop) {
  checks(FUNCTION_ID).notNull(curveLoop, "curveLoop");
  // Being a line or an arc is not enough: the curve must have ends too, so a full circle or an
  // endless line is refused.
  return std::ranges::all_of(curveLoop->getCurveArray(), [](const Owner<GCurve>& curve) {
    return (as<GLine>(curve.get()) || as<GArc>(curve.get())) && curve->isBound();
  });
}

bool BaseRailing::curveLoopCurvesAllOnXYPlane(const CurveLoop* curveLoop) {
  checks(FUNCTION_ID).notNull(curveLoop, "curveLoop");
  if (!curveLoop->first()) return true;
  // The height is free but shared: the plane goes through the start of the first curve. A loop
  // lying wholly at height 3 passes, but one with a curve that climbs from 3 to 4 does not.
  const Plane level(curveLoop->first()->getEnd(0), zAxis);
  return std::ranges::all_of(curveLoop->getCurveArray(),
                             [&](const Owner<GCurve>& curve) { return curve && curveLiesInPlane(*curve, level); });
}

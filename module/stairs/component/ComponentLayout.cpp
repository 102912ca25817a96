// The layout of runs and landings, and the tread and run records made from it.
#include "Orbisk/Geometry.h"
#include "Orbisk/Plane.h"
#include "Tarvek/Checks.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/StyleSettings.h"
#include "Velkin/Sketch.h"
#include "curves/CurveLoopUtils.h"
#include "frame/AscendraFailures.h"
#include "frame/PostFailure.h"
#include "frame/TypeKind.h"
#include "frame/Warn.h"
#include "layout/StairsContourLoop.h"
#include "layout/TreadRunRecords.h"
#include "stairs/component/StairsRunAndLanding.h"
#include "stairs/component/StairsRunAndLandingUtils.h"
#include "stairs/component/TreadLoops.h"
#include "stairs/element/StairsElement.h"
#include "stairs/run/StairsRun.h"
#include "stairs/run/StairsRunType.h"
#include "sweep/TrimCurveLoop.h"

// -- From the sketch to the records

Err StairsRunAndLanding::generateDefaultSketchRunLayout(bool reverse) {
  const auto* sketch = getOther<Sketch>(getSketchId());
  if (!sketch) return warnAnd("no sketch?");
  if (getCompatibleCrvInfoForWrite().reconstruct(getDocAccess(), sketch->getAllElements(), reverse) != ErrCode::ok)
    return warnAnd("Fail to recognize the sketch");
  return ErrCode::ok;
}

// Builds the layout so that its leading direction goes upstairs unless flipped is set. The first
// try is unreversed. With flipped false, a first result that does not go upstairs equals flipped
// and is built again in reverse.
Err StairsRunAndLanding::generateSketchRunLayout(bool flipped) {
  // Copied before the rebuilding overwrites it, because keepWaysOfBoundaries compares the new
  // layout with the old one.
  const StairsRunLayoutInfo before = m_compatibleCrvInfo;
  if (const Err err = generateDefaultSketchRunLayout(false)) return err;
  if (m_compatibleCrvInfo.doesLeadingGoUpstairs() == flipped)
    if (const Err err = generateDefaultSketchRunLayout(true)) return err;
  m_compatibleCrvInfo.keepWaysOfBoundaries(before, m_isMirrored);
  return ErrCode::ok;
}

Err StairsRunAndLanding::generateIntAndBdryInfo(FailureDefinitionId* pFailureId, ElementIdSet* pIds) {
  constexpr int checkLevel = 9;
  checks(FUNCTION_ID).notNull(pFailureId, "pFailureId").notNull(pIds, "pIds");
  *pFailureId = {};
  // Both outputs are emptied first, so a caller never reads results of an earlier call.
  pIds->clear();
  const auto* run = as<StairsRun>(this);
  return guarded(FUNCTION_ID, [&] {
    // For a landing run is null, and the last argument is false.
    return getCompatibleCrvInfoForWrite().generateOrderedRisers(getDocAccess(), checkLevel, pFailureId, pIds,
                                                                run && run->isSpiralRun());
  });
}

// Makes the tread and run records from the ordered risers and the two boundaries, which must have
// been generated before. A tread lies between two risers, so fewer than two are a failure: none is
// warned of and posted to the user, a single one or a missing stairs just returns the error.
Err StairsRunAndLanding::generateTreadRunInfo() {
  const IntStairInfo::RiserSet& risers = getOrderedStairs();
  if (risers.empty()) {
    warn("no riser curve?", 5);
    postFailure(*this, AscendraFailures::StairsGenericFailure);
    return ErrCode::failed;
  }
  const StairsElement* stairs = getStairs();
  if (risers.count() == 1 || !stairs) return ErrCode::failed;

  const TreadRunSource source{.risers = risers,
                              .leftBdry = getLeftBdry(),
                              .rightBdry = getRightBdry(),
                              .heightAtRiser = [this](int riser) { return getHeightAtRiserNew(riser); },
                              .treadDepth = stairs->getActualTreadDepth(),
                              .riserHeight = stairs->getActualRiserHeight(),
                              .spiral = true,
                              .separateFirstAndLast = StairsRunAndLandingUtils::tendToSeparateFirstAndLastStep(this)};
  if (const Err err = computeTreadRunInfo(getDocAccess(), source, getStairsTreadInfosFW(), getStairsRunInfosFW()))
    return err;

  // Landings, and runs whose type is not found, end here with success, and the cut elevations are
  // not set.
  const auto* runType = isRun() ? getOther<StairsRunType>(getTypeId()) : nullptr;
  if (!runType) return ErrCode::ok;
  const double depth = getTreadThickness() + runType->getStructuralDepth();
  // The cut lies below the origin of the run by the tread thickness plus the structural depth: an
  // origin at 3.0 with 0.1 and 0.5 gives 2.4.
  for (auto& run : m_stairsRunInfoArr) run->m_cutElev = run->m_origin.z - depth;
  return ErrCode::ok;
}

// -- Position in the stairs

// The sum over the components before this one.
template <class Count>
int StairsRunAndLanding::sumOfEarlierComponents(const Count& countOf) const {
  // Follows the order that the stairs gives and stops at this component. If this component is not
  // in that list, the sum runs over the whole of it. Ids that lead to no component add nothing.
  const StairsElement* stairs = getStairs();
  if (!stairs) return warnAnd("can not get stairs", 0);
  Arr<ElementId> ids;
  stairs->getOrderedRunAndLanding(&ids);
  int sum = 0;
  for (ElementId id : ids) {
    if (id == getId()) break;
    if (const auto* component = getOther<StairsRunAndLanding>(id)) sum += countOf(*component);
  }
  return sum;
}

// A landing counts as one run record. After a run with two records and a landing, the next
// component starts at 3.
int StairsRunAndLanding::getStartRunInfoNum() const {
  return sumOfEarlierComponents([](const StairsRunAndLanding& component) {
    return component.isRun() ? component.m_stairsRunInfoArr.count() : 1;
  });
}

// After a run with 10 risers, which has 9 treads, and a landing without risers, which counts as 1,
// the next component starts at 10.
int StairsRunAndLanding::getStartTreadNumber() const {
  return sumOfEarlierComponents([](const StairsRunAndLanding& component) { return component.getNumberOfTreads(); });
}

// -- Boundaries

static const Arr<BdryCurveInfo>& recordsOf(const BoundaryChain* boundary, const char* missingText) {
  // Static, so that the reference returned for a missing boundary stays valid after the call.
  static const Arr<BdryCurveInfo> none;
  if (boundary) return boundary->asBdryCrvInfos();
  warn(missingText);
  return none;
}

const Arr<BdryCurveInfo>& StairsRunAndLanding::getLeftBdry() const {
  return recordsOf(m_compatibleCrvInfo.getLeftBdryPtr(), "The left boundary is missing.");
}
const Arr<BdryCurveInfo>& StairsRunAndLanding::getRightBdry() const {
  return recordsOf(m_compatibleCrvInfo.getRightBdryPtr(), "The right boundary is missing.");
}

// Takes the stretch from the first riser to the last, not the boundary beyond them.
void StairsRunAndLanding::getLeftAndRightBndryCurves(Owner<CurveLoop>& left, Owner<CurveLoop>& right) const {
  const ControlledDocAccess access = getDocAccess();
  m_compatibleCrvInfo.getBdryCrvsBetweenRisers(&access, m_compatibleCrvInfo.begin(), m_compatibleCrvInfo.last(), left,
                                               right);
}

// Side 0 is the left boundary and 1 the right one, and segment counts along its curves. The output
// is reset first, and a failure later on may still leave an invalid id in it, so the result must
// be checked before the id is used.
Err StairsRunAndLanding::getBoundaryCurveElemId(int side, int segment, ElementId* pCurveElemId) const {
  checks(FUNCTION_ID).notNull(pCurveElemId, "pCurveElemId").reset(pCurveElemId);
  if (side < 0 || side > 1 || segment < 0) return warnAnd("Invalid input.", ErrCode::badArgument);
  const BoundaryChain* boundary =
      side == 0 ? m_compatibleCrvInfo.getLeftBdryPtr() : m_compatibleCrvInfo.getRightBdryPtr();
  if (!boundary) return warnAnd("No bndry curve chain.");
  const CurveData* data = boundary->curveElems.getCurveData(segment);
  if (!data) return warnAnd("Invalid seg idx.");
  *pCurveElemId = ElementId(data->curveElemId());
  if (!pCurveElemId->isValid()) return warnAnd("Invalid curve element id.");
  return ErrCode::ok;
}

// -- Risers

void StairsRunAndLanding::getFirstAndLastRiserCuves(Owner<CurveLoop>* pFirstRiserLoop,
                                                    Owner<CurveLoop>* pLastRiserLoop) const {
  checks(FUNCTION_ID).notNull(pFirstRiserLoop, "pFirstRiserLoop").notNull(pLastRiserLoop, "pLastRiserLoop");
  m_compatibleCrvInfo.getRiserCurvesAt(m_compatibleCrvInfo.begin(), false, *pFirstRiserLoop);
  m_compatibleCrvInfo.getRiserCurvesAt(m_compatibleCrvInfo.last(), false, *pLastRiserLoop);
}

OwnerArr<CurveLoop> StairsRunAndLanding::getOrderedRisers() const {
  OwnerArr<CurveLoop> loops;
  for (RiserIterator riser = m_compatibleCrvInfo.begin(); !riser.isDone(); ++riser) {
    // The empty slot is added first and then filled in place. It stays even if no curves arrive,
    // so the index of a loop is the position of its riser.
    loops.append(nullptr);
    m_compatibleCrvInfo.getRiserCurvesAt(riser, false, loops.back());
  }
  return loops;
}

int StairsRunAndLanding::getNumOfRisersLinesInLayoutInfo() const {
  const int count = m_compatibleCrvInfo.numRisers();
  // A landing may well have no risers, so zero is worth a warning for a run alone.
  if (count == 0 && isRun()) warn("the stairs run layout info is not ready now");
  return count;
}

// Risers bound the treads on both sides: 15 risers give 14 treads. A landing with fewer than two
// is one tread, while a run in that state warns and gives 0.
int StairsRunAndLanding::getNumberOfTreads() const {
  const int numRisers = getNumOfRisersLinesInLayoutInfo();
  if (numRisers >= 2) return numRisers - 1;
  return isLanding() ? 1 : warnAnd("the IntStairsInfo should be ready", 0);
}

double StairsRunAndLanding::getHeightAtRiserNew(int riser) const {
  const StairsElement* stairs = getStairs();
  const auto* run = as<StairsRun>(this);
  const int numRisersUp = riser + (run && run->getBeginWithRiser());
  return getMinHeight() + (stairs ? numRisersUp * stairs->getActualRiserHeight() : 0);
}

bool StairsRunAndLanding::isRealRiser(int riser) const {
  if (const auto* run = as<StairsRun>(this))
    return (riser != 0 || run->getBeginWithRiser()) &&
           (riser != getOrderedStairs().count() - 1 || run->getEndWithRiser());
  return warnAnd(isLanding() ? "Should understand whether a landing has 'begin with tread'/'end with tread' param."
                             : "Should call this method on a run/landing only.",
                 true, 5);
}

// -- Outlines of treads

Arr<TreadContour> StairsRunAndLanding::getTreadContours() const {
  const ControlledDocAccess access = getDocAccess();
  const StairsElement* stairs = getStairs();
  const auto* run = as<StairsRun>(this);
  Arr<TreadContour> contours;
  RiserIterator lower = m_compatibleCrvInfo.begin(), upper = lower;
  // Two iterators move in step, lower one riser behind upper, so n risers give n - 1 contours.
  for (++upper; !upper.isDone(); ++lower, ++upper) {
    TreadContour contour;
    m_compatibleCrvInfo.getRiserCurvesAt(lower, false, contour.lower);
    m_compatibleCrvInfo.getRiserCurvesAt(upper, true, contour.upper);
    m_compatibleCrvInfo.getBdryCrvsBetweenRisers(&access, lower, upper, contour.left, contour.right);
    // Only the left side is flipped, so that the two sides can be followed round the tread, up one
    // and down the other.
    if (contour.left) contour.left->flip();
    contour.lowerHeight = getHeightAtRiserNew(lower.position());
    contour.upperHeight = getHeightAtRiserNew(upper.position());
    // The last tread of a run that ends with a tread is level with the riser before it.
    const bool isLast = upper.position() == m_compatibleCrvInfo.numRisers() - 1;
    if (run && !run->getEndWithRiser() && isLast && stairs) contour.upperHeight -= stairs->getActualRiserHeight();
    contours.append(std::move(contour));
  }
  return contours;
}

OwnerArr<StairsContourLoop> StairsRunAndLanding::getStairsTreadContourLoops() const {
  OwnerArr<StairsContourLoop> loops;
  for (TreadContour& tread : getTreadContours())
    loops.append(makeOwner<StairsContourLoop>(tread.lower, tread.lowerHeight, tread.upper, tread.upperHeight,
                                              tread.right, tread.left, isLanding(), true));
  return loops;
}

// Adds the outline between two risers as a flat, edgeless face at the given height, trimmed by
// cutLoop if there is one. Success does not mean that a face was made: if nothing is left after
// trimming, or the geometry adds none, the result is ok and face stays null.
Err StairsRunAndLanding::generateOnePlanGRepFace(Geometry& geometry, const RiserIterator& lower,
                                                 const RiserIterator& upper, double height, int tag,
                                                 const CurveLoop* cutLoop, const FaceHist* history, Face** face) const {
  if (face) *face = nullptr;
  if (!geometry.getGeomGenerator()) return warnAnd("No GeomGenerator.");
  CurveLoop outline;
  if (const Err err =
          StairsRailingGRepConstructionUtils::makeComponentTreadLoop(&outline, m_compatibleCrvInfo, lower, upper))
    return err;
  StairsGRepUtils::moveCurveLoopToElevation(&outline, height);
  if (!StairsGRepUtils::makeCounterClockwise(outline)) warn("Invalid plan view face for stairs", 5);

  // Made from the outline while it is still whole, for the next step may move the outline into
  // pieces. The outline has been raised to height by now, so its start point lies in the plane.
  const Plane plane(StairsGRepUtils::getCurveLoopEndXYZ(outline, 0), zAxis);
  OwnerArr<CurveLoop> pieces;
  // The cut loop is copied to the height of the outline first, as both must lie in one plane to be
  // trimmed, and the caller's loop is left as it was.
  if (!cutLoop || StairsStringerRailUtil::trimCurveLoopByCurveLoop(
                      outline, *StairsGRepUtils::copyCurveLoopAtElevation(*cutLoop, height), zAxis, &pieces))
    pieces.append(makeOwner<CurveLoop>(std::move(outline)));
  Face* added = pieces.empty() ? nullptr : geometry.addFace(pieces, &plane, history);
  if (!added) return ErrCode::ok;
  if (ADocument* document = getDocument())
    added->setGStyleId(document->getStyleSettings().getCategoryTable().getGStyleId(TypeKinds::stairs.category,
                                                                                   GStyleKind::Projection));
  // The tag serves faces that come without a history. If a history is given, the tag is ignored.
  if (!history) added->setTag(tag);
  added->setEdgesVisibleType(VisibleType::Hidden);
  if (face) *face = added;
  return ErrCode::ok;
}

// Puts a face into the geometry that is neither seen nor active. Its history carries the riser
// number. The tag of -1 passed below has no effect, because a history goes with it.
Err StairsRunAndLanding::createFakePlaneFaceForPlanGRep(Geometry& geometry, int riser, const RiserIterator& lower,
                                                        const RiserIterator& upper) const {
  constexpr int planFace = 52;
  const FaceHist history{planFace, riser, -1};
  Face* face = nullptr;
  if (generateOnePlanGRepFace(geometry, lower, upper, getHeightAtRiserNew(riser), -1, nullptr, &history, &face) !=
      ErrCode::ok)
    return ErrCode::failed;
  // A null face is no failure here, just as in generateOnePlanGRepFace.
  if (face) {
    face->setVisibleType(VisibleType::Hidden);
    face->setInactive();
  }
  return ErrCode::ok;
}

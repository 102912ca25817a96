#include "stairs/support/StairsSupport.h"

#include "Lumora/GRep.h"
#include "Lumora/GVisitor.h"
#include "Orbisk/Geometry.h"
#include "Sorvik/FamilyInstance.h"
#include "Tarvek/ADumpContext.h"
#include "Tarvek/Checks.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/DeletionArgs.h"
#include "TolvaneDB/GroupHelper.h"
#include "Velkin/DBView.h"
#include "curves/CurveLoopUtils.h"
#include "curves/DrawnCurves.h"
#include "frame/AtomKinds.h"
#include "frame/PartSettings.h"
#include "frame/Warn.h"
#include "stairs/drawing/StairsGRepGeneratorBase.h"
#include "stairs/drawing/geometry/SupportGeomInfo.h"
#include "stairs/element/StairsEditModeMgr.h"
#include "stairs/element/StairsElement.h"
#include "stairs/element/StairsType.h"
#include "stairs/element/StairsUtils.h"
#include "stairs/multistory/MultistoryStairs.h"
#include "stairs/multistory/MultistoryStairsMembership.h"
#include "stairs/run/StairsRun.h"
#include "stairs/support/StairsSupportCell.h"
#include "stairs/support/StairsSupportGeomSteps.h"
#include "stairs/support/StairsSupportType.h"
#include "stairs/support/StairsSupportUtils.h"

namespace {

// How far beyond the end of a path the treads above its run begin. One that is set in from a side that bends, or at a
// slanted riser, does not end at the riser line.
double measureToNextTreads(const StairsRun& run, const GCurve& path) {
  const XYZ end = path.getEnd(1), ahead = asUnitOrZero(atHeight(path.unitTangent(1, true), 0));
  Owner<CurveLoop> first, last;
  run.getFirstAndLastRiserCuves(&first, &last);
  const GCurve* riser = last ? StairsGRepUtils::findNearestCurveByPoint(*last, end) : nullptr;
  const auto crossing = riser ? findDrawnCornerInPlan(GLine(end, end + ahead), *riser, end) : std::nullopt;
  return run.computeTreadRearOffset() + (crossing ? vecDot(crossing->point - end, ahead) : 0);
}

}  // namespace

RUNTIME_CLASS_IMPL(StairsSupportGeomRef, 1, makeADDEntry("m_lowerExtension", &Self::m_lowerExtension),
                   makeADDEntry("m_upperExtension", &Self::m_upperExtension),
                   makeADDEntry("m_lowerVerticalOffset", &Self::m_lowerVerticalOffset),
                   makeADDEntry("m_upperVerticalOffset", &Self::m_upperVerticalOffset),
                   makeADDEntry("m_geomRef", &Self::m_geomRef))

RUNTIME_CLASS_IMPL(StairsSupport, 1, makeADDEntry("m_horizontalOffset", &Self::m_horizontalOffset),
                   makeADDEntry("m_verticalOffset", &Self::m_verticalOffset), makeADDEntry("m_typeId", &Self::m_typeId),
                   makeADDEntry("m_hostCompId", &Self::m_hostCompId),
                   makeADDEntry("m_lowerEndCut", &Self::m_lowerEndCut),
                   makeADDEntry("m_upperEndCut", &Self::m_upperEndCut),
                   makeADDEntry("m_trimSupportAtUpper", &Self::m_trimSupportAtUpper),
                   makeADDEntry("m_landingSupportType", &Self::m_landingSupportType),
                   makeADDEntry("m_isTypeOverridden", &Self::m_isTypeOverridden),
                   makeADDEntry("m_oSupportPathCurveLoop", &Self::m_oSupportPathCurveLoop),
                   makeADDEntry("m_joinedSupportIds", &Self::m_joinedSupportIds),
                   makeADDEntry("m_supportEndsJoinType", &Self::m_supportEndsJoinType),
                   makeADDEntry("m_joinedSupportEnds", &Self::m_joinedSupportEnds),
                   makeADDEntry("m_joinIndices", &Self::m_joinIndices),
                   makeADDEntry("m_oBoundaryCurveLoops", &Self::m_oBoundaryCurveLoops, Slots::MayBeEmpty),
                   makeADDEntry("m_hostRef", &Self::m_hostRef), makeADDEntry("m_isShort", &Self::m_isShort),
                   makeADDEntry("m_refFaces", &Self::m_refFaces))

bool StairsSupportGeomRef::operator==(const StairsSupportGeomRef& other) const {
  return doublesAlmostEqual(m_lowerExtension, other.m_lowerExtension) &&
         doublesAlmostEqual(m_upperExtension, other.m_upperExtension) &&
         doublesAlmostEqual(m_lowerVerticalOffset, other.m_lowerVerticalOffset) &&
         doublesAlmostEqual(m_upperVerticalOffset, other.m_upperVerticalOffset) && m_geomRef == other.m_geomRef;
}

// -- Creation

StairsSupport::StairsSupport(const ControlledDocAccess& access, ElementId typeId, ElementId hostCompId,
                             const StairsSupportGeomRef& hostRef)
    : Element(access), m_typeId(typeId), m_hostCompId(hostCompId), m_hostRef(hostRef) {
  GeomStepList& steps = getGeomStepsForWrite();
  steps.addGStep(makeOwner<StairsSupportPathCurveLoopGStep>());
  steps.addGStep(makeOwner<StairsSupportBaseGStep>());
  steps.addGStep(makeOwner<StairsSupportCutByHostFillerGStep>());
  steps.addGStep(makeOwner<StairsSupportTrimByPlaneGStep>());
  steps.addGStep(makeOwner<StairsSupportSide3DBoundaryCurveGStep>());
  StairsSupport::getOrCreatePatternHelper();
}

StairsSupport* StairsSupport::create(ADocument* pADoc, ElementId hostCompId, const StairsSupportGeomRef& geomRef,
                                     ElementId typeId, bool isDummy, bool isTransient) {
  checks(FUNCTION_ID).notNull(pADoc, "pADoc");
  auto* host = pADoc->get<StairsRunAndLanding>(hostCompId);
  if (!host) return warnAnd("No host comp.", nullptr);
  if (!pADoc->get<StairsSupportType>(typeId)) return warnAnd("No stairs type.", nullptr);

  auto made = makeOwner<StairsSupport>(pADoc, typeId, hostCompId, geomRef);
  if (Owner<StairsSupportCell> cell = StairsSupportCell::createFor(*host)) made->addCell(std::move(cell));
  made->setDummy(isDummy);
  if (isTransient) made->setTransientBeforeAddingToDocument();
  auto* support = pADoc->get<StairsSupport>(pADoc->addElement(std::move(made)));
  if (!support) return warnAnd("Should not happen", nullptr);
  pADoc->addDetermStepsToRegen(support);
  if (isDummy || isTransient) return support;

  host->addStringer(support->getId());
  host->updateSupportExistenceStatusMap();  // the user may bring it back
  if (const auto settings = PartSettingsCell::take(*host, geomRef.getTag())) support->takeSettings(*settings);
  if (auto* stairs = pADoc->get<StairsElement>(host->getStairsId()))
    stairs->getGroupHelperForWrite()->addMembers(pADoc, {support->getId()});
  else
    warn("No stairs element.");
  if (ElementId multistoryStairsId; MultistoryStairsMembership::isAMember(host, &multistoryStairsId))
    MultistoryStairsMembership::addMember(*support, multistoryStairsId,
                                          "Failed to add support into multistory stairs.");
  return support;
}

StairsSupport* StairsSupport::create(ADocument* pADoc, ElementId hostCompId, const StairsSupportGeomRef& geomRef) {
  checks(FUNCTION_ID).notNull(pADoc, "pADoc");
  const auto refuse = [](const char* text) { return warnAnd(text, nullptr); };
  const auto* host = pADoc->get<StairsRunAndLanding>(hostCompId);
  if (!host) return refuse("No host component.");
  if (!host->getStairs()) return refuse("No host stairs.");
  if (!host->getStairsType()) return refuse("No host stairs type.");
  const int side = host->getSupportSideIdx(geomRef);
  if (side < 0) return refuse("Invalid support side index.");
  ElementId typeId = host->getStairsType()->getSupportTypeIdOfSide(side);
  if (!typeId.isValid()) typeId = StairsUtils::getDefaultStairsSupportTypeId(pADoc);
  return typeId.isValid() ? create(pADoc, hostCompId, geomRef, typeId) : refuse("Fail to get stairs support type");
}

// -- Host and sides

const StairsRunAndLanding* StairsSupport::getHostComponent() const {
  const auto* host = getOther<StairsRunAndLanding>(m_hostCompId);
  return host ? host : warnAnd("No host comp.", host);
}

ElementId StairsSupport::getHostStairsId() const {
  const StairsRunAndLanding* host = getHostComponent();
  return host ? host->getStairsId() : invalidElementId;
}

const StairsElement* StairsSupport::getHostStairs() const { return getOther<StairsElement>(getHostStairsId()); }

const GCurve* StairsSupport::getSupportHostRefCrv() const {
  const auto* host = getOther<StairsRunAndLanding>(m_hostCompId);
  return host && getHostRefCrvTag() >= 0 ? host->getSupportPathCurveFromTag(getHostRefCrvTag()) : nullptr;
}

const GCurve* StairsSupport::getHostRefCrv() const {
  if (const GCurve* curve = getSupportHostRefCrv()) return curve;
  return warnAnd(getHostRefCrvTag() < 0 ? "Invalid host ref crv tag."
                 : getHostComponent()   ? "No host ref crv."
                                        : "No host component.",
                 nullptr);
}

bool StairsSupport::isLandingSupport() const {
  const StairsRunAndLanding* host = getHostComponent();
  return host && host->isLanding();
}

bool StairsSupport::isWinderRunSupport() const {
  const auto* run = getOther<StairsRun>(m_hostCompId);
  return run && run->isWinderRun();
}

const StairsSupportCell* StairsSupport::getSupportCell() const { return getCell<StairsSupportCell>(); }

int StairsSupport::getSideIdxFromInternalPerspective() const {
  const StairsRunAndLanding* host = getHostComponent();
  return host ? host->getSupportSideIdx(m_hostRef) : warnAnd("No host componenent.", -1);
}

int StairsSupport::getSideIdxFromUserPerspective() const {
  const StairsRunAndLanding* host = getHostComponent();
  if (!host) return warnAnd("No host componenent.", -1);
  return host->getSupportSideIndex(getHostRefCrvTag()).value_or(-1);
}

// -- Type and section

// None for one whose curve is gone: it is asked once more what it depends on when it is deleted.
ElementId StairsSupport::getTypeIdOfSide() const {
  const int side = getSideIdxFromUserPerspective();
  if (side < 0) return invalidElementId;
  const StairsType* type = getHostComponent()->getStairsType();
  return type ? type->getSupportTypeIdOfSide(side) : invalidElementId;
}

const StairsSupportType* StairsSupport::getStairsSupportType() const {
  return getOther<StairsSupportType>(getTypeId());
}

bool StairsSupport::isValidTypeImpl(const ARuntimeClass* record) const {
  return StairsSupportType::stairsSupportSymbolTest(record);
}

Err StairsSupport::changeTypeIdImpl(ElementId typeId, ElementId*, bool) {
  if (!m_isTypeOverridden) return ErrCode::failed;
  setTypeId(typeId);
  return ErrCode::ok;
}

ElementId StairsSupport::getMaterialId() const {
  const StairsSupportType* type = getStairsSupportType();
  return type ? type->getMaterialId() : warnAnd("Cannot get valid support type", invalidElementId);
}

bool StairsSupport::isOpenCarriage() const {
  const StairsSupportType* type = getStairsSupportType();
  if (!type) return warnAnd("No support type.", false);
  return type->getTopsideSurfaceType() == StairsSupportTopsideSurfaceType::Open;
}

bool StairsSupport::hasCustomProfile() const {
  const StairsSupportType* type = getStairsSupportType();
  return type && type->hasCustomProfile();
}

Owner<CurveLoop> StairsSupport::getSupportProfileLoop() const {
  const StairsSupportType* type = getStairsSupportType();
  return type ? type->getSupportProfileLoop() : warnAnd("No stairs support type.", nullptr);
}

Owner<CurveLoop> StairsSupport::getSupportDefProfileLoop() const {
  if (!getHostComponent()) return warnAnd("No host component.", nullptr);
  const StairsSupportType* type = getStairsSupportType();
  if (!type) return warnAnd("No stairs support type.", nullptr);
  return type->getSupportDefProfileLoop(getSideIdxFromInternalPerspective());
}

std::optional<ProfileBounds> StairsSupport::getSupportProfileBnds() const {
  const Owner<CurveLoop> profile = getSupportDefProfileLoop();
  return profile ? std::optional(ProfileBounds::of(profile.get())) : std::nullopt;
}

ProfileBounds StairsSupport::getBodyBounds() const {
  return getBodyBoundsBetween({getNonShortJoinedSupportAtEnd(0), getNonShortJoinedSupportAtEnd(1)});
}

ProfileBounds StairsSupport::getBodyBoundsBetween(const std::array<JoinedSupport, 2>& neighbours) const {
  const StairsSupportType* type = getStairsSupportType();
  if (!type) return {};
  if (!m_depthLacking) m_depthLacking = StairsSupportUtils::computeDepthLackingUnderSteps(*this);
  ProfileBounds body = getSupportBounds(getSideIdxFromInternalPerspective(), isOpenCarriage(), type->getWidth(),
                                        type->getTotalDepth() + *m_depthLacking);
  StairsSupportUtils::enlargeToMeetRunsBehindRisers(*this, neighbours, body);
  return body;
}

std::optional<ProfileBounds> StairsSupport::getSectionBounds() const {
  const StairsSupportType* type = getStairsSupportType();
  if (!type) return {};
  const double width = type->getWidth(), depth = type->getTotalDepth();
  return isMiddleSupport() ? ProfileBounds{0, width, -depth, 0}
                           : getSupportBounds(getSideIdxFromInternalPerspective(), isOpenCarriage(), width, depth);
}

// -- Geometry

const GCurve* StairsSupport::getSupportPathCurve() const {
  return m_oSupportPathCurveLoop ? m_oSupportPathCurveLoop->first() : nullptr;
}

SupportCurveEnd StairsSupport::getPathEnd(int end) const {
  const auto* run = as<StairsRun>(getHostComponent());
  const Owner<CurveLoop> profile = hasCustomProfile() ? getSupportProfileLoop() : nullptr;
  const StairsSupportType* type = getStairsSupportType();
  const GCurve* path = getSupportPathCurve();
  const bool isTopOfRun =
      path && run && type && isOpenCarriage() && run->getAdjacentSupportGeomRefTag(getHostRefCrvTag(), 1) < 0;
  return {.curve = path,
          .end = end,
          .body = getBodyBounds(),
          .isOnRun = run != nullptr,
          .isCarriage = type && isOpenCarriage(),
          .component = m_hostCompId,
          .isOnWinder = run && run->isWinderRun(),
          .hasFlatSides = !profile || StairsRailingGeometryUtils::hasFlatSides(*profile),
          .nextTreads = isTopOfRun ? std::optional(measureToNextTreads(*run, *path)) : std::nullopt,
          .depthInTreads =
              !run && type && isOpenCarriage() ? type->getTotalDepth() - type->getStructuralDepthOnLanding() : 0};
}

void StairsSupport::acquireSupportPathCurveLoop(Owner<CurveLoop> loop) {
  if (!loop) return warn("Invalid input.");
  preTouchElement();
  m_oSupportPathCurveLoop = std::move(loop);
  m_depthLacking.reset();
}

static bool isSupportBoundary(int side) {
  return (side >= 0 && side < SupportBoundary::Total) || warnAnd("invalid parameter", false);
}

const CurveLoop* StairsSupport::getBoundaryCurveLoop3d(int side) const {
  return isSupportBoundary(side) ? m_oBoundaryCurveLoops[static_cast<std::size_t>(side)].get() : nullptr;
}

Owner<CurveLoop> StairsSupport::getBoundaryCurveLoop2d(int side) const {
  const CurveLoop* loop = getBoundaryCurveLoop3d(side);
  const StairsRunAndLanding* host = getHostComponent();
  if (!loop || !host) return nullptr;
  return projectCurveLoopOntoSurface(*loop, zAxis, Plane(zAxis * host->getMinHeight(), zAxis));
}

void StairsSupport::acquireBoundaryCurveLoop3d(int side, CurveLoop* boundaryCurveLoop) {
  checks(FUNCTION_ID).notNull(boundaryCurveLoop, "boundaryCurveLoop");
  if (!isSupportBoundary(side)) return;
  preTouchElement();
  m_oBoundaryCurveLoops[static_cast<std::size_t>(side)].acquire(boundaryCurveLoop);
}

const Face* StairsSupport::getSideRefFace(int side) const {
  if (side != 0 && side != 1) return warnAnd("Invalid input.", nullptr);
  return m_refFaces.size() == 2 ? m_refFaces[side != 0].get() : nullptr;
}

Err StairsSupport::acquireRefFaces(Owner<Face> left, Owner<Face> right) {
  if (!left || !right) return warnAnd("Invalid input.");
  preTouchElement();
  m_refFaces.clear();
  m_refFaces.append(std::move(left));
  m_refFaces.append(std::move(right));
  return ErrCode::ok;
}

void StairsSupport::deleteAllRefFaces() {
  if (m_refFaces.empty()) return;
  preTouchElement();
  m_refFaces.clear();
}

int StairsSupport::getSideFaceId(int side) const {
  if (side != 0 && side != 1) return warnAnd("Invalid input.", noGeomId);
  constexpr int closedStringerProfile = 34, leftEdge = 2, rightEdge = 4;
  const GeomStep* base = getSupportBaseGStep();
  const GCurve* path = getSupportPathCurve();
  const int edge = base ? base->getCurveId({closedStringerProfile, side ? rightEdge : leftEdge, 0}) : noGeomId;
  if (edge == noGeomId || !path) return noGeomId;
  return base->getFaceId({FaceHistType::side, edge, static_cast<int>(path->getId())});
}

const StairsSupportPathCurveLoopGStep* StairsSupport::getSupportPathCurveLoopGStep() const {
  return getGeomSteps().find<StairsSupportPathCurveLoopGStep>();
}

const StairsSupportBaseGStep* StairsSupport::getSupportBaseGStep() const {
  return getGeomSteps().find<StairsSupportBaseGStep>();
}

// -- Graphics

ElementId StairsSupport::getCategoryId() const { return TypeKinds::support.category; }

Err StairsSupport::finishOrGetParents(Arr<Atom>* parents) {
  if (!parents) {
    createModelGRep();
    return Element::finishOrGetParents(nullptr);
  }
  if (const StairsSupportType* type = getStairsSupportType(); type && type->getMaterialId().isValid())
    parents->append(Atom(AtomKind::element, type->getMaterialId()));
  if (const StairsElement* stairs = getHostStairs())  // the box reaches as high as it
    parents->append(Atom(StairsAtom::elevationSpan, stairs->getId()));
  return Element::finishOrGetParents(parents);
}

void StairsSupport::createModelGRep() {
  GRep& graphics = *getOrCreateAndAddBaseGRep();
  graphics.setGStyleId(StairsSupportUtils::getSupportStyleId(*this));
  if (const GCurve* path = getSupportPathCurve()) {
    Owner<GCurve> copy = path->copy();
    copy->setVisibleType(VisibleType::ReferenceOnly);
    graphics.attachSubNode(std::move(copy));
  }
  if (const StairsElement* stairs = getHostStairs())
    StairsUtils::matchGRepBBoxWithStairs(&graphics, stairs);
  else
    GOutliner::computeAndSetBBox(graphics);
}

Owner<GRep> StairsSupport::generateGRep(const DBView& view, bool* shown) const {
  if (!shown) return warnAnd("invalid parameter", nullptr);
  if (!view.isElementVisible(getHostStairsId())) {
    *shown = false;
    return nullptr;
  }
  if (DebugModes::Stairs_SuppressDocumentation.isOn()) return nullptr;
  return generateComponentGRep(SupportGeomInfo(*this), view, *shown);
}

// -- Deletion

void StairsSupport::addDeletionParents(const DeletionParentsArgs& args, ElementIdSet* strong, DependencySets* sets,
                                       ElementIdSet* weak) const {
  if (strong) strong->insert(m_hostCompId);
  if (weak)
    for (const ElementId id :
         {m_joinedSupportIds[0], m_joinedSupportIds[1], m_isTypeOverridden ? ElementId() : m_typeId})
      if (id.isValid()) weak->insert(id);
  ElementIdSet ofElement;
  Element::addDeletionParents(args, strong ? &ofElement : nullptr, sets, weak);
  // Without the type of its side it goes as an orphan, and comes back with the next one.
  const ElementId typeOfSide = m_isTypeOverridden || args.getForCopy() ? invalidElementId : getTypeId();
  for (const ElementId id : ofElement)
    if (id != typeOfSide) strong->insert(id);
}

void StairsSupport::updateForDeletion(UpdateForDeletionArgs* args, const ElementIdPredicate& isDeleted,
                                      ADocument* document) {
  for (const int end : {0, 1})
    if (const ElementId id = m_joinedSupportIds[end != 0]; id.isValid() && isDeleted(id))
      setJoinedSupportId(end, invalidElementId);
  if (m_typeId.isValid() && isDeleted(m_typeId)) changeField(m_typeId, invalidElementId);
  Element::updateForDeletion(args, isDeleted, document);
}

bool StairsSupport::canDeletePick(const Pick& pick, const PickPredicate& deleted, const PickPredicate& picked,
                                  AString* message) const {
  const StairsElement* stairs = getHostStairs();
  const bool isClosed = stairs && !isStairsInEditing(getDocument(), stairs->getId());
  if (isMiddleSupport()) return false;
  if (isClosed && !deleted.isPicked(stairs->getId())) {
    if (message) message->loadString({"IDS_PART_OF_STAIRS"});
    return false;
  }
  const MultistoryStairs* multistory = isClosed ? stairs->getMultistoryStairs() : nullptr;
  if (multistory && multistory->getStandardStairsId() == stairs->getId()) return false;
  return Element::canDeletePick(pick, deleted, picked, message);
}

void StairsSupport::fieldsReplaced() {
  Element::fieldsReplaced();
  m_depthLacking.reset();
}

// -- Commands

void StairsSupport::getSelectionFilterPath_(Arr<AString>& path) const {
  if (const StairsElement* stairs = getHostStairs())
    return FamilyUtil::getStairsRailingSelectionFilterPath(stairs->getCategoryId(), getCategoryId(), path);
  warn("No stairs?");
  Element::getSelectionFilterPath_(path);
}

int StairsSupport::overloadedGetCreateSimilarCommand(const ADocument* document, ElementId typeId,
                                                     Owner<InstancePreparer>& preparer) const {
  const auto* type = getOther<ElementType>(typeId);
  return type && isSideSupport() ? type->getCreateInstanceCommand(document, preparer) : -1;
}

void StairsSupport::dumpElem(ADumpContext& context) const {
  context.print("\n-------------------------------------------------\n");
  Element::dumpElem(context);
  context.print("HorizontalOffset : %f\n", m_horizontalOffset);
  context.print("VerticalOffset : %f\n", m_verticalOffset);
  context.print("Type Id : %I64d\n", m_typeId.asInteger64());
  context.print("Lower end cut: %d\n", static_cast<int>(m_lowerEndCut));
  context.print("Upper end cut: %d\n", static_cast<int>(m_upperEndCut));
  context.print("Trim support at upper: %d\n", static_cast<int>(m_trimSupportAtUpper));
  context.print("Overridden: %d\n", m_isTypeOverridden);
  context.print("Landing support type: %d\n", static_cast<int>(m_landingSupportType));
  context.print("GeomRef: Lower Extension: %f\n", m_hostRef.getLowerExtension());
  context.print("GeomRef: Upper Extension: %f\n", m_hostRef.getUpperExtension());
  context.print("GeomRef: Lower Vertical Move: %f\n", m_hostRef.getLowerVerticalOffset());
  context.print("GeomRef: Upper Vertical Move: %f\n", m_hostRef.getUpperVerticalOffset());
  context.print("End join info:\n");
  for (const int end : {0, 1})
    context.print(" --- end%d : joinIdx=%d | joinedSupportId=%I64d | joinedSupportEnd=%d\n", end, getJoinIndex(end),
                  m_joinedSupportIds[end != 0].asInteger64(), getJoinedSupportEnd(end));
  context.print("Real end join info:\n");
  for (const int end : {0, 1}) {
    const JoinedSupport real = getNonShortJoinedSupportAtEnd(end);
    context.print(" --- end%d : joinedSupportId=%I64d\n", end,
                  (real ? real.support->getId() : invalidElementId).asInteger64());
  }
}

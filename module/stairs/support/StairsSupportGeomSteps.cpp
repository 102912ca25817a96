// What the geometry steps of a support share, and what each waits for.
#include "stairs/support/StairsSupportGeomSteps.h"

#include "Orbisk/SweptSolid.h"
#include "frame/AscendraFailures.h"
#include "frame/AtomKinds.h"
#include "frame/BuiltInParameters.h"
#include "frame/PostFailure.h"
#include "frame/Warn.h"
#include "stairs/element/StairsElement.h"
#include "stairs/landing/StairsLanding.h"
#include "stairs/landing/StairsLandingGeomSteps.h"
#include "stairs/reference/ReferenceGeometry.h"
#include "stairs/reference/SupportPathGSteps.h"
#include "stairs/run/StairsRun.h"
#include "stairs/support/StairsSupport.h"
#include "stairs/support/StairsSupportType.h"
#include "stairs/support/StairsSupportUtils.h"
#include "stairs/support/SupportParents.h"
#include "sweep/TrimPlanes.h"

RUNTIME_CLASS_IMPL(StairsSupportPathCurveLoopGStep, 0)
RUNTIME_CLASS_IMPL(StairsSupportBaseGStep, 0)
RUNTIME_CLASS_IMPL(StairsSupportJoinEndGStep, 1, makeADDEntry("m_joinEnd", &Self::m_joinEnd))
RUNTIME_CLASS_IMPL(StairsSupportCutByHostFillerGStep, 0)
RUNTIME_CLASS_IMPL(StairsSupportTrimByPlaneGStep, 0)
RUNTIME_CLASS_IMPL(StairsSupportSide3DBoundaryCurveGStep, 0)

const StairsSupport* StairsSupportGStep::getSupport() const {
  const auto* support = as<StairsSupport>(getElement());
  return support ? support : warnAnd("No support.", support);
}

void StairsSupportGStep::getParents(Arr<Atom>& atoms) const {
  const StairsSupport* support = getSupport();
  if (!support || !support->getHostStairs() || !support->getStairsSupportType()) return;
  SupportParents parents(atoms);
  addParents(*support, parents);
}

Err StairsSupportGStep::regen(Element* element) {
  auto* support = as<StairsSupport>(element);
  if (!support || support->isMoribund()) return ErrCode::ok;
  const bool hasHost = support->getHostStairs() || warnAnd("No host component.", false);
  if (hasHost && !support->getStairsSupportType())
    support->setMoribund();
  else if (!hasHost || generate(*support) != ErrCode::ok)
    postFailure(*support, AscendraFailures::StairsStringerCannotBeCreated);
  return ErrCode::ok;
}

void StairsSupportGStep::cutWithPlane(StairsSupport& support, const Plane& plane, int first, int second) {
  const FaceHist history{StairsStringerRailUtil::planeCutFace, first, second};
  StairsStringerRailUtil::cutGeometryWithPlane(*support.getGeometryForWrite(), plane,
                                               StairsSupportUtils::getSupportStyleId(support), support.getMaterialId(),
                                               &history);
}

Face* findSweptCap(Geometry& body, const GeomGenerator& generator, int end, std::uint32_t curveId) {
  const int id = generator.getFaceId({end ? FaceHistType::endCap : FaceHistType::startCap, static_cast<int>(curveId)});
  return id == noGeomId ? nullptr : body.findFace(id);
}

bool replaceSweptCap(Geometry& body, const Face* cap, const Surface& surface) {
  const Face target(surface.copy());
  return cap && SewShell(body, {&target}, {cap}) == ErrCode::ok;
}

// -- Parents

// A sloped path beside a sketched run rises evenly over all that it goes on in.
static void appendContinuations(const StairsElement& stairs, SupportParents& parents) {
  for (const ElementId id : stairs.getStairsRunsAndLandings())
    if (const auto* component = stairs.getOther<StairsRunAndLanding>(id))
      parents.kinds(id, {StairsComponentAtom::joins, StairsComponentAtom::stringerOverrides})
          .step(component->getSupportPathGStep());
}

void StairsSupportPathCurveLoopGStep::addParents(const StairsSupport& support, SupportParents& parents) const {
  namespace Section = SupportTypeParameter;
  namespace Stairs = StairsTypeParameter;
  const StairsRunAndLanding& host = *support.getHostComponent();
  const StairsSupportType& type = *support.getStairsSupportType();
  const ElementId stairsTypeId = host.getStairs()->getTypeId();
  parents.kinds(support.getId(), {SupportAtom::orphanRemoval, AtomKind::type})
      .parameters(support.getId(), {SupportParameter::horizontalOffset, SupportParameter::verticalOffset,
                                    SupportParameter::typeOverridden})
      .parameters(type.getId(), {Section::width, Section::totalDepth, Section::structuralDepthOnRun,
                                 Section::structuralDepthOnLanding, Section::sectionProfile, Section::flipProfile,
                                 Section::topsideSurface})
      .kinds(type.getSupportProfileTypeId(), {AtomKind::element})
      .kinds(host.getStairsId(), {AtomKind::type})
      .kinds(host.getId(), {AtomKind::solidsDone, StairsComponentAtom::stringerOverrides})
      .step(host.getSupportPathGStep());
  switch (support.getSideIdxFromUserPerspective()) {
    case 0:
      parents.parameters(stairsTypeId, {Stairs::leftSupportStyle, Stairs::leftSupportType});
      break;
    case 1:
      parents.parameters(stairsTypeId, {Stairs::rightSupportStyle, Stairs::rightSupportType});
      break;
    default:
      parents.parameters(stairsTypeId, {Stairs::hasIntermediateSupport, Stairs::intermediateSupportType})
          .step(host.getGeomSteps().find<StairsRunIntermediateSupportPathGStep>());
  }
  if (const auto* landing = as<StairsLanding>(&host))
    parents.step(landing->getLandingRiserRecognitionGStep());
  else
    parents.parameters(host.getTypeId(), {RunTypeParameter::riserIsSlanted, RunTypeParameter::riserThickness,
                                          TreadParameter::nosingLength, TreadParameter::treadThickness});
  if (const auto* run = as<StairsRun>(&host); run && run->isSketchedRun() && support.isSideSupport())
    appendContinuations(*host.getStairs(), parents);
}

// How an end is cut rests on the short supports there and on the one behind them, on their joins and paths.
static void appendNeighbours(const StairsSupport& support, int end, SupportParents& parents) {
  using namespace SupportAtom;
  const auto add = [&](const StairsSupport& neighbour) {
    parents.kinds(neighbour.getId(), {shortness, isShort, endJoins, joinedSupports})
        .step(neighbour.getSupportPathCurveLoopGStep());
  };
  Arr<ElementId> skipped;
  const JoinedSupport joined = support.getNonShortJoinedSupportAtEnd(end, &skipped);
  for (const ElementId id : skipped) add(*support.getOther<StairsSupport>(id));
  if (joined) add(*joined.support);
}

// Whatever changes the path or the section comes by the step of the path.
void StairsSupportBaseGStep::addParents(const StairsSupport& support, SupportParents& parents) const {
  using namespace SupportAtom;
  parents.kinds(support.getId(), {endJoins, orphanRemoval, isShort, shortness})
      .step(support.getSupportPathCurveLoopGStep())
      .parameters(support.getId(), {SupportParameter::lowerEndCut, SupportParameter::upperEndCut})
      .parameters(support.getTypeId(), {SupportTypeParameter::material})
      .kinds(support.getHostCompId(), {AtomKind::solidsDone2});
  // A free end is cut here, and a landing's carriage keeps clear of the riser between it and the run's.
  for (const int end : {0, 1}) appendNeighbours(support, end, parents);
}

void StairsSupportJoinEndGStep::addParents(const StairsSupport& support, SupportParents& parents) const {
  using namespace SupportAtom;
  parents.kinds(support.getId(), {orphanRemoval, endJoins, shortness, joinedSupports})
      .step(support.getSupportBaseGStep());
  if (const StairsSupport* joined = support.getNonShortJoinedSupportAtEnd(m_joinEnd).support)
    parents.step(joined->getSupportBaseGStep());
  for (const int end : {0, 1})
    if (end == m_joinEnd || support.isLandingSupport()) appendNeighbours(support, end, parents);
  // That of a run gives way to all beside which it turns back.
  if (!support.isLandingSupport())
    for (const JoinedSupport& at : support.getStoredRow(m_joinEnd))
      parents.kinds(at.support->getId(), {isShort}).step(at.support->getSupportPathCurveLoopGStep());
}

void StairsSupportCutByHostFillerGStep::addParents(const StairsSupport& support, SupportParents& parents) const {
  for (const auto& [host, end] : getHostsBeyond(support)) parents.kinds(host->getId(), {AtomKind::solidsDone2});
  if (support.isMiddleSupport())
    parents.parameters(support.getHostComponent()->getTypeId(), {RunTypeParameter::hasRiser});
}

void StairsSupportTrimByPlaneGStep::addParents(const StairsSupport& support, SupportParents& parents) const {
  parents.parameters(support.getId(), {SupportParameter::trimAtUpper})
      .kinds(support.getHostStairsId(), {StairsAtom::elevationSpan, AtomKind::groupMembers});
  const auto* run = as<StairsRun>(support.getHostComponent());
  if (!run) return;
  parents.kinds(run->getId(), {StairsComponentAtom::joins})
      .parameters(run->getId(), {RunParameter::extendBelowRiserBase, RunParameter::extendBelowTreadBase,
                                 RunParameter::beginWithRiser});
  // It may reach down to the underside of its landing.
  if (const StairsLanding* below = run->getLogicJoinedLanding(StairsComponentLogicJoinEndType::ET_RunStart))
    parents.kinds(below->getId(), {AtomKind::type})
        .parameters(below->getTypeId(), {LandingTypeParameter::thickness, LandingTypeParameter::sameTreadAsRun,
                                         TreadParameter::treadThickness});
}

void StairsSupportSide3DBoundaryCurveGStep::addParents(const StairsSupport& support, SupportParents& parents) const {
  using namespace SupportAtom;
  parents.kinds(support.getId(), {endJoins, orphanRemoval, shortness, isShort})
      .step(support.getSupportBaseGStep())
      .step(support.getSupportJoinEndGStep(0))
      .step(support.getSupportJoinEndGStep(1));
}

// -- Curves and faces beside the solid

void StairsSupportPathCurveLoopGStep::getNonBRepGeomPtrs(Arr<const GNode*>& nodes) const {
  nodes.clear();
  const StairsSupport* support = getSupport();
  if (!support || !support->getSupportPathCurveLoop()) return;
  appendCurves(nodes, support->getSupportPathCurveLoop());
  for (const int side : {0, 1}) appendNode(nodes, support->getSideRefFace(side));
}

void StairsSupportSide3DBoundaryCurveGStep::getNonBRepGeomPtrs(Arr<const GNode*>& nodes) const {
  nodes.clear();
  if (const StairsSupport* support = getSupport())
    for (int side = 0; side < SupportBoundary::Total; ++side)
      appendCurves(nodes, support->getBoundaryCurveLoop3d(side));
}

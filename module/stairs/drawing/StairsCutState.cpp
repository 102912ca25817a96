// Where a plan cuts a stairs.
#include "Lumora/GNode.h"
#include "Velkin/DBViewPlan.h"
#include "frame/Warn.h"
#include "stairs/drawing/PlanCut.h"
#include "stairs/drawing/StairsGRepGenerator.h"
#include "stairs/element/StairsElement.h"
#include "stairs/multistory/MultistoryStairsMembership.h"

// Two cases give null: a stairs without a geometry accessor, and a floor plan whose view object is
// not a DBViewPlan. The second is tested here because the constructor would return early for such
// a view and leave the cut at its defaults, height 0 and NotDrawn.
Owner<StairsGRepGenerator> StairsGRepGenerator::createForStairs(const Element& stairs, const DBView& view) {
  Owner<StairsGeomAccessor> accessor = StairsGeomAccessor::create(&stairs);
  if (!accessor) return warnAnd("Cannot get stair geometry information", nullptr, 5);
  if (view.getKind() == DBViewKind::FloorPlan && !as<DBViewPlan>(&view))
    return warnAnd("cannot initialize correct view condition and cut height.", nullptr);
  return makeOwner<StairsGRepGenerator>(std::move(accessor), view);
}

// The base class is initialised before m_stairs, so the parameter still owns the accessor when the
// element id is read from it.
StairsGRepGenerator::StairsGRepGenerator(Owner<StairsGeomAccessor> stairs, const DBView& view)
    : StairsGRepGeneratorBase(view, stairs->getStairsElement().getId()), m_stairs(std::move(stairs)) {
  const auto* plan = as<DBViewPlan>(&view);
  if (!plan) return;
  // A plan of the ceiling cuts nothing, but shows the instance that it looks up at.
  const PlanCut cut = findPlanCut(*plan, m_stairs->getStairsElement());
  // The steps build on one another: the instance is found from the height, the condition from the
  // instance, and the marks from all three.
  m_cutHeight = cut.cutElevation;
  computeCutInstanceIndex();
  if (!isPlanView()) {
    // For a ceiling plan the height has served its purpose once the instance is found. The
    // condition stays NotDrawn and no run gets a mark.
    m_cutHeight = 0;
    return;
  }
  m_cutCondition = computeCutCondition(*plan, cut.condition);
  createRunCutMarks();
}

// Finds the highest instance whose base the cut has reached. The walk stops at the first base that
// it has not, so the instances must come in rising order. With bases at 0, 10 and 20 and a cut at
// 14, instance 1 is taken, as 14 - 10 is above the margin and 14 - 20 is not. A cut at exactly 10
// gives 1 for a repeated stairs but 0 for instances on levels.
void StairsGRepGenerator::computeCutInstanceIndex() {
  if (MultistoryStairsMembership::isAMember(&m_stairs->getStairsElement()) && !m_stairs->getLevelsOfInstances().empty())
    for (const ElementId level : m_stairs->getSortedLevelsOfInstances(true)) {
      InstanceLevel& instance = m_instanceLevels.emplace_back();
      instance.tag = m_stairs->getGTagOfInstanceOnLevel(level, &instance.offset);
    }
  const int count = hasInstanceLevels() ? static_cast<int>(m_instanceLevels.size()) : m_stairs->getNumberOfStories();
  const auto startOf = [&](int i) { return hasInstanceLevels() ? getInstanceOffset(i) : i * m_stairs->getHeight(); };
  // On a joint the upper storey of a repeated stairs is cut, and of several instances the lower one shows whole.
  const double margin = hasInstanceLevels() ? almostZero : -almostZero;
  while (m_cutInstance + 1 < count && measureCutAbove(startOf(m_cutInstance + 1)) > margin) ++m_cutInstance;
}

double StairsGRepGenerator::measureCutAbove(double instanceOffset) const {
  return m_cutHeight - (m_stairs->getBottomElevation() + instanceOffset);
}

// Turns the condition of the view into what is drawn. The cases that break out do cross the cut,
// and the last line then decides whether the storey beneath shows as well.
CutCondition StairsGRepGenerator::computeCutCondition(const DBViewPlan& plan, ViewCondition condition) const {
  switch (condition) {
    case ViewCondition::BelowPrimaryRange:
      return CutCondition::WhollyBelow;
    case ViewCondition::BelowCutPlane: {
      // Adding the offset brings the top of the stairs to the instance that is cut. With a top at
      // 10 and an offset of 10, a cut at 21 leaves that instance whole, and one at 18 goes on to
      // the end.
      const double offset = hasInstanceLevels() ? getInstanceOffset(m_cutInstance) : 0;
      if (m_cutHeight - (m_stairs->getTopComponentElevation() + offset) >= almostZero) return CutCondition::WhollyBelow;
      break;
    }
    case ViewCondition::Cut:
      if (hasInstanceLevels()) return computeCutConditionOnLevels(plan);
      if (m_cutHeight - m_stairs->getBottomComponentElevation() <= almostZero) return CutCondition::NotDrawn;
      break;
    case ViewCondition::NotShown:
    case ViewCondition::Above:
      return CutCondition::NotDrawn;
  }
  // CutAboveInstance lowers getLowestDrawnInstance by one, so that the storey beneath is drawn
  // too. Instances on levels arrive here from BelowCutPlane alone and get Cut.
  return m_cutInstance > 0 && !hasInstanceLevels() ? CutCondition::CutAboveInstance : CutCondition::Cut;
}

CutCondition StairsGRepGenerator::computeCutConditionOnLevels(const DBViewPlan& plan) const {
  const bool cutsAnInstance = std::ranges::any_of(m_instanceLevels, [&](const InstanceLevel& instance) {
    return passesThroughStorey(measureCutAbove(instance.offset), m_stairs->getHeight());
  });
  const double offset = getInstanceOffset(m_cutInstance);
  // The cut lies in no storey, so the stairs shows whole if its top is less than 4 feet below the
  // level of the plan. With the level at 22 and the top at 20 it is drawn, with the level at 25 it
  // is not. A top above the level gives a negative distance and is drawn as well.
  if (!cutsAnInstance) {
    constexpr double depthOfView = 4;  // feet below the level
    const double belowLevel = plan.getLevelElevation_() - (offset + m_stairs->getTopComponentElevation());
    return belowLevel < depthOfView ? CutCondition::WhollyBelow : CutCondition::NotDrawn;
  }
  // The instance beneath counts only if the cut one starts where its components end. With
  // components 10 high, offsets of 10 and 20 join, while 10 and 25 leave a gap and give a plain
  // Cut.
  const bool standsOnAnother = m_cutInstance > 0 && doublesAlmostEqual(offset - getInstanceOffset(m_cutInstance - 1),
                                                                       m_stairs->getComponentsHeight());
  return standsOnAnother ? CutCondition::CutAboveInstance : CutCondition::Cut;
}

void StairsGRepGenerator::createRunCutMarks() {
  if (m_cutCondition == CutCondition::WhollyBelow) return;
  // Runs are measured in the elevations of the stairs itself, so the offset of the instance is
  // taken off the height of the view: 14 becomes 4 for an instance at 10.
  const double cutHeight = m_cutHeight - getInstanceOffset(m_cutInstance);
  for (const RunGeomInfo* run : m_stairs->getRunGeomInfos()) {
    Owner<CutMark> mark = CutMark::create(getView(), cutHeight, *run, *m_stairs);
    // A run is kept if it spans the whole height of its mark, within the tolerance. For a mark
    // from 4 to 4.5, a run from 0 to 5 stays, but one that starts at 4.5 or ends at 4.2 is passed
    // over.
    if (!mark || run->getBottomElevation() >= mark->getBottomCutElevation() + almostZero ||
        run->getTopElevation() <= mark->getTopCutElevation() - almostZero)
      continue;
    // Supports of the landings joined to this run go into its intersections too, which is how
    // findCutRunAlong later gets from such a support to the run.
    Arr<const SupportGeomInfo*> ofLandings;
    for (const LandingGeomInfo* landing : m_stairs->getLandingGeomInfos())
      if (std::ranges::count(landing->getLogicJoinedElemIds(), run->getElementId()))
        std::ranges::copy(landing->getSupportGeomInfos(), std::back_inserter(ofLandings));
    auto intersections = makeOwner<CutMarkRunBoundaryIntersectionInfo>(*run, *mark, ofLandings);
    // Mark and intersections enter the map together, so an entry has both, and findCutRunAlong can
    // use the intersections without a null check.
    m_cutRuns[run->getElementId()] = {std::move(mark), std::move(intersections)};
  }
}

// -- Questions

const CutMark* StairsGRepGenerator::findCutMark(ElementId runId) const {
  const auto found = m_cutRuns.find(runId);
  return found == m_cutRuns.end() ? nullptr : found->second.mark.get();
}

const CutMarkRunBoundaryIntersectionInfo* StairsGRepGenerator::findCutMarkIntersectionInfo(ElementId runId) const {
  const auto found = m_cutRuns.find(runId);
  return found == m_cutRuns.end() ? nullptr : found->second.intersections.get();
}

// A support of a run answers for that run alone, with null if it is not cut. For a support of a
// landing, the first cut run in the order of the ids that has taken it in is used.
const CutMarkRunBoundaryIntersectionInfo* StairsGRepGenerator::findCutRunAlong(const SupportGeomInfo& support) const {
  const ElementId hostId = support.getHostComponent()->getId();
  if (m_stairs->findRunGeomInfo(hostId)) return findCutMarkIntersectionInfo(hostId);
  for (const auto& [id, cutRun] : m_cutRuns)
    if (cutRun.intersections->hasSupportOfLanding(support.getElementId())) return cutRun.intersections.get();
  return nullptr;
}

// An elevation right at the cut does not count as below it. With a cut at 14 and an instance at
// 10, elevation 3 is below and 4 is not.
bool StairsGRepGenerator::isBelowCutHeightInInstance(double elevation, int instance) const {
  if (getView().getKind() == DBViewKind::CeilingPlan) return false;
  return m_cutCondition == CutCondition::WhollyBelow ||
         m_cutHeight - almostZero > getInstanceOffset(instance) + elevation;
}

bool StairsGRepGenerator::isBelowCutLine(double elevation, int instance) const {
  if (instance < getLowestDrawnInstance() || instance > m_cutInstance) return warnAnd("invalid parameter.", false);
  // Both instances are measured against the cut one, and the answer is reversed for the one
  // beneath, which fills what the other leaves open. With a cut at 14 and the cut instance at 10,
  // elevation 6 gives false for that instance and true for the one beneath.
  return isBelowCutHeightInInstance(elevation, m_cutInstance) == (instance == m_cutInstance);
}

// False for CutAboveInstance, where the instance beneath takes the place beyond the mark.
bool StairsGRepGenerator::drawsAboveCut() const {
  return m_cutCondition == CutCondition::Cut || getView().getKind() == DBViewKind::CeilingPlan;
}

int StairsGRepGenerator::getInstanceTag(int instance) const {
  return hasInstanceLevels() ? m_instanceLevels.at(static_cast<std::size_t>(instance)).tag : instance;
}

// Levels may lie at uneven distances, so their offsets are stored, while storeys repeat at the
// height of the components. An index outside the stored levels throws.
double StairsGRepGenerator::getInstanceOffset(int instance) const {
  if (hasInstanceLevels()) return m_instanceLevels.at(static_cast<std::size_t>(instance)).offset;
  return instance == 0 ? 0 : instance * m_stairs->getComponentsHeight();
}

void StairsGRepGenerator::moveToInstanceLevel(int instance, GNode* node) const {
  if (const double offset = getInstanceOffset(instance); node && offset != 0)
    node->transform({.origin = zAxis * offset});
}

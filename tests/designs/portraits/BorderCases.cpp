#include "designs/portraits/BorderCases.h"

#include "Lumora/CurveTools.h"
#include "Sorvik/FamilySymbol.h"
#include "Tarvek/Vectors.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/Transaction.h"
#include "Velkin/DBView3d.h"
#include "curves/DrawnCurves.h"
#include "designs/portraits/OpenBends.h"
#include "legacy/stairs/Stairs_Legacy.h"
#include "railing/baluster/TopRailTrimData.h"
#include "railing/element/BaseRailing.h"
#include "railing/host/SketchOnStairs.h"
#include "railing/path/RailingSweepInfo.h"
#include "railing/symbol/BaseRailingSym.h"
#include "railing/type/BalusterInfo.h"
#include "railing/type/BalusterPattern.h"
#include "railing/type/BaseRailingAttr.h"
#include "stairs/element/StairsElement.h"
#include "stairs/run/StairsRun.h"
#include "stairs/support/StairsSupport.h"
#include "stairs/support/StairsSupportUtils.h"
#include "sweep/StairsSweepPath.h"

namespace {
// From one arm of a branch over the landing to the other one: it has no lower end.
bool leadsDownAndUp(const BaseRailing& railing) {
  const StairsElement* stairs = railing.getHostingStairsElement();
  if (!stairs || !stairs->getStairsRailingPaths().isValidIndex(railing.getRegisteredLocation())) return false;
  const CurveLoop& path = *stairs->getStairsRailingPaths()[railing.getRegisteredLocation()];
  double lowest = HUGE_VAL;
  for (const Owner<GCurve>& curve : path.getCurveArray()) lowest = std::min(lowest, curve->getEnd(0).z);
  const double riser = stairs->getActualRiserHeight();
  return path.first()->getEnd(0).z > lowest + riser && path.getCurveArray().back()->getEnd(1).z > lowest + riser;
}
}  // namespace

BorderCases::BorderCases(const ADocument& document, const Trf& place, double moved, bool isForMirrorImage)
    : m_place(place), m_moved(moved), m_isForMirrorImage(isForMirrorImage) {
  const DBView3d view(const_cast<ADocument*>(&document));  // which it does not change
  for (const auto& [id, element] : document.elements())
    if (as<StairsElement>(element.get()) || as<Stairs_Legacy>(element.get()))
      std::ranges::move(collectShownBodies(view, *element), std::back_inserter(m_bodies));
  for (const ShownBody& body : m_bodies) m_treads.add(body);
  Trf toFrame = place;
  toFrame.invert();
  for (const StairsRun* run : document.all<StairsRun>())
    if (run->isWinderRun())
      for (Owner<GCurve>& curve : findOpenSupportPaths(*run, moved))
        m_openSupports.push_back({std::move(curve), run->getActualRunWidth() / 2});
  for (const StairsRun* run : document.all<StairsRun>())
    if (run->isSketchedRun())
      for (Owner<GCurve>& curve : findOpenSides(*run, moved))
        m_openSupports.push_back({std::move(curve), run->getActualRunWidth() / 2});
  for (const StairsSupport* support : document.all<StairsSupport>()) addTightSupport(*support);
  const std::unique_ptr<ADocument> copy = ADocument::fromBytes(document.toBytes());
  const Transaction trial(copy.get(), "supports that start elsewhere");  // is rolled back
  for (StairsSupport* support : copy->all<StairsSupport>()) addSupportOfOpenDepth(*support);
  for (const BaseRailing* railing : document.all<BaseRailing>()) {
    addTightSegments(*railing);
    addTurnsOfTopRail(*railing);
    for (const Owner<GCurve>& curve : findOpenBends(*railing, moved)) {
      const Outline box = curve->computeOwnOutline(toFrame);
      m_openBends.push_back({{atHeight(box.getMin(), 0), atHeight(box.getMax(), 0)},
                             SketchOnStairs::nosingSlack * railing->getHostingStairsElement()->getActualRiserHeight()});
    }
  }
}

// A short one leaves its room to its neighbours.
void BorderCases::addTightSupport(const StairsSupport& support) {
  if (!support.getSupportPathCurve()) return;
  std::vector<const StairsSupport*> row{&support};
  std::array<SupportCurveEnd, 2> beside;
  for (const int end : {0, 1})
    if (const JoinedSupport joined = support.getNonShortLogicJoinedSupportAtEnd(end);
        joined && joined.support->getSupportPathCurve()) {
      beside[end] = joined.support->getPathEnd(joined.end);
      row.push_back(joined.support);
    }
  const auto hasRoom = [&](double more) {
    std::array<Owner<GCurve>, 2> curves;
    std::array<SupportCurveEnd, 2> moved = beside;
    for (const int end : {0, 1})
      if (beside[end].curve) {
        curves[end] = beside[end].curve->copy();
        curves[end]->move(support.getPathEnd(end).planDirection() * (end ? more : -more));
        moved[end].curve = curves[end].get();
      }
    std::vector<SupportInRow> tried;
    if (moved[0].curve) tried.push_back({moved[0].opposite(), false});
    tried.push_back({support.getPathEnd(0)});
    if (moved[1].curve) tried.push_back({moved[1], false});
    return !StairsSupportUtils::findShortSupports(tried, false)[moved[0].curve ? 1 : 0];
  };
  if (hasRoom(m_moved) == hasRoom(-m_moved)) return;
  for (const StairsSupport* open : row) addOpenSupport(*open);
}

// A carriage is deeper where the tread below ends under it, and that may lie right at its start.
void BorderCases::addSupportOfOpenDepth(StairsSupport& support) {
  if (!support.getSupportPathCurve()) return;
  const Owner<CurveLoop> path = support.getSupportPathCurveLoop()->copy();
  const auto findDepthLacking = [&](double earlier) {
    Owner<CurveLoop> moved = path->copy();
    GCurve& curve = *moved->first();
    const double start = curve.getEndParam(0);
    curve.setEndParam(0, start - earlier / vecLength(curve.firstDerivative(start)));
    support.acquireSupportPathCurveLoop(std::move(moved));
    return StairsSupportUtils::computeDepthLackingUnderSteps(support);
  };
  if (!doublesAlmostEqual(findDepthLacking(m_moved), findDepthLacking(-m_moved))) addOpenSupport(support);
}

void BorderCases::addOpenSupport(const StairsSupport& support) {
  m_openSupports.push_back(
      {projectCurveOnToPlane(*support.getSupportPathCurve(), Plane()), support.getSectionBounds()->width()});
}

// The pattern begins anew on each segment, which may be a hair shorter than whole patterns are. Where a pattern is one
// tread, the rest of the segment is filled with as many of its balusters as fit.
void BorderCases::addTightSegments(const BaseRailing& railing) {
  const BaseRailingSym& symbol = *railing.getBaseRailingSym();
  OwnerArr<CurveLoop> loops;
  if (railing.getRailingPath(&loops, railing.getUseCurveLoopsFromSketch(), false, true) || loops.empty()) return;
  StairsSweepPath path(makeOwner<RailingSweepInfo>(symbol, railing.isPathCurveLoopClosed(loops[0].get())));
  path.appendCurveLoop(*loops[0]);
  if (path.offsetSegments(symbol.getBalusterOffset()) || path.trimSegments(false)) return;
  const BaseRailingAttr& type = *railing.getBaseRailingAttr();
  const Owner<BalusterPattern> pattern = type.getBalusterPatternCopy(&symbol);
  const bool beginsAtEitherEnd = m_isForMirrorImage && leadsDownAndUp(railing);
  std::vector<double> fitting{0};
  for (int i = 0; type.useBalusterPerTread(&symbol) && i < pattern->getBalusterCount(); ++i)
    fitting.push_back(pattern->getBalusterPosition(i, 0));
  for (const Owner<StairsSweepSegment>& segment : path.getSegments()) {
    const GCurve& curve = *segment->getFlatCurve();
    const auto isTight = [&](double rest) {
      const double excess = curve.approxLength() + vertexTolerance - rest;
      return std::abs(std::remainder(excess, pattern->getTotalPatternLength())) < m_moved;
    };
    if (beginsAtEitherEnd || std::ranges::any_of(fitting, isTight)) m_tightSegments.append(curve.copy());
  }
}

void BorderCases::addTurnsOfTopRail(const BaseRailing& railing) {
  const std::optional<TopRailShape> rail = TopRailShape::of(railing);
  if (!rail) return;
  if (railing.is9XRailing()) {
    for (const Owner<CurveLoop>& loop : rail->topLine)
      for (const Owner<GCurve>& curve : loop->getCurveArray())
        m_turnsOfTopRails.push_back({curve->getEnd(0), drawingTolerance});
    return;
  }
  const auto trim = TopRailTrimData::create(*rail);
  const Owner<BalusterPattern> pattern =
      railing.getBaseRailingAttr()->getBalusterPatternCopy(railing.getBaseRailingSym());
  for (const Owner<GCurve>& curve : rail->curvesInOrder)
    for (int i = 0; trim && isUprightLine(*curve) && i < pattern->getBalusterCount(); ++i)
      if (const auto* family = railing.getOther<FamilySymbol>(pattern->getBaluster(i)->getBalusterFamilyId()))
        m_turnsOfTopRails.push_back({curve->getEnd(0), trim->getBalusterReach(*family)});
}

bool BorderCases::isStep(const XYZ& foot) const {
  constexpr double hidden = 0.01;  // of a foot in its tread
  return m_treads.findNearest(foot, m_moved + drawingTolerance, foot.z - hidden, foot.z + hidden).has_value();
}

// Its foot is cut to slopes of up to 45 degrees.
bool BorderCases::isOnSupport(const XYZ& foot, double halfWidth) const {
  for (double angle = 0; angle < 2 * pi; angle += pi / 4) {
    const XYZ beside = foot + XYZ(std::cos(angle), std::sin(angle), 0) * (m_moved + drawingTolerance);
    for (const ShownBody& body : m_bodies)
      if (body.category == StairsCategory::supports.below &&
          std::ranges::any_of(body.findTops(beside), [&](double z) { return std::abs(z - foot.z) < halfWidth; }))
        return true;
  }
  return false;
}

bool BorderCases::areOfFoot(const Outline& baluster, const Outline& other) const {
  const XYZ middle = (baluster.getMin() + baluster.getMax()) / 2;
  const double halfWidth = middle.x - baluster.getMin().x;
  const auto isOfOne = [&](const Outline& either) {
    const XYZ foot = m_place.transformPoint(atHeight(middle, either.getMin().z));
    return isStep(foot) || isOnSupport(foot, halfWidth);
  };
  return isOfOne(baluster) && isOfOne(other);
}

bool BorderCases::isOfTop(const Outline& baluster) const {
  const XYZ middle = m_place.transformPoint((baluster.getMin() + baluster.getMax()) / 2);
  return std::ranges::any_of(m_turnsOfTopRails, [&](const Turn& turn) {
    return std::abs(vecLength2d(middle - turn.place) - turn.reach) < m_moved;
  });
}

bool BorderCases::isOfNumber(const Outline& baluster) const {
  const XYZ middle = m_place.transformPoint((baluster.getMin() + baluster.getMax()) / 2);
  return std::ranges::any_of(m_tightSegments, [&](const Owner<GCurve>& curve) {
    return curve->closestPoint(atHeight(middle, curve->getEnd(0).z), false).distance < m_moved + vertexTolerance;
  });
}

bool BorderCases::isOfOpenPath(const Outline& support) const {
  const XYZ middle = m_place.transformPoint((support.getMin() + support.getMax()) / 2);
  return std::ranges::any_of(m_openSupports, [&](const OpenSupport& open) {
    return open.path->closestPoint(atHeight(middle, 0), false).distance < open.reach;
  });
}

double BorderCases::getSlackOfBend(const Outline& part) const {
  constexpr double aside = 0.25;  // of its sketch
  const Outline plan(atHeight(part.getMin(), 0), atHeight(part.getMax(), 0));
  const auto bend = std::ranges::find_if(m_openBends, [&](const Bend& it) { return it.plan.intersects(plan, aside); });
  return bend == m_openBends.end() ? 0 : bend->slack;
}

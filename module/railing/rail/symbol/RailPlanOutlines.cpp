// The outlines in plan that the symbol of a rail keeps.
#include "Lumora/CurveTools.h"
#include "Orbisk/Plane.h"
#include "curves/BoundaryProjection.h"
#include "curves/CurveHistTypes.h"
#include "curves/CurveLoopUtils.h"
#include "curves/DrawnCurves.h"
#include "frame/Warn.h"
#include "railing/element/BaseRailing.h"
#include "railing/path/RailingSweepInfo.h"
#include "railing/path/RailingSweepPath.h"
#include "railing/rail/ContinuousRail.h"
#include "railing/rail/RailPathQueries.h"
#include "railing/rail/symbol/ContinuousRailGSteps.h"
#include "railing/rail/symbol/ContinuousRailSymbol.h"
#include "railing/railpath/RailJoint.h"
#include "railing/railpath/RailOutlines.h"
#include "railing/railpath/RailPathLoops.h"
#include "railing/symbol/BaseRailingSym.h"
#include "railing/type/ContinuousRailType.h"
#include "sweep/StairsSweepPath.h"

namespace {

struct OutlinePair {
  Owner<RailingCurveLoopData> inner, outer;  // both or none
};

// The path may lack a short curve at a bend, or reach it at two heights, where the mitres close the solid. In plan its
// neighbours meet there, too.
bool meetAtMitre(GCurve& before, GCurve& after, const ProfileBounds& profile) {
  const RailJoint joint(before, after);
  const std::array corners{joint.findMitredCorner(profile, 0), joint.findMitredCorner(profile, 1)};
  if (!corners[0] || !corners[1] || !joint.meetsWithin(profile)) return false;
  const double end = before.closestPoint(*corners[0], true).param, start = after.closestPoint(*corners[1], true).param;
  if (end <= before.getEndParam(0) || start >= after.getEndParam(1)) return false;
  before.setEndParam(1, end);
  after.setEndParam(0, start);
  return true;
}

OwnerArr<CurveLoop> getRailPathCurves(const ContinuousRail& rail, GeomGenerator& generator) {
  OwnerArr<CurveLoop> loops;
  if (getCurveLoopsFromCurves(rail.getPath(), loops) || loops.empty()) return {};
  addFilletsOfRail(rail, *rail.getType(), loops, &generator);
  const ProfileBounds profile = ProfileBounds::of(rail.getProfileLoop().get());
  for (int i = loops.count() - 1; i > 0; --i)
    if (meetAtMitre(*loops[i - 1]->last(), *loops[i]->first(), profile)) {
      mergeCurveLoopsInPlace(*loops[i], *loops[i - 1], false);
      loops.removeAt(i);
    }
  return rail.splitRailPathsForPlanView(loops);
}

// An upright arc could not be lengthened to a corner in plan: its chord stands for it.
Owner<GCurve> copyForPlan(const GCurve& curve) {
  const auto* arc = as<GArc>(&curve);
  if (!arc || !vecsAreOrthogonal(arc->getPlaneNormal(), zAxis)) return curve.copy();
  Owner<GCurve> chord = makeOwner<GLine>(curve.getEnd(0), curve.getEnd(1));
  chord->setId(curve.getId());
  return chord;
}

OutlinePair makeOutlinesOfLoop(const BaseRailingSym& symbol, const CurveLoop& loop, double width,
                               GeomGenerator& generator) {
  RailingSweepPath path(makeOwner<RailingSweepInfo>(symbol, !loop.isOpen(), true));
  for (const Owner<GCurve>& curve : loop.getCurveArray())
    if (Owner<GCurve> flat = projectCurveOnToPlane(*curve, Plane())) {
      StairsRailingGeometryUtils::flipCurveIfReversedInPlan(*curve, *flat);
      auto segment = makeOwner<RailingSweepSegment>(flat.get());
      segment->acquireOneSegmentProjectionData(
          makeOwner<RailingSweepSegment::Piece>(copyForPlan(*curve), nullptr, std::move(flat)));
      path.appendSweepSegment(std::move(segment));
    }
  if (path.getSegments().empty()) return warnAnd("Invalid RailingSweepPath.", OutlinePair());
  OutlinePair pair;
  StairsRailingGRepConstructionUtils::makeInnerAndOuterLoops(&generator, path, width / 2, -width / 2, pair.outer,
                                                             pair.inner, false);
  return pair;
}

// On stairs and ramps the outlines of an older railing lie at the height of its sketch, and store heights that are less
// by that of the rail.
struct HeightsV8X {
  double rail = 0, path = 0;
};

HeightsV8X getHeightsV8X(const ContinuousRail& rail, const BaseRailing& railing) {
  if (!isWholeStairsOrRampHost(*RailingHostHelper::create(&railing))) return {};
  OwnerArr<CurveLoop> path;
  railing.getRailingPath(&path, railing.getUseCurveLoopsFromSketch(), false, true);
  return {rail.getHeightAboveRailingPath(), path.empty() ? warnAnd("Empty railing path curves.", 0.0)
                                                         : StairsGRepUtils::getCurveLoopHeight(*path.front())};
}

OutlinePair makeOutlinesOfLoopV8X(const BaseRailingSym& symbol, const CurveLoop& loop, double width,
                                  const HeightsV8X& heights, GeomGenerator& generator) {
  Arr<int> projected;
  CurveLoop plan;
  OwnerArr<GCurve> curves;
  Arr<const GCurve*> seen;  // the upright pieces at the joints of a rail are not
  for (const Owner<GCurve>& curve : loop.getCurveArray())
    if (!isUprightLine(*curve)) {
      seen.append(curve.get());
      curves.append(copyForPlan(*curve));
    }
  plan.getCurveArray() = projectBoundaryCurvesToSketchPlane(curves, Plane(), &projected);
  if (plan.isEmpty()) return warnAnd("Invalid rail path curves pair.", OutlinePair());
  plan.updateOpenStatus();
  StairsSweepPath path(makeOwner<RailingSweepInfo>(symbol, !plan.isOpen(), true));
  RailingSweepInfo::of(path).keepToHost();  // the rail is smoothed already
  for (int i = 0; i < plan.numCurves(); ++i) {
    const auto [start, end] = seen[projected[i]]->getEnds();
    path.appendSegmentWithHeights(*plan.getCurve(i), {start.z - heights.rail, end.z - heights.rail});
  }
  OutlinePair pair;
  if (!StairsRailingGRepConstructionUtils::makeInnerAndOuterLoopsV8X(&generator, path, width / 2, -width / 2,
                                                                     pair.outer, pair.inner, false))
    for (auto* outline : {&pair.inner, &pair.outer})
      StairsGRepUtils::moveCurveLoopToElevation((*outline)->m_loop.get(), heights.path);
  return pair;
}

}  // namespace

void ContinuousRailSymbol::createGRepLoopsForPlanView() {
  const ContinuousRail* rail = getHostElement();
  if (!rail) return warn("Cannot get rail.");
  if (!rail->getType()) return warn("Cannot get rail type.");
  const BaseRailing* railing = rail->getRailing();
  if (!railing) return warn("Empty host railing.");
  if (!railing->getBaseRailingAttr()) return warn("Cannot get railing type.");
  const BaseRailingSym* symbol = railing->getBaseRailingSym();
  if (!symbol || symbol->getBaseRailing() != railing) return warn("Cannot get host railing symbol");
  GeomGenerator* generator = getGeomStepsForWrite().find<ContinuousRailGStep>();
  if (!generator) return warn("Invalid GeomGenerator.");

  const double width = ProfileBounds::of(rail->getType()->getProfileLoop().get()).width();
  const auto older = railing->is9XRailing() ? std::nullopt : std::optional(getHeightsV8X(*rail, *railing));
  m_GRepLoops.clear();
  for (const Owner<CurveLoop>& loop : getRailPathCurves(*rail, *generator)) {
    OutlinePair pair = older ? makeOutlinesOfLoopV8X(*symbol, *loop, width, *older, *generator)
                             : makeOutlinesOfLoop(*symbol, *loop, width, *generator);
    if (!pair.inner) continue;
    m_GRepLoops.append(std::move(pair.inner));
    m_GRepLoops.append(std::move(pair.outer));
  }
}

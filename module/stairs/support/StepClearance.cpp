// How deep a carriage runs under the steps that are cut out of it.
#include "Orbisk/Relations.h"
#include "curves/DrawnCurves.h"
#include "stairs/element/StairsElement.h"
#include "stairs/run/StairsRun.h"
#include "stairs/support/StairsSupport.h"
#include "stairs/support/StairsSupportCell.h"
#include "stairs/support/StairsSupportType.h"
#include "stairs/support/StairsSupportUtils.h"

namespace {

// The steps of a run as what runs under them meets them.
struct Steps {
  struct Riser {
    Owner<GCurve> curve;  // a piece of it, in plan
    double notchHeight;   // where its back meets the tread below
  };
  std::vector<Riser> risers;
  double riserHeight, rearOffset, width;

  explicit Steps(const StairsRun& run)
      : riserHeight(run.getActualRiserHeight()),
        rearOffset(run.computeTreadRearOffset()),
        width(run.getActualRunWidth()) {
    constexpr double margin = 1e-3;  // the side of a carriage may lie along the ends of the risers
    const OwnerArr<CurveLoop> lines = run.getOrderedRisers();
    for (int i = 1; i < lines.count(); ++i) {  // no tread ends at the first one
      const double notchHeight = run.getHeightAtRiserNew(i) - riserHeight - run.getTreadThickness();
      for (const Owner<GCurve>& piece : lines[i]->getCurveArray()) {
        Owner<GCurve> curve = piece->copy();
        curve->move(zAxis * -curve->getEnd(0).z);
        if (piece.get() == lines[i]->first()) curve->setEndParam(0, curve->getEndParam(0) - margin);
        if (piece.get() == lines[i]->last()) curve->setEndParam(1, curve->getEndParam(1) + margin);
        risers.push_back({std::move(curve), notchHeight});
      }
    }
  }
};

// A place where the underside of the steps rises, by its normalised parameter on an edge.
struct Notch {
  double part, height;
};

// Beyond the ends of the edge the support goes on straight.
std::vector<Notch> findNotches(const GCurve& flatEdge, const Steps& steps) {
  const double length = flatEdge.approxLength();
  std::vector<Notch> notches;
  const auto addAlong = [&](const GCurve& curve, double start) {
    const Interval range = curve.getEndParams();
    for (const Steps::Riser& riser : steps.risers) {
      const CurveMeetings meetings = intersectCurves(curve, *riser.curve);
      for (std::size_t i = 0; i < meetings.points.size(); ++i) {
        const XYZ ahead = curve.unitTangent(meetings.paramsA[i]), along = riser.curve->unitTangent(meetings.paramsB[i]);
        if (findDrawnSense(ahead, along, riser.curve->approxLength())) continue;  // one that ends beside the edge
        const double way = (meetings.paramsA[i] - range.start) / range.length() * curve.approxLength() +
                           steps.rearOffset / std::abs(vecCross2d(ahead, along));
        notches.push_back({start + way / length, riser.notchHeight});
      }
    }
  };
  const XYZ before = flatEdge.unitTangent(0, true) * steps.width, after = flatEdge.unitTangent(1, true) * steps.width;
  addAlong(GLine(flatEdge.getEnd(0) - before, flatEdge.getEnd(0)), -steps.width / length);
  addAlong(flatEdge, 0);
  addAlong(GLine(flatEdge.getEnd(1), flatEdge.getEnd(1) + after), 1);
  std::ranges::sort(notches, {}, &Notch::part);
  // Where treads end in one point, a step may begin behind a higher one, and lies within that.
  double highest = -HUGE_VAL;
  std::erase_if(notches, [&](const Notch& notch) {
    return notch.height < std::exchange(highest, std::max(highest, notch.height));
  });
  return notches;
}

// How far an edge of the underside rises above the steps, between these lengths from its start and its end.
double findHighestRise(const GCurve& edge, double depth, const Steps& steps, const std::array<double, 2>& beyond) {
  const auto* helix = as<GCylindricalHelix>(&edge);
  Owner<GCurve> flat = helix ? projectCylindricalHelixOntoBasePlane(*helix) : nullptr;
  if (flat)
    flat->move(zAxis * -flat->getEnd(0).z);
  else
    flat = makeOwner<GLine>(atHeight(edge.getEnd(0), 0), atHeight(edge.getEnd(1), 0));
  const std::vector<Notch> notches = findNotches(*flat, steps);
  if (notches.empty()) return -1e9;

  const double length = flat->approxLength(), start = -beyond[0] / length, end = 1 + beyond[1] / length,
               hair = drawingTolerance / length;
  const auto heightAt = [&](double part) { return std::lerp(edge.getEnd(0).z, edge.getEnd(1).z, part) - depth; };
  double highest = -1e9, last = notches.front().height;
  for (const Notch& notch : notches) {
    if (notch.part > end + hair) break;
    if (notch.part > start - hair) highest = std::max(highest, heightAt(notch.part) - notch.height);
    last = notch.height + steps.riserHeight;
  }
  return std::max(highest, heightAt(end) - last);
}

// How far the body of a support reaches beyond an end of its path: at a corner to the near or the far side of the next
// one, elsewhere not.
Interval findLengthsBeyond(const StairsSupport& support, const ProfileBounds& body, int end) {
  const GCurve& path = *support.getSupportPathCurve();
  const GCurve* next = support.getHostComponent()->getAdjacentSupportPathCurve(support.getHostRefCrvTag(), end);
  if (!next || support.isMiddleSupport()) return {};
  const SupportCurveEnd own{&path, end}, other{next, 1 - end};
  if (!StairsSupportUtils::formCorner(own, other)) return {};
  const double away = vecDot(own.planDirection(), vecCross(other.planDirection(), zAxis)) * (end ? 1 : -1);
  const auto [near, far] = std::minmax({body.minX / away, body.maxX / away});
  return {near, far};
}

}  // namespace

double StairsSupportUtils::computeDropToTreads(const StairsRun& run, const GLine& top, double depth) {
  const Steps steps(run);
  const GLine flat(atHeight(top.getEnd(0), 0), atHeight(top.getEnd(1), 0));
  const double toTread = steps.riserHeight + run.getTreadThickness(), toRiser = steps.rearOffset / flat.approxLength();
  double above = findHighestRise(top, depth, steps, {}), below = -1e9;
  for (const Notch& notch : findNotches(flat, steps))
    if (const double riser = notch.part - toRiser; riser > 0 && riser < 1)
      below = std::max(below, notch.height + toTread - std::lerp(top.getEnd(0).z, top.getEnd(1).z, riser));
  return std::max(0., std::min(above, (above - below) / 2));
}

double StairsSupportUtils::computeDepthLackingUnderSteps(const StairsSupport& support) {
  const auto* run = as<StairsRun>(support.getHostComponent());
  const StairsSupportType* type = support.getStairsSupportType();
  const GCurve* path = support.getSupportPathCurve();
  if (!run || !(run->isWinderRun() || run->isSketchedRun()) || !type || !path ||
      (!support.isOpenCarriage() && !support.isMiddleSupport()))
    return 0;
  const ProfileBounds body = getSupportBounds(support.getSideIdxFromInternalPerspective(), support.isOpenCarriage(),
                                              type->getWidth(), type->getTotalDepth());
  const auto* line = as<GLine>(path);
  const double scale = (support.getSupportCell() ? support.getSupportCell()->getProfileLoopScaleFactor() : 1) /
                       (line ? std::cos(getLineSlopeAngle(*line)) : 1);

  const Steps steps(*run);
  // Of two carriages at a corner the lower one runs through. At the top of the run it goes on to the next treads.
  const std::array toSides{findLengthsBeyond(support, body, 0), findLengthsBeyond(support, body, 1)};
  const bool isTopOfRun = run->getAdjacentSupportGeomRefTag(support.getHostRefCrvTag(), 1) < 0;
  const std::array beyond{toSides[0].start, isTopOfRun ? steps.rearOffset : toSides[1].end};
  double rise = -1e9;
  for (const double offset : {body.minX, body.maxX})
    if (const Owner<GCurve> edge = path->offset(offset))
      rise = std::max(rise, findHighestRise(*edge, body.height() * scale, steps, beyond));
  return std::max(0., rise + type->getStructuralDepthOnRun() / 2) / scale;
}

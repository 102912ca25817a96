// How deep a carriage runs under the steps that are cut out of it.
#include "Orbisk/Relations.h"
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
    GLine line;          // in plan
    double notchHeight;  // where its back meets the tread below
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
      GLine line(atHeight(lines[i]->first()->getEnd(0), 0), atHeight(lines[i]->last()->getEnd(1), 0));
      line.boundCurve(line.getEndParam(0) - margin, line.getEndParam(1) + margin);
      risers.push_back({line, run.getHeightAtRiserNew(i) - riserHeight - run.getTreadThickness()});
    }
  }
};

// A place where the underside of the steps rises, by its normalised parameter on an edge.
struct Notch {
  double part, height;
  double riser;  // the line in front of it
};

std::vector<Notch> findNotches(const GCurve& flatEdge, const Steps& steps) {
  const double length = flatEdge.approxLength();
  Owner<GCurve> carrier = flatEdge.copy();
  const double beyond = as<GArc>(carrier.get()) ? pi / 2 : steps.width;
  for (const int end : {0, 1}) carrier->setEndParam(end, flatEdge.getEndParam(end) + (end ? beyond : -beyond));
  std::vector<Notch> notches;
  for (const Steps::Riser& riser : steps.risers)
    for (const XYZ& point : intersectCurves(*carrier, riser.line).points) {
      const double part = flatEdge.invertPoint(point);
      const double across = std::abs(vecCross2d(flatEdge.unitTangent(part, true), riser.line.getDirVec()));
      if (across > almostZero) notches.push_back({part + steps.rearOffset / across / length, riser.notchHeight, part});
    }
  std::ranges::sort(notches, {}, &Notch::part);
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

  const double length = flat->approxLength(), start = -beyond[0] / length, end = 1 + beyond[1] / length;
  const auto heightAt = [&](double part) { return std::lerp(edge.getEnd(0).z, edge.getEnd(1).z, part) - depth; };
  double highest = -1e9, last = notches.front().height;
  for (const Notch& notch : notches) {
    if (notch.part > end + almostZero) break;
    if (notch.part > start - almostZero) highest = std::max(highest, heightAt(notch.part) - notch.height);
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
  const XYZ right = vecCross(own.planDirection(), zAxis);
  const double away = vecDot(own.planDirection(), vecCross(other.planDirection(), zAxis)) * (end ? 1 : -1);
  constexpr double noCorner = 0.1;
  if (std::abs(away) < noCorner) return {};
  const double inset = vecDot(own.point() - support.getSupportHostRefCrv()->getEnd(end), right);
  const auto [near, far] = std::minmax({(inset + body.minX) / away, (inset + body.maxX) / away});
  return {near, far};
}

// Where a riser stands at the upper end of a path, the next tread begins beyond it.
bool endsBeforeNextTread(const GCurve& path, const Steps& steps) {
  const auto* line = as<GLine>(&path);
  if (!line) return false;
  const GLine flat(atHeight(line->getEnd(0), 0), atHeight(line->getEnd(1), 0));
  const double length = flat.approxLength();
  return std::ranges::any_of(findNotches(flat, steps), [&](const Notch& notch) {
    return (notch.riser - 1) * length < vertexTolerance && (notch.part - 1) * length > -leastSupportContact;
  });
}

}  // namespace

StepClearance StairsSupportUtils::computeStepClearance(const StairsSupport& support) {
  const auto* run = as<StairsRun>(support.getHostComponent());
  const StairsSupportType* type = support.getStairsSupportType();
  const GCurve* path = support.getSupportPathCurve();
  if (!run || !(run->isWinderRun() || run->isSketchedRun()) || !type || !path ||
      (!support.isOpenCarriage() && !support.isMiddleSupport()))
    return {};
  const ProfileBounds body = getSupportBounds(support.getSideIdxFromInternalPerspective(), support.isOpenCarriage(),
                                              type->getWidth(), type->getTotalDepth());
  const auto* line = as<GLine>(path);
  const double scale = (support.getSupportCell() ? support.getSupportCell()->getProfileLoopScaleFactor() : 1) /
                       (line ? std::cos(getLineSlopeAngle(*line)) : 1);

  const Steps steps(*run);
  // Of two supports at a corner the upper one runs through, unless the lower one has to reach the next tread.
  const std::array toSides{findLengthsBeyond(support, body, 0), findLengthsBeyond(support, body, 1)};
  const bool mustReachOn = toSides[1].length() > almostZero && endsBeforeNextTread(*path, steps);
  const std::array beyond{toSides[0].end, mustReachOn ? toSides[1].end : toSides[1].start};
  double rise = -1e9;
  for (const double offset : {body.minX, body.maxX})
    if (const Owner<GCurve> edge = path->offset(offset))
      rise = std::max(rise, findHighestRise(*edge, body.height() * scale, steps, beyond));
  return {std::max(0., rise + type->getStructuralDepthOnRun() / 2) / scale, mustReachOn};
}

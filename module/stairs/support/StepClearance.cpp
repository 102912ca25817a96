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
  double riserHeight, rearOffset;

  explicit Steps(const StairsRun& run)
      : riserHeight(run.getActualRiserHeight()), rearOffset(run.computeTreadRearOffset()) {
    constexpr double margin = 1e-3;  // the side of a carriage may lie along the ends of the risers
    const OwnerArr<CurveLoop> lines = run.getOrderedRisers();
    for (int i = 1; i < lines.count(); ++i) {  // no tread ends at the first one
      GLine line(atHeight(lines[i]->first()->getEnd(0), 0), atHeight(lines[i]->last()->getEnd(1), 0));
      line.boundCurve(line.getEndParam(0) - margin, line.getEndParam(1) + margin);
      risers.push_back({line, run.getHeightAtRiserNew(i) - riserHeight - run.getTreadThickness()});
    }
  }
};

// How far an edge of the underside rises above the notches that it passes, and at its end above the next one.
double findHighestRise(const GCurve& edge, double depth, const Steps& steps) {
  const auto* helix = as<GCylindricalHelix>(&edge);
  Owner<GCurve> flat = helix ? projectCylindricalHelixOntoBasePlane(*helix) : nullptr;
  if (flat)
    flat->move(zAxis * -flat->getEnd(0).z);
  else
    flat = makeOwner<GLine>(atHeight(edge.getEnd(0), 0), atHeight(edge.getEnd(1), 0));
  const auto heightAt = [&](double part) { return std::lerp(edge.getEnd(0).z, edge.getEnd(1).z, part) - depth; };

  double highest = -1e9, next = 1e9;
  for (const Steps::Riser& riser : steps.risers)
    for (const XYZ& point : intersectCurves(*flat, riser.line).points) {
      const double part = flat->invertPoint(point);
      const double across = std::abs(vecCross2d(flat->unitTangent(part, true), riser.line.getDirVec()));
      const double behind = across > almostZero ? steps.rearOffset / across / flat->approxLength() : 1;
      highest = std::max(highest, heightAt(std::min(part + behind, 1.)) - riser.notchHeight);
      next = riser.notchHeight + steps.riserHeight;
    }
  return std::max(highest, heightAt(1) - next);
}

}  // namespace

double StairsSupportUtils::computeDropUnderSteps(const StairsSupport& support, const GCurve& path) {
  const auto* run = as<StairsRun>(support.getHostComponent());
  const StairsSupportType* type = support.getStairsSupportType();
  if (!run || !run->isWinderRun() || !type || (!support.isOpenCarriage() && !support.isMiddleSupport())) return 0;
  const ProfileBounds body = support.getBodyBounds();
  const double scale = support.getSupportCell() ? support.getSupportCell()->getProfileLoopScaleFactor() : 1;
  const auto* line = as<GLine>(&path);
  const double depth = body.height() * scale / (line ? std::cos(getLineSlopeAngle(*line)) : 1);

  const Steps steps(*run);
  double rise = -1e9;
  for (const double offset : {body.minX, body.maxX})
    if (const Owner<GCurve> edge = path.offset(offset)) rise = std::max(rise, findHighestRise(*edge, depth, steps));
  return std::max(0., rise + type->getStructuralDepthOnRun() / 2);
}

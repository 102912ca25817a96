/*
 * Cuts a landing's edges into a contour of risers and sides, and picks the wanted curves out of an
 * outline generated from such edges. Both ways ask LandingEdges which riser stands at an edge
 * index. The first walks the indices once around; the second goes from an outline curve through
 * its history back to an edge, then settles the joining curves by their neighbours.
 */
#include "stairs/landing/LandingContour.h"

#include "Orbisk/GeomGenerator.h"
#include "curves/CurveHistTypes.h"
#include "frame/Warn.h"

static void appendCopy(Owner<CurveLoop>& loop, const GCurve& curve) {
  if (!loop) loop = makeOwner<CurveLoop>();
  loop->appendCopy(curve);
}

Arr<LandingContourItem> makeLandingContour(const LandingEdges& edges, double elevation,
                                           const std::function<double(ElementId run)>& getFirstRiserHeight) {
  Arr<LandingContourItem> items;
  const int n = edges.numCurves();
  if (n == 0) return items;
  if (edges.getRisers().empty()) {
    items.append({nullptr, edges.copy({0, n, n}), 0});
    return items;
  }

  const int start = edges.getRisers().front().curves.first;
  ElementId run;  // of the last item
  for (int i = 0; i < n; ++i) {
    const int index = (start + i) % n;
    const GCurve& curve = *edges.getCurve(index);
    const LandingRiser* riser = edges.joinedRiserAt(index);
    const ElementId riserRun = riser ? riser->getJoinedRun() : invalidElementId;
    // A riser opens a new item once the last one has boundary curves or belongs to another run, so
    // a riser split over several curves of one run stays whole. With 5 curves and start 3 the walk
    // is 3, 4, 0, 1, 2; if 3 and 4 are risers of run A and 0 one of run B, items begin at 3 and 0.
    if (items.empty() || (riser && (items.back().boundary || (run.isValid() && riserRun != run)))) {
      items.append({nullptr, nullptr, elevation});
      run = invalidElementId;
    }
    if (!run.isValid() && riserRun.isValid()) {
      run = riserRun;
      if (riser->isRunStart()) items.back().height = getFirstRiserHeight(run);
    }
    appendCopy(riser ? items.back().riser : items.back().boundary, curve);
  }
  return items;
}

namespace {
enum class Wanted { No, Side, Riser, IfSideIsNext };

struct CurveOfPart {
  Wanted wanted = Wanted::No;
  ElementId run;
};

CurveOfPart classify(const LandingEdges& edges, const LandingPart& part, int tag) {
  const int index = edges.findIndex(tag);
  const LandingRiser* riser = index < 0 ? nullptr : edges.joinedRiserAt(index);
  if (!riser) {
    // A tag that matches no edge is treated like side 0, so part.left decides on it.
    const int side = index < 0 ? 0 : edges.getSide(index);
    return {(side == 0 ? part.left : part.right) ? Wanted::Side : Wanted::No, {}};
  }
  if (!riser->isJoined()) return {};
  if (riser->isRunStart()) return part.upperRisers ? CurveOfPart{Wanted::Riser, riser->run} : CurveOfPart();
  const bool* isWanted = part.lowerRisers.lookup(riser->run);
  if (!isWanted) warn("where is the run?");
  return isWanted && *isWanted ? CurveOfPart{Wanted::Riser, riser->run} : CurveOfPart();
}
}  // namespace

Arr<bool> findLandingPart(const LandingEdges& edges, const LandingPart& part, const CurveLoop& outline,
                          const GeomGenerator& generator, Arr<ElementId>* runs) {
  std::vector<CurveOfPart> curves;
  for (const auto& curve : outline.getCurveArray()) {
    CurveHist hist;
    if (!curve) {
      warn("Curve is gone");
      curves.emplace_back();
      continue;
    }
    generator.getCurveHistForId(static_cast<int>(curve->getId()), hist);
    curves.push_back(hist.type == CurveHistType::gap || hist.first < 0 ? CurveOfPart{Wanted::IfSideIsNext, {}}
                                                                       : classify(edges, part, hist.first));
  }

  // In order, so that several joining curves in a row follow the side before them.
  const std::size_t n = curves.size();
  const auto isSide = [&](std::size_t i) { return curves[i % n].wanted == Wanted::Side; };
  // Adding n before subtracting keeps the unsigned index from wrapping: with n = 4, curve 0 looks
  // back at 0 + 4 - 1 = 3, the last one.
  for (std::size_t i = 0; i < n; ++i)
    if (curves[i].wanted == Wanted::IfSideIsNext && (isSide(i + n - 1) || isSide(i + 1)))
      curves[i].wanted = Wanted::Side;

  Arr<bool> flags;
  if (runs) runs->clear();
  for (const CurveOfPart& curve : curves) {
    // A joining curve that found no side beside it counts as unwanted. Flags and runs stay
    // parallel to the outline, since a curve that is gone has its entry too.
    flags.append(curve.wanted == Wanted::Side || curve.wanted == Wanted::Riser);
    if (runs) runs->append(curve.run);
  }
  return flags;
}

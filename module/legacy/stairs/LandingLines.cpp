#include "legacy/stairs/LandingLines.h"

#include "TolvaneDB/ADocument.h"
#include "Velkin/Sketch.h"
#include "curves/DrawnCurves.h"
#include "legacy/stairs/SketchLines.h"
#include "legacy/stairs/Stairs_Legacy.h"
#include "stairs/component/StairsCurveData.h"
#include "stairs/landing/LandingCurves.h"

namespace {

// The lines that bound the two runs on that side, the lower one first.
std::optional<std::array<CurveElem*, 2>> findSidesOfRuns(const Stairs_Legacy& stairs, const LandingSide& side) {
  const int index = stairs.findRunIdx(side.runLine);
  const RunBoundaryInfo *lower = stairs.getRunInfo(index), *upper = stairs.getRunInfo(index + 1);
  if (!lower || !upper) return {};
  const std::array lines{stairs.findSideOfRun(*lower, side.isLeft, 1), stairs.findSideOfRun(*upper, side.isLeft, 0)};
  return lines[0] && lines[1] ? std::optional(lines) : std::nullopt;
}

std::optional<OwnerArr<GCurve>> computeCurves(const Stairs_Legacy& stairs, const LandingSide& side) {
  Owner<LandingCurves> landing = stairs.layOutLanding(side);
  if (!landing) return {};
  return side.isLeft ? landing->relinquishLeftBoundary() : landing->relinquishRightBoundary();
}

bool isAt(const CurveElem* line, const Owner<GCurve>& curve) {
  return std::ranges::all_of(std::array{0., 0.5, 1.}, [&](double at) {
    return vecLength2d(line->getGeomCurve()->evaluate(at, true) - curve->evaluate(at, true)) <= drawingTolerance;
  });
}

// Answers the lines that there are then. They keep their ids as far as there are curves for them.
Arr<CurveElem*> replaceCurves(Stairs_Legacy& stairs, const Arr<CurveElem*>& lines, OwnerArr<GCurve> curves) {
  ElementIdSet all, surplus;
  Arr<CurveElem*> kept;
  for (const CurveElem* line : stairs.getSketchLines()) all.insert(line->getId());
  for (int i = 0; i < lines.count(); ++i) {
    if (!curves.isValidIndex(i)) {
      surplus.insert(lines[i]->getId());
      continue;
    }
    lines[i]->getCurveDriverForWrite()->setCurve(std::move(curves[i]), MovePickPredicate(all));
    kept.append(lines[i]);
  }
  stairs.getDocument()->deleteElementsAndChildren_(surplus);
  for (int i = lines.count(); i < curves.count(); ++i)
    if (CurveElem* line = stairs.getSketch()->addCurve(std::move(curves[i]))) {
      line->setUserData(makeOwner<StairsCurveData>(StairsCurveData::Boundary, invalidElementId, invalidElementId));
      kept.append(line);
    }
  return kept;
}

// Runs that shared a corner may have drawn apart. Between two lines that are laid out a short one has room then; others
// may have been drawn to miss each other by a hair.
void leaveJointsThatCameApart(const Arr<CurveElem*>& lines, const std::vector<Arr<CurveElem*>>& chains) {
  const auto isLaidOut = [&](const CurveElem* line) {
    return std::ranges::any_of(chains, [&](const auto& chain) { return std::ranges::count(chain, line) > 0; });
  };
  for (CurveElem* line : lines)
    for (const int end : {0, 1})
      for (const EndInfo& joined : Arr<EndInfo>(line->getCurveDriver()->getElemsAtControlJoin(end)))
        if (auto* other = line->getOther<CurveElem>(joined.id);
            other && joined.end != EndInfo::inside &&
            vecDist(other->getGeomCurve()->getEnd(joined.end), line->getGeomCurve()->getEnd(end)) >
                (isLaidOut(line) && isLaidOut(other) ? shortCurveTolerance : drawingTolerance))
          other->detachFrom(joined.end, *line, end);
}

}  // namespace

// Lines of other landings may end in the same corners, so what is joined does not tell the way.
std::optional<LaidOutLines> findLaidOutLines(const Stairs_Legacy& stairs, const LandingSide& side,
                                             const LandingLines& others) {
  const auto curves = computeCurves(stairs, side);
  const auto sides = findSidesOfRuns(stairs, side);
  if (!curves || !sides) return {};
  Arr<CurveElem*> free = stairs.getSketchLines(StairsCurveData::Boundary);
  std::erase_if(free, [&](CurveElem* line) {
    return stairs.runHasABoundary({line}, nullptr) || std::ranges::any_of(others, [&](const auto& other) {
             return std::ranges::count(other.second.ids, line->getId()) > 0;
           });
  });
  LaidOutLines lines;
  const CurveElem* before = (*sides)[0];
  const auto goOn = [&](const CurveElem* line) {
    const bool isJoined = before->getCurveDriver()->isAttachedAtEndToOtherControl(1, line->getId(), 0);
    before = line;
    return isJoined;
  };
  for (const Owner<GCurve>& curve : *curves) {
    const auto line = std::ranges::find_if(free, [&](const CurveElem* each) { return isAt(each, curve); });
    if (line == free.end() || !goOn(*line)) return {};
    lines.ids.append((*line)->getId());
    lines.hairs.append((*line)->getGeomCurve()->getEnd(1) - curve->getEnd(1));
    free.erase(line);
  }
  return goOn((*sides)[1]) ? std::optional(lines) : std::nullopt;
}

bool areLaidOut(const Stairs_Legacy& stairs, const LandingSide& side, const LaidOutLines& lines) {
  const auto curves = computeCurves(stairs, side);
  return curves && std::ranges::equal(findSketchLines(stairs, lines.ids), *curves, isAt);
}

void layOut(Stairs_Legacy& stairs, LandingLines& landings) {
  std::vector<Arr<CurveElem*>> chains;
  for (auto& [side, lines] : landings) {
    auto curves = lines.isDriven ? computeCurves(stairs, side) : std::nullopt;
    if (!curves) continue;
    for (int i = 0; i + 1 < std::min(curves->count(), lines.hairs.count()); ++i) {
      const XYZ corner = (*curves)[i]->getEnd(1) + lines.hairs[i];
      bendEnd(*(*curves)[i], 1, corner);
      bendEnd(*(*curves)[i + 1], 0, corner);
    }
    const auto [lower, upper] = *findSidesOfRuns(stairs, side);
    Arr<CurveElem*>& chain =
        chains.emplace_back(replaceCurves(stairs, findSketchLines(stairs, lines.ids), std::move(*curves)));
    lines.ids.clear();
    for (const CurveElem* line : chain) lines.ids.append(line->getId());
    chain.insertAt(0, lower);
    chain.append(upper);
  }
  Arr<CurveElem*> edges = stairs.getSketchLines(StairsCurveData::Boundary);
  for (CurveElem* riser : stairs.getSketchLines(StairsCurveData::Riser)) edges.append(riser);
  leaveJointsThatCameApart(edges, chains);
  for (const Arr<CurveElem*>& chain : chains)
    for (int i = 0; i + 1 < chain.count(); ++i) chain[i]->attachToElem(1, *chain[i + 1], 0);
  Arr<ElementId> ids;
  for (const CurveElem* line : edges) ids.append(line->getId());
  autoJoin(stairs.getDocument(), true, ids);
}

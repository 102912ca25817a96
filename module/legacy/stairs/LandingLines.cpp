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
  const auto lineOf = [&](const RunBoundaryInfo& run) {
    return stairs.getOther<CurveElem>(side.isLeft ? run.m_leftBdryId : run.m_rightBdryId);
  };
  const std::array lines{lineOf(*lower), lineOf(*upper)};
  return lines[0] && lines[1] ? std::optional(lines) : std::nullopt;
}

bool boundsLanding(const Stairs_Legacy& stairs, CurveElem* line) {
  return line && StairsCurveData::getStairsCurveType(*line) == StairsCurveData::Boundary &&
         !stairs.runHasABoundary({line}, nullptr);
}

std::optional<OwnerArr<GCurve>> computeCurves(const Stairs_Legacy& stairs, const LandingSide& side) {
  Owner<LandingCurves> landing = stairs.layOutLanding(stairs.findRunIdx(side.runLine));
  if (!landing) return {};
  return side.isLeft ? landing->relinquishLeftBoundary() : landing->relinquishRightBoundary();
}

bool areAt(const Arr<CurveElem*>& lines, const OwnerArr<GCurve>& curves) {
  return std::ranges::equal(lines, curves, [](const CurveElem* line, const Owner<GCurve>& curve) {
    const auto isNear = [&](double at) {
      return vecLength2d(line->getGeomCurve()->evaluate(at, true) - curve->evaluate(at, true)) <= drawingTolerance;
    };
    return isNear(0) && isNear(0.5) && isNear(1);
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

// Runs that shared a corner may have drawn apart.
void leaveJointsThatCameApart(const Arr<CurveElem*>& lines) {
  for (CurveElem* line : lines)
    for (const int end : {0, 1})
      for (const EndInfo& joined : Arr<EndInfo>(line->getCurveDriver()->getElemsAtControlJoin(end)))
        if (auto* other = line->getOther<CurveElem>(joined.id);
            other && joined.end != EndInfo::inside &&
            vecDist(other->getGeomCurve()->getEnd(joined.end), line->getGeomCurve()->getEnd(end)) > drawingTolerance)
          other->detachFrom(joined.end, *line, end);
}

}  // namespace

std::optional<Arr<CurveElem*>> findLandingLines(const Stairs_Legacy& stairs, const LandingSide& side) {
  const auto sides = findSidesOfRuns(stairs, side);
  if (!sides) return {};
  Arr<CurveElem*> lines;
  const CurveElem* line = (*sides)[0];
  for (int end = 1;;) {
    if (line->getCurveDriver()->isAttachedAtEndToOtherControl(end, (*sides)[1]->getId(), 0)) return lines;
    CurveElem* next = nullptr;
    for (const EndInfo& joined : line->getCurveDriver()->getElemsAtControlJoin(end)) {
      auto* other = stairs.getOther<CurveElem>(joined.id);
      if (joined.end == EndInfo::inside || other == line || !boundsLanding(stairs, other)) continue;
      if (next || std::ranges::count(lines, other)) return {};
      next = other;
      end = 1 - joined.end;
    }
    if (!next) return {};
    lines.append(next);
    line = next;
  }
}

bool isLaidOut(const Stairs_Legacy& stairs, const LandingSide& side) {
  const auto lines = findLandingLines(stairs, side);
  const auto curves = lines ? computeCurves(stairs, side) : std::nullopt;
  return curves && areAt(*lines, *curves);
}

void layOut(Stairs_Legacy& stairs, const std::set<LandingSide>& sides) {
  std::vector<Arr<CurveElem*>> chains;
  for (const LandingSide& side : sides) {
    const auto lines = findLandingLines(stairs, side);
    auto curves = lines ? computeCurves(stairs, side) : std::nullopt;
    if (!curves) continue;
    const auto [lower, upper] = *findSidesOfRuns(stairs, side);
    Arr<CurveElem*>& chain = chains.emplace_back(replaceCurves(stairs, *lines, std::move(*curves)));
    chain.insertAt(0, lower);
    chain.append(upper);
  }
  Arr<CurveElem*> edges = stairs.getSketchLines(StairsCurveData::Boundary);
  for (CurveElem* riser : stairs.getSketchLines(StairsCurveData::Riser)) edges.append(riser);
  leaveJointsThatCameApart(edges);
  for (const Arr<CurveElem*>& chain : chains)
    for (int i = 0; i + 1 < chain.count(); ++i) chain[i]->attachToElem(1, *chain[i + 1], 0);
  Arr<ElementId> ids;
  for (const CurveElem* line : edges) ids.append(line->getId());
  autoJoin(stairs.getDocument(), true, ids);
}

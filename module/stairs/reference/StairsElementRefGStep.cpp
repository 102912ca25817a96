#include "stairs/reference/StairsElementRefGStep.h"

#include "Tarvek/ADDTable.h"
#include "frame/AtomKinds.h"
#include "frame/Warn.h"
#include "layout/StairsCurveTagAllocator.h"
#include "stairs/component/StairsRunAndLanding.h"
#include "stairs/element/StairsBndryAccessor.h"
#include "stairs/element/StairsEditModeMgr.h"
#include "stairs/element/StairsElement.h"
#include "stairs/element/StairsRailings.h"
#include "stairs/reference/ReferenceGeometry.h"
#include "stairs/run/StairsRun.h"

RUNTIME_CLASS_IMPL(StairsElementRefGStep, 0)

static constexpr int outline = 0, railingPath = 1;  // kinds of reference curves

StairsElement* StairsElementRefGStep::getStairsElement() const {
  auto* stairs = as<StairsElement>(getElement());
  return stairs ? stairs : warnAnd<StairsElement*>("Stairs Element is gone", nullptr);
}

void StairsElementRefGStep::getParents(Arr<Atom>& parents) const {
  const StairsElement* stairs = getStairsElement();
  if (!stairs || isStairsInEditing(stairs->getDocument(), stairs->getId())) return;
  for (const ElementId id : stairs->getStairsRunsAndLandings()) {
    appendLayoutAtoms(parents, id);
    parents.append(Atom(AtomKind::solidsDone2, id));
    const auto* component = stairs->getOther<StairsRunAndLanding>(id);
    const int firstStep = component ? component->getGeomSteps().firstBRepGStep() : -1;
    if (firstStep >= 0) parents.append(Atom(AtomKind::geomStep, id, firstStep));
  }
  parents.append(Atom(AtomKind::groupMembers, stairs->getId()));  // one may have been deleted
  parents.append(Atom(StairsAtom::editingFinished, stairs->getId()));
}

Err StairsElementRefGStep::regen(Element* element) {
  auto* stairs = as<StairsElement>(element);
  if (!stairs) return warnAnd("Stairs Element is gone", ErrCode::ok);
  if (isStairsInEditing(stairs->getDocument(), stairs->getId())) return ErrCode::ok;
  stairs->preTouchElement();

  StairsBndryAccessor forRailings(stairs), forOutline(stairs);
  OwnerArr<CurveLoop> paths = forRailings.getBoundaryForRailingPath();
  if (!assignComponentCurveIds(*stairs, railingPath, paths, forRailings.getCrvHostIdArrArr())) paths.clear();
  RailingUtils::keepRailingsAtTheirPaths(*stairs, paths);
  stairs->getStairsRailingPathsFW() = std::move(paths);
  OwnerArr<CurveLoop> loops = forOutline.getBoundaryCurveLoops(true, nullptr);
  if (!assignComponentCurveIds(*stairs, outline, loops, forOutline.getCrvHostIdArrArr())) loops.clear();
  stairs->getStairsBndryCurves2dFW() = std::move(loops);
  return ErrCode::ok;
}

void StairsElementRefGStep::exchangeSides(const StairsRun& run) {
  using Tags = StairsCurveTagAllocator;
  Owner<CurveLoop> left, right;
  run.getLeftAndRightBndryCurves(left, right);
  int component = -1;
  if (!left || !right || getStairsElement()->getComponentIndex(run.getId(), &component) != ErrCode::ok) return;
  std::vector<TurnedCurves> rows;
  for (const CurveLoop* side : {left.get(), right.get()}) {
    const CurveId chain = Tags::high(side->first()->getId());
    const auto curvesOf = [component](CurveId ofChain) {
      return [=](int number) {
        const CurveId id = Tags::join(ofChain, static_cast<CurveId>(number));
        return CurveHist{CurveHistType::reference, railingPath, component, static_cast<int>(id)};
      };
    };
    rows.push_back({curvesOf(chain), curvesOf(1 - chain), side->numCurves()});
  }
  turnCurvesRound(*this, rows);
}

// The ids of two components' curves may be equal: the index of the component in the stairs tells them apart.
bool StairsElementRefGStep::assignComponentCurveIds(const StairsElement& stairs, int kind, OwnerArr<CurveLoop>& loops,
                                                    const Arr<Arr<ElementId>>& hosts) {
  constexpr const char* invalidSize = "invalid size of crvHostIdArrArr";
  if (hosts.size() != loops.size()) return warnAnd(invalidSize, false);
  for (std::size_t i = 0; i < loops.size(); ++i) {
    if (!loops[i]) continue;
    if (hosts[i].count() != loops[i]->numCurves()) {
      warn(invalidSize);
      continue;
    }
    for (int j = 0; j < loops[i]->numCurves(); ++j) {
      GCurve* curve = loops[i]->getCurve(j);
      int component = -1;
      if (stairs.getComponentIndex(hosts[i][static_cast<std::size_t>(j)], &component) != ErrCode::ok)
        warn("failed to getComponentIndex");
      else if (curve)
        assignCurveHist(*curve, *this, {CurveHistType::reference, kind, component, static_cast<int>(curve->getId())});
    }
  }
  return true;
}

void StairsElementRefGStep::getNonBRepGeomPtrs(Arr<const GNode*>& nodes) const {
  nodes.clear();
  const auto* stairs = as<StairsElement>(getElement());
  if (!stairs) return;
  for (const Owner<CurveLoop>& path : stairs->getStairsRailingPaths()) appendCurves(nodes, path.get());
  for (const Owner<CurveLoop>& loop : stairs->getStairsBndryCurves2d()) appendCurves(nodes, loop.get());
}

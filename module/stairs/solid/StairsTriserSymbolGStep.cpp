#include "stairs/solid/StairsTriserSymbolGStep.h"

#include "Tarvek/ADDTable.h"
#include "TolvaneDB/PatternHelper.h"
#include "frame/AscendraFailures.h"
#include "frame/PostFailure.h"
#include "frame/Warn.h"
#include "stairs/component/StairsRunAndLanding.h"
#include "stairs/solid/ComponentTreads.h"
#include "stairs/solid/Neighbours.h"
#include "stairs/solid/SolidDiagnosis.h"
#include "stairs/solid/SolidParents.h"
#include "stairs/solid/StairsTriserSymbol.h"
#include "sweep/tread/TreadSolids.h"

RUNTIME_CLASS_IMPL(StairsTriserSymbolGStep, 1)

void StairsTriserSymbolGStep::getParents(Arr<Atom>& parents) const {
  const auto* symbol = as<StairsTriserSymbol>(getElement());
  if (!symbol) return warn("Null pTriser symbol.");
  const StairsRunAndLanding* component = symbol->getHostElem();
  if (!component) return warn("Null pComp.");
  appendTreadAndRiserParents(*component, parents);
  if (const PatternHelper* patterns = symbol->getPatternHelper()) patterns->addGStyleParentAtoms(parents);
}

Err StairsTriserSymbolGStep::regen(Element* element) {
  const auto* symbol = as<StairsTriserSymbol>(element);
  if (!symbol) return warnAnd("No stairs triser symbol.", ErrCode::ok);
  StairsRunAndLanding* component = symbol->getHostElem();
  if (!component) return warnAnd("No stairs component.", ErrCode::ok);
  if (!component->dataAreReady() || component->isTransient()) return ErrCode::ok;
  if (!checkAdjacentRunTreadEnds(symbol->getDocument(), component->getId()) ||
      regenTriserSymbolGeometry(*component) != ErrCode::ok)
    postFailure(*symbol, AscendraFailures::CannotDrawStairsError);
  return ErrCode::ok;
}

Err StairsTriserSymbolGStep::regenTriserSymbolGeometry(StairsRunAndLanding& component) {
  const SolidTimer timer("StairsTriserSymbolGStep::regen");
  if (!component.getStairs()) return warnAnd("No stairs.", ErrCode::ok);
  if (!component.getStairsType()) return warnAnd("No stairs type.", ErrCode::ok);
  Geometry* geometry = getElement()->getGeometryForWrite();
  if (!geometry) return warnAnd("No Geometry", ErrCode::ok);
  if (component.getNumberOfTreads() < 1) return warnAnd("No riser for the component.");
  if (component.hasTread() && std::abs(component.getTreadThickness()) <= almostZero)
    postFailure(component, AscendraFailures::OnlyMonolithicStairs);

  const SolidBuild build{*this, &component.getStairsWarnings()};
  Arr<TreadRecord> treads;
  const Err ofOutlines = ComponentTreads(component, build).describeTreads(treads);

  const bool join = component.shouldJoinTreadRiser();
  if (std::exchange(m_keptIsJoined, join) != join) m_kept.forget();
  const Err ofSolids = m_kept.placeOrBuild(std::move(treads), *geometry, [&](const auto& records, Geometry& target) {
    LostParts::beginBuild(*build.warnings);
    const Err err = buildTreadsAndRisers(records, build, join, target);
    m_lost.endBuild(*build.warnings);
    return err;
  });
  m_lost.post(*getElement());
  return ofOutlines ? ofOutlines : ofSolids;
}

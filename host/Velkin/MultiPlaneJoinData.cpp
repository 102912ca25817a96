#include "Velkin/MultiPlaneJoinData.h"

#include "Tarvek/ADDTable.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/FailureMessage.h"
#include "TolvaneDB/RegenStep.h"
#include "TolvaneDBCore/HostFailures.h"

RUNTIME_CLASS_IMPL(MultiPlaneJoinData, 1)

bool MultiPlaneJoinData::areTwoEndsIntersect(const ADocument& document, const EndInfo& first, const EndInfo& second) {
  const auto *a = document.get<CurveElem>(first.id), *b = document.get<CurveElem>(second.id);
  return a && b && a->getGeomCurve() && b->getGeomCurve() &&
         vecDist(a->getGeomCurve()->getEnd(first.end), b->getGeomCurve()->getEnd(second.end)) < vertexTolerance;
}

void MultiPlaneJoinData::postJoinsThatCameApart() const {
  const auto* element = as<CurveElem>(getElement_());
  ADocument* document = getDocument_();
  if (!element || !document) return;
  Arr<CDJoin> joins;
  for (int end : {0, 1}) {
    const EndInfo own{element->getId(), end};
    for (const EndInfo& other : element->getCurveDriver()->getElemsAtControlJoin(end))
      if (other.end != EndInfo::inside && !areTwoEndsIntersect(*document, own, other)) joins.append(CDJoin{other, own});
  }
  if (joins.empty()) return;
  if (Owner<AfterExecutionCallback> callback = makeJoinsCallback(joins))
    document->postAfterExecutionCallback(std::move(callback));
}

void MultiPlaneJoinData::postInvalidJoinsError(ADocument* document, const Arr<CDJoin>& joins) {
  for (const CDJoin& join : joins)
    document->postFailure(makeOwner<FailureMessage>(SketchFailures::InvalidSketch, join.second.id));
}

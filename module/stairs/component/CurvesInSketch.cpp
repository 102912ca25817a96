#include "stairs/component/StairsRunAndLandingUtils.h"

#include "Orbisk/CurveLoop.h"
#include "TolvaneDB/ADocument.h"
#include "Velkin/CurveElem.h"
#include "Velkin/Sketch.h"
#include "stairs/component/StairsCurveData.h"

Err StairsRunAndLandingUtils::createCurveElemsFromGCurves(const CurveLoop& curves, ADocument* document, Sketch* sketch,
                                                          int curveType, Arr<ElementId>* ids) {
  if (!document || !sketch) return ErrCode::badArgument;
  for (const auto& curve : curves.getCurveArray()) {
    if (!curve) continue;
    auto element = makeOwner<CurveElem>(document, curve->copy(), sketch->getId(), sketch->getSketchPlaneId());
    element->setUserData(makeOwner<StairsCurveData>(curveType, invalidElementId, invalidElementId));
    const ElementId id = document->addElement(std::move(element));
    if (!id.isValid() || !sketch->addCurveElem(id)) return ErrCode::failed;
    if (ids) ids->append(id);
  }
  return ErrCode::ok;
}

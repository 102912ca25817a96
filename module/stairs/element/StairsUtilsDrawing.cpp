#include "Lumora/GRep.h"
#include "Orbisk/CurveLoop.h"
#include "Tarvek/Vectors.h"
#include "stairs/element/StairsUtils.h"

void StairsUtils::generateRunLandingModelPath(GGroup& graphics, const CurveLoop& path, bool withArrow,
                                              ElementId gStyleId) {
  constexpr double arrowLength = 0.5, arrowHalfWidth = 0.2;  // feet
  if (path.isEmpty()) return;
  auto group = makeOwner<GGroup>();
  const auto attach = [&](Owner<GCurve> curve) {
    curve->setGStyleId(gStyleId);
    group->attachSubNode(std::move(curve));
  };
  const GCurve* last = nullptr;
  for (const auto& curve : path.getCurveArray()) {
    if (!curve) continue;
    last = curve.get();
    attach(curve->copy());
  }
  if (withArrow && last) {
    const XYZ end = last->getEnd(1), along = last->unitTangent(1, true);
    XYZ across;
    if (vecCrossUnit(along, zAxis, across))
      for (const double side : {arrowHalfWidth, -arrowHalfWidth})
        attach(makeOwner<GLine>(end - along * arrowLength + across * side, end));
  }
  graphics.attachSubNode(std::move(group));
}

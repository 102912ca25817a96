#include "Lumora/GInstance.h"
#include "Lumora/GVisitor.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/StyleSettings.h"
#include "frame/NotBuiltYet.h"
#include "frame/Warn.h"
#include "railing/element/BaseRailing.h"
#include "railing/host/RailingHostHelper.h"
#include "railing/symbol/BaseRailingSym.h"

Err BaseRailingSym::regenBaseRailingSymGrep() {
  if (shouldUse51code() || !getGRep()) return ErrCode::ok;
  constexpr int elementObjectType = 3;
  GRep& graphics = *getGRepForWrite();
  graphics.setObjectType(elementObjectType);
  graphics.makeItGSymbol();
  for (const Owner<GInstance>& instance : m_balusterInstances) graphics.attachSubNode(instance->copy());
  const BaseRailing& railing = *getBaseRailing();
  graphics.setGStyleId(
      getDocument()->getStyleSettings().getCategoryTable().getGStyleId(railing.getCategoryId(), GStyleKind::Projection));
  if (isStairsOrRampHost(*RailingHostHelper::create(&railing))) notBuiltYet("addCurveLoopToGGroup");
  GOutliner::computeAndSetBBox(graphics);
  railing.addFlipControl(graphics, nullptr, !hasNonEmptyGeometry());
  return ErrCode::ok;
}

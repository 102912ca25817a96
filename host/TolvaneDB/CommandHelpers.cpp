#include "TolvaneDB/CommandHelpers.h"

#include "Lumora/GRep.h"
#include "Tarvek/Engine.h"
#include "Tarvek/HostOrLinkElementId.h"
#include "TolvaneDB/Element.h"

REGISTERED_LIST(HelperFactorySlot<DisplacementHelper>)
REGISTERED_LIST(HelperFactorySlot<AssemblyHelper>)
REGISTERED_LIST(HelperFactorySlot<NumberingHelper>)
REGISTERED_LIST(HelperFactorySlot<ScheduleHelper>)
REGISTERED_LIST(HelperFactorySlot<ViewUpdateHelper>)
REGISTERED_LIST(HelperFactorySlot<HostedHelper>)
REGISTERED_LIST(HelperFactorySlot<DimRefRecoveryHelper>)
REGISTERED_LIST(HelperFactorySlot<RayIntersectionHelper>)

Owner<GRep> DimRefRecoveryHelper::generateReferenceGRep() const {
  const GRep* graphics = getElement()->getGRep();
  return graphics ? cloneAs(*graphics) : Owner<GRep>();
}

Arr<Pick> HostedHelper::returnIdAsPicks(const HostOrLinkElementId& id) {
  if (!id.id.isValid()) return {};
  Pick pick(id.id);
  if (id.isLinked()) pick.append(ElemPick(id.getForeignId()));
  return {pick};
}

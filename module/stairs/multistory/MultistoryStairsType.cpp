#include "stairs/multistory/MultistoryStairsType.h"

#include "Tarvek/ADDTable.h"
#include "Tarvek/Checks.h"
#include "TolvaneDB/SymbolIdMgr.h"
#include "TolvaneDB/SymbolIdMgrTable.h"
#include "frame/DocumentTypes.h"

RUNTIME_CLASS_IMPL(MultistoryStairsType, 0)

static const ResourceId multistoryStairsName{"String_Ascendra_MultistoryStairs", 6072};
static const SymbolIdMgrTableInit multistoryStairsTypes(TypeKinds::multistoryStairs.group, "KBZ_MultistoryStairsType",
                                                        multistoryStairsName,
                                                        MultistoryStairsType::s_GetARunTimeClass());

void MultistoryStairsType::addDefaultMultistoryStairsType(ADocument* document) {
  if (const auto* type = createType<MultistoryStairsType>(document, multistoryStairsName))
    getSymbolIdMgrForWrite(document)->setDefaultElementTypeId(TypeKinds::multistoryStairs.group, type->getId());
}

AString MultistoryStairsType::getFamilyName() const {
  AString name;
  name.loadString(multistoryStairsName);
  return name;
}

void MultistoryStairsType::getFamilyNameAndPartitionType(AString& name, int* partitionType,
                                                         TransferStandardsOptions* options) const {
  name = getFamilyName();
  assignOutput(partitionType, 165);
  if (options) options->isTransferable = true;
}

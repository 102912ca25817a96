// What documents of release 5 lack in the solids of their stairs.
#include "Tarvek/DebugLog.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/DocumentUpgrade.h"
#include "frame/AtomKinds.h"
#include "stairs/element/StairsElement.h"
#include "stairs/run/StairsRun.h"
#include "stairs/solid/StairsCompMonolithicSupportGStep.h"

namespace {

class UpdateStairsRunMonolithicSupportGeometryTagUpgrader : public DocumentUpgrader {
 public:
  int documentUpgrade(DocumentUpgradeContext& context) override {
    ADocument* document = context.getDocument();
    if (!document) return dbgWarnAnd(UpgradeControl::goOn, __FILE__, __LINE__, "invalid document");
    for (ElementId id : document->idsOf(StairsRun::s_GetARunTimeClass())) {
      auto* run = document->get<StairsRun>(id);
      if (!run->hasMonolithicSupport()) continue;
      if (auto* step = run->getGeomStepsForWrite().find<StairsCompMonolithicSupportGStep>())
        step->setMonolithicGeometryTag(run);
    }
    return UpgradeControl::goOn;
  }
};

class ChangeStairsHideSharedGeomGStepTypeUpgrader : public DocumentUpgrader {
 public:
  int documentUpgrade(DocumentUpgradeContext& context) override {
    if (ADocument* document = context.getDocument())
      for (ElementId id : document->idsOf(StairsElement::s_GetARunTimeClass()))
        document->getElement(id)->markAtomTouched(StairsAtom::sharedFaces);
    return UpgradeControl::goOn;
  }
};

const NamedUpgrade<UpdateStairsRunMonolithicSupportGeometryTagUpgrader> monolithicTagUpgrade(
    {"UpdateStairsRunMonolithicSupportGeometryTag", 6, "45F6B0A1-3671-428B-A87B-3B8653374AE7"});
const NamedUpgrade<ChangeStairsHideSharedGeomGStepTypeUpgrader> sharedFacesUpgrade(
    {"ChangeStairsHideSharedGeomGStepType", 6, "E9A716D6-A2F4-4A39-ACEC-763C9B00C5F0"});

}  // namespace

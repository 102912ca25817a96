// What documents of release 5 lack in the solids of their stairs.
#include "frame/AtomKinds.h"
#include "stairs/element/StairsElement.h"
#include "stairs/run/StairsRun.h"
#include "stairs/solid/StairsCompMonolithicSupportGStep.h"
#include "upgrade/Upgraders.h"

namespace {

class UpdateStairsRunMonolithicSupportGeometryTagUpgrader : public UpgraderOfEach<StairsRun> {
  void upgradeOne(StairsRun& run) override {
    if (!run.hasMonolithicSupport() || !run.getGeometry()) return;  // a solid that is yet to be built gets its tag then
    if (auto* step = run.getGeomStepsForWrite().find<StairsCompMonolithicSupportGStep>())
      step->setMonolithicGeometryTag(&run);
  }
};

class ChangeStairsHideSharedGeomGStepTypeUpgrader : public UpgraderOfEach<StairsElement> {
  void upgradeOne(StairsElement& stairs) override { stairs.markAtomTouched(StairsAtom::sharedFaces); }
};

const NamedUpgrade<UpdateStairsRunMonolithicSupportGeometryTagUpgrader> monolithicTagUpgrade(
    {"UpdateStairsRunMonolithicSupportGeometryTag", 6, "45F6B0A1-3671-428B-A87B-3B8653374AE7"});
const NamedUpgrade<ChangeStairsHideSharedGeomGStepTypeUpgrader> sharedFacesUpgrade(
    {"ChangeStairsHideSharedGeomGStepType", 6, "E9A716D6-A2F4-4A39-ACEC-763C9B00C5F0"});

}  // namespace

// What older documents lack for the editing of their stairs.
#include "frame/Warn.h"
#include "stairs/element/StairsEditModeMgr.h"
#include "stairs/landing/StairsAutomaticLandingCell.h"
#include "stairs/landing/StairsLanding.h"
#include "stairs/run/StairsRun.h"
#include "upgrade/Upgraders.h"

namespace {

// Skips family-owned documents. The manager returned by the call is dropped, since the upgrade
// wants only the effect of asking for it with write access.
class AddStairsEditModeMgrAppInfoUpgrader : public WholeDocumentUpgrader {
  void upgrade(ADocument& document) override {
    if (!document.isFamilyOwned()) getStairsEditModeMgrForWrite(&document);
  }
};

// The location lines outside the stringers rest on their widths.
class StairsRunLocationPathJustificationUpgrader : public UpgraderOfEach<StairsRun> {
  // Runs that are not common runs are left as they are.
  void upgradeOne(StairsRun& run) override {
    if (run.isCommonRun()) run.syncStringerWidth();
  }
};

// Gives a U-shaped automatic landing its inner and outer middle lines, taken from the boundary
// curves that correspond to them. A sketched landing without a cell is passed over silently; any
// other landing without one is reported and left unchanged.
class InitializeUShapeLandingMiddleLinesUpgrader : public UpgraderOfEach<StairsLanding> {
  void upgradeOne(StairsLanding& landing) override {
    StairsAutomaticLandingCell* cell = landing.getAutomaticLandingCellForWrite();
    if (!cell && !landing.isSketchedLanding()) warn("no cell.");
    // Both curves are owned here and end with this method, so the cell is handed copies. They may
    // be read only after the call below has returned true.
    Owner<GLine> inner, outer;
    if (!cell || !cell->getUShapeMiddleLineCorresponingBoundaryCurves(inner, outer)) return;
    cell->acquireUShapeInnerMiddleLineViaCopy(inner.get());
    cell->acquireUShapeOuterMiddleLineViaCopy(outer.get());
  }
};

const NamedUpgrade<AddStairsEditModeMgrAppInfoUpgrader> stairsEditModeUpgrade({"AddStairsEditModeMgrAppInfo", 5,
                                                                               "3CD38653-7F56-4768-8B4D-2DA1689DF2A4",
                                                                               2});
const NamedUpgrade<StairsRunLocationPathJustificationUpgrader> justificationUpgrade(
    {"StairsRunLocationPathJustification", 6, "08259260-E5C6-4CF4-AD7E-38F96FC27770"});
const NamedUpgrade<InitializeUShapeLandingMiddleLinesUpgrader> middleLinesUpgrade(
    {"InitializeUShapeLandingMiddleLines", 6, "E0973341-9967-47DB-92FD-4A03E1F16EC7"});

// Neither identifier belongs to an upgrader registered in this file; they are only declared
// obsolete to the dictionary.
const DDInit obsoleteStairsUpgrades([](DD& dictionary) {
  dictionary.addObsoleteUpgrade("94A8EB81-9490-4223-8096-0C137E7E27E1");
  dictionary.addObsoleteUpgrade("277EA2C2-9903-4AE5-8954-2F5754038507");
});

}  // namespace

// The upgrades of sketched stairs and ramps, of their types and of their symbols.
#include "Pintal/TextElementAttributes.h"
#include "TolvaneDB/FormatLength.h"
#include "TolvaneDB/GeomStep.h"
#include "TolvaneDB/GroupHelper.h"
#include "TolvaneDB/StyleSettings.h"
#include "TolvaneDB/SymbolIdMgr.h"
#include "Velkin/DBView.h"
#include "frame/Categories.h"
#include "frame/Warn.h"
#include "legacy/ramp/Ramp.h"
#include "legacy/ramp/RampAttributes.h"
#include "legacy/stairs/StairsAttributes.h"
#include "legacy/stairs/StairsGSteps.h"
#include "legacy/stairs/Stairs_LegacySketchHelper.h"
#include "legacy/symbol/StairsSym_Legacy.h"
#include "railing/type/BaseRailingAttr.h"
#include "upgrade/Upgraders.h"

namespace {

// -- Categories

// Pairs of the new category and the one that it follows.
void copyCategories(DocumentUpgradeContext& context, std::initializer_list<std::pair<ElementId, ElementId>> pairs,
                    int styles, int visibility) {
  // All pairs go to copyCategory in one call, with the same two settings for styles and
  // visibility.
  std::vector<CategoryCopy> copies;
  for (const auto& [target, source] : pairs) copies.push_back({target, source, styles, visibility});
  copyCategory(context, copies);
}

// The new categories take their settings from older ones, among them allAboveCut, which must
// therefore still exist. RemoveStairsAboveCutCategory names this upgrade as its prerequisite for
// that reason.
struct Convert2013StairsObjectStylesUpgrader : DocumentUpgrader {
  int documentUpgrade(DocumentUpgradeContext& context) override {
    copyCategories(context,
                   {{StairsCategory::cutMarks.below, StairsCategory::stairs},
                    {StairsCategory::nosingLines.below, StairsCategory::stairs},
                    {StairsCategory::outlines.below, StairsCategory::stairs},
                    {StairsCategory::treadsAndRisers, StairsCategory::stairs},
                    {StairsCategory::cutMarks.above, StairsCategory::allAboveCut},
                    {StairsCategory::nosingLines.above, StairsCategory::allAboveCut},
                    {StairsCategory::outlines.above, StairsCategory::allAboveCut},
                    {StairsCategory::riserLines.below, StairsCategory::allAboveCut},
                    {StairsCategory::riserLines.above, StairsCategory::allAboveCut}},
                   3, 14);
    copyCategories(context, {{StairsCategory::paths.above, StairsCategory::allAboveCut}}, 1, 14);
    // This target has two sources: styles follow pathsGoingUp and visibility follows stairs. Each
    // of the two calls passes 0 for the part that the other one supplies.
    copyCategories(context, {{StairsCategory::paths.below, StairsCategory::pathsGoingUp}}, 1, 0);
    copyCategories(context, {{StairsCategory::paths.below, StairsCategory::stairs}}, 0, 14);
    return UpgradeControl::goOn;
  }
};

class RemoveStairsAboveCutCategoryUpgrader : public WholeDocumentUpgrader {
  void upgrade(ADocument& document) override {
    document.getStyleSettings().getCategoryTable().removeCategory(StairsCategory::allAboveCut);
  }
};

// Ramps take over the settings of the matching stairs categories, so those have to be present,
// allAboveCut included.
struct rampSubcategoriesUpgrade : DocumentUpgrader {
  int documentUpgrade(DocumentUpgradeContext& context) override {
    copyCategories(context,
                   {{RampCategory::outlinesAboveCut, StairsCategory::allAboveCut},
                    {RampCategory::supports.below, StairsCategory::supports.below},
                    {RampCategory::supports.above, StairsCategory::supports.above},
                    {RampCategory::upTexts, StairsCategory::upTexts},
                    {RampCategory::downTexts, StairsCategory::downTexts},
                    {RampCategory::pathsGoingUp, StairsCategory::pathsGoingUp},
                    {RampCategory::pathsGoingDown, StairsCategory::pathsGoingDown}},
                   3, 1);
    return UpgradeControl::goOn;
  }
};

// In these an incomplete stairs or ramp was drawn, before a warning said so.
constexpr ElementId highlightCategories[] = {StairsCategory::incomplete, RampCategory::incomplete};

// Both highlight categories are shown again in every view, so that no view goes on hiding them.
class removeMagentaStairsFromFamilies : public UpgraderOfEach<DBView> {
  void upgradeOne(DBView& view) override {
    for (ElementId category : highlightCategories) view.setCategoryHidden(category, false);
  }
};

// Symbols get their warnings before the categories go, as afterwards nothing drawn would tell that
// a stairs is incomplete. The views are treated in between, while the categories that they may
// hide are still in the table.
class completelyRemoveMagentaStairs : public removeMagentaStairsFromFamilies {
  void upgrade(ADocument& document) override {
    upgradeEach<StairsSym_Legacy>(document, [&](auto& symbol) { symbol.upgradeSetIncompleteWarnings(&document); });
    // The qualified call runs the loop of the base class, which comes back to the inherited
    // upgradeOne for each view. Unqualified, it would call this method again without end.
    UpgraderOfEach::upgrade(document);
    for (ElementId category : highlightCategories)
      document.getStyleSettings().getCategoryTable().removeCategory(category);
  }
};

// -- Stairs and ramps

class upgradeRejoinStairsCurves : public UpgraderOfEach<Stairs_Legacy> {
  void upgradeOne(Stairs_Legacy& stairs) override {
    // A stairs without a sketch has no curves to rejoin and is passed over.
    if (stairs.getSketch()) updateStairsFromSketch(stairs, {.rejoin = true, .simpleLeadTestFirst = true});
  }
};

class RunInfoLengthUpgrade : public UpgraderOfEach<Stairs_Legacy> {
  void upgradeOne(Stairs_Legacy& stairs) override { stairs.upgradeRunInfoLength(); }
};

// The argument is true for stairs and false for ramps, which share the class Stairs_Legacy.
class StairsUpDownInstParamsUpgrade : public UpgraderOfEach<Stairs_Legacy> {
  void upgradeOne(Stairs_Legacy& stairs) override { stairs.addStairsUpDownParams(!stairs.isARamp()); }
};

// The work is done by the stairs itself, which empties its list of sides as it goes, so running
// this again does no harm to the registrations.
class moveRailingRegistrationToRailingsElement : public UpgraderOfEach<Stairs_Legacy> {
  void upgradeOne(Stairs_Legacy& stairs) override {
    stairs.upgradeMoveRailingRegistrationToRailingsElement(stairs.getDocument());
  }
};

// A stairs in a group brings its symbol into the same group. Members that are no stairs, or have
// no symbol yet, count as done.
class upgradeAddStairSymbolToExistingGroups : public WholeDocumentUpgrader {
  void upgrade(ADocument& document) override {
    upgradeGroupMembers(
        document, "Add stair symbol to group upgrade failed", [&](Element& member, GroupHelper& group) -> Err {
          const auto* stairs = as<Stairs_Legacy>(&member);
          if (!stairs || !stairs->getStairsSymbolId().isValid()) return ErrCode::ok;
          // A stairs that is handed over as a member but does not know its group gives a warning
          // and still ok. Only a refusal by addMembers is reported as a failure.
          if (!stairs->isElementGroupMember())
            return warnAnd<Err>("Unable to get stair owner group in upgrade", ErrCode::ok);
          return group.addMembers(&document, {stairs->getStairsSymbolId()}) ? ErrCode::ok : ErrCode::failed;
        });
  }
};

class RampRemoveForgottenGSepsUpgrade : public UpgraderOfEach<Ramp> {
  void upgradeOne(Ramp& ramp) override {
    // The numbers are noted first, because removing a step changes the list that the loop runs
    // over.
    Arr<int> forgotten;
    for (const Owner<GeomStep>& step : ramp.getGeomSteps().all())
      if (const auto* ofRun = as<RampRunLengthGStep>(step.get()); ofRun && !ramp.getOtherElement(ofRun->getRunId()))
        forgotten.append(step->getNumber());
    for (int number : forgotten) ramp.getGeomStepsForWrite().removeGStep(number);
  }
};

// -- Types

class addDefaultRampTypeUpgrade : public WholeDocumentUpgrader {
  void upgrade(ADocument& document) override { Ramp::addDefaultRampType(&document); }
};

// Deletes the railing, stairs and ramp types that lie inside families, together with their
// children. Types of the project itself fail the isInAFamily test and stay.
class removeRampAndRailingStylesFromFamilies : public WholeDocumentUpgrader {
  void upgrade(ADocument& document) override {
    ElementIdSet strays;
    for (const ElementType* type : document.all<ElementType>()) {
      if (!type->isInAFamily() ||
          !(as<BaseRailingAttr>(type) || as<StairsAttributes>(type) || as<RampAttributes>(type)))
        continue;
      strays.insert(type->getId());
      // The type is already in the set here, so an in-place family causes a warning but does not
      // save it.
      if (const auto* family = document.get<ElementType>(type->getOwnerElemId()); family && family->isInplaceFamSym())
        warn("nastiness in inplace fam");
    }
    document.deleteElementsAndChildren(strays);
  }
};

// Reverses the direction of moveStairsTypeParamsToInstances for this one parameter: the value goes
// from each stairs to its type and is then removed from the stairs. Ramps just lose it.
class moveTreadThicknessToStairsType : public WholeDocumentUpgrader {
  static constexpr ElementId parameter{StairsAttributes::TreadThickness};

  // A stairs whose treads differ from those of its type gets a type of its own.
  static void moveToType(Stairs_Legacy& stairs) {
    if (stairs.isARamp()) return stairs.removeParam(parameter);
    const std::optional<double> thickness = storedDouble(stairs, StairsAttributes::TreadThickness);
    StairsAttributes* type = thickness ? stairs.getStairsAttributes() : nullptr;
    // Without a thickness of its own the stairs has nothing to hand over, and its type may get the
    // usual value at the end of upgrade.
    if (!type) return;
    const std::optional<double> ofType = storedDouble(*type, StairsAttributes::TreadThickness);
    // A type without a value takes that of the first stairs to come. Suppose it has 0.1: a stairs
    // with 0.1 keeps it, while one with 0.2 gets a copy of the type with 0.2. A second stairs with
    // 0.2 still points to the old type and gets another copy.
    if (ofType && !doublesAlmostEqual(*ofType, *thickness)) {
      ADocument& document = *stairs.getDocument();
      type = document.get<StairsAttributes>(document.addSymbol(type->createIdenticalSymbolNoVersion()));
      type->setName(AString::format("%s %s %s", type->getName(), formatLength(*thickness, document.getAUnits_()),
                                    AString::formatRes({"IDS_THICKNESS", 10137})));
      type->postDocAdd();
      // The stairs is pre-touched before its type id changes. From here on type means the copy, so
      // the value below is written there and the shared type keeps its own.
      stairs.preTouchElement();
      stairs.setAttributeIdDirectly(type->getId());
    }
    type->addParamDouble(parameter, *thickness);
    stairs.removeParam(parameter);
  }

  void upgrade(ADocument& document) override {
    // Stairs go first. If the types were filled with the usual value beforehand, every stairs with
    // another thickness would need a type of its own.
    upgradeEach<Stairs_Legacy>(document, moveToType);
    // The usual value comes from the parameter set for stairs. If that set or its entry is
    // missing, a default that depends on the units of the document is used.
    const ParamSet* usual = getSymbolIdMgr(&document)->getParamSet({4, ElementId(StairsCategory::stairs)});
    const double thickness = usual && usual->get(parameter) ? usual->getDouble(parameter)
                                                            : document.getAUnits_().getUniversalUnits_(0.25, 0.05);
    for (StairsAttributes* type : document.all<StairsAttributes>())
      if (!type->getParamStore().get(parameter)) type->addParamDouble(parameter, thickness);
  }
};

class StairsAttrUpDownTextUpgrade : public WholeDocumentUpgrader {
  void upgrade(ADocument& document) override {
    // One generic lambda serves stairs and ramp types. postDocAdd runs before font and size are
    // set, so these two are the last to be written.
    const auto giveFont = [&](auto& type, int sizeSetting) {
      type.postDocAdd();
      type.setTextFont(stockFontFaceName);
      type.setTextSize(annotationSetting(sizeSetting, document.getAUnits_()));
    };
    // Stairs types of version 4 or later use setting 20 and older ones 14: version 3 gives 14,
    // version 4 gives 20. Ramp types use 14 whatever their version.
    upgradeEach<StairsAttributes>(document, [&](auto& type) { giveFont(type, type.getAttrVersion() >= 4 ? 20 : 14); });
    upgradeEach<RampAttributes>(document, [&](auto& type) { giveFont(type, 14); });
  }
};

class StairsAttrRiserThicknessFix : public UpgraderOfEach<StairsAttributes> {
  void upgradeOne(StairsAttributes& type) override {
    // Types of version 4 or later keep the riser thickness they have; the older ones get a default
    // that depends on the units.
    if (type.getAttrVersion() < 4)
      type.setRiserThickness(type.getDocument()->getAUnits_().getUniversalUnits_(1.0 / 24, 0.01));
  }
};

// -- Symbols

class OldStairsGeometryUpgrader : public UpgraderOfEach<StairsSym_Legacy> {
  // The mark only asks for new geometry, and nothing is computed here. Several upgrades that need
  // new solids share this class, under two numbers and one name.
  void upgradeOne(StairsSym_Legacy& symbol) override { symbol.markAtomTouched(AtomKind::redoGeometry); }
};
// What these add comes with new solids.
using upgradeStairsToIncludeVolumeInfoForMaterials = OldStairsGeometryUpgrader;
using addRebarHostDataToStairsUpgrade = OldStairsGeometryUpgrader;

class StairsSymNewGRepUpgrade : public UpgraderOfEach<StairsSym_Legacy> {
  void upgradeOne(StairsSym_Legacy& symbol) override {
    // The mark goes on the stairs, not on its symbol, so a symbol without a stairs is skipped, as
    // is one that uses the 51 code.
    if (symbol.getStairs() && !symbol.shouldUse51code()) symbol.getStairs()->markAtomTouched(AtomKind::type);
  }
};

// The conversion replaces ids by indices and cannot recognize keys already converted, so it has to
// stay a single numbered step.
class upgradeStairsRampsCurveTableFromElmtIdToIdx : public UpgraderOfEach<StairsSym_Legacy> {
  void upgradeOne(StairsSym_Legacy& symbol) override { symbol.upgradeCurveTableFromElmtIdToIdx(); }
};

class RegenStairsSymBaseGStepUpgrader : public UpgraderOfEach<StairsSym_Legacy> {
  void upgradeOne(StairsSym_Legacy& symbol) override {
    const GeomStep* step = symbol.getBaseGStep();
    // Only a symbol without run records is regenerated, and only its base step, which the number
    // singles out. One that already has records keeps them and its geometry.
    if (step && !symbol.shouldUse51code() && symbol.getStairsRunInfos().empty())
      symbol.markAtomTouched(AtomKind::geomStep, step->getNumber());
  }
};

// The number of an upgrade is part of its registration and is independent of the order of these
// lines. One class may stand under several numbers, as OldStairsGeometryUpgrader does through its
// two aliases.
const NumberedUpgrade<addDefaultRampTypeUpgrade> defaultRampType(73);
const NumberedUpgrade<removeRampAndRailingStylesFromFamilies> typesInFamilies(287);
const NumberedUpgrade<upgradeRejoinStairsCurves> rejoinCurves(631);
const NumberedUpgrade<RunInfoLengthUpgrade> runLengths(648);
const NumberedUpgrade<rampSubcategoriesUpgrade> rampSubcategories(692);
const NumberedUpgrade<moveTreadThicknessToStairsType> treadThicknessOfType(763);
const NumberedUpgrade<StairsSymNewGRepUpgrade> newSymbolGraphics(778);
const NumberedUpgrade<StairsAttrUpDownTextUpgrade> labelFonts(809);
const NumberedUpgrade<StairsUpDownInstParamsUpgrade> labelParameters(812);
const NumberedUpgrade<upgradeAddStairSymbolToExistingGroups> symbolsInGroups(813);
const NumberedUpgrade<RampRemoveForgottenGSepsUpgrade> forgottenRampSteps(833);
const NumberedUpgrade<StairsAttrRiserThicknessFix> olderRiserThickness(843);
const NumberedUpgrade<completelyRemoveMagentaStairs> highlightsInProjects(846);
const NumberedUpgrade<removeMagentaStairsFromFamilies> highlightsInViews(852);
const NumberedUpgrade<moveRailingRegistrationToRailingsElement> railingRegistrations(879);
const NumberedUpgrade<upgradeStairsRampsCurveTableFromElmtIdToIdx> stairsCurveTables(890);
const NumberedUpgrade<upgradeStairsToIncludeVolumeInfoForMaterials> materialVolumes(1535);
const NumberedUpgrade<addRebarHostDataToStairsUpgrade> rebarHostData(1981);

// The last list names the upgrades that have to come first. Here it is the one that adds the
// stairs subcategories, which the copies above take as targets.
const NamedUpgrade<Convert2013StairsObjectStylesUpgrader> stairsObjectStyles(
    {"Convert2013StairsObjectStyles", 5, "2ACF479A-AEC1-4F91-9169-0FF75DDBF1E1"},
    {DocUpgrades::Add2013StairsSubCategories.name});
// Removing allAboveCut before the conversion would take away the source of most of its copies.
const NamedUpgrade<RemoveStairsAboveCutCategoryUpgrader> aboveCutCategory({"RemoveStairsAboveCutCategory", 5,
                                                                           "6F22D62A-8206-4F79-A08D-F8CA8BB61D00"},
                                                                          {"Convert2013StairsObjectStyles"});
// The geometry waits for the conversion as well, so that it is made with the categories already
// set up.
const NamedUpgrade<OldStairsGeometryUpgrader> oldStairsGeometry({"UpgradeOldStairsGeometry", 5,
                                                                 "F64633CB-BA90-46FD-B2A9-7A00E92F370D"},
                                                                {"Convert2013StairsObjectStyles"});
// No prerequisite is given, since the class looks at nothing but the symbol and its base step.
const NamedUpgrade<RegenStairsSymBaseGStepUpgrader> runRecordsOfSymbols({"RegenStairsSymBaseGStepUpgrader", 11,
                                                                         "7BBEBAF8-BFAC-4A46-BC18-F7EC512EA012"});

}  // namespace

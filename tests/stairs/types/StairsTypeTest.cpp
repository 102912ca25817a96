/*
 * Checks how stairs, run, landing, support and cut mark types answer once their settings are
 * combined: which values they report while a setting does not apply, which parameters they list or
 * lock, and what becomes of them when a type they refer to is deleted. Each test starts from a
 * fresh document with the default types and one newly created stairs type, changes settings
 * through the setters and reads the result back, so no test has to undo anything. Parameters are
 * compared by their plain numbers, which two helpers collect from a type.
 */
#include "Tarvek/DebugModes.h"
#include "Tarvek/ParameterValue.h"
#include "TolvaneDB/DeletionArgs.h"
#include "TolvaneDB/ParamEditing.h"
#include "fixtures/OlderDocument.h"
#include "stairs/types/Types.h"

namespace {

// The listed parameters without those that every type keeps.
std::vector<int> listed(const Element& type) {
  std::vector<int> ids;
  // The order of listAllParams is kept, so the tests fix the sequence of the parameters and not
  // just their set.
  for (ElementId id : type.listAllParams())
    if (!type.getParamStore().get(id)) ids.push_back(static_cast<int>(id.asInteger64()));
  return ids;
}

// Gives back those of the ids that cannot be modified, in the order in which they were passed. It
// asks by id, so a parameter can be tested that the type does not list at the moment.
std::vector<int> locked(const Element& type, std::initializer_list<int> ids) {
  std::vector<int> found;
  for (int id : ids)
    if (!type.isParameterModifiable(ElementId(id))) found.push_back(id);
  return found;
}

class StairsTypes : public testing::Test {
 protected:
  // Members are initialised in the order of their declaration. The document and its open
  // transaction have to come first, since the reference, the new type and the two ids below are
  // all taken from them.
  TypesDocument types;
  ADocument& document = types.document;
  // Belongs to the document. The reference is dead as soon as a test deletes the type.
  StairsType& type = *StairsType::create(&document);
  ElementId stringer = types.named<StairsSupportType>("Stringer - Default").getId();
  ElementId carriage = types.named<StairsSupportType>("Carriage - Default").getId();
};

TEST_F(StairsTypes, KeepASupportTypeForEachStyle) {
  // The setter with the underscore reports through an error code where the public one throws. It
  // accepts a type for a side without a style, yet the getter gives no type until the side has
  // one.
  EXPECT_EQ(type.setLeftSideSupportTypeId_(stringer), ErrCode::ok);
  EXPECT_EQ(type.getLeftSideSupportTypeId(), invalidElementId) << "a side without supports";

  type.setLeftSupportStyle(StairsSupportStyle::Stringer);
  EXPECT_EQ(type.getLeftSideSupportTypeId(), stringer) << "the oldest that fits";
  type.setLeftSupportStyle(StairsSupportStyle::Carriage);
  EXPECT_EQ(type.getLeftSideSupportTypeId(), carriage);
  // An offset applies to carriages, so it is set while that style is active and looked at again
  // after each change of style.
  type.setLeftSupportLateralOffset(0.25);
  // A stringer does not fit the carriage style. The refusal leaves a debug warning, which has to
  // be taken here.
  EXPECT_EQ(type.setLeftSideSupportTypeId_(stringer), ErrCode::failed);
  EXPECT_EQ(takeWarnings(), std::vector<std::string>{"Support style and support type do not match."});

  // Differs from the default carriage. When it comes back after the detour over the stringer
  // style, it was remembered and not picked anew as the oldest that fits.
  const ElementId second = StairsSupportType::create(&document)->getId();
  type.setLeftSideSupportType(second);
  type.setLeftSupportStyle(StairsSupportStyle::Stringer);
  EXPECT_EQ(type.getLeftSideSupportTypeId(), stringer);
  // The offset reads 0 for a stringer, but the 0.25 is kept and returns together with the carriage
  // style.
  EXPECT_EQ(type.getLeftSupportLateralOffset(), 0);
  type.setLeftSupportStyle(StairsSupportStyle::Carriage);
  EXPECT_EQ(type.getLeftSideSupportTypeId(), second);
  EXPECT_EQ(type.getLeftSupportLateralOffset(), 0.25);
  EXPECT_FALSE(type.hasRightSupport_());
}

TEST_F(StairsTypes, IntermediateSupportsTakeACarriageAndKeepTheirCount) {
  // The count is accepted while intermediate supports are off. The getter for the API says 0 until
  // they are switched on and then gives the stored 3.
  type.setNumberOfIntermediateSupports(3);
  EXPECT_EQ(type.getNumberOfMiddleSupportsForAPI(), 0);
  type.setHasIntermediateSupport(true);
  EXPECT_EQ(type.getNumberOfMiddleSupportsForAPI(), 3);
  EXPECT_EQ(type.getMiddleSupportTypeForAPI(), carriage);
  // Switching off hides the support type from the API getter but does not clear it, as the plain
  // getter still returns the carriage.
  type.setHasIntermediateSupport(false);
  EXPECT_EQ(type.getMiddleSupportTypeForAPI(), invalidElementId);
  EXPECT_EQ(type.getIntermediateSupportTypeId(), carriage);
}

TEST_F(StairsTypes, StayWithoutIntermediateSupportsWhereNoTypesAreTracked) {
  // Stands alone, as it was not created in a document. The second candidate does live in a
  // document, but in one loaded without element tracking.
  StairsType loose;
  const auto older = OlderDocument(document).with("without ElementTracking").load();
  // Has to stay alive during the loop, which writes to the loaded document without opening a
  // transaction there.
  const UnrecordedWrites writes(*older);
  for (StairsType* untracked : {&loose, older->get<StairsType>(type.getId())}) {
    // The request is dropped silently: the setter returns normally and the flag still reads false.
    untracked->setHasIntermediateSupport(true);
    EXPECT_FALSE(untracked->getHasIntermediateSupport());
  }
}

TEST_F(StairsTypes, OnlyPrecastStairsGetANotch) {
  for (const auto method :
       {StairsConstructionMethod::Assembled, StairsConstructionMethod::CastInPlace, StairsConstructionMethod::Precast})
    for (const auto cut : {StairsGeomUnjoinedEndCutStyle::StraightCut, StairsGeomUnjoinedEndCutStyle::Notch}) {
      type.setConstructionMethod(method);
      type.setGeomUnjoinedEndCutStyle(cut);
      // The cut style is used as a truth value, which relies on StraightCut being 0. Of the six
      // combinations, just Precast with Notch expects a notch.
      EXPECT_EQ(type.createNotch_(), method == StairsConstructionMethod::Precast && cut);
    }
}

TEST_F(StairsTypes, DieWithTheirRunTypeAlone) {
  // Without a style the getter would give no type anyway, and the check after the deletion would
  // prove nothing.
  type.setLeftSupportStyle(StairsSupportStyle::Stringer);
  document.deleteElementAndChildren(stringer);
  document.deleteElementAndChildren(type.getLandingTypeId());
  document.deleteElementAndChildren(type.getCutMarkTypeId());
  // The carriage type still exists but is not taken in place of the stringer, since it does not
  // fit the style.
  EXPECT_EQ(type.getLeftSideSupportTypeId(), invalidElementId);
  EXPECT_EQ(type.getLandingTypeId(), invalidElementId);
  EXPECT_EQ(type.getCutMarkTypeId(), invalidElementId);
  // Read before the deletion, because type no longer refers to a living element afterwards and can
  // be looked up by id alone.
  const ElementId id = type.getId();
  document.deleteElementAndChildren(type.getRunTypeId());
  EXPECT_EQ(document.getElement(id), nullptr);
}

TEST_F(StairsTypes, TakeTheTypesAlongIntoAnotherDocument) {
  // Strong parents take the type with them when they are deleted, weak ones merely lose the
  // reference. The third kind is not asked for, hence the null pointer.
  const auto parentsFor = [&](const DeletionParentsArgs& args) {
    ElementIdSet strong, weak;
    type.addDeletionParents(args, &strong, nullptr, &weak);
    return std::pair(strong, weak);
  };
  // Both sides of the new type are without supports, so its run, landing and cut mark types are
  // all the parents it has.
  const ElementIdSet run{type.getRunTypeId()}, others{type.getLandingTypeId(), type.getCutMarkTypeId()};
  EXPECT_EQ(parentsFor(DeletionParentsArgs()), std::pair(run, others));
  ElementIdSet all = others;
  all.insert(type.getRunTypeId());
  // With this flag the landing and cut mark types move from the weak set to the strong one and the
  // weak set stays empty.
  EXPECT_EQ(parentsFor(DeletionParentsArgs(true)), std::pair(all, ElementIdSet()));
}

TEST_F(StairsTypes, ListParametersByTheirState) {
  const std::vector<int> always{-1007202, -1007203, -1151216, -1151206, -1151207, -1151208, -1151234, -1151232,
                                -1151209, -1151235, -1151231, -1151210, -1151236, -1151237, -1151211, -1151217};
  EXPECT_EQ(listed(type), always);
  type.setConstructionMethod(StairsConstructionMethod::Precast);
  std::vector<int> precast = always;
  // Precast stairs append their five parameters at the end, which makes 21 of 16. The order of the
  // first 16 does not change.
  precast.insert(precast.end(), {-1151224, -1151225, -1151226, -1151228, -1151229});
  EXPECT_EQ(listed(type), precast);

  auto& monolithic = types.named<StairsRunType>("Monolithic Run");
  EXPECT_EQ(listed(monolithic).size(), 16u);
  EXPECT_EQ(listed(types.named<StairsRunType>("Wood Run")).size(), 13u);
  auto& landing = *StairsLandingType::create(&document);
  EXPECT_EQ(listed(landing), std::vector<int>{-1151604});
  {
    // Lasts to the end of the block. While it is active, hidden parameters appear at the front of
    // the lists; the landing shows two instead of one. The list checked after the block is without
    // them again.
    const DebugModes::DebugModeScope hiddenOnes("Stairs_ShowHiddenParameters");
    EXPECT_EQ(listed(type).front(), -1151233);
    EXPECT_EQ(listed(monolithic).front(), -1151401);
    EXPECT_EQ(listed(landing), (std::vector<int>{-1151601, -1151604}));
  }
  // Together the two switches let the landing grow from one parameter to nine. The thickness,
  // -1151603, comes before the one that was there already.
  landing.setUseSameTriserAsRun(false);
  landing.setHasMonolithicSupport(true);
  EXPECT_EQ(listed(landing), (std::vector<int>{-1151603, -1151604, -1152151, -1152152, -1152154, -1152153, -1152175,
                                               -1152162, -1151606}));
}

TEST_F(StairsTypes, LockParametersThatDoNotApply) {
  const auto lockedOnes = [&] {
    return locked(type, {-1151209, -1151235, -1151210, -1151236, -1151211, -1151217, -1151224, -1151225, -1151227});
  };
  // On a new type just -1151224 of the nine can be modified.
  EXPECT_EQ(lockedOnes(),
            (std::vector<int>{-1151209, -1151235, -1151210, -1151236, -1151211, -1151217, -1151225, -1151227}));
  type.setRightSupportStyle(StairsSupportStyle::Stringer);
  type.setLeftSupportStyle(StairsSupportStyle::Carriage);
  type.setHasIntermediateSupport(true);
  type.setConstructionMethod(StairsConstructionMethod::CastInPlace);
  type.setGeomUnjoinedEndCutStyle(StairsGeomUnjoinedEndCutStyle::Notch);
  // The stringer on the right keeps -1151235 locked, while the carriage on the left frees
  // -1151236. In the other direction, -1151224 was free before and is locked now.
  EXPECT_EQ(lockedOnes(), (std::vector<int>{-1151235, -1151224, -1151227}));
  // The custom width style frees -1151227 and changes nothing else among the nine.
  type.setNotchWidthStyle(StairsNotchWidthStyle::Custom);
  EXPECT_EQ(lockedOnes(), (std::vector<int>{-1151235, -1151224}));

  auto& run = *StairsRunType::create(&document);
  const auto lockedOfRun = [&] { return locked(run, {-1152152, -1152153, -1152175, -1152160}); };
  EXPECT_EQ(lockedOfRun(), std::vector<int>{-1152175}) << "no nosing profile";
  run.setNosingProfileForAPI(types.addProfile(ParamDefProfileFamily::Nosing));
  // With a nosing profile -1152175 stays free even without treads, and -1152152 is locked in its
  // place.
  run.setHasTread(false);
  EXPECT_EQ(lockedOfRun(), std::vector<int>{-1152152});
  run.setHasMonolithicSupport(false);
  run.setHasRiser(false);
  // The nosing profile is still set, but -1152175 is locked again now that the body, the treads
  // and the risers are all gone.
  EXPECT_EQ(lockedOfRun(), (std::vector<int>{-1152152, -1152153, -1152175, -1152160}));
}

// Types do not check what editors enter; the definitions of the parameters do.
TEST_F(StairsTypes, EditorsRefuseWhatTheDefinitionExcludes) {
  auto& landing = types.named<StairsLandingType>("Concrete Landing");
  EXPECT_EQ(editParameter(landing, ElementId(-1151603), DoubleParameterValue(0)), ErrCode::badArgument);
  EXPECT_EQ(editParameter(landing, ElementId(-1151603), DoubleParameterValue(0.25)), ErrCode::ok);
  EXPECT_EQ(landing.getThickness(), 0.25);
  EXPECT_EQ(editParameter(type, ElementId(-1007202), DoubleParameterValue(-1)), ErrCode::badArgument);
  // The new type has no support style on its right, so the parameter does not apply, although a
  // stringer type would be a valid value.
  EXPECT_EQ(editParameter(type, ElementId(-1151209), ElementIdParameterValue(stringer)), ErrCode::notApplicable);
  EXPECT_EQ(editParameter(type, ElementId(-1151232), IntegerParameterValue(1)), ErrCode::ok);
  // The refused edit left nothing behind. The stringer comes from the style 1 set just before,
  // which picks the oldest type that fits.
  EXPECT_EQ(type.getRightSideSupportTypeId(), stringer);
}

TEST_F(StairsTypes, KeepValuesWhileTheyDoNotApply) {
  auto& run = *StairsRunType::create(&document);
  EXPECT_DOUBLE_EQ(run.getTotalDepth(), 1.1);
  run.setHasTread(false);
  // Reads 0 while there are no treads; the stored 0.1 shows again once they are back.
  EXPECT_EQ(run.getTreadThickness(), 0);
  run.setHasTread(true);
  EXPECT_EQ(run.getTreadThickness(), 0.1);
}

TEST_F(StairsTypes, UnchangedValuesTouchNothing) {
  // Clears the work left over from creating the types, which would otherwise still count as
  // touched.
  document.regenerate();
  // A difference of 1e-12 lies within the tolerance and counts as the same value. An exact
  // comparison would touch the type.
  type.setMaxRiserHeight(type.getMaxRiserHeight() + 1e-12);
  type.setRunTypeId(type.getRunTypeId());
  EXPECT_TRUE(document.regeneration().pendingWork().touched.empty());
}

TEST_F(StairsTypes, ReplaceEachOtherByKind) {
  EXPECT_TRUE(type.isSimilarType(types.named<StairsType>("Precast Stair - Default")));
  EXPECT_FALSE(type.isSimilarType(types.named<StairsRunType>("Wood Run")));
  // Supports are compared by style as well, so a carriage cannot stand in for a stringer, whereas
  // stairs types of different construction can replace each other.
  EXPECT_FALSE(document.get<StairsSupportType>(stringer)->isSimilarType(*document.get<StairsSupportType>(carriage)));
}

// -- Sections of supports, symbols of cut marks

TEST_F(StairsTypes, OfRunsTakeWhatACallerMayGiveThem) {
  // Hides the stairs type of the fixture for the rest of this test.
  StairsRunType& type = types.named<StairsRunType>("Monolithic Run");
  type.setHasRiser(true);
  type.setNosingLength(0.1);
  const ElementId riserProfile = types.addProfile(ParamDefProfileFamily::Riser);
  type.setUndersideSurfaceTypeForAPI(StairsUndersideSurfaceType::Stepped);
  type.setRiserThicknessForAPI(0.07);
  type.setRiserProfileForAPI(riserProfile);
  type.setTreadNosingPositionForAPI(StairsNosingPlacement::FrontAndLeft);
  EXPECT_EQ(type.getUndersideSurfaceTypeForAPI(), StairsUndersideSurfaceType::Stepped);
  EXPECT_EQ(type.getRiserThickness(), 0.07);
  EXPECT_EQ(type.getRiserProfileForAPI(), riserProfile);
  EXPECT_EQ(type.getTreadNosingPositionForAPI(), StairsNosingPlacement::FrontAndLeft);
}

TEST_F(StairsTypes, SupportsHaveARectangleOrAProfile) {
  auto& support = *StairsSupportType::create(&document);
  // The default section is 0.2 wide and 1 deep and hangs below the origin. Sides 0 and 1 lie left
  // and right of it, side 2 is centred with 0.1 on either side.
  EXPECT_EQ(show(support.getSupportDefProfileLoop(0)), "(0,0,0)-(-0.2,0,0)-(-0.2,-1,0)-(0,-1,0)-(0,0,0)");
  EXPECT_EQ(show(support.getSupportDefProfileLoop(1)), "(0.2,0,0)-(0,0,0)-(0,-1,0)-(0.2,-1,0)-(0.2,0,0)");
  EXPECT_EQ(show(support.getSupportDefProfileLoop(2)), "(0.1,0,0)-(-0.1,0,0)-(-0.1,-1,0)-(0.1,-1,0)-(0.1,0,0)");
  EXPECT_EQ(support.getSupportDefProfileLoop(2)->getCurve(3)->getId(), 4u);
  EXPECT_EQ(support.getSupportProfileLoop().get(), nullptr);

  support.setSectionProfileId(types.addProfile(ParamDefProfileFamily::Stringer));
  // Width and depth now come from the default corners of addProfile, 0.25 by 0.9. The type's own
  // two sizes are locked meanwhile.
  EXPECT_DOUBLE_EQ(support.getTotalDepth(), 0.9);
  EXPECT_DOUBLE_EQ(support.getWidth(), 0.25);
  EXPECT_EQ(locked(support, {-1151806, -1151807, -1151809}), (std::vector<int>{-1151806, -1151807}));
  document.deleteElementAndChildren(support.getSectionProfileId());
  EXPECT_FALSE(support.hasCustomProfile());
  // The own depth was kept beneath the profile and applies again once the profile is deleted.
  EXPECT_DOUBLE_EQ(support.getTotalDepth(), 1);
}

TEST_F(StairsTypes, CutMarksHaveASymbol) {
  CutMarkType& mark = *document.all<CutMarkType>().front();
  EXPECT_EQ(show(mark.getCutMarkBaseShape()), "(0,-2,0)-(0,-1,0)-(1.25,0,0)-(-1.25,0,0)-(0,1,0)-(0,2,0)");
  mark.setCutMarkSymbol(CutMarkSymbol::Curve);
  const auto curve = mark.getCutMarkBaseShape();
  EXPECT_EQ(show(curve), "(0,-2,0)-(0,-1,0)~(0,0,0)~(0,1,0)-(0,2,0)");
  // Each arc is a half circle of radius 0.5, the first bulging to +x and the second to -x, so the
  // curve has the shape of an S between the straight ends.
  EXPECT_EQ(show(curve->getCurve(1)->evaluate(0.5, true)), "(0.5,-0.5,0)");
  EXPECT_EQ(show(curve->getCurve(2)->evaluate(0.5, true)), "(-0.5,0.5,0)");
  mark.setCutMarkSymbol(CutMarkSymbol::None);
  EXPECT_EQ(mark.getCutMarkBaseShape()->numCurves(), 1);
}

}  // namespace

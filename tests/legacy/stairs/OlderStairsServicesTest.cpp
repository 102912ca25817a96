// What the application's palettes, schedules and tools ask of an older stairs and its type.
#include "Tarvek/ParamSet.h"
#include "TolvaneDB/PasteHelper.h"
#include "fixtures/OlderStairs.h"
#include "fixtures/RailingFamilies.h"
#include "fixtures/Railings.h"
#include "frame/BuiltInParameters.h"
#include "frame/DLLAccess_AscendraDBImpl.h"
#include "legacy/ramp/Ramp.h"
#include "legacy/ramp/RampAttributes.h"

namespace {

using OlderStairsServices = OlderStairsTest;

TEST_F(OlderStairsServices, MaterialsAreCountedForEachFlightAndMayBeDeleted) {
  const ElementId oak = addMaterialNamed(document, "oak"), steel = addMaterialNamed(document, "steel");
  type().setTreadMaterialId(oak);
  type().setStringerMaterialId(steel);
  drawStraight();
  finish();
  // Another level at 8 as the multistory top gives the stairs a second flight, which is where the
  // factor 2 below comes from.
  stairs().setMultistoryTopId(document.addElement(makeOwner<Level>(&document, 8.)));
  regenerate();
  const auto materials = [&] {
    ElementIdSet ids;
    stairs().getMaterials_(ids, false);
    return ids;
  };
  EXPECT_EQ(materials(), (ElementIdSet{oak, steel}));
  // A tread is a box of 3 by 1 by 0.25, so its volume is 0.75 and its surface 2 * (3 + 0.75 +
  // 0.25) = 8. Two flights of 7 treads make 10.5 and 112.
  EXPECT_NEAR(stairs().getMaterialVolume_(oak), 2 * 7 * 3 * 0.25, 1e-6);
  EXPECT_NEAR(stairs().getMaterialArea_(oak, false), 2 * 7 * 2 * (3 + 0.75 + 0.25), 1e-6);

  // Steel is used by the stringers alone. The type has to outlive its material and drop the
  // reference, and the regenerated stairs may then report only oak.
  document.deleteElementAndChildren(steel);
  regenerate();
  EXPECT_EQ(type().getStringerMaterialId(), invalidElementId);
  EXPECT_EQ(materials(), ElementIdSet{oak});
}

TEST_F(OlderStairsServices, EveryListedParameterHasAValue) {
  Ramp::addDefaultRampType(&document);
  const Element* elements[] = {&stairs(), &type(), document.all<RampAttributes>()[0]};
  for (const Element* element : elements) {
    Arr<ElementId> ids;
    element->publicListParams(ids);
    // Keeps an empty or nearly empty list from passing the loop below unnoticed.
    EXPECT_GT(ids.count(), 6);
    for (ElementId id : ids) {
      // The one id that may be listed without having a value; it still may not be listed twice.
      constexpr ElementId buttonOfRules(-1007247);
      EXPECT_EQ(std::ranges::count(ids, id), 1) << id.asInteger64();
      EXPECT_TRUE(id == buttonOfRules || element->getParameterValue(id)) << id.asInteger64();
    }
  }
  const ElementId downText(LegacyStairsParameter::downText);
  EXPECT_TRUE(stairs().isParameterModifiable(downText));
  // Whether the text for down can be changed depends on the value of this other parameter, so it
  // is asked both before and after.
  stairs().setParameterValue(ElementId(LegacyStairsParameter::alwaysUseUp), IntegerParameterValue(1));
  EXPECT_FALSE(stairs().isParameterModifiable(downText));
}

TEST_F(OlderStairsServices, EachTypeOwnsItsFont) {
  Ramp::addDefaultRampType(&document);
  RampAttributes& ofRamps = *document.all<RampAttributes>()[0];
  auto& twin = *document.get<StairsAttributes>(document.addSymbol(type().createIdenticalSymbol()));
  twin.postDocAdd();
  // The two sizes differ from each other and from that of the first type, which is below 0.1, so a
  // font shared between any two of them would show as a wrong size.
  twin.setTextSize(0.5);
  ofRamps.setTextSize(0.25);
  EXPECT_EQ(twin.getTextSize(), 0.5);
  EXPECT_EQ(ofRamps.getTextSize(), 0.25);
  EXPECT_LT(type().getTextSize(), 0.1);
  // The font of one stairs type is matched to that of its twin, but it has no counterpart in a
  // ramp type.
  EXPECT_EQ(type().getPasteHelper()->getMatchingOwnedElement(type().getFontId(), twin), twin.getFontId());
  EXPECT_EQ(type().getPasteHelper()->getMatchingOwnedElement(type().getFontId(), ofRamps), invalidElementId);

  // Read before the deletion, after which the reference to the twin must not be used.
  const ElementId font = twin.getFontId();
  document.deleteElementAndChildren(twin.getId());
  EXPECT_FALSE(document.getElement(font));
}

TEST_F(OlderStairsServices, ANewStairsTakesTheLastValuesButStandsOnItsSketch) {
  ParamSet last;
  last.add(ElementId(LegacyStairsParameter::width), DoubleParameterValue(5));
  last.add(ElementId(LegacyStairsParameter::desiredNumberOfRisers), IntegerParameterValue(30));
  last.add(ElementId(StairsParameter::baseLevel), ElementIdParameterValue(ground));
  last.add(ElementId(StairsParameter::topLevel), ElementIdParameterValue(upper));
  getSymbolIdMgrForWrite(&document)->setParamSet({4, stairs().getCategoryId()}, last);
  // Has to exist before the stairs is created, so that there is a level above the upper one to
  // serve as its top.
  const ElementId roof = document.addElement(makeOwner<Level>(&document, 7.));
  Sketch* above = createSketch(&document, document.get<Level>(upper)->getOrCreateSketchPlaneId());
  Stairs_Legacy& next = *createStairs(&document, typeId, above->getId(), upper);
  ASSERT_EQ(DLLAccess_AscendraDBImpl().applyParamSetToSketchUser(&document, &next, above), ErrCode::ok);
  EXPECT_EQ(next.getWidth(), 5);
  // The remembered levels are ground and upper, but the sketch lies on upper, so the stairs goes
  // from there to the roof. The 30 risers are not kept either: at 0.5 each they would climb 15,
  // while the roof is at 7. Only the width is taken over.
  EXPECT_EQ(next.getBottomId(), upper);
  EXPECT_EQ(next.getTopId(), roof);
  EXPECT_NEAR(next.getRiserHeight(), 0.5, 1e-9);
}

TEST_F(OlderStairsServices, TellsWhatIsLeftToSketch) {
  sketch().run(GLine({0, 0, 0}, {2, 0, 0}));
  EXPECT_NEAR(stairs().getRemainingRunLength(-1, nullptr, invalidElementId), 4, 1e-9);
  const GArc wide({}, 8, {1, 0, 0}, {0, 1, 0}, 0, 1), tight({}, 0.5, {1, 0, 0}, {0, 1, 0}, 0, 1);
  // For an arc the answer is an angle: the remaining 4 along a radius of 8 make 0.5. At a radius
  // of 0.5 they would make 8, more than a full turn of about 6.28. A tread 1 deep takes an angle
  // of 2 there, so three whole treads fit, which gives 6.
  EXPECT_NEAR(stairs().getRemainingRunLength(-1, &wide, invalidElementId), 0.5, 1e-9);
  EXPECT_NEAR(stairs().getRemainingRunLength(-1, &tight, invalidElementId), 6, 1e-9) << "whole treads within a turn";
}

TEST_F(OlderStairsServices, RailsThatJumpAtACornerLeaveNoDiagnosis) {
  defaultRailingType(document);
  drawLShape();
  finish();
  // Passes when there are no warnings, and otherwise reports each one with its own message.
  for (const DebugWarning& warning : debugWarnings()) ADD_FAILURE() << warning.message.c_str();
}

}  // namespace

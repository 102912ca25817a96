/*
 * Checks what elements bring along or adapt to when they go into another document, and what a
 * document marked as a family leaves out. The first two tests collect the deletion parents of the
 * same element twice, with the copy flag off and on, and compare the sets. The later ones run the
 * paste update on a free railing, and load a document from text with and without the family info.
 */
#include "TolvaneDB/DeletionArgs.h"
#include "TolvaneDB/PasteHelper.h"
#include "fixtures/OlderDocument.h"
#include "fixtures/OlderStairs.h"
#include "fixtures/Railings.h"
#include "railing/type/TopRailType.h"
#include "stairs/element/StairsEditModeMgr.h"
#include "stairs/element/StairsUtils.h"

// What the module answers an application that pastes into another document, and what it does in that of a family.

namespace {

// All that the element cannot be without, and what those need in turn.
ElementIdSet findNeeded(const Element& element, bool forCopy) {
  ElementIdSet needed{element.getId()};
  // exchange returns the size from before the last pass, 0 at first, so at least one pass runs and
  // the loop ends with a pass that adds nothing. The ids are walked in a copy because the calls
  // insert into the set itself.
  for (std::size_t count = 0; std::exchange(count, needed.size()) != needed.size();)
    for (ElementId id : ElementIdSet(needed))
      if (const Element* parent = element.getOtherElement(id))
        parent->addDeletionParents(DeletionParentsArgs(forCopy), &needed, nullptr, nullptr);
  return needed;
}

TEST(IntoAnotherDocument, ARailingTakesItsStairsWithBothLevelsAndTheTypesOfTheirParts) {
  HouseWithRailings house;
  const ElementIdSet toLive = findNeeded(house.railing(0), false), toBeCopied = findNeeded(house.railing(0), true);
  for (ElementId id : {house.stairsId, house.ground}) EXPECT_TRUE(toLive.contains(id) && toBeCopied.contains(id));
  // The upper level and the top rail's type count only with the copy flag.
  for (ElementId id : {house.upper, house.document.all<TopRailType>().at(0)->getId()})
    EXPECT_TRUE(!toLive.contains(id) && toBeCopied.contains(id));
  EXPECT_TRUE(findNeeded(house.run(0), true).contains(house.run(0).getTypeId()));
}

TEST_F(OlderStairsTest, IntoAnotherDocumentItTakesItsTopLevel) {
  drawStraight();
  finish();
  EXPECT_FALSE(findNeeded(symbol(), false).contains(stairs().getTopId()));
  EXPECT_TRUE(findNeeded(symbol(), true).contains(stairs().getTopId()));
}

TEST_F(FreeRailingTest, PastedIntoAnotherDocumentItFollowsTheTypeThatItFindsThere) {
  BaseRailing& railing = add(polyline({{0, 0, 10}, {8, 0, 10}}));
  for (const bool crossDocPaste : {false, true}) {
    UpdateAfterPasteArgs args;
    args.crossDocPaste = crossDocPaste;
    EXPECT_EQ(railing.getPasteHelper()->updateAfterPasteInto(&document, {railing.getId()}, {}, args), ErrCode::ok);
    EXPECT_EQ(document.regenerate(), ErrCode::ok);
    // The update succeeds either way, but only after a paste across documents does regeneration
    // find work.
    EXPECT_EQ(document.regeneration().trace().rounds > 0, crossDocPaste);
  }
}

TEST(FamilyDocument, GetsNeitherTheEditModeNorTheTypesOfStairs) {
  for (const bool isFamily : {false, true}) {
    const auto loaded = OlderDocument()
                            .with("from sketched-stairs before AddStairsEditModeMgrAppInfo")
                            .with("before TrackStairsRelatedTypes before AddComponentBasedStairsRelatedTypes")
                            .with(isFamily ? "info FamilyDocumentInfo 9 {}" : "")
                            .load();
    EXPECT_EQ(getStairsEditModeMgr(loaded.get()) != nullptr, !isFamily);
    EXPECT_EQ(StairsUtils::doesStairsRelatedTypesExist(loaded.get()), !isFamily);
    // The constructor itself refuses, so no scope is left to close.
    if (isFamily) EXPECT_THROW(StairsEditScope(loaded.get(), "stairs"), ArgumentException);
  }
}

}  // namespace

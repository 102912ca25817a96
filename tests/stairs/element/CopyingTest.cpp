/*
 * Checks what becomes of a stairs and its two runs when they are copied, pasted, prepared for
 * deletion or dumped. The fixture builds one stairs with two joined runs, and copyOf() copies an
 * element within the same document, leaving the map from old to new ids in newIds, through which a
 * test finds the copies of the parts. The paste tests call the paste helpers directly and so
 * change the original elements instead of copies.
 */
#include "Tarvek/ADumpContext.h"
#include "TolvaneDB/CopyElements.h"
#include "TolvaneDB/HeightHelper.h"
#include "TolvaneDB/PartitionHelper.h"
#include "TolvaneDB/PasteHelper.h"
#include "stairs/element/StairsElementExtraDataWrapper.h"
#include "stairs/element/StairsFixture.h"
#include "stairs/multistory/MultistoryStairsDataCell.h"
#include "stairs/multistory/MultistoryStairsMembership.h"

namespace {

class Copying : public StairsTest {
 protected:
  Copying() : stairs(stairsBetween(*ground, *upper)) {
    edit([&] {
      lower = &run(stairs, 0, 5);
      higher = &run(stairs, 5, 10);
      lower->joinTo(*higher);
    });
  }
  // Null when the copy was refused.
  template <class T>
  T* copyOf(const T& element) {
    // Starts as failed, so the copy counts as refused unless copyElementsInPlace() itself reports
    // success.
    Err err = ErrCode::failed;
    edit([&] { err = copyElementsInPlace(&document, {element.getId()}, newIds); });
    return err ? nullptr : document.get<T>(newIds[element.getId()]);
  }

  StairsElement& stairs;
  TestComponent *lower, *higher;
  crs::Map<ElementId, ElementId> newIds;
};

TEST_F(Copying, StairsTakesItsComponentsAlong) {
  const StairsElement* copy = copyOf(stairs);
  ASSERT_TRUE(copy);
  // copyOf() passes the id of the stairs alone, yet newIds must hold entries for both runs as
  // well.
  EXPECT_EQ(copy->getStairsRuns(), (ElementIdSet{newIds[lower->getId()], newIds[higher->getId()]}));
  EXPECT_EQ(document.get<TestComponent>(newIds[lower->getId()])->getStairsId(), copy->getId());
  EXPECT_TRUE(copy->allComponentsJoined());
}

TEST_F(Copying, ComponentIsCopiedAloneOnlyIntoTheEditedStairs) {
  // No stairs is being edited yet, so a lone run has nowhere to go.
  EXPECT_FALSE(copyOf(*lower));
  StairsEditModeMgr& mode = *getStairsEditModeMgrForWrite(&document);
  mode.startEditing(&document, stairs.getId(), "edit", false, true);
  const TestComponent* copy = copyOf(*lower);
  ASSERT_TRUE(copy);
  // The copy becomes the third run of the edited stairs but brings no joins along, while the
  // source keeps its single join to higher.
  EXPECT_EQ(stairs.getStairsRuns(), (ElementIdSet{lower->getId(), higher->getId(), copy->getId()}));
  EXPECT_TRUE(copy->getLogicJoinInfo().getAllJoins().empty());
  EXPECT_EQ(lower->getLogicJoinInfo().getNumOfJoins(), 1);
  EXPECT_EQ(mode.cancel(&document), ErrCode::ok);
}

// A paste into another stairs: what the copy named comes from there.
TEST_F(Copying, PastedComponentMovesToTheEditedStairs) {
  StairsElement& other = stairsBetween(*ground, *upper);
  getStairsEditModeMgrForWrite(&document)->startEditing(&document, other.getId(), "edit", false, true);
  ElementIdSet parents;
  lower->getPasteHelper()->addDummyParents(&parents);
  EXPECT_EQ(parents, ElementIdSet{stairs.getId()});
  edit([&] { lower->getPasteHelper()->replaceDummyParents(&document, parents, nullptr); });
  EXPECT_EQ(lower->getStairsId(), other.getId());
  EXPECT_EQ(other.getStairsRuns(), ElementIdSet{lower->getId()});
  EXPECT_EQ(stairs.getStairsRuns(), ElementIdSet{higher->getId()});
}

TEST_F(Copying, AStairsFromElsewhereGoesNoFurtherUpThanItsTop) {
  edit([&] {
    HeightHelper::createHelper(&stairs)->setInstanceLevelId(&document, 2, upper->getId());
    // Checked before the paste step, so that the invalid id at the end proves a reset and not a
    // level that was never set.
    EXPECT_EQ(stairs.getMultistoryUpToLevelId(), upper->getId());
    stairs.getPasteHelper()->replaceDummyParents(&document, {}, nullptr);
  });
  EXPECT_EQ(stairs.getMultistoryUpToLevelId(), invalidElementId);
}

TEST_F(Copying, MemberRemembersItsMultistoryStairs) {
  UpdateForDeletionArgs args;
  edit([&] {
    stairs.addCell(makeOwner<MultistoryStairsDataCell>());
    // standard only lends a recognisable id here. The test follows that id from the membership
    // cell into the wrapper that updateForDeletion() leaves in args.
    stairs.addCell(makeOwner<MultistoryStairsMembership>(standard->getId()));
    stairs.updateForDeletion(
        &args, [](ElementId) { return false; }, &document);
  });
  const Owner<AObject> data = args.relinquishExtraData();
  ASSERT_TRUE(as<StairsElementExtraDataWrapper>(data.get()));
  // The static_cast relies on the ASSERT above, which ends the test if the data is of another
  // class.
  EXPECT_EQ(static_cast<const StairsElementExtraDataWrapper&>(*data).multistoryStairsId, standard->getId());
}

TEST_F(Copying, ComponentLiesInThePartitionOfItsStairs) {
  PartitionMembershipOwner owner;
  EXPECT_TRUE(lower->getPartitionHelper()->goesToPartitionOfOtherElement(&owner));
  EXPECT_EQ(owner.getOwner(), stairs.getId());
}

TEST_F(Copying, DumpTellsOfTheComponents) {
  ADumpContext context;
  stairs.dump(context);
  const std::string text = context.getText().utf8();
  for (const char* part : {"Base level offset: 0.000000\n", "Actual thread depth: 0.916667\n",
                           "The new Stairs have 2 runs/landings: ", "Total 1 Joins:\n", "have 0 supports: \n"})
    EXPECT_NE(text.find(part), std::string::npos) << part << "in" << text;
}

}  // namespace

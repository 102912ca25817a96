/*
 * Checks two kinds of helper that read and write parameters on behalf of an element. Small
 * subclasses say which parameters or parts there are, and factories bind them to the class
 * SketchUser, so that createHelper finds them by the class of the element it is given. The values
 * live in the document and not in the helper, so they outlast it and follow undo.
 */
#include "Tarvek/ADDTable.h"
#include "Tarvek/ParameterValue.h"
#include "TolvaneDB/HeightHelper.h"
#include "TolvaneDB/SubelementHelper.h"
#include "host/velkin/SketchUser.h"

namespace {

constexpr ElementId baseLevel(-1007200), baseOffset(-1007218), topLevel(-1007201), material(-1010106);

// Has no parameter for the top offset, which is given as an invalid id. Setting that offset is
// then ignored, reading it gives 0, and listParams leaves it out.
struct PostHeight : HeightHelper {
  using HeightHelper::HeightHelper;
  HeightParamInfo getHeightParamInfo() const override { return {baseLevel, baseOffset, topLevel, invalidElementId}; }
};
// The keys have a gap, so a key cannot be mistaken for an index or a count.
struct PostParts : SubelementHelper {
  using SubelementHelper::SubelementHelper;
  Arr<int> getSubelementKeys() const override { return {0, 3}; }
};
// Built before main runs, so both helpers are registered when the first test starts. A Level has
// no such entry, and createHelper returns null for it.
const HelperImpl::HelperFactory<PostHeight, HeightHelper::FactorySlot> heightSlot(SketchUser::s_GetARunTimeClass());
const HelperImpl::HelperFactory<PostParts, SubelementHelper::FactorySlot> partSlot(SketchUser::s_GetARunTimeClass());

TEST(HeightHelper, KeepsOffsetsAsParameters) {
  SquareOnLevel square;
  Owner<HeightHelper> height = HeightHelper::createHelper(square.user);
  ASSERT_TRUE(height);
  EXPECT_EQ(height->getOffset(true), 0);
  height->setOffset(true, 1.5);
  // Must not reset the 1.5 that was set just before.
  height->addOffsetParams();
  height->setOffset(false, 3);  // it has no top offset
  EXPECT_EQ(height->getOffset(true), 1.5);
  EXPECT_EQ(height->getOffset(false), 0);
  EXPECT_EQ(height->getOffsetAtom(true), Atom(4, square.user->getId(), baseOffset));
  Arr<ElementId> ids;
  height->listParams(ids);
  EXPECT_EQ(ids, (Arr<ElementId>{baseLevel, baseOffset, topLevel}));
  EXPECT_FALSE(HeightHelper::createHelper(square.level));
}

TEST(SubelementHelper, PartsHaveValuesOfTheirOwn) {
  SquareOnLevel square;
  {
    Transaction edit(&square.document, "Edit");
    Owner<SubelementHelper> parts = SubelementHelper::createHelper(square.user);
    parts->setParameterValue(0, material, IntegerParameterValue(5));
    parts->setParameterValue(3, material, IntegerParameterValue(6));
    parts->removeAllParameterValues(0);
    edit.commit();
  }
  const Owner<SubelementHelper> parts = SubelementHelper::createHelper(square.user);
  EXPECT_FALSE(parts->getParameterValue(0, material));
  EXPECT_EQ(parts->getParameterValue(3, material)->asInteger(), 6);
  // Undo takes the whole transaction back, and the helper made before it sees that at once.
  ASSERT_TRUE(square.document.undo());
  EXPECT_FALSE(parts->getParameterValue(3, material));

  EXPECT_EQ(parts->getSubelementKeyFromPick(parts->getPickForSubelementKey(3).get()), 3);
  EXPECT_FALSE(parts->getPickForSubelementKey(4));
}

}  // namespace

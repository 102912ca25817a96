/*
 * Checks that copies are cut off from what they were copied from, and that joined curves are moved
 * as a group. Copying fills a map from old ids to new ones, and the tests use it to find each
 * copy's counterpart. Ids inside the copies must point at other copies wherever there is one,
 * including the ids in a curve's user data and in its joints.
 */
#include "TolvaneDB/CopyElements.h"
#include "TolvaneDB/MoveElements.h"
#include "host/velkin/SketchUser.h"

namespace {

TEST(Copying, MapsEveryIdAmongTheCopies) {
  SquareOnLevel square;
  const ElementId firstSide = square.side(0).getId();
  auto data = makeOwner<NumberOnCurve>(1);
  // An id hidden in the user data of another curve, which the copying has to map as well.
  data->curveBefore = firstSide;
  square.side(1).setUserData(std::move(data));
  const std::size_t numBefore = square.document.elements().size();

  crs::Map<ElementId, ElementId> newIds;
  ASSERT_EQ(copyElementsInPlace(&square.document, {square.user->getId()}, newIds), ErrCode::ok);
  EXPECT_EQ(newIds.size(), 7u);  // user, sketch, plane, four curves
  EXPECT_EQ(square.document.elements().size(), numBefore + 7);
  // The map is walked by old id, so the new ids must rise in the same order.
  EXPECT_TRUE(
      std::is_sorted(newIds.begin(), newIds.end(), [](const auto& a, const auto& b) { return a.second < b.second; }));
  // Visits the ids stored in a copy. None may be a key of the map, since that would be an element
  // that has a copy of its own. Ids of elements that were not copied, such as the level, may
  // remain.
  for (const auto& [oldId, newId] : newIds)
    readValues(*square.document.getElement(newId), ElementId::s_GetARunTimeClass(), [&](const void* value) {
      EXPECT_FALSE(newIds.contains(*static_cast<const ElementId*>(value))) << newId.asInteger64();
    });

  const auto* copy = square.document.get<Sketch>(newIds[square.sketch->getId()]);
  EXPECT_EQ(copy->getUserId(), newIds[square.user->getId()]);
  const auto* copiedData = square.document.getElement(newIds[square.side(1).getId()])->getCell<NumberOnCurve>();
  EXPECT_EQ(copiedData->number, 101);  // its own way of copying
  EXPECT_EQ(copiedData->curveBefore, newIds[firstSide]);

  square.regenerate();
  const std::string before = shapeOf(*square.sketch);
  EXPECT_EQ(shapeOf(*copy), before);
  // The copied side 1 follows to (10, -1), so the joints were mapped too. If they still named the
  // old curves, the first square would change instead.
  copy->getCurveElem(newIds[firstSide])->move({0, -1, 0});
  EXPECT_EQ(copy->getCurveElem(newIds[square.side(1).getId()])->getGeomCurve()->getEnd(0), XYZ(10, -1, 0));
  EXPECT_EQ(shapeOf(*square.sketch), before);
}

TEST(Copying, ACurveAloneIsFree) {
  SquareOnLevel square;
  crs::Map<ElementId, ElementId> newIds;
  ASSERT_EQ(copyElementsInPlace(&square.document, {square.side(0).getId()}, newIds), ErrCode::ok);
  ASSERT_EQ(newIds.size(), 1u);
  const auto* copy = square.document.get<CurveElem>(newIds[square.side(0).getId()]);
  EXPECT_FALSE(copy->getSketch());
  EXPECT_TRUE(copy->getCurveDriver()->getElemsAtControlJoin(0).empty());
  // Copying must not add the new curve to the joint, which still has its two ends.
  EXPECT_EQ(square.side(0).getCurveDriver()->getElemsAtControlJoin(0).size(), 2u);
}

TEST(Moving, JoinedCurvesMoveTogetherOnce) {
  SquareOnLevel square;
  square.side(0).setUserData(makeOwner<NumberOnCurve>(1));
  Transaction edit(&square.document, "Move");
  ASSERT_EQ(transformElements(square.document, {square.side(0).getId(), square.side(1).getId()}, shift({1, 0, 0})),
            ErrCode::ok);
  // The corner shared by both moved sides goes from 10 to 11. It would be at 12 if side 1 were
  // first dragged along by side 0 and then moved itself. Sides 2 and 3 were not listed and only
  // stretch.
  EXPECT_EQ(shapeOf(*square.sketch), "1,0,0 11,0,0\n11,0,0 11,10,0\n11,10,0 0,10,0\n0,10,0 1,0,0\n1 loops");
  EXPECT_EQ(square.side(0).getCell<NumberOnCurve>()->moves, 1);
}

}  // namespace

/*
 * Takes a stairs of two flights through a refused deletion, a paste, drawing in different views
 * and a deletion that succeeds. The order matters: the edit mode is closed before the paste, and
 * the copy made there is what remains at the end.
 */
#include "Lumora/GRep.h"
#include "Lumora/GVisitor.h"
#include "Lumora/Pick.h"
#include "TolvaneDB/CopyElements.h"
#include "TolvaneDB/Deletion.h"
#include "Velkin/DBView3d.h"
#include "Velkin/DBViewPlan.h"
#include "Velkin/DBViewSection.h"
#include "fixtures/House.h"

TEST(StairsCommands, AStairsIsDrawnPastedAndDeletedAsAWhole) {
  House house({.turns = {FlightPlan::Left}});
  ADocument& document = house.document;
  house.edit([&] { EXPECT_FALSE(deletePicks(document, {Pick(house.stairsId)})) << "under edit"; });
  house.scope->commit();

  crs::Map<ElementId, ElementId> copies;
  house.edit([&] {
    Trf aside;
    aside.setToTranslation({50, 0, 0});
    EXPECT_EQ(pasteElements(&document, {house.stairsId}, aside, copies), 0);
    document.addElement(makeOwner<DBViewPlan>(&document, house.ground));
    document.addElement(makeOwner<DBViewSection>(&document, XYZ(), XYZ(0, 1, 0)));
    document.addElement(makeOwner<DBView3d>(&document));
  });
  EXPECT_EQ(findFaults(document), "");
  const auto cornerOf = [&](ElementId id) {
    return GOutliner::computeOutline(*document.getElement(id)->getGRep())->getMin();
  };
  // The map leads from each original id to its copy and covers the runs too, although only the
  // stairs was named for pasting.
  for (ElementId run : house.runs) EXPECT_LT(vecDist(cornerOf(copies[run]), cornerOf(run) + XYZ(50, 0, 0)), 1e-6);

  const std::string before = storedForm(document);
  for (const DBView* view : document.all<DBView>()) EXPECT_GT(view->draw()->numSubNodes(), 0);
  // Drawing must leave the stored form of the document untouched.
  EXPECT_EQ(storedForm(document), before);

  house.edit([&] { EXPECT_TRUE(deletePicks(document, {Pick(house.stairsId)})); });
  // The paste made four runs out of two, and deleting the original stairs took its own two along,
  // so those of the copy are left.
  EXPECT_EQ(document.all<StairsRun>().count(), 2);
  EXPECT_EQ(findFaults(document), "");
}

// A loaded document builds the solids of a stairs at its first use, and nobody can tell.
#include "Lumora/GRep.h"
#include "Orbisk/Geometry.h"
#include "TolvaneDB/Islands.h"
#include "fixtures/Railings.h"

namespace {

// Boxes and faces of all elements.
std::string describeResults(const ADocument& document) {
  std::string text;
  for (const auto& [id, element] : document.elements()) {
    // Elements without a box are left out, since they have nothing to compare.
    if (!element->getGRep() || element->getGRep()->getBBox().isEmpty()) continue;
    text += std::to_string(id.asInteger64());
    // Coordinates are scaled by 997 and rounded, which hides differences far below a thousandth
    // but shows real shifts.
    for (const XYZ& corner : {element->getGRep()->getBBox().getMin(), element->getGRep()->getBBox().getMax()})
      for (const double value : {corner.x, corner.y, corner.z}) text += " " + std::to_string(std::lround(value * 997));
    // Face tags are listed in the order of the solid, so a changed order counts as a difference
    // too.
    if (const Geometry* solid = element->getGeometry())
      for (const Face* face : solid->getFaces()) text += " #" + std::to_string(face->getTag());
    text += '\n';
  }
  return text;
}

TEST(LoadedIslands, AreBuiltBeforeTheirFirstUseOrAChangeOfWhatTheyRead) {
  HouseWithRailings house;
  StairsEditScope scope(&house.document, "second");
  const ElementId second = scope.start(house.ground, house.upper);
  // The second stairs starts at x = 50, apart from the first, but shares both levels with it.
  house.edit([&] { buildFlights(*house.document.get<StairsElement>(second), {.start = {50, 0, 0}}); });
  scope.commit();
  const std::string bytes = house.document.toBytes(), before = describeResults(house.document);

  const struct {
    const char* name;
    std::function<void(ADocument&)> edit;
    // Of two unbuilt stairs, a change to the second leaves the first unbuilt, while a change of
    // the level they share has both built, leaving 0.
    int numLeftUnbuilt;
  } cases[] = {
      {"one stairs", [&](ADocument& d) { d.get<StairsElement>(second)->setActualTreadDepth(1.1); }, 1},
      {"a deletion", [&](ADocument& d) { d.deleteElementAndChildren(second); }, 1},
      {"their level", [&](ADocument& d) { d.get<Level>(house.upper)->setElevation(10.2); }, 0},
      {"a queued level", [&](ADocument& d) { d.addDetermStepsToRegen(d.getElement(house.upper)); }, 0},
  };
  for (const auto& [name, edit, numLeftUnbuilt] : cases) {
    SCOPED_TRACE(name);
    const auto apply = [&edit = edit](ADocument& document) {
      Transaction transaction(&document, "edit");
      edit(document);
      ASSERT_EQ(transaction.commit(), TransactionStatus::Committed);
    };
    const std::unique_ptr<ADocument> built = ADocument::fromBytes(bytes), loaded = ADocument::fromBytes(bytes);
    // Describing this document is the first use that builds its solids. The other one is not
    // described before the edit, so its two are still waiting.
    ASSERT_EQ(describeResults(*built), before);
    ASSERT_EQ(loaded->islands().numUnbuilt(), 2);
    apply(*built);
    apply(*loaded);
    EXPECT_EQ(loaded->islands().numUnbuilt(), numLeftUnbuilt);
    EXPECT_EQ(describeResults(*loaded), describeResults(*built));
    // Equal bytes mean that the late building leaves no trace in what is saved.
    EXPECT_TRUE(loaded->toBytes() == built->toBytes());
    EXPECT_TRUE(loaded->undo());
    // After the undo the results must match the state before the edit, including solids that were
    // first built during or after it.
    EXPECT_EQ(describeResults(*loaded), before);
  }
}

}  // namespace

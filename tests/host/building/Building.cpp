/*
 * Gives the building tests their edits, sample elements and ways to measure geometry. Changes go
 * through edit, which wraps them in one transaction, and paste is an edit of its own. The free
 * functions turn a graphics tree into a volume or into text that a test can compare.
 */
#include "host/building/Building.h"
#include "Lumora/InstanceQueries.h"

void Building::edit(const std::function<void()>& change) {
  Transaction transaction(&document, "edit");
  change();
  // A failed commit marks the test as failed but does not stop it.
  EXPECT_EQ(transaction.commit(), TransactionStatus::Committed);
}

ElementId Building::paste(const Element& element, const Trf& trf) {
  crs::Map<ElementId, ElementId> newIds;
  edit([&] { EXPECT_EQ(pasteElements(&document, {element.getId()}, trf, newIds), 0); });
  return newIds[element.getId()];
}

Floor* Building::addFloor(const Level& level) {
  OwnerArr<CurveLoop> outline;
  // The opening goes in before the boundary, so the order of the loops does not tell which is the
  // outer one.
  outline.append(owned(rectangle({4, 2, 0}, {8, 6, 0})));
  outline.append(owned(rectangle({0, 0, 0}, {20, 10, 0})));
  return CeilingAndFloor::create<Floor>(&document, level.getId(), outline, 1);
}

FamilySymbol* Building::addBalusterFamily() {
  auto* symbol = add<FamilySymbol>(FamilySymbol::balusterCategory);
  symbol->setBody(Outline({-0.1, -0.1, 0}, {0.1, 0.1, 3}));
  return symbol;
}

FamilyInstance* Building::addInstance(const FamilySymbol& symbol, const XYZ& origin) {
  return document.get<FamilyInstance>(document.addElement(FamilyInstance::create(&document, origin, symbol.getId())));
}

CurveLoop rectangle(const XYZ& from, const XYZ& to) {
  // The first two corners take the height of one point and the last two that of the other, so both
  // points need the same z.
  return closedPolyline({from, {to.x, from.y, from.z}, to, {from.x, to.y, to.z}});
}

Trf shiftBy(const XYZ& vector) {
  Trf trf;
  trf.setToTranslation(vector);
  return trf;
}

// Counterclockwise seen from above: about the origin, (5,0,0) goes to (0,5,0).
Trf quarterTurnAbout(const XYZ& point) { return rotationAbout(GLine(point, point + zAxis), pi / 2); }

double volumeIn(const GNode* tree) {
  double sum = 0;
  if (!tree) return 0;
  // A body whose volume cannot be computed counts as nothing.
  for (const PlacedGeometry& body : collectGeometries(*tree))
    if (double volume = 0; !body.geometry->computeVolume(volume)) sum += volume;
  return sum;
}

std::string boxIn(const GNode* tree) {
  const std::optional<Outline> box = tree ? GOutliner::computeOutline(*tree) : std::nullopt;
  return box ? show(box->getMin()) + " " + show(box->getMax()) : "none";
}

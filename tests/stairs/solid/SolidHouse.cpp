/*
 * Implements the fixture and the measuring functions that the tests of solids share. The
 * constructor builds a house from a flight plan and moves its stairs to a type of the wanted
 * construction method; a test then edits the types through the fixture. The free functions read
 * the finished geometry: treads and risers come from the symbol of a component, the body from the
 * component itself. They turn it into numbers or text that can be compared before and after an
 * edit.
 */
#include "stairs/solid/SolidHouse.h"

#include "Corvast/MaterialElem.h"
#include "Sorvik/FamilySymbol.h"
#include "TolvaneDB/ADocWarnings.h"
#include "stairs/solid/StairsTriserSymbol.h"

// The current type is read anew in each round, so with several matching types the last one stays.
// If no other type matches, the stairs keeps the one it has.
SolidHouse::SolidHouse(const FlightPlan& plan, StairsConstructionMethod::Enum method) : House(plan) {
  for (const StairsType* other : document.all<StairsType>())
    if (other->getConstructionMethod() == method && other != &type())
      change([&] { stairs().changeTypeId(other->getId()); });
}

bool SolidHouse::warnsOf(const FailureDefinitionId& id) const {
  const ADocWarnings* warnings = ADocWarnings::get(&document);
  // Without a warnings element there is nothing posted, which counts as no warning.
  return warnings && std::ranges::any_of(warnings->getKept().getAll(), [&](const Owner<PostedWarning>& warning) {
           return warning->createBasicFailureMessage(&document, false)->getFailureDefinitionId() == id;
         });
}

ElementId SolidHouse::addProfile(CurveLoop loop) {
  auto symbol = makeOwner<FamilySymbol>(&document, FamilySymbol::profileCategory);
  symbol->addProfileLoop(owned(std::move(loop)));
  return document.addElement(std::move(symbol));
}

ElementId SolidHouse::addMaterial() { return document.addElement(makeOwner<MaterialElem>(&document)); }

SolidHouse::Sizes SolidHouse::sizes() {
  const StairsRunType& of = runType();
  // The order has to follow the fields of Sizes. All of them are doubles, so a swap would still
  // compile.
  return {stairs().getActualRiserHeight(), stairs().getActualTreadDepth(), run(0).getActualRunWidth(),
          of.getTreadThickness(),          of.getRiserThickness(),         of.getNosingLength(),
          of.getStructuralDepth()};
}

const Geometry& treadsOf(const StairsRunAndLanding& component) { return *component.getTriserSym()->getGeometry(); }
const Geometry& bodyOf(const StairsRunAndLanding& component) { return *component.getGeometry(); }

double volumeOf(const Geometry& geometry) {
  double volume = 0;
  // An invalid geometry is recorded as a failure but does not stop the test; the volume is still
  // asked for.
  EXPECT_TRUE(geometry.validate());
  geometry.computeVolume(volume);
  return volume;
}

double areaOf(const StairsLanding& landing) {
  const Owner<CurveLoop> boundary = landing.getBoundaryCurves();
  double area = 0;
  // Sums the signed triangles between the origin and the edges. For corners (0,0), (4,0), (4,3),
  // (0,3) that is 0 + 6 + 6 + 0 = 12. Clockwise boundaries come out negative, and a curved edge
  // counts as its chord.
  for (const Owner<GCurve>& edge : boundary->getCurveArray()) area += vecCross2d(edge->getEnd(0), edge->getEnd(1)) / 2;
  return area;
}

std::string describeSolids(const StairsElement& stairs, bool withPlaces) {
  std::string text;
  for (ElementId id : stairs.getStairsRunsAndLandings()) {
    const auto& component = *stairs.getOther<StairsRunAndLanding>(id);
    for (const Geometry* solid : {&treadsOf(component), &bodyOf(component)}) {
      // Sorted, so the order of faces in a solid does not matter, while equal entries are still
      // counted. The empty line after each solid shows in which one a face lies.
      std::multiset<std::string> faces;
      for (const Face* face : solid->getFaces()) {
        const Outline box = face->computeBBox();
        faces.insert(std::to_string(face->getTag()) + (withPlaces ? show(box.getMin()) + show(box.getMax()) : ""));
      }
      for (const std::string& face : faces) text += face + "\n";
      text += "\n";
    }
  }
  return text;
}

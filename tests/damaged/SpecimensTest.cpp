// What the application may ask of any element, held against laws that are true of every class.
#include <gtest/gtest.h>

#include "Orbisk/Face.h"
#include "Orbisk/Geometry.h"
#include "Tarvek/ADumpContext.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/ElementType.h"
#include "TolvaneDB/PatternHelper.h"
#include "TolvaneDB/RegenStep.h"
#include "damaged/Specimens.h"
#include "stairs/element/StairsElement.h"

namespace {

template <class Visit>
void forEachElementOfTheModule(const Visit& visit) {
  static const std::vector<std::string> specimens = specimensOfToday();
  for (const std::string& bytes : specimens) {
    const std::unique_ptr<ADocument> document = ADocument::fromBytes(bytes);
    for (const auto& [id, element] : document->elements())
      if (isOfTheModule(element->getRuntimeClass_())) {
        SCOPED_TRACE(element->getRuntimeClass_()->getClassName());
        visit(*element);
      }
  }
}

// Some parameters are computed by steps, but reported by nobody.
TEST(Specimens, ReportTheAtomsThatTheirStepsCompute) {
  forEachElementOfTheModule([](const Element& element) {
    Arr<Atom> reported;
    element.getAllAtoms(reported);
    OwnerArr<RegenStep> steps;
    element.getDetermRegenSteps(steps);
    for (const Owner<RegenStep>& step : steps)
      if (const Atom& atom = step->getAtom(); atom.id == element.getId() && atom.kind != AtomKind::parameter)
        EXPECT_TRUE(std::ranges::count(reported, atom)) << atom.kind;
  });
}

TEST(Specimens, KnowTheMaterialsAndPatternsOfTheirFaces) {
  int numPlaced = 0;
  forEachElementOfTheModule([&](const Element& element) {
    const PatternHelper* patterns = element.getPatternHelper();
    const Geometry* solid = patterns ? element.getGeometry() : nullptr;
    if (!solid || solid->getFaces().empty()) return;
    bool allHaveMaterial = true;
    for (const Face* face : solid->getFaces()) {
      allHaveMaterial &= patterns->getFaceMaterial(face->getTag()).id.isValid();
      XYZ origin, x, y;
      if (patterns->getPatternPlacement(face->getTag(), origin, x, y)) continue;
      ++numPlaced;
      EXPECT_NEAR(vecLength(x), 1, 1e-9);
      EXPECT_NEAR(vecLength(y), 1, 1e-9);
      EXPECT_NEAR(vecDot(x, y), 0, 1e-9);
    }
    EXPECT_FALSE(allHaveMaterial && patterns->elementUsesDefaultsForMaterials(nullptr));
  });
  EXPECT_GT(numPlaced, 1000);
}

TEST(Specimens, DescribeThemselves) {
  forEachElementOfTheModule([](const Element& element) {
    ADumpContext text;
    element.dumpElem(text);
    const std::string id = std::to_string(element.getId().asInteger64());
    EXPECT_NE(std::string(text.getText().c_str()).find(id), std::string::npos) << text.getText().c_str();
  });
}

}  // namespace

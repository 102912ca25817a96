/*
 * Follows family instances, each of which shows a body computed from its family and its own
 * parameters. The computed symbol is an element of its own, so the tests check that it keeps up
 * with edits and undo, is not shared with a copy and goes when its instance goes. Materials,
 * volumes and types are checked on the same path. Expected boxes and volumes follow from the sizes
 * given in each test.
 */
#include "Corvast/MaterialElem.h"
#include "TolvaneDB/ElemDepFunctions.h"
#include "host/building/Building.h"

namespace {
using Family = Building;

TEST_F(Family, AnInstanceAndItsComputedSymbolFollowEditsUndoCopyAndLoad) {
  FamilySymbol* family = nullptr;
  FamilyInstance* baluster = nullptr;
  edit([&] { baluster = addInstance(*(family = addBalusterFamily()), {5, 0, 1}); });
  // The body is 0.2 ft square and 3 ft high, placed at (5,0,1), so it ends at a height of 4.
  EXPECT_EQ(boxOf(baluster), "(4.9,-0.1,1) (5.1,0.1,4)");
  const ElementId computed = baluster->getComputedSymbolId();
  EXPECT_NE(computed, family->getId());
  EXPECT_EQ(baluster->getComputedSymbol()->getPrimarySymbolId(), family->getId());

  edit([&] {
    baluster->setParameterValue(FamilyInstance::heightParameter, DoubleParameterValue(2));
    baluster->setParameterValue(FamilyInstance::topAngleParameter, DoubleParameterValue(pi / 4));
  });
  // The top is cut at 45 degrees through the axis at 1 + 2 = 3. Its high side, 0.1 ft from the
  // axis, reaches 3.1.
  EXPECT_EQ(boxOf(baluster), "(4.9,-0.1,1) (5.1,0.1,3.1)");
  // The slope takes away on one side what it adds on the other: 0.2 * 0.2 * 2 = 0.08.
  EXPECT_NEAR(volumeIn(baluster->getGRep()), 0.08, 1e-9);
  edit([&] { family->setBody(Outline({-0.1, 0, 0}, {0.1, 0.5, 3})); });
  // The body now begins at y = 0, on the axis, so nothing rises above 3.
  EXPECT_EQ(boxOf(baluster), "(4.9,0,1) (5.1,0.5,3)") << "the top falls towards +y";
  document.undo();
  EXPECT_EQ(boxOf(baluster), "(4.9,-0.1,1) (5.1,0.1,3.1)");

  auto* copy = document.get<FamilyInstance>(paste(*baluster, quarterTurnAbout({})));
  // The copy needs a computed symbol of its own, or its new height would change the original too.
  EXPECT_NE(copy->getComputedSymbolId(), computed);
  edit([&] { copy->setParameterValue(FamilyInstance::heightParameter, DoubleParameterValue(5)); });
  const std::unique_ptr<ADocument> loaded = reloaded();
  EXPECT_EQ(boxOf(loaded->getElement(baluster->getId())), "(4.9,-0.1,1) (5.1,0.1,3.1)");
  // The quarter turn brings (5,0) to (0,5), and the top is at 1 + 5 + 0.1 = 6.1.
  EXPECT_EQ(boxOf(loaded->getElement(copy->getId())), "(-0.1,4.9,1) (0.1,5.1,6.1)");

  EXPECT_EQ(ElemDepFunctions::getChildren(document, baluster->getId()), ElementIdSet{computed});
  edit([&] { document.deleteElementAndChildren(baluster->getId()); });
  EXPECT_FALSE(document.getElement(computed));
  edit([&] { document.deleteElementAndChildren(family->getId()); });
  // The copy was still alive; it goes with its family.
  EXPECT_TRUE(document.all<FamilySymbol>().empty() && document.all<FamilyInstance>().empty());
}

TEST_F(Family, TheComputedBodyIsThereAtOnceAndOfTheFamilysMaterial) {
  ElementId oak;
  FamilyInstance* baluster = nullptr;
  edit([&] {
    oak = add<MaterialElem>()->getId();
    auto* round = add<FamilySymbol>(FamilySymbol::balusterCategory);
    CurveLoop circle;
    // Two half circles make the closed outline of radius 0.5.
    circle.append(levelArc({}, 0.5, 0, pi));
    circle.append(levelArc({}, 0.5, pi, 2 * pi));
    circle.updateOpenStatus();
    round->setBody(owned(std::move(circle)), 0, 3, oak);
    baluster = addInstance(*round, {});
    baluster->setParameterValue(FamilyInstance::heightParameter, DoubleParameterValue(4));
    // Computes the body now, so that it can be read before the edit is committed.
    ASSERT_EQ(baluster->makeSymbolConsistent(&document), 0);
    // The height of the instance counts and not the 3 of the family: pi * 0.25 * 4 = pi.
    EXPECT_NEAR(volumeIn(baluster->getComputedSymbol()->getGeometry()), pi, 1e-4);
  });
  ElementIdSet materials;
  baluster->getMaterials_(materials, false);
  EXPECT_EQ(materials, ElementIdSet{oak});
  EXPECT_NEAR(baluster->getMaterialVolume_(oak), pi, 1e-4);
  // The side gives 2 * pi * 0.5 * 4 = 4 pi, and the two ends add 0.25 pi each.
  EXPECT_NEAR(baluster->getMaterialArea_(oak, false), 4.5 * pi, 1e-4);
  EXPECT_EQ(baluster->getMaterialVolume_(ground->getId()), 0);

  edit([&] { document.deleteElementAndChildren(oak); });
  materials.clear();
  baluster->getMaterials_(materials, false);
  EXPECT_TRUE(materials.empty());
  // Deleting the material leaves the body as it was; its volume is now found under the invalid id.
  EXPECT_NEAR(baluster->getMaterialVolume_(invalidElementId), pi, 1e-4);
}

TEST_F(Family, OnlyAMoveByTheUserSaysSoAndATypeMustFit) {
  FamilyInstance* support = nullptr;
  FamilySymbol *longer = nullptr, *baluster = nullptr;
  edit([&] {
    auto* bracket = add<FamilySymbol>(FamilySymbol::railSupportCategory);
    bracket->setBody(Outline({0, 0, 0}, {1, 1, 1}));
    (longer = add<FamilySymbol>(FamilySymbol::railSupportCategory))->setBody(Outline({0, 0, 0}, {2, 1, 1}));
    baluster = addBalusterFamily();
    support = addInstance(*bracket, {});
  });
  // Makes the change in an edit and tells whether the trace of the regeneration has the entry
  // searched for. The trace is read before the commit.
  const auto saysMoved = [&](const std::function<void()>& change) {
    bool fired = false;
    edit([&] {
      change();
      fired = document.regeneration().trace().toText().find("fired (31,") != std::string::npos;
    });
    return fired;
  };
  EXPECT_FALSE(saysMoved([&] {
    support->setInstanceOrigin({1, 0, 0});
    // A direct change of the origin has to be regenerated here, or the trace would be read before
    // anything had reacted to it.
    document.regenerate();
  }));
  EXPECT_TRUE(saysMoved([&] { transformElements(document, {support->getId()}, shiftBy({0, 2, 0})); }));
  edit([&] {
    // The baluster family has another category than the support, so the type is refused; the
    // longer bracket fits.
    EXPECT_NE(support->changeTypeId(baluster->getId()), 0);
    EXPECT_EQ(support->changeTypeId(longer->getId()), 0);
  });
  // Both moves add up to (1,2,0), and the longer body reaches 2 ft further in x.
  EXPECT_EQ(boxOf(support), "(1,2,0) (3,3,1)");
}
}  // namespace

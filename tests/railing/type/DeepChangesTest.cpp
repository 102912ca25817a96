// Patterns and rails lie deep inside their type, and still announce every change.
#include "Tarvek/Engine.h"
#include "TolvaneDB/CopyElements.h"
#include "frame/AtomKinds.h"
#include "railing/type/RailingTypes.h"

namespace {

bool holdSameParts(const BaseRailingAttr& a, const BaseRailingAttr& b) {
  return *a.getBalusterPattern() == *b.getBalusterPattern() && *a.getPostPattern() == *b.getPostPattern() &&
         *a.getRailStructure() == *b.getRailStructure();
}

// Not through the type, which would announce the change itself.
BalusterPattern& patternOf(BaseRailingAttr& type) { return *type.getBalusterPlacement()->getBalusterPattern(); }
PostPattern& postsOf(BaseRailingAttr& type) { return *type.getBalusterPlacement()->getPostPattern(); }

class DeepChanges : public RailingTypes {
 protected:
  DeepChanges() { setRailsAt(system(), {1.0, 2.0}); }

  void expectAnnounced(BaseRailingAttr& type, int atomKind, const std::function<void()>& change) {
    ADocument& home = *type.getDocument();
    home.regenerate();
    const Owner<BaseRailingAttr> before = cloneAs(type);
    SubTransaction edit(&home);
    edit.start();
    change();
    EXPECT_FALSE(holdSameParts(type, *before));
    EXPECT_TRUE(home.regeneration().pendingWork().isTouched.contains({atomKind, type.getId()}));
    EXPECT_TRUE(holdSameParts(type, *ADocument::fromBytes(home.toBytes())->get<BaseRailingAttr>(type.getId())));
    EXPECT_TRUE(holdSameParts(type, *cloneAs(type)));
    edit.rollBack();
    EXPECT_TRUE(holdSameParts(type, *before));
  }

  // All but the first follow a rollback.
  void expectAllAnnounced(BaseRailingAttr& type) {
    const std::function<void()> ofBalusters[] = {
        [&] { patternOf(type).getBalusterForWrite(0)->setBalusterFamilyId(round); },
        [&] { patternOf(type).getBalusterForWrite(0)->setDistanceFromPreviousOrSpace(2); },
        [&] { patternOf(type).setPatternAngle(1); },
        [&] { patternOf(type).duplicateBaluster(0); },
        [&] { patternOf(type).removeBaluster(0); },
        [&] { postsOf(type).getCornerPost()->setTopReferenceName("Rail 2"); },
        [&] { postsOf(type).setCornerPostCondition(BreakCornerCondition::Never); },
        [&] { postsOf(type).acquireStartPost(nullptr); },
        [&] { type.acquireBalusterPlacement(makeOwner<BalusterPlacement>()); },
    };
    const std::function<void()> ofRails[] = {
        [&] { type.getNonContinuousRailInfoFW(0)->setHeight(0.5); },
        [&] { type.setRailMaterialId(1, oak); },
        [&] { type.getRailStructure()->addNonContinuousRail("Low", 0.2, 0); },
        [&] { type.getRailStructure()->removeNonContinuousRail(0); },
        [&] { *type.getRailStructure() = NonContinuousRailStructure(); },
    };
    for (const auto& change : ofBalusters) expectAnnounced(type, RailingTypeAtom::balusters, change);
    for (const auto& change : ofRails) expectAnnounced(type, RailingTypeAtom::rails, change);
  }
};

TEST_F(DeepChanges, AreAnnouncedByANewType) { expectAllAnnounced(system()); }

TEST_F(DeepChanges, AreAnnouncedByALoadedType) {
  const auto loaded = ADocument::fromBytes(document.toBytes());
  Transaction edit(loaded.get(), "Edit");
  expectAllAnnounced(*loaded->get<BaseRailingAttr>(system().getId()));
}

TEST_F(DeepChanges, AreAnnouncedByACopyAndNotByItsSource) {
  crs::Map<ElementId, ElementId> copies;
  ASSERT_EQ(copyElementsInPlace(&document, {system().getId()}, copies), ErrCode::ok);
  BaseRailingAttr& copy = *document.get<BaseRailingAttr>(copies[system().getId()]);
  EXPECT_TRUE(holdSameParts(copy, system()));
  expectAllAnnounced(copy);

  document.regenerate();
  patternOf(copy).getBalusterForWrite(0)->setOffset(1);
  EXPECT_FALSE(isTouched(system(), RailingTypeAtom::balusters));
  EXPECT_EQ(patternOf(system()).getBaluster(0)->getOffset(), 0);
}

TEST_F(DeepChanges, AreAnnouncedByWhateverEntersAnOwner) {
  BaseRailingAttr& type = system();
  BalusterPattern other;
  other.addBaluster(balusterWith({4.0}));
  const std::function<void()> waysIn[] = {
      [&] { patternOf(type).addBaluster(balusterWith({1.0})); },
      [&] { patternOf(type).duplicateBaluster(0); },
      [&] { type.assignBalusterPattern(&other); },
      [&] { type.acquireBalusterPlacement(type.getBalusterPlacement()->copy()); },
  };
  for (const auto& enter : waysIn) {
    enter();
    expectAnnounced(type, RailingTypeAtom::balusters, [&] {
      for (int i = 0; i < patternOf(type).getBalusterCount(); ++i)
        patternOf(type).getBalusterForWrite(i)->setBalusterFamilyId(round);
    });
  }

  NonContinuousRailStructure& rails = *type.getRailStructure();
  const NonContinuousRailStructure& same = rails;
  rails = same;
  rails = *rails.copy();
  ASSERT_EQ(type.getNumRails(), 2);
  expectAnnounced(type, RailingTypeAtom::rails, [&] { type.getNonContinuousRailInfoFW(1)->setHeight(2.5); });
}

TEST_F(DeepChanges, ThatChangeNothingTouchNothing) {
  document.regenerate();
  patternOf(system()).setEndSpace(patternOf(system()).getEndSpace() * (1 + 1e-12));
  patternOf(system()) = *patternOf(system()).copy();
  postsOf(system()) = *postsOf(system()).copy();
  system().getRailStructure()->setNonContinuousRails(system().getRailStructure()->copyNonContinuousRails());
  patternOf(system()).copy()->scale(2);
  EXPECT_TRUE(document.regeneration().pendingWork().isTouched.empty());
}

}  // namespace

/*
 * Checks how steps that build a solid are ordered, repeated and undone when regeneration runs in
 * rounds. A column is made by three steps whose heights are values of a toy, so setting a value
 * wakes the step that reads it. In the strings 3.2@1 is the geometry step with id 2 on element 1,
 * and 1@1 that element's finish. The volume is compared as well, because the expected steps could
 * run in the expected order and still start from the wrong solid.
 */
#include "Lumora/GRep.h"
#include "Tarvek/ADDTable.h"
#include "TolvaneDB/FailureMessage.h"
#include "host/regeneration/Toy.h"
#include "host/solid/SolidFixture.h"

namespace {

constexpr int size = 900, filler = 901, trim = 902;  // heights of a toy's box and of the planes that cut it
constexpr int remark = 903;                          // whether the box warns

constexpr FailureIdConstant isLow = "{8D0C3B1A-51F6-4B7E-9C42-7A6E2D5F9B10}";
const FailureRegistration isLowRegistered =
    FailureDefinition::createFailureDefinition(isLow, FailureSeverity::Warning, {"low", 1}, {__FILE__, __LINE__});

Toy& toyOf(const GeomStep& step) { return *as<Toy>(step.getElement()); }

// A column of one square foot.
class BoxStep : public GeomStep {
  RUNTIME_CLASS(BoxStep, GeomStep)
 public:
  GeomStepType getGStepType() const override { return GeomStepType::SolidBase; }
  // Only size is a parent: remark is read too, but a change of it alone does not wake the box.
  void getParents(Arr<Atom>& atoms) const override { atoms.append(Atom(size, getElement()->getId())); }
  Err regen(Element* element) override {
    const int height = toyOf(*this).get(size);
    if (height < 0) return ErrCode::failed;
    // Comes before the check for zero, so that a warning can go with an empty solid.
    if (toyOf(*this).get(remark))
      element->getDocument()->postFailure(makeOwner<FailureMessage>(isLow, element->getId()));
    if (height == 0) return ErrCode::ok;
    // The base is one by one, so the volume equals the height.
    return element->getGeometryForWrite()->extrudeCurveLoop(*rectangle(0, 0, 1, 1), {0, 0, 1}, height, 55, 56, 0, 0, {},
                                                            {});
  }
};

// Cuts the column off at a height, if there is one. Fails below the ground.
class CutStep : public GeomStep {
  RUNTIME_CLASS(CutStep, GeomStep)
 public:
  CutStep() = default;
  CutStep(GeomStepType type, int heightAtom) : m_type(type), m_heightAtom(heightAtom) {}
  GeomStepType getGStepType() const override { return m_type; }
  void getParents(Arr<Atom>& atoms) const override { atoms.append(Atom(m_heightAtom, getElement()->getId())); }
  Err regen(Element* element) override {
    const int height = toyOf(*this).get(m_heightAtom);
    // Clears the solid before failing, so that a test notices if anything goes on from what a
    // failed step left.
    if (height < 0) return element->getGeometryForWrite()->clear(), ErrCode::failed;
    if (height == 0) return ErrCode::ok;
    // The normal points down and the part below the plane stays: a column of 10 cut at 4 keeps 4.
    return element->getGeometryForWrite()->cutWithPlaneInPlace(Plane(XYZ(0, 0, height), XYZ(0, 0, -1)));
  }

 private:
  GeomStepType m_type = GeomStepType::CutByFiller;
  int m_heightAtom = 0;
};

// Writes fields, and is needed by the finish.
class ReferenceStep : public GeomStep {
  RUNTIME_CLASS(ReferenceStep, GeomStep)
 public:
  // Ties the step to the finish, so that it runs with a finish even when nothing it reads has
  // changed.
  bool isNecessaryParentOfFinish(const Element*) const override { return true; }
};

RUNTIME_CLASS_IMPL(BoxStep, 1)
RUNTIME_CLASS_IMPL(CutStep, 1, makeADDEntry("m_type", &Self::m_type), makeADDEntry("m_heightAtom", &Self::m_heightAtom))
RUNTIME_CLASS_IMPL(ReferenceStep, 1)

// Steps 1 trim, 2 box, 3 cut: they run as box, cut, trim.
struct SolidsInRounds : RegenerationTest {
  Toy& toy = addColumn();

  Toy& addColumn() {
    Toy& column = add();
    GeomStepList& steps = column.getGeomStepsForWrite();
    steps.addGStep(makeOwner<CutStep>(GeomStepType::TrimByPlane, trim));
    steps.addGStep(makeOwner<BoxStep>());
    steps.addGStep(makeOwner<CutStep>(GeomStepType::CutByFiller, filler));
    column.set(size, 10);
    return column;
  }
  double volume() const { return volumeOf(*toy.getGeometry()); }
};

}  // namespace

TEST_F(SolidsInRounds, startAtTheFirstStepThatIsDue) {
  EXPECT_EQ(regenerate(), "3.2@1 3.3@1 3.1@1 1@1");
  EXPECT_DOUBLE_EQ(volume(), 10);

  toy.set(trim, 4);
  EXPECT_EQ(regenerate(), "3.1@1 1@1");
  EXPECT_DOUBLE_EQ(volume(), 4);
  // Cutting the solid of height 4 at 7 would leave 4.
  toy.set(trim, 7);
  EXPECT_EQ(regenerate(), "3.1@1 1@1");
  EXPECT_DOUBLE_EQ(volume(), 7) << "the step starts from the solid before its last run";

  // The trim builds on the cut, so both run: the cut leaves 5, and the trim at 7 takes nothing
  // more.
  toy.set(filler, 5);
  EXPECT_EQ(regenerate(), "3.3@1 3.1@1 1@1");
  EXPECT_DOUBLE_EQ(volume(), 5);
}

TEST_F(SolidsInRounds, cutsAndTrimsComeAfterEverythingElse) {
  Toy& other = addColumn();
  other.addStep({{10, other.getId()}, {}, {}});
  // The boxes and the plain step 10 run first, then the cuts of both columns. The trims come last,
  // each followed by the finish of its element.
  EXPECT_EQ(regenerate(), "3.2@1 10@2 3.2@2 3.3@1 3.3@2 3.1@1 1@1 3.1@2 1@2");
}

TEST_F(SolidsInRounds, keepTheOldSolidWhenAStepFails) {
  regenerate();
  // The box fails, yet the helper expects ok: this failure does not come back from
  // document.regenerate().
  toy.set(size, -1);
  regenerate();
  EXPECT_DOUBLE_EQ(volume(), 10);

  toy.set(trim, 4);
  EXPECT_EQ(regenerate(), "3.2@1 3.3@1 3.1@1 1@1") << "no step may start from what the failure left";

  toy.set(size, 0);
  regenerate();
  EXPECT_TRUE(toy.getGeometry()->geomIsEmpty()) << "without a failure an empty solid is a result";

  toy.set(size, 10);
  regenerate();
  toy.set(size, 0);
  toy.set(remark, 1);
  regenerate();
  EXPECT_TRUE(toy.getGeometry()->geomIsEmpty()) << "a warning is no failure";
}

// The neighbour reads the box and is read by the cut. A box made anew for each cut would wake it without end.
TEST_F(SolidsInRounds, goBackToTheStepThatFailedAndNoFurther) {
  Toy& neighbour = add();
  neighbour.addStep({{10, neighbour.getId()}, {{AtomKind::geomStep, toy.getId(), 2}, {11, neighbour.getId()}}, [&] {
                       return toy.markAtomTouched(filler), ErrCode::ok;
                     }});
  regenerate();
  toy.set(filler, -1);
  EXPECT_EQ(regenerate(), "3.3@1 3.1@1 1@1");
  EXPECT_DOUBLE_EQ(volume(), 10);
  neighbour.set(11, 1);
  EXPECT_EQ(regenerate(), "10@2 1@2 3.3@1 3.1@1 1@1");

  // Only the trim reads this value, but it cannot start from a failed cut. The cut runs again
  // first and fails again, so the volume stays 10 although the trim ran.
  toy.set(trim, 4);
  EXPECT_EQ(regenerate(), "3.3@1 3.1@1 1@1");
  EXPECT_DOUBLE_EQ(volume(), 10);
  toy.set(filler, 5);
  EXPECT_EQ(regenerate(), "3.3@1 3.1@1 1@1");
  EXPECT_DOUBLE_EQ(volume(), 4);
}

TEST_F(SolidsInRounds, comeBackWithARollback) {
  regenerate();
  const GRep* before = toy.getGRep();
  {
    Transaction transaction(&document, "edit");
    toy.set(size, 3);
    regenerate();
    EXPECT_DOUBLE_EQ(volume(), 3);
  }
  // The very same object comes back, not one built anew with equal content.
  EXPECT_EQ(toy.getGRep(), before);
  EXPECT_DOUBLE_EQ(volume(), 10);
  EXPECT_EQ(regenerate(), "");
  toy.set(trim, 4);
  EXPECT_EQ(regenerate(), "3.1@1 1@1") << "the solids before the steps came back too";
  EXPECT_DOUBLE_EQ(volume(), 4);
}

TEST_F(SolidsInRounds, followStepsThatAreAddedAndRemoved) {
  toy.set(trim, 4);
  regenerate();
  toy.getGeomStepsForWrite().removeGStep(1);
  EXPECT_EQ(regenerate(), "3.2@1 3.3@1 1@1");
  EXPECT_DOUBLE_EQ(volume(), 10);
  // The new trim gets id 4, not the freed 1, and reads the trim height, which is still 4.
  toy.getGeomStepsForWrite().addGStep(makeOwner<CutStep>(GeomStepType::TrimByPlane, trim));
  EXPECT_EQ(regenerate(), "3.3@1 3.4@1 1@1");
  EXPECT_DOUBLE_EQ(volume(), 4);
}

TEST_F(SolidsInRounds, followAnEarlierStepThatIsWokenAfterALaterOne) {
  Toy& other = add();
  other.addStep({{10, other.getId()}, {{AtomKind::geomStep, toy.getId(), 1}}, [&] {
                   // Lets the box depend on the trim that follows it. Trim 4 sets size 5, so box
                   // and cut run after the trim, which has to follow in round two. There set()
                   // finds 5 already in place and touches nothing, which ends it.
                   toy.set(size, toy.get(trim) + 1);
                   return ErrCode::ok;
                 }});
  regenerate();
  toy.set(trim, 4);
  EXPECT_EQ(regenerate(), "3.1@1 10@2 3.2@1 1@2 3.3@1 1@1 | 3.1@1 10@2 1@1");
  EXPECT_DOUBLE_EQ(volume(), 4);
  toy.set(trim, 0);
  regenerate();
  EXPECT_DOUBLE_EQ(volume(), 1);
}

TEST_F(SolidsInRounds, wakeWhoReadsThatSolidsAreDone) {
  Toy& reader = add();
  // This step reads that the solids are done and runs between trim and finish; step 11 reads the
  // whole element and waits for the finish.
  reader.addStep({{10, reader.getId()}, {{AtomKind::solidsDone, toy.getId()}}, {}});
  reader.addStep({{11, reader.getId()}, {{AtomKind::allOfElement, toy.getId(), 2}}, {}});
  regenerate();
  toy.set(trim, 4);
  EXPECT_EQ(regenerate(), "3.1@1 10@2 1@1 11@2");
  document.markAtomTouched(AtomKind::redoGeometry, toy.getId());
  EXPECT_EQ(regenerate(), "3.2@1 3.3@1 3.1@1 10@2 1@1 11@2");
}

TEST_F(SolidsInRounds, theRepresentationIsNewInEachRound) {
  // Each finish adds one group beside the solid, which makes two nodes. A representation kept from
  // the round before would hold three the second time.
  toy.onFinish = [&] { toy.getOrCreateAndAddBaseGRep()->attachSubNode(makeOwner<GGroup>()); };
  for (int i = 0; i < 3; ++i) {
    toy.set(20, i);
    regenerate();
    ASSERT_EQ(toy.getGRep()->numSubNodes(), 2);
    EXPECT_EQ(toy.getGRep()->getSubNode(0), toy.getGeometry());
    EXPECT_DOUBLE_EQ(volume(), 10);
  }
}

TEST_F(RegenerationTest, aStepThatTheFinishNeedsRunsWithIt) {
  Toy& toy = add();
  toy.getGeomStepsForWrite().addGStep(makeOwner<ReferenceStep>());
  regenerate();
  // No step reads 20, so the change by itself calls only for the finish.
  toy.set(20, 1);
  EXPECT_EQ(regenerate(), "3.1@1 1@1");
}

TEST_F(SolidsInRounds, theQuietPassMakesResultsAndChangesNothingElse) {
  toy.addStep({{10, toy.getId()}, {{size, toy.getId()}}, {}});
  regenerate();
  // Set after the first regeneration, so that it runs in the quiet pass. There the touch, the
  // callback and the failure must all come to nothing.
  toy.onFinish = [&] {
    toy.markAtomTouched(30);
    post([] { FAIL() << "nothing may follow"; });
    document.postFailure(makeOwner<FailureMessage>(FailureDefinitionId(), toy.getId()));
  };
  document.regeneration().runQuietPass({toy.getId()});
  EXPECT_FALSE(document.regeneration().hasPendingWork());
  EXPECT_TRUE(document.reportedFailures().empty());
  EXPECT_DOUBLE_EQ(volume(), 10);
}

TEST_F(SolidsInRounds, inTheQuietPassAnExceptionCostsOneResultOnly) {
  Toy& other = addColumn();
  regenerate();
  bool isOtherFinished = false;
  toy.onFinish = [] { throw std::runtime_error("broken"); };
  other.onFinish = [&] { isOtherFinished = true; };
  document.regeneration().runQuietPass({toy.getId(), other.getId()});
  EXPECT_TRUE(isOtherFinished);
}

// The steps of a kind move up by one place, where the index still holds those that had it.
TEST_F(SolidsInRounds, wakeAfterAListedStepGaveWayToAnotherOfGeometry) {
  toy.addStep({{910, toy.getId()}, {}, {}});
  regenerate();
  // A toy lists its own steps ahead of the geometry steps, so dropping 910 moves those up by one,
  // while the step added next keeps the total the same. The trim must still be found by the atom
  // it reads, or the volume would stay 10.
  toy.listsSteps = nullptr;
  toy.getGeomStepsForWrite().addGStep(makeOwner<ReferenceStep>());
  regenerate();
  toy.set(trim, 4);
  regenerate();
  EXPECT_DOUBLE_EQ(volume(), 4);
}

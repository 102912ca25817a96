/*
 * Builds a house from a random plan and applies random edits to its stairs, checking the document
 * after each one. A seed fixes the sequence of draws, and the editor keeps a history of edit names
 * to print on failure. An edit runs in a transaction that is either abandoned, in which case the
 * stored document must be unchanged, or committed, in which case no faults may be found. Some
 * committed edits are undone again. The edit mode is entered and left in between, so the same
 * edits meet the stairs in both states.
 */
#include <functional>
#include <random>

#include "TolvaneDB/MoveElements.h"
#include "Velkin/CurveElem.h"
#include "fixtures/House.h"
#include "fixtures/Loops.h"
#include "stairs/element/StairsType.h"
#include "stairs/landing/StairsAutomaticLandingCell.h"

namespace {

using Run = StairsRun;
using Landing = StairsLanding;
using Justification = StairsRunLocationPathJustification;

// Whatever a user does in whatever order: an edit is refused and changes nothing, or leaves a sound document.
class RandomEditor {
 public:
  // The plan is drawn from the generator, so m_random has to be declared, and thereby initialised,
  // before m_house.
  explicit RandomEditor(unsigned seed) : m_random(seed), m_house(somePlan()) {}

  void edit() {
    // About one edit in ten is preceded by a change of the mode. It comes before the stored form
    // is taken, so it is not part of what is compared.
    if (pick(10) == 0) enterOrLeaveEditMode();
    const std::string before = storedForm(document);
    const auto& [name, apply] = m_edits[static_cast<std::size_t>(pick(static_cast<int>(m_edits.size())))];
    m_history += std::string(", ") + name;
    // A false answer covers both a thrown exception and a transaction that did not commit.
    if (!commits(apply)) {
      m_history += " (refused)";
      EXPECT_TRUE(storedForm(document) == before);
      return;
    }
    ++numCommitted;
    EXPECT_EQ(findFaults(document), "");
    // About three in four edits that changed something are kept, so that later edits work on the
    // results of earlier ones. An edit without effect is not undone.
    if (pick(4) || storedForm(document) == before) return;
    m_history += " (undone)";
    document.undo();
    EXPECT_TRUE(storedForm(document) == before);
  }

  // The qualified name reaches the free function, which the member of the same name would
  // otherwise hide.
  std::string describe() const { return m_history + "\n" + ::describe(stairs); }
  int numCommitted = 0;

 private:
  // Gives 0 to count - 1. The count must be positive, since the remainder by zero is undefined.
  int pick(int count) { return static_cast<int>(m_random() % static_cast<unsigned>(count)); }
  // The range is cut into a thousand steps and the upper end is not reached: between(8, 20) with a
  // draw of 500 gives 8 + 12 * 500 / 1000 = 14.
  double between(double low, double high) { return low + (high - low) * pick(1000) / 1000; }
  double step() { return between(-1, 1); }
  XYZ somewhere() { return {between(-50, 50), between(-50, 50), 0}; }
  Trf someShift() {
    Trf trf;
    trf.setToTranslation({2 * step(), 2 * step(), 0});
    return trf;
  }

  // Shifts, turns or mirrors it.
  void move(const Element& element) {
    Trf trf = someShift();
    const XYZ place = stairs.getOriginTrf().origin + XYZ(step(), step(), 0);
    // Kind 0 turns, kind 1 mirrors and kind 2 adds a height to the shift. Kind 3 keeps the plain
    // shift drawn above.
    const int kind = pick(4);
    if (kind == 0) trf.setToRotationAtPoint(place, zAxis, 3 * step());
    // Both normals have length 1, as 0.36 + 0.64 = 1, and the first is oblique to the axes.
    if (kind == 1) trf.setToMirror(place, pick(2) ? XYZ(0.6, 0.8, 0) : XYZ(1, 0, 0));
    if (kind == 2) trf.origin.z = step();
    const std::string before = storedForm(document);
    const bool moved = transformElements(document, {element.getId()}, trf) == ErrCode::ok;
    // A refused transform throws nothing here, so the edit around it can still commit. That is why
    // its lack of effect is checked at this point.
    EXPECT_TRUE(moved || storedForm(document) == before);
  }

  FlightPlan somePlan() {
    FlightPlan plan;
    // Draws up to three turns, so a plan has between none and three.
    for (int i = pick(4); i > 0; --i) plan.turns.push_back(static_cast<FlightPlan::Turn>(pick(5)));
    plan.ground = between(-20, 20);
    plan.height = between(8, 20);
    plan.start = somewhere();
    plan.direction = between(0, 7);
    plan.units = pick(2) ? DisplayUnitSystem::Metric : DisplayUnitSystem::Imperial;
    return plan;
  }

  void enterOrLeaveEditMode() {
    if (stairs.getStairsRunsAndLandings().empty()) return;  // an empty stairs does not survive the end
    m_history += m_house.scope->isActive() ? ", finish" : ", start";
    if (m_house.scope->isActive())
      EXPECT_EQ(m_house.scope->commit(), ErrCode::ok);
    else
      m_house.scope->start(m_house.stairsId);
    EXPECT_EQ(findFaults(document), "");
  }

  bool commits(const std::function<void()>& apply) {
    // Leaving the function without a commit, as the exception path does, drops the transaction,
    // and the caller checks that nothing of it remains.
    Transaction transaction(&document, "edit");
    try {
      apply();
    } catch (const ApplicationException&) {
      return false;
    }
    // The first regeneration does the work that the edit left. The second must then find nothing,
    // which shows that the results have settled.
    document.regenerate();
    document.regenerate();
    EXPECT_EQ(document.regeneration().trace().rounds, 0) << document.regeneration().trace().toText();
    return transaction.commit() == TransactionStatus::Committed;
  }

  // The work on some element of that kind, if there is one.
  template <class T>
  std::function<void()> toSome(const std::function<void(T&)>& work) {
    // The work is copied into the closure, because the closure is stored in the table and outlives
    // the argument.
    return [this, work] {
      // The elements are looked up when the edit runs, since earlier edits add and delete them.
      // With none of that kind the edit does nothing and can still commit.
      const Arr<T*> all = document.all<T>();
      if (!all.empty()) work(*all[static_cast<std::size_t>(pick(all.count()))]);
    };
  }

  void addRun() {
    const XYZ start = somewhere() + XYZ(0, 0, stairs.getStairsBottomElevation() + between(0, 5));
    // The path has a length between about 1.4 and 8.5 and is level, starting up to 5 above the
    // bottom of the stairs.
    const GLine path(start, start + XYZ(between(1, 6), between(1, 6), 0));
    Run::createStraightRun(&document, stairs.getId(), &path, static_cast<Justification::Enum>(pick(5)));
  }
  void addSketchedLanding() {
    const XYZ corner = somewhere();
    const CurveLoop loop =
        closedPolyline({corner, corner + XYZ(3, 0, 0), corner + XYZ(4, 5, 0), corner + XYZ(0, 4, 0)});
    Landing::createSketchedLanding(&document, stairs.getId(), &loop, between(1, 9));
  }
  void deepen(Landing& landing) {
    // Middle lines are moved just for U-shaped landings. For others this edit has no effect.
    if (landing.isUShape()) landing.getAutomaticLandingCellForWrite()->transformUShapeMiddleLines(someShift());
  }

  std::mt19937 m_random;
  House m_house;
  ADocument& document = m_house.document;
  StairsElement& stairs = m_house.stairs();
  std::string m_history;

  const std::vector<std::pair<const char*, std::function<void()>>> m_edits = {
      {"tread depth", [&] { stairs.setActualTreadDepth(between(0.8, 1.3)); }},
      {"riser count", [&] { stairs.setDesiredNumberOfRisers(stairs.getDesiredNumberOfRisers() + pick(7) - 3); }},
      {"base offset", [&] { stairs.setBaseLevelOffset(step()); }},
      {"top offset", [&] { stairs.setTopLevelOffset(step()); }},
      {"flip", [&] { stairs.flip(&document); }},
      {"level", toSome<Level>([&](Level& level) { level.setElevation(level.getElevation() + step()); })},
      {"type limits", toSome<StairsType>([&](StairsType& type) {
         type.setMaxRiserHeight(between(0.4, 0.7));
         type.setMinTreadDepth(between(0.8, 1));
       })},
      {"new run", [&] { addRun(); }},
      {"run width", toSome<Run>([&](Run& run) { run.setActualRunWidthForAPI(between(2.5, 4)); })},
      {"first riser", toSome<Run>([&](Run& run) { run.setBeginWithRiser(!run.getBeginWithRiser()); })},
      {"last riser", toSome<Run>([&](Run& run) { run.setEndWithRiser(!run.getEndWithRiser()); })},
      {"run bottom",
       toSome<Run>([&](Run& run) { run.setRelativeBottomElevationForAPI(run.getRelativeBottomElevation() + step()); })},
      {"run top",
       toSome<Run>([&](Run& run) { run.setRelativeTopElevationForAPI(run.getRelativeTopElevation() + step()); })},
      {"run side",
       toSome<Run>([&](Run& run) { run.setLocationLineJustification(static_cast<Justification::Enum>(pick(5))); })},
      {"move component", toSome<StairsRunAndLanding>([&](StairsRunAndLanding& moved) { move(moved); })},
      {"move run", toSome<Run>([&](Run& run) { move(run); })},
      {"move stairs", [&] { move(stairs); }},
      {"delete run", toSome<Run>([&](Run& run) { document.deleteElementAndChildren(run.getId()); })},
      {"new landing", toSome<Run>([&](Run& lower) {
         // The inner edit is made and called on the spot. Both runs are drawn independently, so
         // the same run can come up as lower and upper.
         toSome<Run>([&](Run& upper) { Landing::createAutomaticLanding(&document, lower.getId(), upper.getId()); })();
       })},
      {"new sketched landing", [&] { addSketchedLanding(); }},
      {"landing height", toSome<Landing>([&](Landing& landing) {
         landing.setRelativeBaseElevation(landing.getRelativeBaseElevation() + step());
       })},
      {"landing depth", toSome<Landing>([&](Landing& landing) { deepen(landing); })},
      {"landing to sketch", toSome<Landing>([&](Landing& landing) { landing.convertToSketched(&document); })},
      {"delete landing",
       toSome<Landing>([&](Landing& landing) { document.deleteElementAndChildren(landing.getId()); })},
      {"move sketch line", toSome<CurveElem>([&](CurveElem& curve) { CDUtil::transformCurve(curve, someShift()); })},
      {"delete sketch line",
       toSome<CurveElem>([&](CurveElem& curve) { document.deleteElementAndChildren(curve.getId()); })},
  };
};

// --gtest_random_seed=1 and so on try other edits.
TEST(RandomEdits, LeaveASoundStairs) {
  constexpr unsigned numStairs = 6, numEdits = 15;
  // Multiplying by the number of stairs keeps the seeds of different test seeds apart: 1 gives 6
  // to 11, and 2 gives 12 to 17.
  const unsigned firstSeed = static_cast<unsigned>(GTEST_FLAG_GET(random_seed)) * numStairs;
  int numCommitted = 0;
  for (unsigned seed = firstSeed; seed < firstSeed + numStairs; ++seed) {
    RandomEditor editor(seed);
    // Editing stops at the first failure, so the last name in the printed history is the edit that
    // caused it.
    for (unsigned i = 0; i < numEdits && !HasFailure(); ++i) editor.edit();
    if (HasFailure()) FAIL() << "seed " << seed << editor.describe();
    numCommitted += editor.numCommitted;
  }
  // At most 6 * 15 = 90 edits run, and more than half must commit. Otherwise the test could pass
  // by refusing nearly everything.
  EXPECT_GT(numCommitted, 45);
}

}  // namespace

/*
 * Keeps two lines of a run in step: the base path in its middle and the location path, which lies
 * beside it according to the justification. The fixture's run has ten risers and is 4 wide, so its
 * base path goes from (0, 0, 0) to (0, 9, 0) and its edges are at x = -2 and 2. The tests derive
 * one line from the other, reverse the run, fit the base path to the treads and reach the cell's
 * data through the run's parameters and joins. Where a change is refused, the path and the
 * justification stay as they were.
 */
#include "stairs/component/ComponentFixture.h"
#include "stairs/run/StairsCommonRunCell.h"
#include "stairs/support/StairsSupportType.h"

namespace {
using Justifications = StairsRunLocationPathJustification;
using Ends = StairsComponentLogicJoinEndType;

struct RunCell : ComponentTest {
  StairsRun& onRun = run({}, 10);
  // Refers to the cell inside the run, so it must be declared after onRun, from which it is
  // initialised.
  StairsCommonRunCell& cell = *onRun.getCommonRunCellFW();

  // The left and right stringers differ in width, 0.25 and 0.5, so that exchanged sides give other
  // numbers. The sync comes last because it depends on the types set before it.
  RunCell() {
    const auto stringer = [&](double width) {
      auto type = makeOwner<StairsSupportType>(&document);
      type->setWidth(width);
      return document.addElement(std::move(type));
    };
    stairsType->setLeftSupportStyle(StairsSupportStyle::Stringer);
    stairsType->setRightSupportStyle(StairsSupportStyle::Stringer);
    stairsType->setLeftSideStringerTypeId(stringer(0.25));
    stairsType->setRightSideStringerTypeId(stringer(0.5));
    onRun.syncStringerWidth();
  }
  void setPath(const std::vector<XYZ>& points) { cell.setBasePath(polyline(points).relinquishCurves()); }
  // Copies the curves into a loop, since path still owns them. This function hides the global
  // show, which is why that one is called with leading colons.
  static std::string show(const OwnerArr<GCurve>& path) {
    CurveLoop loop;
    for (const auto& curve : path) loop.appendCopy(*curve);
    return ::show(loop);
  }
};

// The path goes along +y, so left is -x. Half the width gives 2, and an exterior justification
// adds the stringer on that side: 2 + 0.25 = 2.25 on the left, 2 + 0.5 = 2.5 on the right.
TEST_F(RunCell, TheLocationPathLiesBesideTheBasePath) {
  const struct {
    Justifications::Enum justification;
    double x;
  } cases[] = {{Justifications::Left, -2},
               {Justifications::Center, 0},
               {Justifications::Right, 2},
               {Justifications::LeftExterior, -2.25},
               {Justifications::RightExterior, 2.5}};
  for (const auto& c : cases) {
    cell.setLocationPathJustification(c.justification);
    const OwnerArr<GCurve> path = cell.getLocationPath();
    EXPECT_DOUBLE_EQ(path[0]->getEnd(0).x, c.x) << c.justification;
    // Going back from the location path must take off the same offset, so the base path returns to
    // the middle for each justification.
    ASSERT_EQ(cell.setBasePathBySettingLocationPath(path), ErrCode::ok);
    EXPECT_EQ(show(cell.getBasePath()), "(0,0,0)-(0,9,0)");
  }
  // A value outside the enum is refused and changes nothing: the last justification of the loop is
  // still set.
  const auto unknown = static_cast<Justifications::Enum>(5);
  EXPECT_THROW(cell.setLocationPathJustification(unknown), ArgumentOutOfRangeException);
  EXPECT_EQ(cell.getLocationPathJustification(), Justifications::RightExterior);
}

// The path turns right at (0, 9). On the left, the outside, the curves are lengthened until they
// meet at 9 + 2 = 11; on the right, the inside, they are cut back to 9 - 2 = 7. The free ends are
// shifted but not lengthened.
TEST_F(RunCell, CurvesOfAnOffsetPathMeetAgain) {
  setPath({{0, 0, 0}, {0, 9, 0}, {9, 9, 0}});
  EXPECT_EQ(show(cell.getLocationPathInternal(Justifications::Left)), "(-2,0,0)-(-2,11,0)-(9,11,0)");
  EXPECT_EQ(show(cell.getLocationPathInternal(Justifications::Right)), "(2,0,0)-(2,7,0)-(9,7,0)");
}

// Once the direction is reversed, what lay on the left lies on the right, so the justification
// must change sides for the location line to stay at x = -2. A second flip restores both.
TEST_F(RunCell, FlippingTurnsThePathAndKeepsTheLocationLine) {
  cell.setLocationPathJustification(Justifications::Left);
  cell.flip();
  EXPECT_EQ(cell.getLocationPathJustification(), Justifications::Right);
  EXPECT_EQ(show(cell.getBasePath()), "(0,9,0)-(0,0,0)");
  EXPECT_EQ(show(cell.getLocationPath()), "(-2,9,0)-(-2,0,0)");
  cell.flip();
  EXPECT_EQ(cell.getLocationPathJustification(), Justifications::Left);
  EXPECT_EQ(show(cell.getBasePath()), "(0,0,0)-(0,9,0)");
}

// The wider stringer on the other side leaves nothing of so tight a bend.
TEST_F(RunCell, AFlipThatFailsChangesNothing) {
  // Flipped, the arc runs clockwise and its left is the outside, so the location line has radius
  // 0.25 + 2 + 0.25 = 2.5. For the reversed run the right side applies, and going back 2 + 0.5
  // from there ends at radius 0.
  Owner<GCurve> bend = levelArc({}, 0.25, 0, pi);
  bend->flip();
  cell.setBasePath(bend.get());
  cell.setLocationPathJustification(Justifications::LeftExterior);
  // Shows that the offset works beforehand, so the failure belongs to the flip itself.
  ASSERT_FALSE(cell.getLocationPath().empty());
  const std::string before = show(cell.getBasePath());
  cell.flip();
  EXPECT_EQ(cell.getLocationPathJustification(), Justifications::LeftExterior);
  EXPECT_EQ(show(cell.getBasePath()), before);
}

// Ten risers need nine treads, each 1 deep, so the path has to be 9 long. A path of 8 gains 0.5 at
// both ends or 1 at the end alone; one of 10 loses 1 at the start. Matching the elevation brings z
// = 5 down to the run's base at 0. The sloped line and the path of two curves are refused and left
// untouched.
TEST_F(RunCell, TheBasePathIsFittedToTheTreads) {
  const struct {
    const char* what;
    std::vector<XYZ> path;
    bool matchElevation, moveStart, moveEnd;
    Err err;
    const char* after;
  } cases[] = {
      {"both ends", {{0, 0, 0}, {0, 8, 0}}, false, true, true, ErrCode::ok, "(0,-0.5,0)-(0,8.5,0)"},
      {"the end", {{0, 0, 0}, {0, 8, 0}}, false, false, true, ErrCode::ok, "(0,0,0)-(0,9,0)"},
      {"the start", {{0, 0, 0}, {0, 10, 0}}, false, true, false, ErrCode::ok, "(0,1,0)-(0,10,0)"},
      {"height", {{0, 0, 5}, {0, 9, 5}}, true, false, false, ErrCode::ok, "(0,0,0)-(0,9,0)"},
      {"sloped", {{0, 0, 0}, {0, 8, 1}}, true, true, true, ErrCode::failed, "(0,0,0)-(0,8,1)"},
      {"two curves", {{0, 0, 0}, {0, 8, 0}, {1, 8, 0}}, true, true, true, ErrCode::failed, "(0,0,0)-(0,8,0)-(1,8,0)"},
  };
  for (const auto& c : cases) {
    setPath(c.path);
    EXPECT_EQ(cell.adjustBasePath(c.matchElevation, c.moveStart, c.moveEnd), c.err) << c.what;
    EXPECT_EQ(show(cell.getBasePath()), c.after) << c.what;
  }
  setPath({{0, 0, 0}, {0, 8, 0}});
  // While the run is being created, the call succeeds without moving anything.
  onRun.setIsUnderCreation(true);
  EXPECT_EQ(cell.adjustBasePath(false, true, true), ErrCode::ok);
  EXPECT_EQ(show(cell.getBasePath()), "(0,0,0)-(0,8,0)");
}

// A length of 10 is cut to 9 at the start. The line's range becomes 1 to 10 instead of starting
// again at 0, so a parameter kept from before still names the same point.
TEST_F(RunCell, AFittedPathKeepsTheParametersOfItsPoints) {
  setPath({{0, 0, 0}, {0, 10, 0}});
  ASSERT_EQ(cell.adjustBasePath(true, true, false), ErrCode::ok);
  EXPECT_DOUBLE_EQ(cell.getBasePath()[0]->getEndParam(0), 1);
  EXPECT_DOUBLE_EQ(cell.getBasePath()[0]->getEndParam(1), 10);
}

// A cell that belongs to no run has no location line to keep, so flip leaves the default
// justification alone.
TEST_F(RunCell, ALooseCellHasNoLocationPath) {
  StairsCommonRunCell loose;
  EXPECT_EQ(loose.getLocationPathJustification(), Justifications::Center);
  EXPECT_TRUE(loose.getLocationPath().empty());
  loose.flip();
  EXPECT_EQ(loose.getLocationPathJustification(), Justifications::Center);
}

// 2 is the number of Right, and reading the parameter gives the cell's value back. A number
// outside the enum throws instead of coming back as an error code, and the old 2 remains.
TEST_F(RunCell, TheJustificationIsAParameterOfTheRun) {
  constexpr ElementId id{-1151318};
  EXPECT_EQ(onRun.setParameterValue(id, IntegerParameterValue(2)), ErrCode::ok);
  EXPECT_EQ(cell.getLocationPathJustification(), Justifications::Right);
  EXPECT_THROW(onRun.setParameterValue(id, IntegerParameterValue(9)), ArgumentOutOfRangeException);
  EXPECT_EQ(onRun.getParameterValue(id)->asInteger(), 2);
}

// Only the top is joined, so asking at the start gives null. What is found at the end is the run's
// own entry, whose peer is the landing.
TEST_F(RunCell, FindsTheJoinAtAnEnd) {
  StairsLanding& landing = landingAbove(onRun);
  StairJoinUtils::makeOneLogicJoin(&onRun, Ends::ET_RunEnd, &landing, Ends::ET_Landing);
  EXPECT_EQ(cell.getLogicInfoAtEnd(Ends::ET_RunStart), nullptr);
  ASSERT_NE(cell.getLogicInfoAtEndFW(Ends::ET_RunEnd), nullptr);
  EXPECT_EQ(cell.getLogicInfoAtEnd(Ends::ET_RunEnd)->getPeerElementId(), landing.getId());
}

}  // namespace

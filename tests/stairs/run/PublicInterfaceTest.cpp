#include "stairs/run/RunFixture.h"

using Justifications = StairsRunLocationPathJustification;

namespace {
// The beginning of the message of what was thrown.
template <class Call>
std::string faultOf(const Call& call, std::size_t length = 60) {
  try {
    call();
  } catch (const ApplicationException& fault) {
    return std::string(fault.what()).substr(0, length);
  }
  return "none";
}
}  // namespace

TEST_F(RunTest, RefusesValuesThatDoNotFit) {
  StairsRun& run = straightRun(7, {0, 0, 1});  // from 1 to 5
  Transaction transaction(&document, "edit");
  EXPECT_EQ(faultOf([&] { run.setRelativeTopElevationForAPI(2); }),
            "The topElevation doesn't meet the minimal height restriction");
  EXPECT_EQ(faultOf([&] { run.setRelativeBottomElevationForAPI(4); }),
            "The baseElevation doesn't meet the minimal height restrictio");
  EXPECT_EQ(faultOf([&] { run.setRelativeBottomElevationForAPI(-1); }),
            "The baseElevation doesn't meet the restriction that bottom o");
  EXPECT_EQ(faultOf([&] { run.setActualRunWidthForAPI(0); }),
            "The given value for runWidth must be greater than 0 and no m");
  EXPECT_EQ(faultOf([&] { run.setActualRunWidthForAPI(0.0001); }),
            "The runWidth is too small or too large to be used as actual ");
  EXPECT_EQ(faultOf([&] { run.setExtendBelowTreadBaseForAPI(1); }),
            "The run cannot extend its below tread base because it doesn'");
  EXPECT_EQ(faultOf([&] { run.setExtendBelowRiserBaseForAPI(4); }),
            "The extendBelowRiserBase is not less than run height.");
  EXPECT_EQ(placeOf(run), "1..5 over 0..7");

  EXPECT_EQ(faultOf([&] { run.setRelativeTopElevationForAPI(4); }), "none");
  EXPECT_EQ(faultOf([&] { run.setExtendBelowRiserBaseForAPI(-0.5); }), "none");
  EXPECT_EQ(run.getTopElevation(), 4);
  EXPECT_EQ(run.getExtendBelowRiserBase(), -0.5);
}

TEST_F(JoinedRunsTest, DoNotReachBelowALanding) {
  Transaction transaction(&document, "edit");
  EXPECT_EQ(faultOf([&] { upper.setExtendBelowRiserBaseForAPI(1e9); }),
            "The run cannot extend its below base because its base joins ");
}

TEST_F(RunTest, ARunWithoutALocationLineSaysSo) {
  StairsRun& run = straightRun(4);
  Transaction transaction(&document, "edit");
  run.removeRunCell();
  const char* message = "The stairs run is sketched so the data being set is not appl";
  EXPECT_EQ(faultOf([&] { run.getLocationLineJustification(); }), message);
  EXPECT_EQ(faultOf([&] { run.setLocationLineJustification(Justifications::Left); }), message);
  EXPECT_EQ(faultOf([&] { run.setActualRunWidthForAPI(0); }), message);
  EXPECT_EQ(run.getLocationLineJustification_(), Justifications::Center);
}

/*
 * Computes the tread outlines of one straight stairs three times and compares what each call
 * leaves in the debug stream. On the unfinished sketch the call fails and dumps unasked. Once the
 * stairs is finished it succeeds silently, and dumps its records only while the debug mode is
 * switched on.
 */
#include "Tarvek/DebugModes.h"
#include "Tarvek/DebugOut.h"
#include "fixtures/OlderStairs.h"
#include "legacy/stairs/OldStairsElevationData.h"

namespace {

using ElevationDumpTest = OlderStairsTest;

TEST_F(ElevationDumpTest, ShowsTheSketchOnAFailureAndTheRecordsWhenAsked) {
  const auto dumpOfTreads = [&](Err expected) {
    // Emptied first, so the returned text comes from this call alone.
    dbgOut() = {};
    std::vector<TreadOutline> treads;
    EXPECT_EQ(OldStairsElevationData(stairs()).computeTreadOutlines(treads), expected);
    return std::string(dbgOut().getText().c_str());
  };
  const auto hasTenLines = [](const std::string& dump) {
    return dump.find("LINE\n5\n10\n") != std::string::npos && dump.ends_with("0\nEOF\n");
  };
  drawStraight();
  const std::string ofSketch = dumpOfTreads(ErrCode::failed);
  EXPECT_NE(ofSketch.find("Error get ordered risers."), std::string::npos);
  EXPECT_TRUE(hasTenLines(ofSketch)) << ofSketch;

  finish();
  EXPECT_EQ(dumpOfTreads(ErrCode::ok), "");
  // Has to come after the silent call above.
  const DebugModes::DebugModeScope dumping("Stairs_DumpStairsContourLoop");
  const std::string ofRecords = dumpOfTreads(ErrCode::ok);
  EXPECT_NE(ofRecords.find("Begin dump bdries, left? = 0, size=1"), std::string::npos);
  EXPECT_TRUE(hasTenLines(ofRecords)) << ofRecords;
}

}  // namespace

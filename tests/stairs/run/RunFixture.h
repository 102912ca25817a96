#pragma once
#include "Lumora/GCurve.h"
#include "TolvaneDB/FailureMessage.h"
#include "TolvaneDB/UndoStack.h"
#include "fixtures/OpenStairs.h"
#include "stairs/component/StairJoinUtils.h"
#include "stairs/landing/StairsLanding.h"
#include "stairs/run/StairsStraightRunCell.h"

class RunTest : public OpenStairsTest {
 protected:
  using Justification = StairsRunLocationPathJustification;
  using OpenStairsTest::OpenStairsTest;

  // Along x from that point.
  StairsRun& straightRun(int numTreads, const XYZ& start = {},
                         Justification::Enum justification = Justification::Center) {
    return addRun(start, start + XYZ(numTreads, 0, 0), justification);
  }
  static const GLine& baseLineOf(const StairsRun& run) {
    return *static_cast<const StairsStraightRunCell*>(run.getStairsRunCell())->getBaseLine();
  }
};

// "0..4 over 0..7": elevations over the base line's x.
std::string placeOf(const StairsRun& run);

// Two runs in a line, from 0 to 4 and from 4 to 7.5, with an automatic landing between them.
class JoinedRunsTest : public RunTest {
 protected:
  JoinedRunsTest();
  std::string places() const;  // of the lower run, the landing and the upper run

  StairsRun &lower, &upper;
  StairsLanding* landing = nullptr;
};

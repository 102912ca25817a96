#pragma once
#include "layout/StairsRunInfo.h"

// What the tread and run records of a stairs or component are made from. Lengths in feet.
struct TreadRunSource {
  const IntStairInfo::RiserSet& risers;  // in walking order
  const Arr<BdryCurveInfo>&leftBdry, &rightBdry;
  std::function<double(int)> heightAtRiser;
  double treadDepth = 0, riserHeight = 0;
  bool spiral = false;
  bool separateFirstAndLast = false;  // these steps join the others only when their pitch is the same
  int stairsVersion = 9;
  // A flight with straight sides is one, though its risers are some millimetres askew. Components have an underside
  // from riser to riser there.
  bool straightenSurveys = false;
};

// One record for each pair of consecutive risers; treads of one pitch make a run. Fails for fewer than two risers.
Err computeTreadRunInfo(const ControlledDocAccess& access, const TreadRunSource& source,
                        OwnerArr<StairsTreadInfo>& treads, OwnerArr<StairsRunInfo>& runs);

#pragma once
#include "Tarvek/Arr.h"
#include "Tarvek/Numbers.h"
#include "Tarvek/RuntimeClass.h"

// The risers of a stairs before somebody asked for another number, or changed what its components span. Who takes that
// back gets what they were counted by, also after other heights and types.
struct RisersBefore {
  static constexpr bool storedAsNumbers = true;

  double height = 0, greatestRiserHeight = 0;  // of the stairs, and by its type
  double numSpanned = 0;                       // by its components; 0 when they follow the height
  double numRisers = 0;
  double numberAsked = 0, givenRiserHeight = 0;  // see StairsElement and MultistoryStairsDataCell

  bool looksLike(const RisersBefore& other) const {
    return doublesAlmostEqual(height, other.height) &&
           doublesAlmostEqual(greatestRiserHeight, other.greatestRiserHeight) && numSpanned == other.numSpanned &&
           numRisers == other.numRisers;
  }
};

// Where a stairs has higher risers than its type would give it, or a storey whose flights follow any others, since a
// change of the type leaves them: at that height and by that greatest riser height they stay so, also when the stairs
// comes back from others, unless it was asked for another number meanwhile.
struct StandingRisers {
  static constexpr bool storedAsNumbers = true;

  double height = 0, greatestRiserHeight = 0;
  double numSpanned = 0, numberAsked = 0, givenRiserHeight = 0;  // as above
  double numRisers = 0;

  bool isLike(const StandingRisers& other) const {
    return doublesAlmostEqual(height, other.height) &&
           doublesAlmostEqual(greatestRiserHeight, other.greatestRiserHeight) && numSpanned == other.numSpanned &&
           numberAsked == other.numberAsked && doublesAlmostEqual(givenRiserHeight, other.givenRiserHeight);
  }
};

// By what a storey follows further heights, and comes back from them.
struct RiserHistory {
  RUNTIME_RECORD(RiserHistory, NoBase)
 public:
  double m_givenRiserHeight = 0;
  Arr<RisersBefore> m_risersBefore;
  Arr<StandingRisers> m_standingRisers;
};

#pragma once
#include "TolvaneDBCore/FailureDefinitionId.h"

// What the lines of a winder are made from, beside its legs. Lengths in feet.
struct StairsWinderData {
  double runWidth = 0;
  double treadDepth = 0;
  double halfRunWidth = 0;
  double minTreadWidthAtCorner = 0;
  bool symmetric = false;
  double filletRadius = 0;  // of the inner corners; 0 leaves them sharp
  double nosingLength = 0;
  bool measuredByRiserLines = true;  // else by nosing lines
  int straightTreadsAtBegin = 0;
  int straightTreadsAtEnd = 0;
};

enum class WinderAlgorithmResult {
  Success = 0,
  Failed = 1,
  InvalidParameters = 2,
  InvalidInput = 3,
  MinTreadWidthGreaterThanTreadDepth = 4,
  BaseLineNotLines = 6,
  ParallelLegs = 7,
  LegsAngleTooGreatOrRunWidthTooSmall = 8,
  ZeroRunWidth = 9,
  LegTooShortOrRunWidthTooGreat = 10,
  NosingLongerThanLastLeg = 11,
  TooManyParallelTreadsAtHead = 12,
  TooManyParallelTreadsAtEnd = 13,
  FirstLegTooShortOrRunWidthTooGreat = 14,
  SecondLegTooShortOrRunWidthTooGreat = 15,
  ThirdLegTooShortOrRunWidthTooGreat = 16,
  RunWidthOrMinWidthOrTooGreatParallelTreads = 17,
  RunWidthOrMinWidthOrTooShort = 18,
  GenericError = 19,
  TooManyStartParallelTreadsOrRunWidth = 20,
  TooManyEndParallelTreadsOrRunWidth = 21,
};
constexpr bool failed(WinderAlgorithmResult result) { return result != WinderAlgorithmResult::Success; }

// What the user is told about a result other than success.
FailureDefinitionId getStairsWinderFailure(WinderAlgorithmResult result);

// Of one corner, or of two neighbouring risers.
enum class WinderInternalResult {
  Ok,
  CornerBeforeFirstLine,
  CornerAfterSecondLine,
  FilletLongerThanFirstLine,
  FilletLongerThanSecondLine,
  InvalidInput,
  NoSingleIntersection,
  RisersMeetBehindStart,
  TreadTooNarrow,
};

struct WinderCornerPlace {
  int numCorners = 1;
  int index = 0;
  bool onInteriorBoundary = false;
};
// Names the leg or the setting that is to blame for what went wrong at that corner.
WinderAlgorithmResult classifyWinderInternalResult(WinderInternalResult code, const WinderCornerPlace& corner,
                                                   const StairsWinderData& data);

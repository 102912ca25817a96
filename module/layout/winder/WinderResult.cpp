/*
 * Turns what went wrong while the lines of a winder were made into the message for the user, in
 * two steps. classifyWinderInternalResult takes the finding at one corner or between two risers
 * and, with the help of blameLeg, picks a result that names a leg or a setting.
 * getStairsWinderFailure maps such a result to its failure definition. No state is kept: the
 * outcome depends on the arguments alone.
 */
#include "layout/winder/WinderResult.h"

#include "Tarvek/Numbers.h"
#include "frame/AscendraFailures.h"

using enum WinderAlgorithmResult;

FailureDefinitionId getStairsWinderFailure(WinderAlgorithmResult result) {
  switch (result) {
    case ParallelLegs:
      return AscendraFailures::WinderParallelLegsFailure;
    case LegsAngleTooGreatOrRunWidthTooSmall:
      return AscendraFailures::WinderLegsAngleTooGreatOrRunWidthTooSmallFailure;
    case LegTooShortOrRunWidthTooGreat:
      return AscendraFailures::WinderLegTooShortOrRunWidthTooGreatFailure;
    case TooManyParallelTreadsAtHead:
      return AscendraFailures::WinderTooManyParallelTreadsAtHeadFailure;
    case TooManyParallelTreadsAtEnd:
      return AscendraFailures::WinderTooManyParallelTreadsAtEndFailure;
    case FirstLegTooShortOrRunWidthTooGreat:
      return AscendraFailures::WinderFirstLegTooShortOrRunWidthTooGreatFailure;
    case SecondLegTooShortOrRunWidthTooGreat:
      return AscendraFailures::WinderSecondLegTooShortOrRunwidthTooGreatFailure;
    case ThirdLegTooShortOrRunWidthTooGreat:
      return AscendraFailures::WinderThirdLegTooShortOrRunWidthTooGreatFailure;
    case RunWidthOrMinWidthOrTooGreatParallelTreads:
      return AscendraFailures::WinderRunWidthOrMinWidthOrTooGreatParallelTreadsFailure;
    case RunWidthOrMinWidthOrTooShort:
      return AscendraFailures::WinderRunWidthOrMinWidthOrTooShortFailure;
    case GenericError:
      return AscendraFailures::WinderGenericError;
    case TooManyStartParallelTreadsOrRunWidth:
      return AscendraFailures::WinderTooManyStartParallelTreadsOrRunWidthFailure;
    case TooManyEndParallelTreadsOrRunWidth:
      return AscendraFailures::WinderTooManyEndParallelTreadsOrRunWidthFailure;
    // Results without a case of their own end here, Success among them, so failed() has to be
    // asked first.
    default:
      return AscendraFailures::StairsWinderInvalidParamsFailure;
  }
}

// Legs count from 0, and corner i lies between legs i and i + 1; hence callers pass the index of
// the corner or the one after it.
static WinderAlgorithmResult blameLeg(int leg, const WinderCornerPlace& corner, const StairsWinderData& data) {
  if (corner.index != 0 && corner.index != 1) return InvalidParameters;
  if (leg == 0)
    return data.straightTreadsAtBegin != 0 ? TooManyStartParallelTreadsOrRunWidth : FirstLegTooShortOrRunWidthTooGreat;
  // With one corner, leg 1 is the last. With two, leg 1 is not, seen from either corner, and only
  // leg 2 can be put down to straight treads at the end.
  const bool isLast = leg > corner.index && leg >= corner.numCorners;
  if (isLast && data.straightTreadsAtEnd > 0) return TooManyEndParallelTreadsOrRunWidth;
  return leg == 1 ? SecondLegTooShortOrRunWidthTooGreat : ThirdLegTooShortOrRunWidthTooGreat;
}

WinderAlgorithmResult classifyWinderInternalResult(WinderInternalResult code, const WinderCornerPlace& corner,
                                                   const StairsWinderData& data) {
  using Code = WinderInternalResult;
  // Where the user's own radius rounds an inner corner, a fillet that does not fit gives
  // GenericError instead of blaming a leg.
  const bool isUsersFillet = corner.onInteriorBoundary && data.filletRadius >= almostZero;
  switch (code) {
    case Code::CornerBeforeFirstLine:
      return blameLeg(corner.index, corner, data);
    case Code::CornerAfterSecondLine:
      return blameLeg(corner.index + 1, corner, data);
    case Code::FilletLongerThanFirstLine:
      return isUsersFillet ? GenericError : blameLeg(corner.index, corner, data);
    case Code::FilletLongerThanSecondLine:
      return isUsersFillet ? GenericError : blameLeg(corner.index + 1, corner, data);
    case Code::NoSingleIntersection:
      return ParallelLegs;
    case Code::TreadTooNarrow:
      return data.straightTreadsAtBegin > 0 || data.straightTreadsAtEnd > 0 ? RunWidthOrMinWidthOrTooGreatParallelTreads
                                                                            : RunWidthOrMinWidthOrTooShort;
    // Ok, InvalidInput and RisersMeetBehindStart come here too, so even Ok yields an error: call
    // this for failures alone.
    default:
      return GenericError;
  }
}

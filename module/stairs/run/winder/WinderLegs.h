#pragma once
#include "Tarvek/Arr.h"
#include "layout/winder/WinderResult.h"

class FailureMessage;
class GCurve;
class StairsRun;

// What the legs of a winder run hold, found without laying it out. Lengths in feet.

// Measured by nosing lines, the first and the last riser keep that distance from the ends of the legs; else 0.
double getNosingAtEndsOfLegs(const StairsRun& run);
// Along that location path; on request a rest of more than half a tread counts too. 0 or -1 when it cannot be told.
int computeRiserLineNumber(const StairsRun* run, const OwnerArr<GCurve>& locationPath, bool countRemainder);
// The depth at which so many treads fill the run's legs; 0 when there is none.
double getWinderTreadDepth(const StairsRun* run, int numTreads);
// How long equal outer legs of a U-shaped location path must be for the run's risers, with a middle leg of that length.
WinderAlgorithmResult computeLengthOfEqaulLegs(const StairsRun* run, double middleLength, double* length);
// Moves the end, or the start, of the legs along the centre line so that they hold so many treads of the run.
WinderAlgorithmResult roundLegsToTreads(const StairsRun& run, OwnerArr<GCurve>& legs, int numTreads, double runWidth,
                                        bool atEnd);

class StairsWinderRunUtils {
 public:
  // Whether the legs of a new U-shaped run get a third of its straight treads each, instead of the shortest middle leg.
  static bool useOldUShapeWinderLegsLayout(const StairsRun* dummyrun);
  // Gives a run that is not placed yet legs for its height, from the origin on. Whether it can be laid out on them.
  static bool canCreateValidWinderLayoutForDummy(StairsRun* dummyRun, bool isLShape, bool turnsToMinusX,
                                                 Owner<FailureMessage>* failure);
};

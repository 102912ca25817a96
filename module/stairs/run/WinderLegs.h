#pragma once
#include "frame/NotBuiltYet.h"

class StairsRun;

// How far the equal outer legs of a winder with three legs reach, for a middle leg of that length; 0 is success.
inline int computeLengthOfEqaulLegs(const StairsRun*, double /*middleLength*/, double* /*length*/) {
  notBuiltYet("computeLengthOfEqaulLegs");
  return 1;
}

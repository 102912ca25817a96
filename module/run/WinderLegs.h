#pragma once

class StairsRun;

// How far the equal outer legs of a winder with three legs reach, for a middle leg of that length; 0 is success. Winder
// runs cannot be made yet.
inline int computeLengthOfEqaulLegs(const StairsRun*, double /*middleLength*/, double* /*length*/) { return 1; }

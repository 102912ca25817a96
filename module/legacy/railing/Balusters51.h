#pragma once
#include "Tarvek/Err.h"

class BaseRailingSym;
class GGroup;
class HostCurvePairs;
struct OldestRailing;

// Instances of the type's baluster family, each of the height and slope that it needs. Variants of the generation
// before serve again where they fit, so that a load adds no elements; the others are deleted.
Err placeBalusters51(BaseRailingSym& symbol, const OldestRailing& railing, const HostCurvePairs& railPath,
                     GGroup& graphics);

#pragma once
#include "Tarvek/Err.h"

class BaseRailingSym;
class GGroup;
class HostCurvePairs;
struct OldestRailing;

// Instances of the type's baluster family, each of the height and slope that it needs. The variants of the generation
// before are deleted.
Err placeBalusters51(BaseRailingSym& symbol, const OldestRailing& railing, const HostCurvePairs& railPath,
                     GGroup& graphics);

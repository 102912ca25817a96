#pragma once
#include "Tarvek/AString.h"
#include "TolvaneDB/AUnits.h"

// A length in feet as it stands in the names of types: 7 1/2" (to 1/128 inch) or 178 mm.
AString formatLength(double feet, const AUnits& units);

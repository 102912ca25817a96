#pragma once
#include "Tarvek/Arr.h"

class GCurve;

// Empty slots stay empty.
OwnerArr<GCurve> copyCurves(const OwnerArr<GCurve>& curves);
Arr<const GCurve*> pointersTo(const OwnerArr<GCurve>& curves);
// Lets a chain run the other way.
void reverseCurves(OwnerArr<GCurve>& curves);
double lengthOfChain(const OwnerArr<GCurve>& chain);

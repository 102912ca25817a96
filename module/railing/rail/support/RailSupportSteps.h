#pragma once
#include "Tarvek/Arr.h"

class ContinuousRail;
class RegenStep;

// The steps by which a hand rail lays out its supports. Their callbacks make, move and delete the family instances.
void appendRailSupportSteps(const ContinuousRail& rail, OwnerArr<RegenStep>& steps);

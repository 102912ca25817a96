#pragma once
#include "Tarvek/Owner.h"

class DBViewPlan;
class GRep;
class Stairs_Legacy;

// What a floor or ceiling plan shows of a sketched stairs or ramp; null for nothing.
Owner<GRep> generatePlanGRep(const Stairs_Legacy& stairs, const DBViewPlan& view);

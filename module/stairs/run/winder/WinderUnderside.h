#pragma once
#include "Tarvek/ElementId.h"
#include "Tarvek/Err.h"
#include "Tarvek/Owner.h"

class Geometry;
class SharedSides;
class StairsRun;
class StairsRunAndLanding;

// Unites with the geometry, whose generator names the faces, a slab that has the underside of the winder run as its
// lower side and reaches above the treads. Where an elevation is given, the underside goes on down or up to it. Its
// corners lie on the sides next to them. For `risersOnly` see buildWinderLineGroups. After a failure the geometry is of
// no use.
Err generateWinderUndersideGeom(const StairsRunAndLanding* host, const StairsRun* run, Owner<Geometry>& geometry,
                                const double* belowElevation, const double* aboveElevation, ElementId material,
                                bool risersOnly, const SharedSides& sides);

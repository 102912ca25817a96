#pragma once
#include "Tarvek/ElementId.h"
#include "Tarvek/Err.h"
#include "Tarvek/Owner.h"

class CurveLoop;
class Geometry;
class StairsRun;
class StairsRunAndLanding;
class Surface;
struct FaceHist;

// Unites with the geometry, whose generator names the faces, a slab that has the underside of the winder run as its
// lower side and reaches above the treads. Where an elevation is given, the underside goes on down or up to it. For
// `risersOnly` see buildWinderLineGroups. After a failure the geometry is of no use.
Err generateWinderUndersideGeom(const StairsRunAndLanding* host, const StairsRun* run, Owner<Geometry>& geometry,
                                const double* belowElevation, const double* aboveElevation, ElementId material,
                                bool risersOnly);

// The column over the loop, which lies on the surface, into an empty geometry with a generator.
Err extrudeUpGeom(const CurveLoop* loop, const Surface* surface, double height, const FaceHist& faceHist,
                  int edgeHistType, int index, Owner<Geometry>& geometry, ElementId material);

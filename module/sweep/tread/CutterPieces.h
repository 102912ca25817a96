#pragma once
#include <functional>

#include "layout/StairsRunInfo.h"
#include "sweep/tread/SolidBuild.h"

// A monolithic body is what its filler has in common with a cutter: the space from the underside of the stairs to well
// above its treads. The cutter has one piece for each run record. Feet and radians; builders answer null for failure.

// How far the underside lies below the line over the nosings.
struct Underside {
  std::function<double(double slope)> carriageHeight;  // square to the slope
  double treadThickness = 0, riserHeight = 0;
  double maxHelixSlope = -1;  // when positive, all helices have the drop of this slope, so that they meet

  double drop(double slope) const;  // upright
  double helixDrop(double slope) const;
  // So far along the run from a place where the nosings have that height.
  double elevation(const StairsRunInfo& run, double nosingHeight, double distance) const;
  // How far along the run from a place where the nosings have that height the underside reaches the elevation. 0 for a
  // run that does not climb.
  double reachDistance(const StairsRunInfo& run, double nosingHeight, double elevation) const;
};

// No spiral is built closer to its axis.
inline constexpr double leastHelixRadius = 1.0 / 12;
// Rise per foot in the middle of a spiral run.
double getMeanHelixSlope(const StairsRunInfo& run);

// Who names the faces of a piece, and what they are made of.
struct CutterPieceStyle {
  const SolidBuild& build;
  int index = 0;
  ElementId material;
  int lowerKind = StairsFaceKind::underside, upperKind = StairsFaceKind::cutterTop;
};

// Between two level planes.
Owner<Geometry> makeFlatCutterPiece(const CurveLoop& outline, double bottom, double height,
                                    const CutterPieceStyle& style);
// Between the plane through the point and the same one higher up. The normal points upwards.
Owner<Geometry> makePlanarCutterPiece(const CurveLoop& outline, const XYZ& underPoint, const XYZ& normal, double height,
                                      const CutterPieceStyle& style);

// A rectangle that is screwed about an upright axis. Angles count counter-clockwise from the x direction.
struct HelixSlab {
  XYZ centre;  // at the height of angle 0
  XYZ xDirection{1, 0, 0};
  Interval radii, angles;
  Interval heights;         // above the helix
  double rise = 0;          // per radian; negative for one that climbs clockwise
  double collarRadius = 0;  // within it other heights hold
  Interval collarHeights;
};
Owner<Geometry> makeHelixCutterPiece(const HelixSlab& slab, const CutterPieceStyle& style);

// Takes away what lies below the elevation. The new face gets the key.
Err cutGeometryByHorizontalPlane(Geometry& geometry, double elevation, ElementId material, const FaceHist& key);

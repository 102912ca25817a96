#pragma once
#include "sweep/tread/SolidBuild.h"

// The blocks by which precast runs sit on landings and floors. Feet.

// The column over the loop, which lies on the surface, into an empty geometry with a generator.
Err extrudeUpGeom(const CurveLoop* loop, const Surface* surface, double height, const FaceHist& faceHist,
                  int edgeHistType, int index, Geometry& geometry, ElementId material);

// The rectangle between the level segment and its offset, to the right for a positive one, extruded upwards by the
// height, downwards by a negative one. The geometry's generator names its faces by the tag. Without an offset or a
// height there is no block, and an error.
Err generateLinearTabAndNotchGeomByTwoPoint(Geometry& geometry, const XYZ& start, const XYZ& end, double offset,
                                            double height, int tag, ElementId material);

struct TabOrNotch {
  std::array<XYZ, 2> ends;  // of its lower edge on the end of the run
  double reach = 0;         // to the right of that edge
  double thickness = 0;
  int id = 0;
  ElementId material;
  // A slit of this width goes on below the block, ten times as deep as the slab is thick.
  double gap = 0, slabThickness = 0;
};

// The output changes only on success.
Err makeTabOrNotchGeom(const TabOrNotch& block, const SolidBuild& build, Owner<Geometry>& out);
// Unites the block with the target, or takes it away. After an error the target is as before.
Err addTabOrNotchGeom(const TabOrNotch& block, const SolidBuild& build, bool add, Geometry& target);

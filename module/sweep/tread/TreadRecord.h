#pragma once
#include <memory>
#include <optional>

#include "Orbisk/CurveLoop.h"
#include "Tarvek/CopyingOwner.h"
#include "curves/SharedSides.h"

// All that the solids of a tread rest on, in plain values; stairs of every kind fill these records. Feet.

// X runs from the front edge of the tread into it, Y up from its top. Null: there is no such part.
using TreadProfile = std::shared_ptr<const CurveLoop>;
inline TreadProfile shareProfile(Owner<CurveLoop> loop) { return TreadProfile(loop.relinquish()); }

// What follows one curve of an outline.
struct TreadEdge {
  bool isFront = false, isBack = false;  // a riser stands below it, or above it
  bool hasNosing = false;
  double slant = 0;  // tangent of that riser's angle; 0 for an upright one
  bool operator==(const TreadEdge&) const = default;
};

// Level, closed and counter-clockwise, with one edge for each curve.
struct MarkedOutline {
  CopyingOwner<CurveLoop> loop;
  Arr<TreadEdge> edges;
};

struct TreadRecord {
  int index = 0;      // of the riser in front; it names the faces
  double height = 0;  // of the top
  double thickness = 0;
  bool hasTread = true;
  MarkedOutline outline;      // at the underside
  TreadProfile treadProfile;  // in place of the plain slab
  TreadProfile nosingProfile, riserProfile;
  TreadProfile rearRiserProfile;  // X from the back edge, up the run
  ElementId treadMaterial, riserMaterial;
};

// The block under a tread.
struct FillerRecord {
  int index = 0;
  double height = 0;                         // of the top of the tread
  double thickness = 0, thicknessBelow = 0;  // of this tread and the one before
  double riserHeight = 0;
  double depth = 0;       // of the block
  MarkedOutline outline;  // at its top
  ElementId material;
  std::optional<TreadRecord> bareTread;  // a tread without thickness whose nosing the block bears
};

SharedSides sidesOf(const Arr<FillerRecord>& fillers);

// The rigid move that makes the solids of the first record those of the second one; none when they differ otherwise.
// Rear risers do not count.
std::optional<Trf> findPlacement(const TreadRecord& model, const TreadRecord& other);
std::optional<Trf> findPlacement(const FillerRecord& model, const FillerRecord& other);

// The one move that does so for all records, when their faces would also get the same ids.
std::optional<Trf> findCommonPlacement(const Arr<TreadRecord>& models, const Arr<TreadRecord>& others);
// A filler is stored, and must be to the last bit what a later build makes: these only ever stay where they are.
std::optional<Trf> findCommonPlacement(const Arr<FillerRecord>& models, const Arr<FillerRecord>& others);

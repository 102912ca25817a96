#pragma once
#include <algorithm>
#include <random>

#include "Tarvek/Vectors.h"
#include "layout/SketchRecognition.h"

// Sketches of runs, made of plain curves.

struct Sketch {
  OwnerArr<GCurve> boundaries, risers;
};

inline Owner<GCurve> line(XYZ from, XYZ to) { return makeOwner<GLine>(from, to); }
// Around a centre, counter-clockwise from one angle to the other.
inline Owner<GCurve> arc(XYZ centre, double radius, double from, double to) {
  return makeOwner<GArc>(centre, radius, XYZ(1, 0, 0), XYZ(0, 1, 0), from, to);
}
inline XYZ polar(XYZ centre, double radius, double angle) {
  return centre + XYZ(std::cos(angle), std::sin(angle), 0) * radius;
}

template <class... Curves>
OwnerArr<GCurve> curves(Curves... each) {
  OwnerArr<GCurve> all;
  (all.append(std::move(each)), ...);
  return all;
}

inline Arr<SketchCurve> sketched(const OwnerArr<GCurve>& curves) {
  Arr<SketchCurve> result;
  for (std::size_t i = 0; i < curves.size(); ++i)
    result.append({curves[i].get(), 100 + static_cast<std::int64_t>(i)});
  return result;
}

struct Recognised {
  Err err = 0;
  FailureDefinitionId failure;
  RecognisedRun run;
};
inline Recognised recognise(const Sketch& sketch, bool flip = false) {
  Recognised result;
  result.err = recogRunSketchInternal(sketched(sketch.boundaries), sketched(sketch.risers), flip, result.run,
                                      &result.failure);
  return result;
}

// 3 feet wide, 4 risers one foot apart, going up along +Y; drawn exactly.
inline Sketch straightRun() {
  Sketch sketch;
  sketch.boundaries = curves(line({0, 0, 0}, {0, 3, 0}), line({3, 0, 0}, {3, 3, 0}));
  for (double y : {0, 1, 2, 3}) sketch.risers.append(line({0, y, 0}, {3, y, 0}));
  return sketch;
}

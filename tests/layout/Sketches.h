#pragma once
#include <algorithm>
#include <random>

#include "Tarvek/DebugLog.h"
#include "Tarvek/Vectors.h"
#include "frame/AscendraFailures.h"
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
  for (std::size_t i = 0; i < curves.size(); ++i) result.append({curves[i].get(), 100 + static_cast<std::int64_t>(i)});
  return result;
}

struct Recognised {
  Err err = 0;
  FailureDefinitionId failure;
  RecognisedRun run;
};
inline Recognised recognise(const Sketch& sketch, bool flip = false) {
  Recognised result;
  result.err =
      recogRunSketchInternal(sketched(sketch.boundaries), sketched(sketch.risers), flip, result.run, &result.failure);
  return result;
}

// Where the risers meet the left and the right boundary, in walking order.
using Walk = std::vector<std::pair<XYZ, XYZ>>;
inline Walk walkOf(const RecognisedRun& run) {
  Walk walk;
  const auto pointOn = [&](std::size_t boundary, int riser) {
    const RiserMeeting& meeting = run.walk.meetings[boundary][static_cast<std::size_t>(riser)];
    return run.boundaries[boundary].getCurve(meeting.boundarySegId)->evaluate(meeting.boundaryParam);
  };
  const std::size_t left = run.walk.leadingIsLeft ? 0 : 1;
  for (int riser : run.walk.order[0]) walk.emplace_back(pointOn(left, riser), pointOn(1 - left, riser));
  return walk;
}

// The first boundary given is the left one and the walk goes along +Y, or up round the centre.

// 3 feet wide, 4 risers one foot apart.
inline Sketch straightRun() {
  Sketch sketch;
  sketch.boundaries = curves(line({0, 0, 0}, {0, 3, 0}), line({3, 0, 0}, {3, 3, 0}));
  for (double y : {0, 1, 2, 3}) sketch.risers.append(line({0, y, 0}, {3, y, 0}));
  return sketch;
}

// Three quarters of a ring; the boundaries stand over the outer risers.
inline Sketch arcRun() {
  Sketch sketch;
  sketch.boundaries = curves(arc({}, 2, -0.1, 4.8), arc({}, 5, -0.2, 4.9));
  for (int i = 0; i < 12; ++i) sketch.risers.append(line(polar({}, 2, i * 0.4), polar({}, 5, i * 0.4)));
  return sketch;
}

// A quarter turn to the left: winders meet in the inner corner, and one riser is bent.
inline Sketch winderRun() {
  const XYZ corner{0, 3, 0};
  Sketch sketch;
  sketch.boundaries = curves(line({0, 0, 0}, corner), line(corner, {-3, 3, 0}), line({3, 0, 0}, {3, 6, 0}),
                             line({3, 6, 0}, {-3, 6, 0}));
  sketch.risers =
      curves(line({0, 0, 0}, {3, 0, 0}), line({0, 1, 0}, {1, 1.25, 0}), line({1, 1.25, 0}, {3, 1, 0}),
             line({0, 2, 0}, {3, 2, 0}), line(corner, {3, 3, 0}), line(corner, {3, 4.5, 0}), line(corner, {1.5, 6, 0}),
             line(corner, {0, 6, 0}), line({-1, 3, 0}, {-1, 6, 0}), line({-3, 3, 0}, {-3, 6, 0}));
  return sketch;
}

// The same from the first winder on. The outer boundary starts there, the inner one before the corner, so that the
// first two risers meet inside one boundary and at the end of the other.
inline Sketch startingWinder() {
  Sketch sketch = winderRun();
  sketch.boundaries[2] = line({3, 3, 0}, {3, 6, 0});
  sketch.risers.erase(sketch.risers.begin(), sketch.risers.begin() + 4);
  return sketch;
}

#pragma once
#include <functional>

#include "Orbisk/Face.h"
#include "curves/DrawnCurves.h"
#include "sweep/StairsElevationData.h"

// Where one flat curve crosses riser lines. Tread -1 is off the stairs.
struct StairsSegmentProfile {
  struct Crossing {
    double param, height;
    int riser;  // -1 where the curve passes the side of a ramp
  };
  std::vector<Crossing> crossings;  // in walking order
  int startTread = -1, endTread = -1;
};
using StairsPathProfile = std::vector<StairsSegmentProfile>;

// Follows flat curves over the outlines of treads, in plan. What runs along an outline is on the tread. Where treads
// lie above each other, a curve goes on along the side of one, rather than along a riser line, else to the one whose
// number is nearest to that of the last, and not back to where it came from.
class TreadWalk {
 public:
  // A stretch of a curve on one tread, and the risers on which its ends lie, else -1.
  struct Stay {
    int tread;
    Interval params;
    std::array<int, 2> risers;
    // Where treads lie above each other, the sooner one is that of the curve.
    enum Way { AlongSide, Across, AlongRiser } way;
  };
  // The height at which a curve enters or leaves the tread at the point; none where that does not count as a crossing.
  using CrossingHeight = std::function<std::optional<double>(int tread, int riser, const XYZ& point)>;

  // What lies a hair beside a tread, as in a drawing, and on no other, is on it.
  explicit TreadWalk(std::vector<TreadOutline> treads = {});

  bool holds(int tread, const XYZ& point) const { return holds(tread, point, drawingTolerance); }
  std::vector<int> findTreadsAt(const XYZ& point) const { return findTreadsAt(point, drawingTolerance); }
  std::vector<int> findTreadsAt(const XYZ& point, double tolerance) const;
  // From that tread on up (1) or down (-1), the last one of those that run to the point.
  int findLastTreadTo(const XYZ& point, int tread, int step) const;
  // Those that the treads at the point give it, in their order. Treads a hair beside it are asked when none of these
  // has one.
  std::vector<SurfaceHeight> findHeights(const XYZ& point,
                                         const std::function<std::optional<SurfaceHeight>(int tread)>& heightOn) const;
  // A curve goes on from one tread to the other, at these parameters. Those between them are too narrow there for a
  // stay, as winders round a newel are.
  bool connects(const GCurve& curve, double leave, int from, double enter, int to) const;
  // At both ends of the stay, the part of the way from the tread's riser with its own number to the next one: 0..1, or
  // a hair beyond. In the corner where the two meet it is that at the other end: the curve may run along one of them.
  std::array<double, 2> findProgress(const GCurve& curve, const Stay& stay) const;

  std::vector<Stay> findStays(const GCurve& curve) const;  // on all treads
  // The tread on which a walk is, or was last, and the one from which it came there.
  struct Place {
    int tread;
    std::optional<int> before = {};

    void goTo(int next) {
      if (next != tread) before = std::exchange(tread, next);
    }
  };
  // Those of them that follow each other from the parameter on, beginning near the place.
  static std::vector<Stay> follow(const GCurve& curve, const std::vector<Stay>& stays, double from, Place place);
  // One walk from each tread on which the path may start, at most so many, and last one from off the stairs.
  std::vector<StairsPathProfile> walkFromEachStart(const Arr<const GCurve*>& path, const CrossingHeight& height,
                                                   std::size_t mostStarts = SIZE_MAX) const;

  // Where the curve would reach a riser if it went on over the tread on which that end lies. None where it would leave
  // the tread at a side.
  struct RiserBeyond {
    double param;
    int riser;
  };
  std::optional<RiserBeyond> findRiserBeyond(const GCurve& curve, int end, int tread) const;

  // The change of a line's or arc's parameter over a length, by default one that counts as none.
  static double getParamTolerance(const GCurve& curve, double length = shortCurveTolerance);

 private:
  struct Tread {
    TreadOutline outline;  // at height 0
    Owner<Face> face;      // none for a tread without outline
    Outline box;
  };
  bool holds(int tread, const XYZ& point, double tolerance) const {
    return findPlace(tread, point, tolerance) != WithinState::outside;
  }
  int findPlace(int tread, const XYZ& point, double tolerance) const;
  const GCurve* findNearestRiserCurve(int tread, int riser, const XYZ& point) const;
  int findRiserAt(int tread, const XYZ& point) const;
  Stay::Way findWay(int tread, const GCurve& curveOnGround, const XYZ& point) const;
  std::optional<double> findProgress(int tread, const XYZ& point) const;
  int findTreadBeyondTurn(int tread, const XYZ& corner) const;
  StairsSegmentProfile makeProfile(const GCurve& curve, const std::vector<Stay>& stays, Place& place,
                                   const CrossingHeight& height) const;

  std::vector<Tread> m_treads;
};

// The heights over the ends of a curve's range on the slope through two crossings of its profile. Through a single
// one, the curve climbs or descends by one riser.
std::array<double, 2> extrapolateCrossings(const StairsSegmentProfile& profile, std::size_t first, std::size_t last,
                                           const Interval& range, double riserHeight);
// Whether the gaps between the crossings of a curve, and from them to its ends, differ so much that it should be split.
bool isSplitNeededForCrossings(const std::vector<double>& params, const Interval& range);
bool isSplitNeededForCrossings(const StairsSegmentProfile& profile, const Interval& range);
double countCrossings(const StairsPathProfile& walk);
// The first of the walks with the largest measure; by default that is the number of crossings.
int findBestWalk(const std::vector<StairsPathProfile>& walks,
                 const std::function<double(const StairsPathProfile&)>& measure = countCrossings);

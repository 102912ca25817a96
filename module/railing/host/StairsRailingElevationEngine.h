#pragma once
#include "Tarvek/DebugModes.h"
#include "layout/StairsContourLoop.h"
#include "sweep/TreadWalk.h"

class RailingHostHelper;
class StairsElevationEngine;
class StairsRailingHostHelper;

// Knows the treads and landings of a stairs by their contours: how high they are under a point, and between which
// heights the curves of an older railing run over them. Risers are numbered through all treads; two that follow each
// other share a number.
class StairsRailingElevationEngine {
 public:
  // The helper must outlive it.
  explicit StairsRailingElevationEngine(const StairsRailingHostHelper& host);

  // Appends for each curve the line between its lifted ends. Where the stairs gives no heights, the line lies at its
  // bottom and has the id 1, else 0. Of flights above each other, that one counts which is nearest to the curve.
  Err elevateRailingCurves(const Arr<const GCurve*>& curves, OwnerArr<GCurve>& baseLines, bool* splitNeeded);
  // Of the highest tread under the point that lies within the bounds.
  std::optional<SurfaceHeight> getHeightAtPoint(const XYZ& point, const Interval& bounds) const;
  double getTreadHeight(int tread) const;

  // Of the last curves that were lifted.
  const std::vector<StairsPathProfile>& getCandidates() const { return m_candidates; }
  int getBestCandidate() const { return m_bestCandidate; }

 private:
  struct Choice;
  bool isLanding(int tread) const { return tread >= 0 && m_treads[tread]->isLanding(); }
  double getHeightUnder(int tread, const XYZ& point) const;
  double getRiserHeightInTread(int tread, int riser) const;
  int findTreadAcross(int tread, int item) const;
  bool isEndRiser(int riser) const;
  std::vector<Choice> splitIntoFlights(const StairsSegmentProfile& profile, const GCurve& curve, const GCurve& flat,
                                       bool keepSingles) const;
  std::optional<Choice> getSegmentProfile(const GCurve& curve, const GCurve& flat, std::size_t index) const;
  std::optional<std::array<double, 2>> getCurveEndHeights(const GCurve& curve, const GCurve& flat, std::size_t index);

  const StairsRailingHostHelper& m_host;
  double m_baseElevation;
  OwnerArr<StairsContourLoop> m_treads;
  TreadWalk m_walk;
  std::vector<StairsPathProfile> m_candidates;
  int m_bestCandidate = -1;
  bool m_splitNeeded = false;
};

// -- The check mode runs this engine beside that of the older stairs.
namespace DebugModes {
extern DebugMode Railing_CheckNewStairsElevationEngine;
}
bool shouldCheckNewStairsElevationEngine(const RailingHostHelper* helper);
// 0, or the first difference: 1 number of candidates, 2 best one, 3 its number of profiles; of a profile 11 start
// tread, 12 end tread, 14 number of crossings, 15 a riser, 17 a parameter, 19 a height.
int compareElevationEngineResults(const StairsRailingElevationEngine& engine, const StairsElevationEngine& older);

#pragma once
#include "layout/winder/WinderChains.h"

// Makes the boundaries and the riser lines of a winder from its centre line, two or three legs. The classes that derive
// from it differ in how they spread the risers. One object serves one computation.
//
// The base line is the centre line with its corners rounded by half the run width; the risers cross it a tread depth
// apart. Interior and exterior are the sides of the turn.
class StairsBRLinesGenerator {
 public:
  using Result = WinderAlgorithmResult;

  StairsBRLinesGenerator(const StairsWinderData& data, const OwnerArr<GCurve>& basePath);
  virtual ~StairsBRLinesGenerator() = default;

  // Appends to the boundaries and replaces the risers, which run from left to right.
  Result Execute(OwnerArr<GCurve>* rightBoundary, OwnerArr<GCurve>* leftBoundary, OwnerArr<GCurve>* risers);
  // The same for the first so many risers. Success without any line when the legs hold fewer.
  Result Execute(OwnerArr<GCurve>* rightBoundary, OwnerArr<GCurve>* leftBoundary, OwnerArr<GCurve>* risers,
                 int maxRisers);

  // -- The first two steps alone, for who only counts risers. The straight treads count too.
  void setBasePath(const OwnerArr<GCurve>& basePath);
  Result generateBoundaries();
  Result computeBaseLinePoints();
  int getRiserNum() const { return m_baseLinePoints.count(); }
  Result getLastPntOfBaseLinePnts(XYZ& point) const;
  // The shortest length of both outer legs of this U-shaped path that gives so many risers; the search starts at the
  // length of the first leg.
  Result findEqualLegLength(OwnerArr<GCurve> basePath, int numRisers, double& length);

  const StairsWinderData& getWinderData() const { return m_winderData; }
  StairsWinderData& getWinderDataFW() { return m_winderData; }
  void setStraightTreadsAtHead(int count) { m_winderData.straightTreadsAtBegin = count; }
  void setStraightTreadsAtEnd(int count) { m_winderData.straightTreadsAtEnd = count; }
  // Both are found anew with the boundaries.
  int getCornerNum() const { return m_cornerNum; }
  void setCornerNum(int count) { m_cornerNum = count; }
  const XYZ& getZxis() const { return m_zAxis; }  // +Z for a left turn, -Z for a right one
  void setZxis(const XYZ& axis) { m_zAxis = axis; }
  void outputBaseLine(OwnerArr<GCurve>& curves, bool withArcs) const;
  void adjustBaseLineDirection();  // reverses the legs

 protected:
  // One line for each point of the base line, from there towards the interior boundary. One or two corners.
  virtual Result generateRisers(Arr<GLine>& risers) = 0;

  // Finds the riser points on both sides of each corner's diagonal.
  Result computeCornerTurnPoints();
  // The ends of the corner tread on the interior boundary: the least width, shared as the diagonal shares the tread.
  Result findCornerTreadEnds(int corner, std::array<XYZ, 2>& ends) const;
  // Square to that line of the base line and pointing inwards, with the parameter 0 at the point.
  GLine lineAcross(int curveIndex, const XYZ& point) const;
  // Whether the tread between two risers, or each from the first to the last riser, is wide enough at the interior
  // boundary.
  Result checkRisers(const GLine& first, const GLine& second, int corner) const;
  Result checkRisers(const Arr<GLine>& risers, int first, int last) const;

  StairsWinderData m_winderData;
  CorneredChain m_base, m_interior, m_exterior;  // the first holds the legs until the boundaries are made
  Arr<XYZ> m_baseLinePoints;

 private:
  Result layOutRiserPoints();
  Result trimAllByTreadsOffset();
  Result adjustBaseLineByNosingLen();
  void makeRoomForTurns();
  void extendAll(int end, double length);  // the base line and both boundaries
  Result trimBoundaryandBaseLine(int end);
  Result finish(OwnerArr<GCurve>& rightBoundary, OwnerArr<GCurve>& leftBoundary, OwnerArr<GCurve>& risers);
  void extendAllByTreadsOffset(Arr<GLine>& risers);
  Result trimRisers(Arr<GLine>& risers) const;
  Result computeTurnPntsOnBaseLine(int corner, int start);
  std::optional<XYZ> computePntOnRunLineByDistFromLine(int corner, const GLine& diagonal, double distance,
                                                       int side) const;
  WinderInternalResult checkTread(const GLine& first, const GLine& second) const;

  XYZ m_zAxis;
  int m_cornerNum = 0;
};

// The corner treads get the least width; the risers beside them aim at evenly spaced points of a line across the run.
class BalancedBRGenerator : public StairsBRLinesGenerator {
 public:
  using StairsBRLinesGenerator::StairsBRLinesGenerator;

 private:
  Result generateRisers(Arr<GLine>& risers) override;
  Result generateCornerRisers(int corner, int first, int last, const std::array<GLine, 2>& guides,
                              Arr<GLine>& risers) const;
  Result computeCornerTreadPoints(int corner, const std::array<GLine, 2>& guides, std::array<XYZ, 2>& ends) const;
  Result generateRisersWithMiddleTread(const GLine& middle, int before, Arr<GLine>& risers) const;
  // The risers of the points from `first` to `last`, on side 0 before and on side 1 after the tread between two lines.
  bool fanOut(const std::array<GLine, 2>& tread, int side, int first, int last, const GLine& guide, bool mustLieAhead,
              Arr<GLine>& risers) const;
  GLine guideAtEnd(int end) const;
};

// The treads narrow by equal amounts along the interior boundary, down to the least width at the corners.
class MathematicBRLinesGenerator : public StairsBRLinesGenerator {
 public:
  using StairsBRLinesGenerator::StairsBRLinesGenerator;

 private:
  Result generateRisers(Arr<GLine>& risers) override;
  bool computeInteriorPoints();
  int getAnchorInteriorIndex(int corner, int side) const;
  Result fillCornerInteriorPoints(int corner, int side, const XYZ& treadEnd, int turn);

  Arr<std::optional<XYZ>> m_interiorPoints;  // one for each point of the base line; at first none in the corners
};

// The risers of a corner aim at one point.
class SinglePtBRGenerator : public StairsBRLinesGenerator {
 public:
  using StairsBRLinesGenerator::StairsBRLinesGenerator;

 private:
  Result generateRisers(Arr<GLine>& risers) override;
  GLine lineAcrossMiddle(int riser) const;
  std::optional<XYZ> findSinglePoint(int corner, const std::array<GLine, 2>& ends) const;
};

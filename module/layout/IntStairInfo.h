#pragma once
#include "Tarvek/Set.h"
#include "layout/MultiSegmentCurve.h"

struct IntStairInfoLess;

struct BoundaryPlace {
  int index = -1;  // of the curve, in the holder's BdryCurveInfo array
  double param = 0;
};

// One riser and where it meets the left and the right boundary. Stairs, runs, landings and run layouts keep their
// risers as ordered sets of these records.
class IntStairInfo {
  RUNTIME_RECORD(IntStairInfo, NoBase)
 public:
  using RiserSet = crs::Set<IntStairInfo, IntStairInfoLess>;

  IntStairInfo() = default;
  // Copies the curve and the multi-segment riser; either may be null.
  IntStairInfo(int leftInt, int rightInt, double leftParam, double rightParam, double leftAngle, double rightAngle,
               const GCurve* riserCurve, ElementId curveId, const MultiSegmentCurve* multiSegmentRiser,
               int specifiedIdx);

  // The curve of a riser that is one curve, else null.
  const GCurve* getSingleRiserCurve(const ControlledDocAccess& access) const;
  // The curve of a segment of a multi-segment riser, -1 for the last one; else null.
  const GCurve* getOneMultiSegmentCurve(const ControlledDocAccess& access, int segment) const;

  // Where it meets the left or the right boundary.
  BoundaryPlace getPlace(bool left) const {
    return left ? BoundaryPlace{m_leftInt, m_leftParam} : BoundaryPlace{m_rightInt, m_rightParam};
  }

  // Parameters and angles that almost equal those of a record in the set take its values first, so that equal places
  // compare as equal. Answers the position and whether the record was inserted.
  static std::pair<int, bool> insertIntoSet(RiserSet& risers, IntStairInfo record);

  double m_leftParam = 0, m_rightParam = 0;  // on the boundary curves
  double m_leftAngle = 0, m_rightAngle = 0;  // between riser and boundary
  ElementId m_curveId;                       // the riser's sketch line; invalid when the record has its own curve
  int m_leftInt = -1, m_rightInt = -1;       // which boundary curves are met, in the holder's BdryCurveInfo arrays
  int m_specifiedIdx = -1;                   // a given position in the order
  CopyingOwner<GCurve> m_pRiserCurve;
  CopyingOwner<MultiSegmentCurve> m_pMultiSegRiser;
};

// By the given positions when both records have one, else along the boundaries.
struct IntStairInfoLess {
  bool operator()(const IntStairInfo& a, const IntStairInfo& b) const;
};

/*
 * Sorts the joint of two successive curves into one kind of turn, and works out from it what a
 * mitre takes off them and where they pass. The constructor first marks each end as upright or
 * level, and only then picks the turn, which reads those marks. Mitre length and loss are 0
 * wherever that turn counts as straight.
 */
#include "railing/railpath/RailJoint.h"

namespace {

XYZ inPlan(const XYZ& vector) { return atHeight(vector, 0); }

RailJoint::Turn findTurn(const RailJoint& joint, const std::array<double, 2>& lengths) {
  const auto& [arriving, leaving] = joint.ends;
  if (const int sense = findDrawnSenseAtJoint(arriving.tangent, lengths[0], leaving.tangent, lengths[1]))
    return sense > 0 ? RailJoint::None : RailJoint::Back;
  // Has to come before the comparison in plan, where an upright tangent shrinks to nothing and has
  // no direction.
  if (joint.hasUprightEnd()) return RailJoint::InHeight;
  if (const int sense =
          findDrawnSenseAtJoint(inPlan(arriving.tangent), lengths[0], inPlan(leaving.tangent), lengths[1]))
    return sense > 0 ? RailJoint::InHeight : RailJoint::Back;
  return arriving.isLevel && leaving.isLevel ? RailJoint::InPlan : RailJoint::OnSlope;
}

}  // namespace

RailJoint::RailJoint(const GCurve& before, const GCurve& after)
    : ends{{{before.getEnd(1), before.unitTangent(1, true)}, {after.getEnd(0), after.unitTangent(0, true)}}} {
  const std::array lengths{before.approxLength(), after.approxLength()};
  shorterLength = std::ranges::min(lengths);
  for (const std::size_t i : {0, 1}) {
    End& end = ends[i];
    end.isUpright = findDrawnSense(end.tangent, zAxis, lengths[i]) != 0;
    end.isLevel = !end.isUpright && findDrawnSense(end.tangent, inPlan(end.tangent), lengths[i]) != 0;
  }
  turn = findTurn(*this, lengths);
}

bool RailJoint::isSquareOnSlope() const {
  constexpr double mostAskew = 0.1;  // cosine; from there on corners are meant to be oblique
  return turn == OnSlope && ends[0].isLevel != ends[1].isLevel &&
         std::abs(vecDot(asUnitOrZero(inPlan(ends[0].tangent)), asUnitOrZero(inPlan(ends[1].tangent)))) < mostAskew;
}

double RailJoint::findReachIntoBend(const ProfileBounds& profile) const {
  return turnsInPlan() ? std::max(profile.maxX, -profile.minX) : std::max(profile.maxY, -profile.minY);
}

double RailJoint::findMitreLength(const ProfileBounds& profile) const {
  return !meets() || isStraight() ? 0 : findReachIntoBend(profile) * std::tan(angle() / 2);
}

double RailJoint::findLoss(std::size_t end, const UV& inProfile) const {
  if (isStraight()) return 0;
  const End &own = ends[end], &other = ends[1 - end];
  XYZ left = vecBasis(1);
  // An upright tangent has no sideways direction of its own, so the other curve lends one.
  vecCrossUnit(zAxis, own.isUpright ? other.tangent : own.tangent, left);
  const XYZ beside = left * inProfile.u + vecCross(own.tangent, left) * inProfile.v;
  // The mitre plane is square to the sum of both tangents. In a left turn of 90 degrees, u = 0.1
  // loses 0.1 * 1 / (1 + 0) = 0.1, and u = -0.1 gains as much.
  return vecDot(beside, end ? -other.tangent : other.tangent) / (1 + vecDot(own.tangent, other.tangent));
}

std::optional<XYZ> RailJoint::findMitredCorner(const ProfileBounds& profile, std::size_t end) const {
  const End &own = ends[end], &other = ends[1 - end];
  const XYZ across = turn == InHeight && !hasUprightEnd() ? asUnitOrZero(axis()) : zAxis;
  const double sine = vecDot(vecCross(own.tangent, other.tangent), across);
  if (std::abs(sine) <= almostZero) return {};
  // Seen along `across`, the other line is met this far along the own tangent. A negative distance
  // lies against the path, which shortens the arriving curve but lengthens the leaving one.
  const double distance = vecDot(vecCross(other.point - own.point, other.tangent), across) / sine;
  return std::abs(distance) < profile.size() ? std::optional(own.point + own.tangent * distance) : std::nullopt;
}

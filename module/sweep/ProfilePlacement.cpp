// How a profile gets from its own plane to the start of a path, and the curves that it is given there.
#include "Orbisk/GeomGenerator.h"
#include "frame/Warn.h"
#include "sweep/StairsSweepPath.h"

using namespace StairsRailingGeometryUtils;

namespace {

// To the left of the path. An upright start takes it from the rest of the loop, or from the curve before it.
XYZ findProfileSide(const CurveLoop& loop, const XYZ& tangent, const XYZ& up, const PreviousTangents* previous) {
  XYZ side{1, 0, 0};
  const auto take = [&](const XYZ& a, const XYZ& b) { return !vecsAreParallel(a, b) && vecCrossUnit(a, b, side); };
  if (take(up, tangent) || take(up, loop.first()->getEnd(1) - loop.first()->getEnd(0))) return side;
  if (loop.numCurves() == 1 && previous && !take(tangent, previous->atEnd)) take(tangent, previous->atStart);
  for (int i = 1; i < loop.numCurves(); ++i)
    if (take(up, loop.getCurve(i)->firstDerivative(0, true))) break;
  return side;
}

// An upright piece of a round or square rail overlaps the piece before it by half its size.
XYZ findProfileSetback(const CurveLoop& profile, const CurveLoop& loop, const XYZ& tangent,
                       const PreviousTangents* previous) {
  if (!previous || loop.numCurves() != 1 || !vecsAreParallel(tangent, zAxis) ||
      (!isCircularProfileLoop(&profile) && !isSquareProfileLoop(&profile)))
    return {};
  const ProfileBounds bounds = ProfileBounds::of(&profile);
  for (const XYZ& along : {previous->atEnd, previous->atStart})
    if (!vecsAreParallel(along, tangent)) return asUnitOrZero(along) * (bounds.size() / 2);
  return {};
}

Owner<CurveLoop> placeProfile(const ProfileSweepContext& context, const CurveLoop& profile, const CurveLoop& loop,
                              const XYZ& start, const XYZ& tangent, const PreviousTangents* previous) {
  const XYZ left = findProfileSide(loop, tangent, context.referenceDirection, previous);
  const Trf frame{context.info.flagSlot56() ? -left : left, asUnitOrZero(vecCross(tangent, left)), tangent,
                  start - findProfileSetback(profile, loop, tangent, previous)};
  Owner<CurveLoop> placed = profile.copy();
  if (placed->transformLoop(findTrf(context.info.getProfileCoordinateSystem(loop), frame)) != ErrCode::ok)
    return nullptr;
  if (placed->isCCW(tangent)) placed->flip();
  return placed;
}

constexpr int pieceOfProfileCurve = 14, pieceOnPathCurve = 15;

// Names a piece of a profile curve, or with -1 the whole, on one curve of the path.
struct ProfileTagContext {
  const StairsSweepInfo& info;
  Geometry& target;
  CurveId pathCurveId;

  Owner<GCurve> tagged(Owner<GCurve> piece, const GCurve& whole, int index) const {
    const CurveId id = info.getEndFaceTag(pieceOfProfileCurve, whole.getId(), index, &target);
    piece->setId(info.getSideFaceTag(pieceOnPathCurve, id, static_cast<int>(pathCurveId), &target));
    return piece;
  }
};

constexpr double quarterTurn = pi / 2;

bool isBoundProfileCurve(const Owner<GCurve>& curve) {
  return (curve && curve->isBound()) || warnAnd("Invalid or unbouded curve in profile loop.", false);
}

// `name` gets each line, the curve from which it comes and its number there; -1 where that is a line itself.
template <class Name>
Owner<CurveLoop> divideProfileIntoLines(const CurveLoop& profile, double tolerance, const Name& name) {
  auto lines = makeOwner<CurveLoop>();
  lines->setIsOpen(profile.isOpen());
  for (const Owner<GCurve>& curve : profile.getCurveArray()) {
    if (!curve || !curve->isBound()) return warnAnd("makeLoopForHelix tessellation failure - bad profile", nullptr);
    if (curve->curveType() == CurveType::Line) {
      lines->append(name(curve->copy(), *curve, -1));
      continue;
    }
    const std::vector<double> params = curve->tessellate(tolerance);
    for (std::size_t i = 0; i + 1 < params.size(); ++i)
      lines->append(name(makeOwner<GLine>(curve->evaluate(params[i]), curve->evaluate(params[i + 1])), *curve,
                         static_cast<int>(i)));
  }
  return lines;
}

// A short rest goes to the last quarter.
void splitCurveIntoSpans(const ProfileTagContext& tags, const GCurve& curve, CurveLoop& pieces) {
  const Interval range = curve.getEndParams();
  const int count = static_cast<int>((range.length() - shortCurveTolerance) / quarterTurn) + 1;
  for (int i = 0; i < count; ++i) {
    Owner<GCurve> piece = curve.copy();
    piece->boundCurve(range.start + i * quarterTurn, i + 1 == count ? range.end : range.start + (i + 1) * quarterTurn);
    pieces.append(tags.tagged(std::move(piece), curve, i));
  }
}

}  // namespace

Owner<CurveLoop> StairsSweepPath::getTransformedProfile(const ProfileSweepContext& context, const CurveLoop* profile,
                                                        const CurveLoop& loop, const PreviousTangents* previous) {
  if (!profile || !loop.first()) return warnAnd("bad call of StairsSweepPath::getTransformedProfile", nullptr);
  return placeProfile(context, *profile, loop, loop.first()->getEnd(0), loop.first()->unitTangent(0, true), previous);
}

Owner<CurveLoop> StairsSweepPath::getTransformedProfileV8X(const ProfileSweepContext& context, const CurveLoop* profile,
                                                           const CurveLoop& loop, const PreviousTangents* previous) {
  const auto* helix = as<GCylindricalHelix>(loop.first());
  if (!helix || !profile || isCircularProfileLoop(profile))
    return getTransformedProfile(context, profile, loop, previous);
  const XYZ arm = vecDecompose(helix->evaluate(0) - helix->getBasePnt(), helix->getAxis()).across;
  XYZ tangent;
  if (!vecCrossUnit(helix->getAxis(), arm, tangent))
    return warnAnd("cannot get valid profile transformation dirction", nullptr);
  return placeProfile(context, *profile, loop, helix->getBasePnt() + arm, tangent, previous);
}

namespace StairsRailingGeometryUtils {

void refineSweepProfile(const ProfileSweepContext& context, Owner<CurveLoop>& profile, CurveId pathCurveId,
                        Geometry& target, bool splitArcs) {
  if (!profile) return warn("Invalid profile loop.");
  const auto needsSplitting = [&](const Owner<GCurve>& curve) {
    if (!isBoundProfileCurve(curve)) return false;
    const CurveType type = curve->curveType();
    return (type == CurveType::EllipticalArc || (splitArcs && type == CurveType::Arc)) &&
           curve->getEndParams().length() > quarterTurn + almostZero;
  };
  if (std::ranges::none_of(profile->getCurveArray(), needsSplitting)) return;

  const ProfileTagContext tags{context.info, target, pathCurveId};
  auto refined = makeOwner<CurveLoop>();
  refined->setIsOpen(false);
  for (const Owner<GCurve>& curve : profile->getCurveArray()) {
    if (!isBoundProfileCurve(curve)) continue;
    if (needsSplitting(curve))
      splitCurveIntoSpans(tags, *curve, *refined);
    else
      refined->append(tags.tagged(curve->copy(), *curve, -1));
  }
  if (!refined->isValid()) return warn("The sweep profile is not valid.");
  profile = std::move(refined);
}

Owner<CurveLoop> makeLoopForHelix(const ProfileSweepContext& context, const CurveLoop& profile, CurveId pathCurveId,
                                  Geometry& target) {
  const ProfileTagContext tags{context.info, target, pathCurveId};
  return divideProfileIntoLines(
      profile, context.info.getTessellationTolerance(),
      [&](Owner<GCurve> line, const GCurve& whole, int index) { return tags.tagged(std::move(line), whole, index); });
}

Owner<CurveLoop> makeProfileOfLines(const StairsSweepInfo& info, const CurveLoop& profile, Geometry& target) {
  return divideProfileIntoLines(
      profile, info.getTessellationTolerance(), [&](Owner<GCurve> line, const GCurve& whole, int index) {
        line->setId(index < 0 ? whole.getId() : info.getEndFaceTag(pieceOfProfileCurve, whole.getId(), index, &target));
        return line;
      });
}

int findSweptFaceId(const GeomGenerator& generator, int profileCurveId, const GCurve& pathCurve) {
  const int pathId = static_cast<int>(pathCurve.getId());
  int id = profileCurveId;
  if (as<GCylindricalHelix>(&pathCurve)) {
    id = generator.getCurveId({pieceOfProfileCurve, id, -1});
    id = generator.getCurveId({pieceOnPathCurve, id, pathId});
  }
  return generator.getFaceId({FaceHistType::side, id, pathId});
}

}  // namespace StairsRailingGeometryUtils

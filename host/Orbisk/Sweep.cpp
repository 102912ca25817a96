// Profiles along a path of lines, arcs and helices. Every piece moves the profile rigidly; pieces that match where they
// meet become one body without faces between them.
#include "Orbisk/ShapeOperations.h"
#include "Orbisk/SolidBuilders.h"
#include "Tarvek/Vectors.h"

namespace {

// A stretch of the path and the profile at its start.
struct Piece {
  const GCurve* curve = nullptr;
  Owner<CurveLoop> profile;
  XYZ side;  // at the start, square to the tangent, level where the path allows it

  XYZ tangent(int end) const { return curve->unitTangent(end, true); }
  bool isLine() const { return curve->curveType() == CurveType::Line; }
  bool isRound() const {
    return curve->curveType() == CurveType::Arc || curve->curveType() == CurveType::CylindricalHelix;
  }
  double span() const { return curve->getEndParam(1) - curve->getEndParam(0); }
  XYZ axis() const { return asUnitOrZero(vecCross(curve->formulaCosine(), curve->formulaSine())); }
  XYZ sideAtEnd() const {
    if (isRound()) return rotatePtAboutAxis(side, {}, axis(), span());
    if (isLine()) return side;
    const XYZ level = asUnitOrZero(vecCross(zAxis, tangent(1)));
    return vecLength(level) > 0 ? level : side;
  }
  // The way of a point of the profile, from parameter 0 to the span.
  Owner<GCurve> way(const XYZ& point) const {
    if (!isRound()) return GCurve::fromFormula(CurveType::Line, point, tangent(0), {}, {}, 0, curve->approxLength());
    const XYZ centre = curve->formulaOrigin() + vecDecompose(point - curve->formulaOrigin(), axis()).along;
    const XYZ arm = point - centre;
    return GCurve::fromFormula(curve->curveType(), centre, curve->formulaLinear(), arm, vecCross(axis(), arm), 0,
                               span());
  }
  Plane squarePlane(int end) const { return {curve->getEnd(end), tangent(end)}; }
};

enum class Joint { Flush, Mitred, Apart };

Joint jointBetween(const Piece& before, const Piece& after) {
  const XYZ from = before.tangent(1), to = after.tangent(0);
  constexpr double tangentTolerance = 1e-6;
  if (vecDist(from, to) < tangentTolerance) return Joint::Flush;
  // Both mitred ends are the same when the side turns with the path and not about it.
  const XYZ hinge = asUnitOrZero(vecCross(from, to));
  const XYZ turned = rotatePtAboutAxis(before.sideAtEnd(), {}, hinge, vecAngle(from, to));
  const bool matches = vecLength(hinge) > 0 && vecDist(turned, after.side) < tangentTolerance;
  return matches && before.isLine() && after.isLine() ? Joint::Mitred : Joint::Apart;
}

// Level, and square to the start of the path; an upright start takes the side from the first curve that leads away.
XYZ firstSide(const CurveLoop& path) {
  for (const Owner<GCurve>& curve : path.getCurveArray())
    if (XYZ side; curve && vecCrossUnit(zAxis, curve->unitTangent(0, true), side)) return side;
  return {1, 0, 0};
}

XYZ nextSide(const Piece& before, const XYZ& tangent) {
  const XYZ from = before.tangent(1), side = before.sideAtEnd(), hinge = asUnitOrZero(vecCross(from, tangent));
  const XYZ turned = vecLength(hinge) > 0 ? rotatePtAboutAxis(side, {}, hinge, vecAngle(from, tangent)) : side;
  XYZ level;
  if (std::abs(turned.z) < almostZero || !vecCrossUnit(zAxis, tangent, level)) return turned;
  return vecDot(level, turned) < 0 ? -level : level;
}

Trf frameAt(const XYZ& point, const XYZ& tangent, const XYZ& side) {
  return {side, vecCross(tangent, side), tangent, point};
}

std::vector<Piece> layOut(const SweepRecipe& recipe) {
  std::vector<Piece> pieces;
  Trf first;
  for (const Owner<GCurve>& curve : recipe.path->getCurveArray()) {
    if (!curve || curve->isDegenerate(almostZero)) continue;
    Piece piece;
    piece.curve = curve.get();
    piece.side = pieces.empty() ? firstSide(*recipe.path) : nextSide(pieces.back(), curve->unitTangent(0, true));
    const Trf frame = frameAt(curve->getEnd(0), piece.tangent(0), piece.side);
    if (pieces.empty()) first = frame;
    piece.profile = recipe.profile->copy();
    if (!pieces.empty()) piece.profile->transformLoop(findTrf(first, frame));
    pieces.push_back(std::move(piece));
  }
  return pieces;
}

std::vector<XYZ> pointsOf(const CurveLoop& loop) {
  std::vector<XYZ> points;
  for (const Owner<GCurve>& curve : loop.getCurveArray())
    for (double t : curve->tessellate(vertexTolerance)) points.push_back(curve->evaluate(t));
  return points;
}

// Where the profile's points meet an end surface, and by how much the piece must be longer to reach it everywhere.
struct Reach {
  std::vector<XYZ> points;
  double beyond = 0;  // in the parameter of the piece
};
std::optional<Reach> reachOf(const Piece& piece, int end, const Surface& surface) {
  Reach reach;
  for (const XYZ& point : pointsOf(*piece.profile)) {
    const Owner<GCurve> way = piece.way(point);
    const std::optional<double> t = intersectSurfWithCurveNearEnd(surface, *way, end);
    if (!t) return {};
    reach.points.push_back(way->evaluate(*t));
    reach.beyond = std::max(reach.beyond, end ? *t - way->getEndParam(1) : -*t);
  }
  if (reach.beyond > 0) reach.beyond *= 1.1;
  return reach;
}

SolidKeys keysOf(const Piece& first, const Piece& last) {
  const int pathId = static_cast<int>(first.curve->getId());
  return {{FaceHistType::startCap, pathId}, {FaceHistType::endCap, static_cast<int>(last.curve->getId())}, pathId};
}

// The number of the face with that key, or -1.
int findKey(const BuiltSolid& solid, const FaceHist& key) {
  const auto found = std::find(solid.keys.begin(), solid.keys.end(), key);
  return found == solid.keys.end() ? -1 : static_cast<int>(found - solid.keys.begin());
}

BuiltSolid renamed(DerivedShape shape, const std::vector<FaceHist>& keys) {
  BuiltSolid result{std::move(shape.shape), {}};
  for (int from : shape.faces) result.keys.push_back(from >= 0 ? keys[static_cast<std::size_t>(from)] : FaceHist());
  return result;
}

// One piece between end surfaces; a missing one is the plane square to the path.
std::optional<BuiltSolid> buildPiece(const Piece& piece, const std::array<const Surface*, 2>& ends) {
  const SolidKeys keys = keysOf(piece, piece);
  std::array<std::optional<Reach>, 2> reaches;
  std::array<double, 2> beyond{0, 0};
  const bool endsOnPlanes = (!ends[0] || as<Plane>(ends[0])) && (!ends[1] || as<Plane>(ends[1]));
  std::optional<BuiltSolid> solid;
  if (piece.isLine() && endsOnPlanes) {
    const Plane start = ends[0] ? *as<Plane>(ends[0]) : piece.squarePlane(0);
    const Plane end = ends[1] ? *as<Plane>(ends[1]) : piece.squarePlane(1);
    return buildPrismBetween(*piece.profile, piece.tangent(0), start, end, keys);
  }
  for (int end : {0, 1}) {
    if (!ends[static_cast<std::size_t>(end)]) continue;
    std::optional<Reach>& reach = reaches[static_cast<std::size_t>(end)];
    reach = reachOf(piece, end, *ends[static_cast<std::size_t>(end)]);
    if (!reach) return {};
    beyond[static_cast<std::size_t>(end)] = reach->beyond;
  }
  if (piece.isLine()) {
    const XYZ along = piece.tangent(0);
    const Plane start(piece.curve->getEnd(0) - along * beyond[0], along),
        end(piece.curve->getEnd(1) + along * beyond[1], along);
    solid = buildPrismBetween(*piece.profile, along, start, end, keys);
  } else if (!piece.isRound()) {
    solid = buildPipe(*piece.profile, *piece.curve, keys);
  } else if (vecsAreParallel(piece.axis(), zAxis) != 0) {
    const double pitch = vecDot(piece.curve->formulaLinear(), piece.axis());
    solid = buildHelix(*piece.profile,
                       {piece.curve->formulaOrigin(), piece.axis(), pitch, -beyond[0], piece.span() + beyond[1]}, keys);
  } else {
    Trf back;
    back.setToRotationAtPoint(piece.curve->formulaOrigin(), piece.axis(), -beyond[0]);
    Owner<CurveLoop> profile = piece.profile->copy();
    profile->transformLoop(back);
    solid = buildRevolution(*profile, piece.curve->formulaOrigin(), piece.axis(), piece.span() + beyond[0] + beyond[1],
                            keys);
  }
  for (int end : {0, 1}) {
    if (!solid || !reaches[static_cast<std::size_t>(end)]) continue;
    std::optional<DerivedShape> trimmed =
        trimShapeEnd(solid->shape, findKey(*solid, end ? keys.end : keys.start), *ends[static_cast<std::size_t>(end)],
                     reaches[static_cast<std::size_t>(end)]->points);
    if (!trimmed) return {};
    solid = renamed(std::move(*trimmed), solid->keys);
  }
  return solid;
}

// Lines with a profile of lines: the corners run on from mitre to mitre.
std::optional<BuiltSolid> buildLineChain(const std::vector<const Piece*>& run, const std::vector<Plane>& planes,
                                         bool isClosed) {
  Corners corners = cornersOf(*run[0]->profile);
  std::vector<std::vector<XYZ>> rings{std::move(corners.points)};
  const auto onto = [](const Plane& plane, const std::vector<XYZ>& ring, const XYZ& along) {
    std::vector<XYZ> moved;
    for (const XYZ& p : ring)
      moved.push_back(p + along * (vecDot(plane.getOrigin() - p, plane.getNorm()) / vecDot(along, plane.getNorm())));
    return moved;
  };
  std::vector<SolidKeys> keys;
  rings[0] = onto(planes[0], rings[0], run[0]->tangent(0));
  for (std::size_t i = 0; i < run.size(); ++i) {
    keys.push_back(keysOf(*run[i], *run[i]));
    rings.push_back(onto(planes[i + 1], rings.back(), run[i]->tangent(0)));
  }
  if (isClosed) rings.pop_back();
  return buildRings(std::move(rings), std::move(corners.ids), keys, isClosed);
}

// Pieces that match: one body.
std::optional<BuiltSolid> buildRun(const std::vector<const Piece*>& run, const std::array<const Surface*, 2>& ends,
                                   bool isClosed) {
  const bool linesOnly = std::all_of(run.begin(), run.end(), [](const Piece* piece) { return piece->isLine(); }) &&
                         loopHasLinesOnly(*run[0]->profile) && (!ends[0] || as<Plane>(ends[0])) &&
                         (!ends[1] || as<Plane>(ends[1]));
  if (run.size() == 1 && !isClosed) return buildPiece(*run[0], ends);

  // The planes in which the pieces meet, with those of the ends.
  std::vector<Plane> planes;
  for (std::size_t i = 0; i <= run.size(); ++i) {
    const bool isStart = i == 0, isEnd = i == run.size();
    const Plane* given = isStart ? as<Plane>(ends[0]) : isEnd ? as<Plane>(ends[1]) : nullptr;
    const Piece &before = *run[isStart ? run.size() - 1 : i - 1], &after = *run[isEnd ? 0 : i];
    if (given)
      planes.push_back(*given);
    else if (isStart && !isClosed)
      planes.push_back(after.squarePlane(0));
    else if (isEnd && !isClosed)
      planes.push_back(before.squarePlane(1));
    else
      planes.emplace_back(after.curve->getEnd(0), before.tangent(1) + after.tangent(0));
  }
  if (linesOnly) return buildLineChain(run, planes, isClosed);

  std::vector<SolidShapePtr> shapes;
  std::vector<FaceHist> keys;
  std::vector<int> inner;
  for (std::size_t i = 0; i < run.size(); ++i) {
    const bool isFirst = i == 0 && !isClosed, isLast = i + 1 == run.size() && !isClosed;
    const Piece& piece = *run[i];
    // Round pieces meet their neighbours square to the path.
    const Surface* start = isFirst ? ends[0] : piece.isLine() ? &planes[i] : nullptr;
    const Surface* end = isLast ? ends[1] : piece.isLine() ? &planes[i + 1] : nullptr;
    std::optional<BuiltSolid> solid = buildPiece(piece, {start, end});
    if (!solid) return {};
    for (const FaceHist& key : solid->keys) {
      const bool isInner =
          (key.type == FaceHistType::startCap && !isFirst) || (key.type == FaceHistType::endCap && !isLast);
      if (isInner) inner.push_back(static_cast<int>(keys.size()));
      keys.push_back(key);
    }
    shapes.push_back(std::move(solid->shape));
  }
  if (run.size() == 1) return BuiltSolid{shapes[0], keys};  // a full ring
  std::optional<DerivedShape> sewn = sewShapes(shapes, inner);
  if (!sewn) return {};
  return renamed(std::move(*sewn), keys);
}

}  // namespace

SweepRecipe SweepRecipe::copy() const {
  SweepRecipe copy{profile->copy(), path->copy(), {}, endId};
  for (std::size_t end : {0, 1})
    if (ends[end]) copy.ends[end] = ends[end]->copy();
  return copy;
}

std::optional<BuiltSolid> buildSweep(const SweepRecipe& recipe) {
  const std::vector<Piece> pieces = layOut(recipe);
  if (pieces.empty()) return {};
  std::vector<Joint> joints;  // behind each piece
  for (std::size_t i = 0; i < pieces.size(); ++i)
    joints.push_back(jointBetween(pieces[i], pieces[(i + 1) % pieces.size()]));
  const bool closes = vecDist(pieces.back().curve->getEnd(1), pieces.front().curve->getEnd(0)) < vertexTolerance &&
                      !recipe.path->isOpen() && !recipe.ends[0] && !recipe.ends[1];
  const bool isRing = closes && std::find(joints.begin(), joints.end(), Joint::Apart) == joints.end();

  std::vector<BuiltSolid> bodies;
  std::vector<const Piece*> run;
  Owner<Plane> mitre;  // where the run starts, unless it is the start of the path
  for (std::size_t i = 0; i < pieces.size(); ++i) {
    run.push_back(&pieces[i]);
    const bool isLast = i + 1 == pieces.size();
    if (!isLast && joints[i] != Joint::Apart) continue;
    Owner<Plane> next;
    if (!isLast) next = makeOwner<Plane>(pieces[i].curve->getEnd(1), pieces[i].tangent(1) + pieces[i + 1].tangent(0));
    const Surface* start = mitre ? mitre.get() : recipe.ends[0].get();
    const Surface* end = next ? next.get() : recipe.ends[1].get();
    std::optional<BuiltSolid> body = buildRun(run, {start, end}, isRing);
    if (!body) return {};
    bodies.push_back(std::move(*body));
    run.clear();
    mitre = std::move(next);
  }
  if (recipe.endId != noCurveId)
    for (FaceHist& key : bodies.back().keys)
      if (key.type == FaceHistType::endCap) key.first = static_cast<int>(recipe.endId);
  if (bodies.size() == 1) return std::move(bodies[0]);
  BuiltSolid all;
  std::vector<SolidShapePtr> shapes;
  for (BuiltSolid& body : bodies) {
    all.keys.insert(all.keys.end(), body.keys.begin(), body.keys.end());
    shapes.push_back(std::move(body.shape));
  }
  all.shape = joinShapes(shapes);
  return all;
}

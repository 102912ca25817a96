// Profiles along a path. Every piece carries the profile along one curve; pieces that match where they meet become one
// body without faces between them.
#include <TopoDS_Face.hxx>
#include <span>

#include "Orbisk/KernelCurves.h"
#include "Orbisk/ShapeOperations.h"
#include "Orbisk/ShellBuilders.h"
#include "Tarvek/Vectors.h"

namespace {

constexpr double sameDirection = 5e-7;  // what the sewing of a profile a foot or two in size bridges
constexpr double samePlace = 1e-7;
constexpr double sharpestCorner = 0.05;  // radians: the tip of a mitre stands out by forty times the profile there

using EndSurfaces = std::array<const Surface*, 2>;  // a missing one: the piece ends where its curve does

Trf frameAt(const XYZ& point, const XYZ& tangent, const XYZ& side) {
  return {side, vecCross(tangent, side), tangent, point};
}

// Level and square to the tangent, on the hand of the given side; that itself for an upright tangent.
XYZ levelSide(const XYZ& tangent, const XYZ& side, double hand) {
  XYZ level;
  return vecCrossUnit(zAxis, tangent, level) ? level * hand : side;
}
double handOf(const XYZ& tangent, const XYZ& side) { return tripleProduct(side, zAxis, tangent) < 0 ? -1 : 1; }

std::vector<XYZ> pointsOf(const CurveLoop& loop) {
  std::vector<XYZ> points;
  for (const Owner<GCurve>& curve : loop.getCurveArray())
    for (double t : curve->tessellate(vertexTolerance)) points.push_back(curve->evaluate(t));
  return points;
}

// A curve of the path and the profile at its start. The time of its motion is the curve's parameter less its first one.
struct Piece {
  Owner<GCurve> curve;
  Owner<CurveLoop> profile;
  Plane plane;  // of the profile
  XYZ side;     // at the start, square to the tangent, level where the path allows it

  XYZ tangent(int end) const { return curve->unitTangent(end, true); }
  bool isLine() const { return curve->curveType() == CurveType::Line; }
  bool isScrew() const {
    return curve->curveType() == CurveType::Arc || curve->curveType() == CurveType::CylindricalHelix;
  }
  // The kernel turns it exactly; what it makes of ellipses it can neither cut nor sew reliably.
  bool isRing() const {
    return isScrew() && vecLength(curve->formulaLinear()) < almostZero &&
           std::ranges::all_of(profile->getCurveArray(), [](const Owner<GCurve>& side) {
             return side->curveType() == CurveType::Line || side->curveType() == CurveType::Arc;
           });
  }
  bool isWound() const { return !isLine() && !isRing(); }
  double span() const { return curve->getEndParams().length(); }
  XYZ axis() const { return asUnitOrZero(vecCross(curve->formulaCosine(), curve->formulaSine())); }

  // Ellipses and splines keep the side level. The profile leans with the slope, unless it stands upright on one.
  Trf frameOnBend(double time) const {
    const double t = curve->getEndParam(0) + time;
    XYZ ahead = curve->unitTangent(t);
    // After half a turn an ellipse is square to its first side again, though it does not stand in that plane.
    const bool turns = std::abs(vecDot(ahead, side)) > almostZero ||
                       (curve->curveType() == CurveType::EllipticalArc && !vecsAreParallel(axis(), side));
    const XYZ level = turns ? levelSide(ahead, side, handOf(tangent(0), side)) : side;
    if (std::abs(plane.getNorm().z) < almostZero && std::abs(tangent(0).z) > sameDirection)
      ahead = vecCross(level, zAxis);
    return frameAt(curve->evaluate(t), ahead, level);
  }
  Trf carry(double time) const {
    if (!isLine() && !isScrew()) return findTrf(frameOnBend(0), frameOnBend(time));
    Trf trf;
    if (isScrew()) trf.setToRotationAtPoint(curve->formulaOrigin(), axis(), time);
    trf.origin += curve->formulaLinear() * time;
    return trf;
  }
  Motion motion() const {
    Motion motion{[this](double time) { return carry(time); }, {0, span()}, pi / 8, {}};
    if (isScrew()) motion.axis = {curve->formulaOrigin(), axis()};
    if (curve->curveType() == CurveType::HermiteSpline) {
      motion.step = span() / static_cast<double>(curve->tessellate(shortCurveTolerance).size());
    } else if (!isLine()) {
      // The splines err by 8e-8 of the radius at this step, and by its sixth power.
      const double radius = vecLength(vecDecompose(plane.getOrigin() - curve->formulaOrigin(), axis()).across);
      motion.step *= std::min(1., std::pow(4 / radius, 1. / 6)) / (isScrew() ? 1 : 4);
    }
    return motion;
  }
  XYZ sideAtEnd() const { return carry(span()).transformVector(side); }
  Plane profilePlane(int end) const {
    Plane moved = plane;
    if (end) moved.transform(carry(span()));
    return moved;
  }
  Plane squarePlane(int end) const { return {curve->getEnd(end), tangent(end)}; }
};

// Level, and square to the start of the path; an upright start takes the side from the first curve that leads away.
XYZ firstSide(const CurveLoop& path) {
  for (const Owner<GCurve>& curve : path.getCurveArray())
    if (XYZ side; curve && vecCrossUnit(zAxis, curve->unitTangent(0, true), side)) return side;
  return {1, 0, 0};
}

// The side at the end of the piece, turned with the path at the joint and not about it.
XYZ turnedSide(const Piece& before, const XYZ& tangent) {
  const XYZ from = before.tangent(1), side = before.sideAtEnd(), hinge = asUnitOrZero(vecCross(from, tangent));
  if (vecLength(hinge) > 0) return rotatePtAboutAxis(side, {}, hinge, vecAngle(from, tangent));
  return vecDot(from, tangent) < 0 ? -side : side;
}

Piece pieceAfter(const Piece& before, Owner<GCurve> curve) {
  // Gaps that count as none are closed.
  if (const XYZ gap = before.curve->getEnd(1) - curve->getEnd(0); vecLength(gap) < vertexTolerance) curve->move(gap);
  const XYZ tangent = curve->unitTangent(0, true);
  XYZ side = turnedSide(before, tangent);
  if (std::abs(side.z) >= almostZero) side = levelSide(tangent, side, handOf(tangent, side));
  const Trf turn = findTrf(frameAt(before.curve->getEnd(1), before.tangent(1), before.sideAtEnd()),
                           frameAt(curve->getEnd(0), tangent, side));
  const Trf place = Trf::concatTrf(turn, before.carry(before.span()));
  Piece piece{std::move(curve), before.profile->copy(), before.plane, side};
  piece.profile->transformLoop(place);
  piece.plane.transform(place);
  return piece;
}

// So that the splines of a wound body stay good and a circle has corners.
void splitArcsIntoQuarters(CurveLoop& profile) {
  for (const Owner<GCurve>& curve : profile.relinquishCurves()) {
    const double quarters = curve->isParamCyclic() ? curve->getEndParams().length() / (pi / 2) : 1;
    const int parts = std::max(1, static_cast<int>(std::ceil(quarters - 1e-6)));
    for (int i = 0; i < parts; ++i) {
      profile.appendCopy(*curve);
      profile.last()->trim(double(i) / parts, double(i + 1) / parts);
    }
  }
}

// None for a profile that is open, not flat or crosses itself.
std::vector<Piece> layOut(const SweepRecipe& recipe) {
  std::vector<Piece> pieces;
  Owner<CurveLoop> profile = recipe.profile->copy();
  std::erase_if(profile->getCurveArray(), [](const Owner<GCurve>& curve) { return !curve || curve->isDegenerate(); });
  const Owner<Plane> plane = planeFacing(*profile, zAxis);
  if (!plane || !boundsAnArea(*profile)) return pieces;
  for (const Owner<GCurve>& curve : recipe.path->getCurveArray()) {
    if (!curve || curve->isDegenerate(10 * samePlace)) continue;
    pieces.push_back(pieces.empty() ? Piece{curve->copy(), profile->copy(), *plane, firstSide(*recipe.path)}
                                    : pieceAfter(pieces.back(), curve->copy()));
  }
  // Of all pieces, so that neighbours have the same edges.
  if (std::any_of(pieces.begin(), pieces.end(), std::mem_fn(&Piece::isWound)))
    for (Piece& piece : pieces) splitArcsIntoQuarters(*piece.profile);
  return pieces;
}

// Such a corner has no mitre: both pieces end square.
bool turnsBack(const Piece& before, const Piece& after) {
  return vecLength(before.tangent(1) + after.tangent(0)) < sharpestCorner;
}

// Whether the two ends are the same, so that no face is needed between them.
bool match(const Piece& before, const Piece& after) {
  const XYZ from = before.tangent(1), to = after.tangent(0);
  if (vecDist(before.curve->getEnd(1), after.curve->getEnd(0)) > samePlace || turnsBack(before, after)) return false;
  return vecDist(turnedSide(before, to), after.side) < sameDirection &&
         (vecDist(from, to) < sameDirection || (before.isLine() && after.isLine()));
}

// Where the piece ends that comes before the joint (end 1), or behind it (end 0). They differ at a jump.
Plane mitrePlane(const Piece& before, const Piece& after, int end) {
  const Piece& piece = end ? before : after;
  return turnsBack(before, after) ? piece.squarePlane(end)
                                  : Plane(piece.curve->getEnd(end), before.tangent(1) + after.tangent(0));
}

// A bent piece ends with its profile, however that leans; a line adapts to it.
Plane planeBetween(const Piece& before, const Piece& after) {
  return before.isLine() && after.isLine() ? mitrePlane(before, after, 0) : after.profilePlane(0);
}

SolidKeys keysOf(const Piece& piece) {
  const int pathId = static_cast<int>(piece.curve->getId());
  return {{FaceHistType::startCap, pathId}, {FaceHistType::endCap, pathId}, pathId};
}

// Where the profile's points meet an end surface, and by how much the piece must be longer to pass it everywhere.
struct Reach {
  std::vector<XYZ> points;
  double beyond = 0;  // in the time of the motion
};
std::optional<Reach> reachOf(const Piece& piece, int end, const Surface& surface) {
  constexpr double margin = 1e-3;  // an end that just touches the surface is hard to cut
  const Motion motion = piece.motion();
  Reach reach;
  for (const XYZ& point : pointsOf(*piece.profile)) {
    const std::optional<double> time =
        piece.isLine()
            ? intersectSurfWithCurveNearEnd(surface, GLine(point, point + piece.tangent(0) * piece.span()), end)
            : motion.meeting(point, surface, end * piece.span());
    if (!time) return {};
    reach.points.push_back(piece.carry(*time).transformPoint(point));
    reach.beyond = std::max(reach.beyond, 1.1 * (margin + (end ? *time - piece.span() : -*time)));
  }
  return reach;
}

std::optional<BuiltSolid> buildLengthened(const Piece& piece, const Interval& range) {
  Motion motion = piece.motion();
  motion.range = range;
  if (piece.isWound()) return buildCarried(*piece.profile, motion, {}, keysOf(piece));
  if (piece.isLine()) {
    const XYZ start = piece.curve->getEnd(0), along = piece.tangent(0);
    return buildPrismBetween(*piece.profile, along, Plane(start + along * range.start, along),
                             Plane(start + along * range.end, along), keysOf(piece));
  }
  Owner<CurveLoop> profile = piece.profile->copy();
  profile->transformLoop(piece.carry(range.start));
  return buildRevolution(*profile, piece.curve->formulaOrigin(), piece.axis(), range.length(), keysOf(piece));
}

// Between two points of one height on an upright plane or, the short way round, a cylinder; null on other surfaces.
Owner<GCurve> levelCurveOn(const Surface& surface, const XYZ& from, const XYZ& to) {
  if (as<Plane>(&surface)) return makeOwner<GLine>(from, to);
  const auto* cylinder = as<CylSurf>(&surface);
  if (!cylinder) return nullptr;
  const XYZ centre = atHeight(cylinder->getBasePnt(), from.z), arm = asUnitOrZero(from - centre);
  const double angle = std::atan2(vecCross2d(arm, to - centre), vecDot(arm, to - centre));
  return makeOwner<GArc>(centre, cylinder->getRadius(), arm, vecCross(zAxis, arm) * std::copysign(1, angle), 0,
                         std::abs(angle));
}

// An upright rectangle that ends on upright surfaces is a prism on the track of its foot, as a riser between the round
// sides of its run. To cut it to shape takes the kernel a hundred times as long.
std::optional<BuiltSolid> buildStanding(const Piece& piece, const EndSurfaces& ends,
                                        const std::array<Reach, 2>& reaches) {
  const OwnerArr<GCurve>& sides = piece.profile->getCurveArray();
  const auto isLine = [](const Owner<GCurve>& side) { return side->curveType() == CurveType::Line; };
  if (!piece.isLine() || !ends[0] || !ends[1] || sides.size() != 4 || !std::ranges::all_of(sides, isLine)) return {};
  const auto height = [](const Owner<GCurve>& side) { return side->getEnd(0).z + side->getEnd(1).z; };
  const auto foot = static_cast<std::size_t>(std::ranges::min_element(sides, {}, height) - sides.begin());
  const auto side = [&](std::size_t ahead) { return (foot + ahead) % 4; };
  const auto corner = [&](std::size_t end, std::size_t ahead) { return reaches[end].points[2 * side(ahead)]; };
  const XYZ rise = zAxis * (corner(0, 3).z - corner(0, 0).z);
  for (const std::size_t end : {0, 1})
    for (const std::size_t low : {0, 1})
      if (std::abs(corner(end, low).z - corner(0, 0).z) > kernelTolerance ||
          vecDist(corner(end, low) + rise, corner(end, 3 - low)) > kernelTolerance)
        return {};
  Owner<GCurve> start = levelCurveOn(*ends[0], corner(0, 0), corner(0, 1)),
                end = levelCurveOn(*ends[1], corner(1, 1), corner(1, 0));
  if (!start || !end) return {};
  CurveLoop track;
  track.append(makeOwner<GLine>(corner(0, 1), corner(1, 1)));
  track.append(std::move(end));
  track.append(makeOwner<GLine>(corner(1, 0), corner(0, 0)));
  track.append(std::move(start));
  track.setIsOpen(false);
  if (!boundsAnArea(track) || !track.isCCW(zAxis)) return {};
  const std::optional<BuiltSolid> prism = buildPrism(track, rise, {});
  if (!prism || prism->shape->numFaces() != 6) return {};  // a side of the track may be too short for a face

  // The prism has its bottom and top first, then what stands on the track. New ids go by the order here.
  const SolidKeys keys = keysOf(piece);
  const auto keyOf = [&](std::size_t ahead) { return keys.ofSide(sides[side(ahead)]->getId()); };
  const std::pair<int, FaceHist> parts[] = {{4, keyOf(3)}, {0, keyOf(0)},   {3, keys.end},
                                            {1, keyOf(2)}, {5, keys.start}, {2, keyOf(1)}};
  NamedFaces faces;
  for (const auto& [face, key] : parts) faces.emplace_back(prism->shape->face(face), key);
  return closeShell(faces);
}

// The way that serves every piece and surface: longer than needed, and cut by the kernel.
std::optional<BuiltSolid> buildAndTrim(const Piece& piece, const EndSurfaces& ends) {
  std::array<Reach, 2> reaches;
  for (std::size_t end : {0, 1}) {
    if (!ends[end]) continue;
    std::optional<Reach> reach = reachOf(piece, static_cast<int>(end), *ends[end]);
    if (!reach) return {};
    // A line starts from square ends, and its profile may lean.
    if (piece.isLine())
      for (const XYZ& point : reach->points)
        reach->beyond = std::max(reach->beyond, 0.01 + vecDist(point, piece.curve->getEnd(static_cast<int>(end))));
    reaches[end] = std::move(*reach);
  }
  if (std::optional<BuiltSolid> standing = buildStanding(piece, ends, reaches)) return standing;
  std::optional<BuiltSolid> solid = buildLengthened(piece, {-reaches[0].beyond, piece.span() + reaches[1].beyond});
  for (std::size_t end : {0, 1}) {
    if (!solid || !ends[end]) continue;
    const FaceHist cap = end ? keysOf(piece).end : keysOf(piece).start;
    const auto face = std::find(solid->keys.begin(), solid->keys.end(), cap) - solid->keys.begin();
    solid = renamed(trimShapeEnd(solid->shape, static_cast<int>(face), *ends[end], reaches[end].points), solid->keys);
  }
  return solid;
}

// Beyond the axis of a bend a part of the profile would run backwards. That of a ring may touch it.
bool clearsTheBend(const Piece& piece) {
  const Motion motion = piece.motion();
  Interval speeds{1e300, -1e300};
  for (const XYZ& point : pointsOf(*piece.profile)) {
    const double speed = vecDot(motion.travel(point, 0), piece.plane.getNorm());
    speeds = {std::min(speeds.start, speed), std::max(speeds.end, speed)};
  }
  const double least = piece.isRing() ? -samePlace : samePlace;
  return (speeds.start > least || speeds.end < -least) && std::max(-speeds.start, speeds.end) > samePlace;
}

bool arePlanes(const EndSurfaces& ends) { return (!ends[0] || as<Plane>(ends[0])) && (!ends[1] || as<Plane>(ends[1])); }

Plane endPlane(const Piece& line, const EndSurfaces& ends, int end) {
  const Plane* given = as<Plane>(ends[static_cast<std::size_t>(end)]);
  return given ? *given : line.squarePlane(end);
}

std::optional<BuiltSolid> buildPiece(const Piece& piece, EndSurfaces ends) {
  if (piece.isLine()) {
    if (!arePlanes(ends)) return buildAndTrim(piece, ends);
    return buildPrismBetween(*piece.profile, piece.tangent(0), endPlane(piece, ends, 0), endPlane(piece, ends, 1),
                             keysOf(piece));
  }
  if (!clearsTheBend(piece)) return {};
  for (std::size_t end : {0, 1}) {
    const Plane *cap = as<Plane>(ends[end]), own = piece.profilePlane(static_cast<int>(end));
    if (cap && vecsAreParallelApprox(cap->getNorm(), own.getNorm(), 2 * sameDirection) &&
        cap->projectPntToSurf(own.getOrigin()).distance < 10 * samePlace)
      ends[end] = nullptr;
  }
  if (piece.isWound() && arePlanes(ends))
    if (std::optional<BuiltSolid> solid =
            buildCarried(*piece.profile, piece.motion(), {as<Plane>(ends[0]), as<Plane>(ends[1])}, keysOf(piece)))
      return solid;
  return buildAndTrim(piece, ends);
}

// Pieces that match: one body.
std::optional<BuiltSolid> buildRun(std::span<const Piece> run, const EndSurfaces& ends, bool isClosed) {
  if (run.size() == 1) return buildPiece(run[0], ends);
  std::vector<Plane> planes;  // before each piece, and behind the last
  planes.push_back(isClosed ? planeBetween(run.back(), run[0]) : endPlane(run[0], ends, 0));
  for (std::size_t i = 1; i < run.size(); ++i) planes.push_back(planeBetween(run[i - 1], run[i]));
  planes.push_back(isClosed ? Plane(planes[0]) : endPlane(run.back(), ends, 1));

  if (arePlanes(ends) && std::all_of(run.begin(), run.end(), std::mem_fn(&Piece::isLine))) {
    std::vector<Stretch> stretches;
    for (std::size_t i = 0; i < run.size(); ++i)
      stretches.push_back({run[i].tangent(0), planes[i + 1], keysOf(run[i])});
    if (std::optional<BuiltSolid> solid = buildRings(*run[0].profile, planes[0], stretches, isClosed)) return solid;
  }

  std::vector<SolidShapePtr> shapes;
  std::vector<FaceHist> keys;
  std::vector<int> inner;
  for (std::size_t i = 0; i < run.size(); ++i) {
    const bool isFirst = i == 0 && !isClosed, isLast = i + 1 == run.size() && !isClosed;
    std::optional<BuiltSolid> solid =
        buildPiece(run[i], {isFirst ? ends[0] : &planes[i], isLast ? ends[1] : &planes[i + 1]});
    if (!solid) return {};
    for (const FaceHist& key : solid->keys) {
      const bool isInner =
          (key.type == FaceHistType::startCap && !isFirst) || (key.type == FaceHistType::endCap && !isLast);
      if (isInner) inner.push_back(static_cast<int>(keys.size()));
      keys.push_back(key);
    }
    shapes.push_back(std::move(solid->shape));
  }
  return renamed(sewShapes(shapes, inner), keys);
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
  const std::size_t count = pieces.size();
  const double gap = vecDist(pieces.back().curve->getEnd(1), pieces.front().curve->getEnd(0));
  const bool closes = gap < vertexTolerance * static_cast<double>(count) && !recipe.path->isOpen() && !recipe.ends[0] &&
                      !recipe.ends[1];

  BuiltSolid all;
  std::vector<SolidShapePtr> shapes;
  for (std::size_t first = 0, last = 0; last < count; ++last) {
    const Piece &before = pieces[(first + count - 1) % count], &after = pieces[(last + 1) % count];
    const bool isEnd = last + 1 == count;
    if (!isEnd && match(pieces[last], after)) continue;
    const Plane start = mitrePlane(before, pieces[first], 0), end = mitrePlane(pieces[last], after, 1);
    const bool isRing = closes && first == 0 && isEnd && match(pieces[last], after);
    EndSurfaces ends{first > 0 || closes ? &start : recipe.ends[0].get(),
                     !isEnd || closes ? &end : recipe.ends[1].get()};
    if (isRing) ends = {};
    std::optional<BuiltSolid> body = buildRun(std::span(pieces).subspan(first, last + 1 - first), ends, isRing);
    if (!body) return {};
    for (FaceHist key : body->keys) {
      if (isEnd && key.type == FaceHistType::endCap && recipe.endId != noCurveId)
        key.first = static_cast<int>(recipe.endId);
      all.keys.push_back(key);
    }
    shapes.push_back(std::move(body->shape));
    first = last + 1;
  }
  all.shape = shapes.size() == 1 ? shapes[0] : joinShapes(shapes);
  return all;
}

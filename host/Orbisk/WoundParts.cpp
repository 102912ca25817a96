/*
 * Intersects a body swept along a helix with repeated steps by working out one step's stretch and
 * copying the outcome to the others. The split sweeps the body anew as two ends and a model one
 * step long, which meet in caps tagged with jointId, and gives nothing when the body does not suit
 * this. The intersection takes what each of these has in common with the steps, places copies of
 * the model's share and joins all. It relies on the ends, model and placements that the split has
 * set.
 */
#include "Orbisk/WoundParts.h"

#include "Orbisk/SweptSolid.h"
#include "Orbisk/UprightBody.h"
#include "Tarvek/Vectors.h"

namespace {

constexpr int jointId = noGeomId - 1;  // of the caps between two parts

// Needs a body that is not empty, as the shape is dereferenced; callers see to that first.
const Outline& boxOf(const Geometry& geometry) { return geometry.getSolidBody().getShape()->roughBox(); }

// A turn about the axis of the helix together with the climb that belongs to it: with a linear
// part of 0.5 along z, an angle of 2 also lifts by 1. The climb is added last because the rotation
// about a point sets the origin.
Trf screwAlong(const GCurve& helix, double angle) {
  Trf trf;
  trf.setToRotationAtPoint(helix.formulaOrigin(), vecCross(helix.formulaCosine(), helix.formulaSine()), angle);
  trf.origin += helix.formulaLinear() * angle;
  return trf;
}

// Between two angles from the start; at the body's own ends it ends as the body does. Null when nothing is left of it.
Owner<Geometry> sweepPart(const Geometry& wound, const Interval& angles, bool withChanges) {
  const SolidRecipe& whole = *wound.getRecipe();
  // The sweep is copied because its profile, path and ends are altered below, while the wound body
  // must keep its own.
  SolidRecipe recipe{whole.sweep.copy(), whole.ids, {}};
  if (withChanges) recipe.changes = whole.changes;
  GCurve& helix = *recipe.sweep.path->first();
  const Interval params = helix.getEndParams();
  for (const int end : {0, 1}) {
    if (end ? angles.end >= params.length() : angles.start <= 0) continue;
    recipe.sweep.ends[static_cast<std::size_t>(end)] = nullptr;
    for (auto& [key, id] : recipe.ids)
      if (key.type == (end ? FaceHistType::endCap : FaceHistType::startCap)) id = jointId;
  }
  // The profile has to move to where the part starts, as the helix keeps its formula and only gets
  // narrower bounds.
  recipe.sweep.profile->transformLoop(screwAlong(helix, angles.start));
  helix.boundCurve(params.start + angles.start, params.start + angles.end);

  auto part = makeOwner<Geometry>(wound.getTessEpsCntrl());
  Geometry swept;
  if (sweepAgain(swept, std::move(recipe)) != ErrCode::ok) return nullptr;
  // What was added at another end of the body lies apart.
  for (Owner<Geometry>& solid : splitGeometryComponents(swept))
    if (solid->findFace(jointId)) part->transferContent(*solid);
  if (part->getSolidBody().isEmpty()) return nullptr;
  for (Face* face : part->getFaces())
    if (const Face* before = wound.findFace(face->getTag())) face->assignNodeData(*before);
  return part;
}

double volumeOrZero(const Geometry& geometry) { return volumeOf(*geometry.getSolidBody().getShape()).value_or(0); }

// For each face the mean of its highest corners. It tells the faces of steps apart, however deep they reach.
std::vector<XYZ> findCrests(const SolidShape& shape) {
  std::vector<std::vector<XYZ>> corners(static_cast<std::size_t>(shape.numFaces()));
  for (int edge = 0; edge < shape.numEdges(); ++edge)
    for (const int face : shape.facesOfEdge(edge))
      for (const XYZ& end : shape.endsOfEdge(edge)) corners[static_cast<std::size_t>(face)].push_back(end);
  std::vector<XYZ> crests;
  for (std::vector<XYZ>& points : corners) {
    // With corners at heights 0, 0, 3 and 3 only the upper two remain, and the crest lies midway
    // between them.
    const double top = points.empty() ? 0 : std::ranges::max(points, {}, &XYZ::z).z;
    std::erase_if(points, [&](const XYZ& point) { return point.z < top - vertexTolerance; });
    XYZ& crest = crests.emplace_back();
    for (const XYZ& point : points) crest += point / static_cast<double>(points.size());
  }
  return crests;
}

// What one part has in common with the steps, and where each of its faces comes from.
struct CommonPart {
  SolidShapePtr shape;
  std::vector<const Face*> sources;
  std::vector<int> stepFaces;  // -1 for a face of the part
};

std::optional<CommonPart> findCommonPart(const SolidBody& part, const SolidBody& steps, bool stepsAreFirst) {
  const SolidBody &a = stepsAreFirst ? steps : part, &b = stepsAreFirst ? part : steps;
  const std::optional<DerivedShape> derived = combineShapes({a.getShape()}, {b.getShape()}, BooleanKind::Common);
  if (!derived) return {};
  CommonPart common{derived->shape, {}, {}};
  for (const int number : derived->faces) {
    // Faces of the second operand are numbered after those of the first: if that has 10 faces,
    // number 13 is face 3 of the second. A negative number has no source and ends up negative in
    // stepFaces too.
    const bool isOfA = number < a.getFaces().count();
    const int index = isOfA ? number : number - a.getFaces().count();
    common.sources.push_back(index < 0 ? nullptr : (isOfA ? a : b).getFaces()[static_cast<std::size_t>(index)].get());
    common.stepFaces.push_back(isOfA == stepsAreFirst ? index : -1);
  }
  return common;
}

// The parts as one body without their joints. Those that cannot be sewn are united, which takes longer.
SolidBody joinParts(const std::vector<CommonPart>& parts) {
  std::vector<SolidShapePtr> shapes;
  std::vector<const Face*> sources;
  std::vector<int> joints;
  // Face numbers of the joined shape count through all parts in turn, so sources must follow the
  // order of the shapes. After a part with 5 faces, face 2 of the next one is number 7.
  for (const CommonPart& part : parts) {
    shapes.push_back(part.shape);
    for (const Face* source : part.sources) {
      if (source && source->getTag() == jointId) joints.push_back(static_cast<int>(sources.size()));
      sources.push_back(source);
    }
  }
  std::optional<DerivedShape> joined = sewShapes(shapes, joints);
  if (!joined) joined = combineShapes({shapes.front()}, {shapes.begin() + 1, shapes.end()}, BooleanKind::Union);
  // Shapes that are merely put together come without face numbers, so here each face is matched to
  // the source at the same position.
  SolidBody body(joined ? joined->shape : joinShapes(shapes));
  for (std::size_t i = 0; i < body.getFaces().size(); ++i) {
    const int number = joined ? joined->faces[i] : static_cast<int>(i);
    if (const Face* source = number < 0 ? nullptr : sources[static_cast<std::size_t>(number)])
      body.getFaces()[i]->assignNodeData(*source);
    // The joint tag serves only while parts are put together and must not stay on a face of the
    // result.
    if (body.getFaces()[i]->getTag() == jointId) body.getFaces()[i]->setTag(noGeomId);
  }
  return body;
}

}  // namespace

std::optional<WoundParts> WoundParts::split(const Geometry& wound, const Repetition& steps) {
  constexpr double leastEnd = 1.5;  // steps; joints lie in the middle of one, clear of the faces between them
  constexpr std::size_t leastCopies = 2;
  const CurveLoop* path = wound.getRecipe() ? wound.getRecipe()->sweep.path.get() : nullptr;
  const auto* helix = path && path->numCurves() == 1 ? as<GCylindricalHelix>(path->first()) : nullptr;
  if (!helix || wound.getSolidBody().isEmpty() || steps.angle <= almostZero) return {};
  const double span = helix->getEndParams().length(), rise = helix->formulaLinear().z * steps.angle;
  const bool isWholeTurn = span > twoPi - 0.02;
  if (!isWholeTurn && !steps.haveLeaningFaces && readUprightBody(*wound.getSolidBody().getShape()))
    return {};  // one boolean does
  if (!doublesAlmostEqual(std::abs(rise), steps.rise)) return {};
  const auto angleAt = [&](double step) { return (leastEnd + step) * steps.angle; };
  // Whole steps between the two end pieces. A span of 12 steps gives 9, with joints from 1.5 to
  // 10.5 steps; the small addition keeps rounding from losing one.
  const int count = static_cast<int>(span / steps.angle - 2 * leastEnd + almostZero);
  const Owner<Geometry> sample = count > 0 ? sweepPart(wound, {angleAt(0), angleAt(1)}, false) : nullptr;
  if (!sample) return {};

  // The sample is moved by whole rises and must stay strictly between the heights of the steps. As
  // the height changes evenly, the steps that pass follow each other without a gap, which the ends
  // rely on to meet the copies.
  std::vector<int> alike;
  for (int step = 0; step < count; ++step)
    if (boxOf(*sample).getMin().z + step * rise > steps.heights.start &&
        boxOf(*sample).getMax().z + step * rise < steps.heights.end)
      alike.push_back(step);
  // With fewer than two copies a body of a whole turn is still divided, into two ends that meet at
  // one joint near the middle; a shorter one is not.
  if (alike.size() < leastCopies) {
    if (!isWholeTurn) return {};
    alike.clear();
  }
  // With steps 1 to 7 alike, the first end stops at 2.5 steps, seven copies follow, and the second
  // end begins at 9.5.
  const int first = alike.empty() ? count / 2 : alike.front(), end = alike.empty() ? first : alike.back() + 1;

  WoundParts parts;
  parts.m_ends[0] = sweepPart(wound, {0, angleAt(first)}, true);
  parts.m_ends[1] = sweepPart(wound, {angleAt(end), span}, true);
  parts.m_model = sweepPart(wound, {angleAt(first), angleAt(first + 1)}, false);
  if (!parts.m_ends[0] || !parts.m_ends[1] || !parts.m_model) return {};
  // Placements are relative to the model, which was swept at the first of the alike steps, so the
  // first placement leaves it where it is.
  for (const int step : alike) parts.m_placements.push_back(screwAlong(*helix, (step - first) * steps.angle));
  if (wound.getRecipe()->changes.empty()) return parts;

  // What was done to the body since it was swept must not have reached between its ends.
  const Owner<Geometry> changed = sweepPart(wound, {angleAt(first), angleAt(first + 1)}, true);
  // The model was swept without the changes. If they touched the middle, its box or the sum of the
  // volumes no longer agrees with the body, and the split is given up.
  const double sum = volumeOrZero(*parts.m_ends[0]) + volumeOrZero(*parts.m_ends[1]) +
                     volumeOrZero(*parts.m_model) * static_cast<double>(alike.size());
  if (!changed || !vecAlmostEqual(boxOf(*changed).getMin(), boxOf(*parts.m_model).getMin()) ||
      std::abs(volumeOrZero(wound) - sum) > 1e-4 * sum)
    return {};
  return parts;
}

Geometry& WoundParts::endNear(const Geometry& other) {
  if (other.getSolidBody().isEmpty()) return *m_ends[0];
  // Twice the middle height, which is enough for comparing. At equal distance the first end is
  // chosen.
  const auto height = [](const Geometry& body) { return boxOf(body).getMin().z + boxOf(body).getMax().z; };
  return *m_ends[std::abs(height(*m_ends[1]) - height(other)) < std::abs(height(*m_ends[0]) - height(other))];
}

Err WoundParts::intersect(const Geometry& steps, First first, Geometry& result) const {
  const SolidBody& all = steps.getSolidBody();
  if (all.isEmpty()) return ErrCode::failed;
  const auto commonWith = [&](const Geometry& part) {
    return findCommonPart(part.getSolidBody(), all, first == First::Steps);
  };
  const auto start = commonWith(*m_ends[0]), end = commonWith(*m_ends[1]);
  // Without placements an empty common part stands in, so that the check below does not take the
  // missing model for a failure.
  const auto model = m_placements.empty() ? CommonPart() : commonWith(*m_model);
  if (!start || !model || !end) return ErrCode::failed;

  const std::vector<XYZ> crests = findCrests(*all.getShape());
  std::vector<CommonPart> parts{*start};
  for (const Trf& placement : m_placements) {
    CommonPart& copy = parts.emplace_back(*model);
    copy.shape = model->shape->transformed(placement);
    if (!copy.shape) return ErrCode::failed;
    for (std::size_t i = 0; i < copy.sources.size(); ++i) {
      if (copy.stepFaces[i] < 0) continue;
      // A copy cuts other steps than the model did, so its step faces need new sources. The crest
      // of the model's face is carried along by the placement, and the step face whose crest is
      // nearest takes its place. Faces from the wound body keep their source.
      const XYZ crest = placement.transformPoint(crests[static_cast<std::size_t>(copy.stepFaces[i])]);
      const auto same = std::ranges::min_element(crests, {}, [&](const XYZ& other) { return vecDist(other, crest); });
      copy.sources[i] = all.getFaces()[static_cast<std::size_t>(same - crests.begin())].get();
    }
  }
  parts.push_back(*end);
  result.getSolidBody() = joinParts(parts);
  // The result is no longer a plain sweep, so it must not carry a recipe from which it could be
  // swept again.
  result.setRecipe(nullptr);
  return ErrCode::ok;
}

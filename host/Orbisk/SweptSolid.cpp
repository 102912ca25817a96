#include "Orbisk/SweptSolid.h"

#include "Tarvek/Vectors.h"

namespace {

// Makes the solid of a recipe in an empty geometry. Faces that the recipe knows keep their ids.
Err cook(Geometry& geometry, SolidRecipe recipe, ElementId style, ElementId material) {
  std::optional<BuiltSolid> built = buildSweep(recipe.sweep);
  if (!built) return ErrCode::failed;
  const std::vector<FaceHist> keys = built->keys;
  const bool isNew = recipe.ids.empty();
  if (!isNew) geometry.setGeomGenerator(nullptr);
  geometry.takeSolid(std::move(built), style, material);
  for (std::size_t i = 0; i < keys.size(); ++i) {
    Face& face = *geometry.getSolidBody().getFaces()[i];
    if (isNew) {
      recipe.ids.emplace_back(keys[i], face.getTag());
      continue;
    }
    for (const auto& [key, id] : recipe.ids)
      if (key == keys[i]) face.setTag(id);
  }
  std::vector<std::function<Err(Geometry&)>> changes;
  std::swap(changes, recipe.changes);
  geometry.setRecipe(std::make_shared<SolidRecipe>(std::move(recipe)));
  for (const auto& change : changes)
    if (const Err err = change(geometry)) return err;
  return ErrCode::ok;
}

// One solid a profile. The geometry takes them over once all are made.
template <class MakeRecipe>
Err cookAll(Geometry& geometry, const OwnerArr<CurveLoop>& profiles, ElementId style, ElementId material,
            const MakeRecipe& makeRecipe) {
  Geometry all(geometry.getTessEpsCntrl());
  for (const Owner<CurveLoop>& profile : profiles) {
    Geometry one(geometry.getTessEpsCntrl());
    one.setGeomGenerator(geometry.getGeomGenerator());
    std::optional<SolidRecipe> recipe = makeRecipe(profile->copy());
    if (!recipe) return ErrCode::failed;
    if (const Err err = cook(one, std::move(*recipe), style, material)) return err;
    all.transferContent(one);
  }
  geometry.transferContent(all);
  return ErrCode::ok;
}

}  // namespace

Err createSweptSolid(Geometry& geometry, const CurveLoop& path, const OwnerArr<CurveLoop>& profiles,
                     const Surface* startCap, const Surface* endCap, ElementId style, ElementId material) {
  return cookAll(geometry, profiles, style, material, [&](Owner<CurveLoop> profile) {
    SolidRecipe recipe{{std::move(profile), path.copy(), {}}, {}, {}};
    if (startCap) recipe.sweep.ends[0] = startCap->copy();
    if (endCap) recipe.sweep.ends[1] = endCap->copy();
    return recipe;
  });
}

namespace {

// Along a curve about the axis, from profiles that stand at its angle 0.
Err sweepAbout(const GCurve& path, const OwnerArr<CurveLoop>& profiles, Geometry& geometry, CurveId startId,
               CurveId endId, ElementId style, ElementId material) {
  const XYZ axis = vecCross(path.formulaCosine(), path.formulaSine());
  const double start = path.getEndParam(0);
  Trf turn;
  turn.setToRotationAtPoint(path.formulaOrigin(), axis, start);
  turn.origin += path.formulaLinear() * start;
  return cookAll(geometry, profiles, style, material, [&](Owner<CurveLoop> profile) -> std::optional<SolidRecipe> {
    SolidRecipe recipe{{std::move(profile), makeOwner<CurveLoop>(), {}, endId}, {}, {}};
    if (recipe.sweep.profile->transformLoop(turn) != ErrCode::ok) return {};
    recipe.sweep.path->appendCopy(path);
    recipe.sweep.path->first()->setId(startId);
    return recipe;
  });
}

}  // namespace

Err createHelixSolid(const GCylindricalHelix& helix, const OwnerArr<CurveLoop>& profiles, Geometry& geometry,
                     CurveId startId, CurveId endId, ElementId style, ElementId material) {
  return sweepAbout(helix, profiles, geometry, startId, endId, style, material);
}

Err createHelixSolid(const XYZ& centre, const XYZ& xAxis, const XYZ& axis, const OwnerArr<CurveLoop>& profiles,
                     double a0, double a1, double rise, Geometry& geometry, CurveId startId, CurveId endId,
                     ElementId style, ElementId material) {
  if (profiles.empty() || doublesAlmostEqual(a0, a1)) return ErrCode::badArgument;
  const XYZ x = asUnitOrZero(xAxis), up = asUnitOrZero(axis);
  Owner<GCurve> path = GCurve::fromFormula(CurveType::CylindricalHelix, centre, up * (rise / (a1 - a0)), x,
                                           vecCross(up, x), std::min(a0, a1), std::max(a0, a1));
  if (a0 > a1) path->flip();
  return sweepAbout(*path, profiles, geometry, startId, endId, style, material);
}

Err sweepAgain(Geometry& geometry, SolidRecipe recipe) { return cook(geometry, std::move(recipe), {}, {}); }

// An edge is known by the ids of its faces.
static void hideEdgesAsBefore(Geometry& rebuilt, Geometry& before) {
  const auto facesOf = [](const Edge& edge) -> std::pair<int, int> {
    return std::minmax({edge.getFace(0)->getTag(), edge.getFace(edge.numFaces() - 1)->getTag()});
  };
  std::map<std::pair<int, int>, VisibleType> hidden;
  for (const Edge* edge : before.getAllEdges())
    if (edge->getVisibleType() != VisibleType::Shown) hidden[facesOf(*edge)] = edge->getVisibleType();
  if (hidden.empty()) return;
  for (Edge* edge : rebuilt.getAllEdges())
    if (const auto found = hidden.find(facesOf(*edge)); found != hidden.end()) edge->setVisibleType(found->second);
}

Err SewShell(Geometry& geometry, const std::vector<const Face*>& targets, const std::vector<const Face*>& caps,
             std::vector<Face*>* newFaces) {
  const SolidRecipePtr recipe = geometry.getRecipe();
  if (!recipe || targets.empty() || !targets[0] || !targets[0]->getSurface() || caps.empty() || !caps[0])
    return ErrCode::failed;
  const int capId = caps[0]->getTag();
  if (capId == noGeomId) return ErrCode::failed;
  const auto cap = std::find_if(recipe->ids.begin(), recipe->ids.end(), [&](const auto& named) {
    return named.second == capId &&
           (named.first.type == FaceHistType::startCap || named.first.type == FaceHistType::endCap);
  });
  if (cap == recipe->ids.end()) return ErrCode::failed;
  // Caps between the bodies of one sweep are no ends.
  const auto isAlike = [&](const auto& named) { return named.first.type == cap->first.type && named.second != capId; };
  const bool isEnd = cap->first.type == FaceHistType::endCap;
  if (isEnd ? std::any_of(cap, recipe->ids.end(), isAlike) : std::any_of(recipe->ids.begin(), cap, isAlike))
    return ErrCode::failed;

  SolidRecipe changed{recipe->sweep.copy(), recipe->ids, recipe->changes};
  changed.sweep.ends[isEnd] = targets[0]->getSurface()->copy();
  Geometry rebuilt(geometry.getTessEpsCntrl());
  if (const Err err = sweepAgain(rebuilt, std::move(changed))) return err;
  if (!rebuilt.findFace(capId)) return ErrCode::failed;

  // Whatever was done to the faces since they were made.
  for (Face* face : rebuilt.getFaces())
    if (const Face* before = geometry.findFace(face->getTag())) face->assignNodeData(*before);
  hideEdgesAsBefore(rebuilt, geometry);
  GeomGenerator* generator = geometry.getGeomGenerator();
  FaceHist known;
  if (generator && generator->getFaceHistForId(capId, known) != ErrCode::ok)
    generator->listFace(capId, {FaceHistType::sameAs, capId});
  geometry.getSolidBody() = std::move(rebuilt.getSolidBody());
  geometry.setRecipe(rebuilt.getRecipe());
  if (newFaces) newFaces->push_back(geometry.findFace(capId));
  return ErrCode::ok;
}

/*
 * Holds the solid, loose faces and edges of one element, and builds, measures, moves, cuts and
 * unites them. The face and edge lists of m_solid run in step with the numbering of its shape,
 * while sheets live apart in m_looseFaces. New solids come from a builder with a key for each
 * face, which idFor turns into an id; cuts and boolean operations derive the new body from the old
 * ones instead. m_recipe follows the solid: some changes are noted in it, and steps it cannot
 * describe drop it. Cuts, unions and extrusions of several loops store their result only once it
 * has succeeded.
 */
#include "Orbisk/Geometry.h"

#include "Orbisk/FaceRegions.h"
#include "Tarvek/ADDTable.h"
#include "Tarvek/Vectors.h"

// Copied, but not stored.
template <>
struct detail::FieldTraits<SolidRecipePtr> {
  static constexpr FieldType type{14, 2, 0};
  static void assign(SolidRecipePtr& to, const SolidRecipePtr& from) { to = from; }
  // Storing writes an empty value and loading gives null, so a geometry read from a document has
  // no recipe and noteChange does nothing on it.
  static StoredValue store(const SolidRecipePtr&) { return {}; }
  static void load(SolidRecipePtr& v, const StoredValue&, LoadContext&) { v = nullptr; }
  static bool visit(SolidRecipePtr&, const ARuntimeClass*, const ValueVisitor&) { return false; }
};

RUNTIME_CLASS_IMPL(TessEpsCntrl, 1, makeADDEntry("type", &Self::type), makeADDEntry("version", &Self::version))
RUNTIME_CLASS_IMPL(Geometry, 1, makeADDEntry("m_control", &Self::m_control), makeADDEntry("m_solid", &Self::m_solid),
                   makeADDEntry("m_looseFaces", &Self::m_looseFaces), makeADDEntry("m_recipe", &Self::m_recipe))

Geometry::Geometry(const TessEpsCntrl& control) : m_control(control) {}
Geometry::~Geometry() = default;

// The lists are checked before they are linked, because other methods index them with the numbers
// of the shape, as hideEdgesBetweenTangentFaces does with edges. A mismatch there would reach the
// wrong edge or run past the end.
void Geometry::fieldsReplaced() {
  if (!m_solid.isConsistent()) throwCorruptData("a solid whose faces or edges are not those of its shape");
  m_solid.link();
}

// Faces and edges

namespace {

// The lists keep ownership and the vector gets bare pointers. With a const T the same template
// serves the const getters.
template <class T, class List>
void appendPointers(List& owners, std::vector<T*>& pointers) {
  for (auto& owner : owners) pointers.push_back(owner.get());
}

}  // namespace

std::vector<Face*> Geometry::getFaces() {
  std::vector<Face*> faces;
  appendPointers(m_solid.getFaces(), faces);
  appendPointers(m_looseFaces, faces);
  return faces;
}

std::vector<const Face*> Geometry::getFaces() const {
  std::vector<const Face*> faces;
  appendPointers(m_solid.getFaces(), faces);
  appendPointers(m_looseFaces, faces);
  return faces;
}

int Geometry::numSubNodes() const {
  return m_solid.getFaces().count() + m_looseFaces.count() + m_solid.getEdges().count();
}

// Numbers run through solid faces, loose faces and edges in turn. With 6 solid faces and 2 loose
// ones, 7 gives the second loose face and 8 the first edge. The index is not checked, so it must
// lie from 0 to numSubNodes() - 1.
const GNode* Geometry::getSubNode(int i) const {
  const int numSolidFaces = m_solid.getFaces().count(), numFaces = numSolidFaces + m_looseFaces.count();
  if (i < numSolidFaces) return m_solid.getFaces()[static_cast<std::size_t>(i)].get();
  if (i < numFaces) return m_looseFaces[static_cast<std::size_t>(i - numSolidFaces)].get();
  return m_solid.getEdges()[static_cast<std::size_t>(i - numFaces)].get();
}

// The solid is measured by its shape alone, so its faces are not visited; loose faces have no
// common shape and add their outlines one by one.
Outline Geometry::computeOwnOutline(const Trf& placement) const {
  Outline box = m_solid.getShape() ? m_solid.getShape()->boxAt(placement) : Outline();
  for (const Owner<Face>& face : m_looseFaces) box.grow(face->computeOwnOutline(placement));
  return box;
}

// The first match wins, with solid faces before loose ones. Ids need not be unique: a copy made
// without a generator keeps them, and faces made without one all share noGeomId.
Face* Geometry::findFace(int id) {
  for (OwnerArr<Face>* list : {&m_solid.getFaces(), &m_looseFaces})
    for (Owner<Face>& face : *list)
      if (face->getTag() == id) return face.get();
  return nullptr;
}

std::vector<Edge*> Geometry::getAllEdges() {
  std::vector<Edge*> edges;
  appendPointers(m_solid.getEdges(), edges);
  return edges;
}

std::vector<const Edge*> Geometry::getAllEdges() const {
  std::vector<const Edge*> edges;
  appendPointers(m_solid.getEdges(), edges);
  return edges;
}

std::vector<Edge*> Geometry::getEdgesOfFace(const Face& face) {
  std::vector<Edge*> edges = getAllEdges();
  // Faces are compared by address, so the face must belong to this geometry; the same face in a
  // copy finds no edges.
  std::erase_if(edges, [&](const Edge* edge) { return edge->getFace(0) != &face && edge->getFace(1) != &face; });
  return edges;
}

// Each edge is tried from both sides, as the face may be its first or its second one. The order of
// the edges decides between several neighbours, and an invalid id comes back if none has a style.
ElementId Geometry::getFaceRenderStyleIdFromNeighborFaces(const Face& face) const {
  for (const Edge* edge : getAllEdges())
    for (int side : {0, 1}) {
      const Face* neighbour = edge->getFace(1 - side);
      if (edge->getFace(side) == &face && neighbour && neighbour->getRenderStyleId().isValid())
        return neighbour->getRenderStyleId();
    }
  return {};
}

// The container

void Geometry::clear() {
  // The control and the generator stay, so that what is added later gets its ids from the same
  // source.
  m_solid = SolidBody();
  m_looseFaces.clear();
  m_recipe = nullptr;
}

// The recipe is const and shared with copies, so the change goes into a new recipe and the copies
// keep theirs. The function outlives the call and may run on another geometry: it must hold its
// operands by value and work on its argument.
void Geometry::noteChange(std::function<Err(Geometry&)> change) {
  if (!m_recipe) return;
  auto recipe = std::make_shared<SolidRecipe>(SolidRecipe{m_recipe->sweep.copy(), m_recipe->ids, m_recipe->changes});
  recipe->changes.push_back(std::move(change));
  m_recipe = std::move(recipe);
}

void Geometry::transferContent(Geometry& from) {
  // Without this, the clear at the end would wipe the geometry's own content.
  if (&from == this) return;
  // Two bodies side by side have no common recipe.
  if (!from.m_solid.isEmpty()) m_recipe = m_solid.isEmpty() ? from.m_recipe : nullptr;
  // The recipe had to be settled first, since it depends on whether this solid was still empty
  // before the append.
  m_solid.append(std::move(from.m_solid));
  for (Owner<Face>& face : from.m_looseFaces) m_looseFaces.append(std::move(face));
  from.clear();
}

// With a generator, a face with id 17 copied with index 2 asks for the id of the key (copyOf, 17,
// 2). The old id is read before the new one replaces it.
Owner<Geometry> Geometry::copy(GeomGenerator* generator, unsigned, int index) const {
  Owner<Geometry> copy = cloneAs(*this);
  copy->m_generator = generator;
  if (generator)
    for (Face* face : copy->getFaces())
      face->setTag(generator->updateForFace(face, {FaceHistType::copyOf, face->getTag(), index}));
  return copy;
}

Err Geometry::addCopyOfGeometry(const Geometry& other, int index, int) {
  // A negative index passes no generator, which is what keeps the ids. As a separate copy is
  // handed over, a geometry can also be added to itself.
  Owner<Geometry> copy = other.copy(index >= 0 ? m_generator : nullptr, 0, index);
  transferContent(*copy);
  return ErrCode::ok;
}

// The shape is moved first because only that step can fail, and nothing has changed by then. A
// geometry of loose faces alone notes nothing, as a recipe describes a solid.
Err Geometry::transform(const Trf& trf) {
  if (m_solid.getShape()) {
    SolidShapePtr moved = m_solid.getShape()->transformed(trf);
    if (!moved) return ErrCode::badArgument;
    m_solid.replaceShape(std::move(moved));
    noteChange([trf](Geometry& geometry) { return geometry.transform(trf); });
  }
  // This list holds the faces of the solid too, so they follow the shape that was replaced above.
  for (Face* face : getFaces()) face->transform(trf);
  return ErrCode::ok;
}

Err Geometry::move(const XYZ& vector) {
  Trf trf;
  trf.setToTranslation(vector);
  return transform(trf);
}

int Geometry::idFor(const FaceHist& hist) { return m_generator ? m_generator->updateForFace(nullptr, hist) : noGeomId; }

// A null face from a builder that failed passes through as null and adds nothing. Without a key
// the face keeps the tag it came with.
Face* Geometry::acquireFace(Owner<Face> face, const FaceHist* hist) {
  if (!face) return nullptr;
  if (hist) face->setTag(idFor(*hist));
  m_looseFaces.append(std::move(face));
  return m_looseFaces.back().get();
}

Face* Geometry::addFace(const CurveLoop& loop, const Plane* plane, const FaceHist* hist) {
  return acquireFace(createFaceByCurveLoop(loop, plane), hist);
}

Face* Geometry::addFace(const OwnerArr<CurveLoop>& loops, const Plane* plane, const FaceHist* hist) {
  return acquireFace(createPlanarFace(loops, plane), hist);
}

// The outline runs along the curve, over to the far copy, back along that and home. A line from
// (0,0,0) to (4,0,0) swept by (0,0,3) gives the corners (0,0,0), (4,0,0), (4,0,3), (0,0,3) and a
// plane whose normal points to -y.
Face* Geometry::addExtrudedFace(const GCurve& curve, const XYZ& vector, const FaceHist* hist, int tag) {
  Owner<GCurve> far = curve.copy();
  far->move(vector);
  auto loop = makeOwner<CurveLoop>();
  loop->appendCopy(curve);
  loop->append(makeOwner<GLine>(curve.getEnd(1), far->getEnd(1)));
  // The far curve itself must keep its direction for the ruled surface below, so a copy of it is
  // flipped for the loop.
  Owner<GCurve> back = far->copy();
  back->flip();
  loop->append(std::move(back));
  loop->append(makeOwner<GLine>(far->getEnd(0), curve.getEnd(0)));
  loop->setIsOpen(false);
  Owner<Face> face;
  if (curve.curveType() == CurveType::Line) {
    const Plane plane(curve.getEnd(0), vecCross(curve.unitTangent(0, true), vector));
    face = createFaceByCurveLoop(*loop, &plane);
  } else {
    OwnerArr<CurveLoop> loops;
    loops.append(std::move(loop));
    face = makeOwner<Face>(createRuledSurf(curve, *far), std::move(loops));
  }
  // The tag holds only without a key, since acquireFace overwrites it when one is given.
  if (face && tag != noGeomId) face->setTag(tag);
  return acquireFace(std::move(face), hist);
}

// Measures

std::optional<Outline> Geometry::computeBBox() const {
  Outline box;
  if (m_solid.getShape()) box.grow(m_solid.getShape()->box());
  for (const Owner<Face>& face : m_looseFaces) box.grow(face->computeBBox());
  if (box.isEmpty()) return {};
  return box;
}

// Only the solid counts. On an error the caller's variable is left as it was.
Err Geometry::computeVolume(double& volume) const {
  if (m_solid.isEmpty()) return ErrCode::noGeometry;
  const std::optional<double> found = volumeOf(*m_solid.getShape());
  if (!found) return ErrCode::failed;
  volume = *found;
  return ErrCode::ok;
}

// Loose faces are not checked, and a geometry without a solid passes.
bool Geometry::validate(int) const { return m_solid.isEmpty() || isValidShape(*m_solid.getShape()); }

// One body may hold several separate solids, as append puts them side by side, so its shape is
// taken apart to count them.
int Geometry::numSolids() const {
  return m_solid.isEmpty() ? 0 : static_cast<int>(componentsOf(m_solid.getShape()).size());
}

void Geometry::setGeometryTag(GeomGenerator& generator, const CurveHist& hist) {
  setTag(generator.updateForCurve(this, hist));
}

// Builders

Err Geometry::takeSolid(std::optional<BuiltSolid> built, ElementId style, ElementId material) {
  if (!built) return ErrCode::failed;
  SolidBody body(std::move(built->shape));
  // The key at a position belongs to the face at the same position, so the body must list its
  // faces in the order in which the builder made them.
  for (std::size_t i = 0; i < body.getFaces().size(); ++i) {
    Face& face = *body.getFaces()[i];
    face.setTag(idFor(built->keys[i]));
    face.setGStyleId(style);
    face.setMaterialId(material);
  }
  // The recipe is dropped whether or not there was a solid before, so a caller that has a recipe
  // for the new one must set it after this call.
  m_recipe = nullptr;
  m_solid.append(std::move(body));
  return ErrCode::ok;
}

namespace {

// The sides always take i, also when j differs. With kinds -1 and 7, i = 4 and j = 5 the keys are
// (startCap, 4) and (7, 5), and the sides carry 4.
SolidKeys keysOfPrism(int kindA, int kindB, int i, int j) {
  return {{kindA == -1 ? FaceHistType::startCap : kindA, i}, {kindB == -1 ? FaceHistType::endCap : kindB, j}, i};
}

}  // namespace

Err Geometry::extrudeCurveLoop(const CurveLoop& loop, const XYZ& direction, double height, int kindA, int kindB, int i,
                               int j, ElementId style, ElementId material) {
  // The direction gives no length: (0,0,2) with height 3 sweeps by (0,0,3), and a negative height
  // sweeps the other way.
  if (!boundsAnArea(loop)) return ErrCode::badArgument;
  return takeSolid(buildPrism(loop, asUnitOrZero(direction) * height, keysOfPrism(kindA, kindB, i, j)), style,
                   material);
}

Err Geometry::extrudeProjCurveLoops(const OwnerArr<CurveLoop>& loops, const XYZ& direction, double length, const XYZ&,
                                    const XYZ& point, int kindA, int kindB, int i, int j, ElementId style,
                                    ElementId material) {
  // The solids gather in a geometry of their own, with the same generator for their ids, so that a
  // loop that fails leaves this one untouched. Every loop gives a separate solid; an inner loop
  // makes no hole.
  Geometry all(m_control);
  all.m_generator = m_generator;
  for (const Owner<CurveLoop>& loop : loops) {
    const Owner<CurveLoop> section = projectCurveLoopOntoSurface(*loop, direction, Plane(point, direction));
    if (!section) return ErrCode::failed;
    if (const Err err = all.extrudeCurveLoop(*section, direction, length, kindA, kindB, i, j, style, material))
      return err;
  }
  transferContent(all);
  return ErrCode::ok;
}

Err Geometry::extrudeCurveLoopsBetweenFaces(const CurveLoop& loop, const XYZ& direction, const Face& lower,
                                            const Face& upper, int i, int j) {
  const Plane *start = as<Plane>(lower.getSurface()), *end = as<Plane>(upper.getSurface());
  if (!start || !end || !boundsAnArea(loop)) return ErrCode::badArgument;
  const SolidKeys keys = keysOfPrism(-1, -1, i, j);
  std::optional<BuiltSolid> built = buildPrismBetween(loop, direction, *start, *end, keys);
  // The caller's direction may lead from the upper face to the lower one, so the opposite one is
  // tried before giving up.
  if (!built) built = buildPrismBetween(loop, -direction, *start, *end, keys);
  if (!built) return ErrCode::failed;
  SolidBody body(std::move(built->shape));
  for (std::size_t f = 0; f < body.getFaces().size(); ++f) {
    Face& face = *body.getFaces()[f];
    // The ends are told by their keys and take id, style and material from the given faces. Sides
    // get an id from their key and look like the lower face.
    const Face* given = built->keys[f] == keys.start ? &lower : built->keys[f] == keys.end ? &upper : nullptr;
    face.setTag(given ? given->getTag() : idFor(built->keys[f]));
    face.setGStyleId((given ? given : &lower)->getGStyleId());
    face.setMaterialId((given ? given : &lower)->getMaterialId());
  }
  m_recipe = nullptr;
  m_solid.append(std::move(body));
  return ErrCode::ok;
}

Err Geometry::extrudeOpenShell(const XYZ& direction, double height, int index) {
  if (m_looseFaces.size() != 1 || !m_looseFaces[0]->getFirstLoop()) return ErrCode::badArgument;
  const Face& base = *m_looseFaces[0];
  Owner<CurveLoop> loop = base.getFirstLoop()->copy();
  // Side keys are made from curve ids, so the tags are written there first. This is done on a
  // copy, as the loop of the loose face must stay unchanged if the builder fails.
  for (Owner<GCurve>& curve : loop->getCurveArray()) curve->setId(static_cast<CurveId>(curve->getTag()));
  const XYZ vector = asUnitOrZero(direction) * height;
  const SolidKeys keys{{FaceHistType::startCap, index}, {FaceHistType::endCap, index}, index};
  const RuledSurf* ruled = as<RuledSurf>(base.getSurface());
  std::optional<BuiltSolid> built =
      ruled ? buildRuledPrism(*ruled, *loop, vector, keys) : buildPrism(*loop, vector, keys);
  if (!built) return ErrCode::failed;
  // The position must be found before takeSolid takes the keys away. New faces come after the old
  // ones: with 6 faces already there and the start at 2, the id goes to face 8.
  const auto start = std::find(built->keys.begin(), built->keys.end(), keys.start) - built->keys.begin();
  const std::size_t before = m_solid.getFaces().size();
  if (const Err err = takeSolid(std::move(built), base.getGStyleId(), base.getMaterialId())) return err;
  m_solid.getFaces()[before + static_cast<std::size_t>(start)]->setTag(base.getTag());
  // This comes last, because base refers to the face in this list and its id is needed just above.
  m_looseFaces.clear();
  return ErrCode::ok;
}

Err Geometry::extrudeShellFromCurveLoop(const CurveLoop& loop, const XYZ& direction, double length, int index) {
  Geometry sheets(m_control);
  sheets.m_generator = m_generator;
  for (const Owner<GCurve>& curve : loop.getCurveArray()) {
    const FaceHist hist{FaceHistType::side, static_cast<int>(curve->getId()), index};
    if (!sheets.addExtrudedFace(*curve, asUnitOrZero(direction) * length, &hist)) return ErrCode::failed;
  }
  transferContent(sheets);
  return ErrCode::ok;
}

// Changes

std::optional<OwnerArr<Face>> Geometry::cutLooseFaces(const Plane& plane) const {
  // A new list is filled, so that a face that cannot be cut leaves m_looseFaces whole. No value
  // means failure, an empty list that nothing remains.
  OwnerArr<Face> kept;
  for (const Owner<Face>& face : m_looseFaces) {
    std::optional<OwnerArr<Face>> regions = cutFace(*face, plane);
    if (!regions) return {};
    for (Owner<Face>& region : *regions) kept.append(std::move(region));
  }
  return kept;
}

Err Geometry::cutWithPlaneInPlace(const Plane& plane, const CutWithPlaneOptions& options, Face** cap) {
  if (cap) *cap = nullptr;
  std::optional<OwnerArr<Face>> looseFaces = cutLooseFaces(plane);
  std::optional<DerivedShape> cut;
  if (!m_solid.isEmpty()) cut = cutShape(m_solid.getShape(), plane, m_solid.hasEdgeData());
  // Both cuts are finished before either is stored, so a failure in one does not leave the other
  // done.
  if (!looseFaces || (!cut && !m_solid.isEmpty())) return ErrCode::failed;
  m_looseFaces = std::move(*looseFaces);
  if (!cut) return ErrCode::ok;
  // An origin is the number of the old face, and the one past the last marks a cut face: a box has
  // faces 0 to 5, so 6 is its cap. The count must be read before the solid is replaced.
  const int capNumber = m_solid.getShape()->numFaces();
  const std::vector<int> origins = cut->faces;
  m_solid = SolidBody::derive(std::move(*cut), {&m_solid});
  for (std::size_t i = 0; i < origins.size(); ++i) {
    if (origins[i] != capNumber) continue;
    Face& face = *m_solid.getFaces()[i];
    face.setTag(options.faceTag);
    // A cut may leave several cap faces. All get the tag, but only the first is handed out.
    if (cap && !*cap) *cap = &face;
  }
  // A plane that misses must not cut the body when an end is lengthened afterwards.
  if (!m_solid.isEmpty() && std::ranges::find(origins, capNumber) == origins.end()) return ErrCode::ok;
  // A cut that leaves nothing of the body is noted too, although it has no cap.
  noteChange([plane, options](Geometry& geometry) { return geometry.cutWithPlaneInPlace(plane, options); });
  return ErrCode::ok;
}

// The parts share the generator and keep the edge data, but take neither the loose faces nor the
// recipe.
OwnerArr<Geometry> splitGeometryComponents(const Geometry& geometry) {
  OwnerArr<Geometry> parts;
  if (geometry.getSolidBody().isEmpty()) return parts;
  for (DerivedShape& part : componentsOf(geometry.getSolidBody().getShape(), geometry.getSolidBody().hasEdgeData())) {
    parts.append(makeOwner<Geometry>(geometry.getTessEpsCntrl()));
    parts.back()->setGeomGenerator(geometry.getGeomGenerator());
    parts.back()->getSolidBody() = SolidBody::derive(std::move(part), {&geometry.getSolidBody()});
  }
  return parts;
}

Err booleanSolidsCopySecondOperand(Geometry& first, const Geometry& second, BooleanKind kind) {
  const SolidBody &a = first.getSolidBody(), &b = second.getSolidBody();
  if (a.isEmpty() || b.isEmpty()) {
    if (kind == BooleanKind::Union && a.isEmpty()) {
      first.getSolidBody() = b.copy();
      first.setRecipe(second.getRecipe());
    }
    if (kind == BooleanKind::Common) first.getSolidBody() = SolidBody();
    return ErrCode::ok;
  }
  std::optional<DerivedShape> result =
      combineShapes({a.getShape()}, {b.getShape()}, kind, a.hasEdgeData() || b.hasEdgeData());
  if (!result) return ErrCode::failed;
  if (first.getRecipe()) {
    // A std::function must be copyable, so the copy of the second operand is held by a shared
    // pointer. It also keeps the operand as it is now, whatever happens to the original.
    const std::shared_ptr<const Geometry> other(second.copy().relinquish());
    first.noteChange([other, kind](Geometry& again) { return booleanSolidsCopySecondOperand(again, *other, kind); });
  }
  first.getSolidBody() = SolidBody::derive(std::move(*result), {&a, &b});
  return ErrCode::ok;
}

Err booleanSolidsAbsorbSecondOperand(Geometry& first, Geometry& second, BooleanKind kind) {
  const Err err = booleanSolidsCopySecondOperand(first, second, kind);
  // Clearing also drops the loose faces of the second geometry, which the first does not receive.
  // After a failure it keeps everything.
  if (err == ErrCode::ok) second.clear();
  return err;
}

Err uniteSolids(Geometry& target, OwnerArr<Geometry>& bodies) {
  std::vector<const SolidBody*> operands;
  if (!target.getSolidBody().isEmpty()) operands.push_back(&target.getSolidBody());
  for (const Owner<Geometry>& body : bodies)
    if (body && !body->getSolidBody().isEmpty()) operands.push_back(&body->getSolidBody());
  if (operands.empty()) return ErrCode::ok;
  std::vector<SolidShapePtr> shapes;
  bool withEdges = false;
  for (const SolidBody* operand : operands) {
    withEdges |= operand->hasEdgeData();
    shapes.push_back(operand->getShape());
  }
  // A single operand needs no union. It is copied, as it may belong to a body that is cleared
  // below, or be the target's own.
  if (shapes.size() == 1) {
    target.getSolidBody() = operands[0]->copy();
  } else {
    std::optional<DerivedShape> result =
        combineShapes({shapes[0]}, {shapes.begin() + 1, shapes.end()}, BooleanKind::Union, withEdges);
    if (!result) return ErrCode::failed;
    target.getSolidBody() = SolidBody::derive(std::move(*result), operands);
  }
  // This union is not noted as a change, so an old recipe would no longer describe the solid.
  target.setRecipe(nullptr);
  for (Owner<Geometry>& body : bodies)
    if (body) body->clear();
  return ErrCode::ok;
}

void hideEdgesBetweenTangentFaces(Geometry& geometry, const std::vector<const Face*>* faces, double angle) {
  SolidBody& body = geometry.getSolidBody();
  if (body.isEmpty()) return;
  const SolidShape& shape = *body.getShape();
  // Called only when faces is given. Faces are matched by address, so they must come from this
  // very geometry.
  const auto isAsked = [&](int face) {
    const Face* asked = body.getFaces()[static_cast<std::size_t>(face)].get();
    return std::find(faces->begin(), faces->end(), asked) != faces->end();
  };
  for (int i = 0; i < shape.numEdges(); ++i) {
    if (!shape.isSmoothAcross(i, angle)) continue;
    const std::vector<int> sides = shape.facesOfEdge(i);
    if (faces && !(isAsked(sides[0]) && isAsked(sides[1]))) continue;
    body.getEdges()[static_cast<std::size_t>(i)]->setVisibleType(VisibleType::Hidden);
  }
  // Only the form for all faces can be repeated: the pointers in the list belong to the present
  // body and mean nothing in another one.
  if (!faces)
    geometry.noteChange([angle](Geometry& again) {
      hideEdgesBetweenTangentFaces(again, nullptr, angle);
      return ErrCode::ok;
    });
}

/*
 * Holds the section, ends and material of a family symbol and builds its upright body from them. A
 * loaded symbol is its own source, while a variant takes section and material from its primary
 * symbol and adds only its own ends. Both build through the same method, which asks the source for
 * a shape, so that variants with equal ends can share one. The shared shapes hold good for one
 * section only and are dropped whenever the section may have been replaced. Changes mark the
 * geometry for rebuilding, and computeFrom also builds at once.
 */
#include "Sorvik/FamilySymbol.h"

#include "Lumora/GRep.h"
#include "Lumora/GVisitor.h"
#include "Orbisk/Geometry.h"
#include "Orbisk/Plane.h"
#include "Tarvek/ADDTable.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/GeomStep.h"
#include "TolvaneDB/StyleSettings.h"

class FamilyBodyGStep : public GeomStep {
  RUNTIME_CLASS(FamilyBodyGStep, GeomStep)
 public:
  GeomStepType getGStepType() const override { return GeomStepType::SolidBase; }
  // A variant is rebuilt when its primary symbol changes. A loaded symbol has no valid primary id
  // and lists nothing.
  void getParents(Arr<Atom>& parents) const override {
    const auto* symbol = as<FamilySymbol>(getElement());
    if (symbol && symbol->m_primaryId.isValid()) parents.append(Atom(AtomKind::element, symbol->m_primaryId));
  }
  Err regen(Element* element) override {
    auto* symbol = as<FamilySymbol>(element);
    return symbol ? symbol->buildBody() : ErrCode::failed;
  }
};

namespace {

constexpr SolidKeys bodyKeys{{FaceHistType::startCap}, {FaceHistType::endCap}};

// Cuts a prism over the section between two planes that may lean in y. Gives nothing when the
// section bounds no area or neither direction of the sweep succeeds.
std::optional<BuiltSolid> buildUpright(const CurveLoop& section, const UprightEnds& ends) {
  const auto planeAt = [](double height, double angle) {
    // The tangent grows without bound near a right angle, so such an end is made level instead. At
    // an angle of 0 the normal is (0, 0, 1); at 45 degrees it is about (0, 1, 1), and the end
    // falls by 1 for each 1 in y.
    const bool standsUpright = std::abs(std::cos(angle)) < 1e-6;
    return Plane(XYZ(0, 0, height), XYZ(0, standsUpright ? 0 : std::tan(angle), 1));
  };
  if (!boundsAnArea(section)) return {};
  const Plane bottom = planeAt(ends.bottom, ends.bottomAngle), top = planeAt(ends.top, ends.topAngle);
  std::optional<BuiltSolid> built = buildPrismBetween(section, zAxis, bottom, top, bodyKeys);
  // The same planes are tried with the sweep reversed before giving up.
  return built ? built : buildPrismBetween(section, -zAxis, bottom, top, bodyKeys);
}

}  // namespace

// Variants with the very same ends share one shape, for as long as any of them has it.
class FamilySymbol::Bodies {
 public:
  std::optional<BuiltSolid> get(const CurveLoop& section, const UprightEnds& ends) {
    // Compared as doubles, a NaN would break the order that the map needs. Comparing bits makes 0
    // and -0 different keys, which costs no more than a second shape.
    const Key key = std::bit_cast<Key>(std::array{ends.bottom, ends.top, ends.bottomAngle, ends.topAngle});
    // An entry may outlive its shape; then the lock fails and the entry is overwritten below.
    if (const auto known = m_known.find(key); known != m_known.end())
      if (SolidShapePtr shape = known->second.shape.lock()) return BuiltSolid{std::move(shape), known->second.keys};
    std::optional<BuiltSolid> built = buildUpright(section, ends);
    if (!built) return {};
    built->shape->noteSharedParts();
    // Sweeps out dead entries only once the map has more than doubled. If 10 were left last time,
    // the next sweep comes with 21 entries, so its cost is spread over many additions.
    if (m_known.size() > 2 * m_numInUse) {
      std::erase_if(m_known, [](const auto& known) { return known.second.shape.expired(); });
      m_numInUse = m_known.size();
    }
    m_known[key] = {built->shape, built->keys};
    return built;
  }

 private:
  using Key = std::array<std::uint64_t, 4>;  // the bits of the ends, which have an order whatever they hold
  struct Known {
    // Weak, so that the map does not keep a shape alive once the last body has let go of it.
    std::weak_ptr<const SolidShape> shape;
    std::vector<FaceHist> keys;
  };
  std::map<Key, Known> m_known;
  std::size_t m_numInUse = 0;  // when the others were last dropped
};

RUNTIME_CLASS_IMPL(FamilyBodyGStep, 1)
RUNTIME_CLASS_IMPL(UprightEnds, 1, makeADDEntry("bottom", &Self::bottom), makeADDEntry("top", &Self::top),
                   makeADDEntry("bottomAngle", &Self::bottomAngle), makeADDEntry("topAngle", &Self::topAngle))
RUNTIME_CLASS_IMPL(FamilySymbol, 1, makeADDEntry("m_categoryId", &Self::m_categoryId),
                   makeADDEntry("m_profileUsage", &Self::m_profileUsage),
                   makeADDEntry("m_isInplace", &Self::m_isInplace),
                   makeADDEntry("m_profileLoops", &Self::m_profileLoops),
                   makeADDEntry("m_familyName", &Self::m_familyName), makeADDEntry("m_section", &Self::m_section),
                   makeADDEntry("m_materialId", &Self::m_materialId), makeADDEntry("m_primaryId", &Self::m_primaryId),
                   makeADDEntry("m_ends", &Self::m_ends))

FamilySymbol::FamilySymbol(const ControlledDocAccess& access, ElementId category, int profileUsage)
    : ElementType(access), m_categoryId(category), m_profileUsage(profileUsage) {
  if (category == balusterCategory) addParamInt(postParameter, 0);
}

void FamilySymbol::addProfileLoop(Owner<CurveLoop> loop) {
  preTouchElement();
  m_profileLoops.append(std::move(loop));
  markAtomTouched(AtomKind::element);
}

void FamilySymbol::setBody(Owner<CurveLoop> section, double bottom, double top, ElementId material) {
  preTouchElement();
  m_section = std::move(section);
  // The keys hold only the ends, so shapes of the old section would be taken for those of the new
  // one.
  m_bodies = nullptr;
  // The curves are numbered from 0 in loop order, whatever ids they came with. A null section is
  // allowed and leaves the symbol without a body.
  for (int i = 0; m_section && i < m_section->numCurves(); ++i) m_section->getCurve(i)->setId(static_cast<CurveId>(i));
  m_ends = {.bottom = bottom, .top = top};
  m_materialId = material;
  redoBody();
}

void FamilySymbol::setBody(const Outline& box, ElementId material) {
  // The box is flattened to height 0 for the section; its heights become the ends.
  const Outline plan(atHeight(box.getMin(), 0), atHeight(box.getMax(), 0));
  setBody(createClosedLoopFromOutlineCorners(plan), box.getMin().z, box.getMax().z, material);
}

Err FamilySymbol::computeFrom(const FamilySymbol& primary, const UprightEnds& ends) {
  // Compares only the primary's id and the ends. A new section in the primary is not noticed here
  // but reaches the variant through the parents of its geometry step.
  if (m_primaryId == primary.getId() && m_ends == ends) return ErrCode::ok;
  preTouchElement();
  m_primaryId = primary.getId();
  m_ends = ends;
  setName(primary.getName());
  redoBody();
  // Built right away, since the caller may need the body before the marked geometry is
  // regenerated.
  return buildBody();
}

void FamilySymbol::redoBody() {
  // The step is added once and then kept, so later calls only mark the geometry.
  if (getGeomSteps().all().empty()) getGeomStepsForWrite().addGStep(makeOwner<FamilyBodyGStep>());
  markAtomTouched(AtomKind::redoGeometry);
}

Err FamilySymbol::buildBody() {
  const FamilySymbol* source = getSource();
  Geometry& body = *getGeometryForWrite();
  // Cleared first, so a symbol without a section ends up with no body rather than its former one.
  body.clear();
  if (!source || !source->m_section) return ErrCode::noGeometry;
  // The ends have the first ids.
  for (const FaceHist& end : {bodyKeys.start, bodyKeys.end}) body.getGeomGenerator()->updateForFace(nullptr, end);
  // The store belongs to the source, so all variants of one primary symbol look in the same place.
  // The material is not part of a shared shape's key and is handed over separately.
  if (!source->m_bodies) source->m_bodies = std::make_shared<Bodies>();
  return body.takeSolid(source->m_bodies->get(*source->m_section, m_ends), invalidElementId, source->m_materialId);
}

// The section may have been replaced along with the other fields, so shapes built from the former
// one must not be found again.
void FamilySymbol::fieldsReplaced() {
  ElementType::fieldsReplaced();
  m_bodies = nullptr;
}

bool FamilySymbol::getBBox(XYZ& minimum, XYZ& maximum) const {
  const FamilySymbol* source = getSource();
  const CurveLoop* section = source ? source->m_section.get() : nullptr;
  // The section goes before the first profile loop, which serves symbols that have no body. With
  // neither there is no box.
  const CurveLoop* loop = section ? section : m_profileLoops.empty() ? nullptr : getProfileLoop(0);
  const std::optional<Outline> box = loop ? loop->computeBBox() : std::nullopt;
  if (!box) return false;
  // The plan comes from the source, but the heights are this symbol's own, so a variant's box
  // follows its own ends.
  minimum = atHeight(box->getMin(), m_ends.bottom);
  maximum = atHeight(box->getMax(), m_ends.top);
  return true;
}

Err FamilySymbol::finishOrGetParents(Arr<Atom>* parents) {
  // Graphics are fetched for writing only when the symbol is being finished, not when its parents
  // are asked for.
  if (GRep* graphics = parents ? nullptr : getGRepForWrite()) {
    graphics->makeItGSymbol();
    graphics->setGStyleId(
        getDocument()->getStyleSettings().getCategoryTable().getGStyleId(m_categoryId, GStyleKind::Projection));
    GOutliner::computeAndSetBBox(*graphics);
  }
  return ElementType::finishOrGetParents(parents);
}

void FamilySymbol::addDeletionParents(const DeletionParentsArgs& args, ElementIdSet* strong, DependencySets* sets,
                                      ElementIdSet* weak) const {
  // A variant cannot do without its primary symbol, whereas the loss of a material is survived:
  // updateForDeletion clears the id.
  if (strong) strong->insert(m_primaryId);
  if (weak) weak->insert(m_materialId);
  ElementType::addDeletionParents(args, strong, sets, weak);
}

void FamilySymbol::updateForDeletion(UpdateForDeletionArgs* args, const ElementIdPredicate& isDeleted,
                                     ADocument* document) {
  // Clearing the id marks the geometry, so the body is built again without the deleted material.
  if (m_materialId.isValid() && isDeleted(m_materialId))
    setField(m_materialId, invalidElementId, AtomKind::redoGeometry);
  ElementType::updateForDeletion(args, isDeleted, document);
}

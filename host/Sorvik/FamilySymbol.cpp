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
  void getParents(Arr<Atom>& parents) const override {
    const auto* symbol = as<FamilySymbol>(getElement());
    if (symbol && symbol->m_primaryId.isValid()) parents.append(Atom(AtomKind::element, symbol->m_primaryId));
  }
  Err regen(Element* element) override {
    auto* symbol = as<FamilySymbol>(element);
    return symbol ? symbol->buildBody() : ErrCode::failed;
  }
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
  for (int i = 0; m_section && i < m_section->numCurves(); ++i) m_section->getCurve(i)->setId(static_cast<CurveId>(i));
  m_ends = {.bottom = bottom, .top = top};
  m_materialId = material;
  redoBody();
}

void FamilySymbol::setBody(const Outline& box, ElementId material) {
  const Outline plan(atHeight(box.getMin(), 0), atHeight(box.getMax(), 0));
  setBody(createClosedLoopFromOutlineCorners(plan), box.getMin().z, box.getMax().z, material);
}

Err FamilySymbol::computeFrom(const FamilySymbol& primary, const UprightEnds& ends) {
  if (m_primaryId == primary.getId() && m_ends == ends) return ErrCode::ok;
  preTouchElement();
  m_primaryId = primary.getId();
  m_ends = ends;
  setName(primary.getName());
  redoBody();
  return buildBody();
}

void FamilySymbol::redoBody() {
  if (getGeomSteps().all().empty()) getGeomStepsForWrite().addGStep(makeOwner<FamilyBodyGStep>());
  markAtomTouched(AtomKind::redoGeometry);
}

Err FamilySymbol::buildBody() {
  const FamilySymbol* source = getSource();
  Geometry& body = *getGeometryForWrite();
  body.clear();
  if (!source || !source->m_section) return ErrCode::noGeometry;
  const auto endFace = [&](double height, double angle, int kind) {
    const bool standsUpright = std::abs(std::cos(angle)) < 1e-6;
    Face face(makeOwner<Plane>(XYZ(0, 0, height), XYZ(0, standsUpright ? 0 : std::tan(angle), 1)));
    face.setTag(body.getGeomGenerator()->updateForFace(&face, {kind}));
    return face;
  };
  if (const Err err = body.extrudeCurveLoopsBetweenFaces(
          *source->m_section, zAxis, endFace(m_ends.bottom, m_ends.bottomAngle, FaceHistType::startCap),
          endFace(m_ends.top, m_ends.topAngle, FaceHistType::endCap), -1, -1))
    return err;
  for (Face* face : body.getFaces()) face->setMaterialId(source->m_materialId);
  return ErrCode::ok;
}

bool FamilySymbol::getBBox(XYZ& minimum, XYZ& maximum) const {
  const FamilySymbol* source = getSource();
  const CurveLoop* section = source ? source->m_section.get() : nullptr;
  const CurveLoop* loop = section ? section : m_profileLoops.empty() ? nullptr : getProfileLoop(0);
  const std::optional<Outline> box = loop ? loop->computeBBox() : std::nullopt;
  if (!box) return false;
  minimum = atHeight(box->getMin(), m_ends.bottom);
  maximum = atHeight(box->getMax(), m_ends.top);
  return true;
}

Err FamilySymbol::finishOrGetParents(Arr<Atom>* parents) {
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
  if (strong) strong->insert(m_primaryId);
  ElementType::addDeletionParents(args, strong, sets, weak);
}
